import type { PluginClasses } from '../plugin-table';
import { CloudBackgroundPlugin } from '../plugins/background/cloud-background-plugin';
import { LmrBgCloud, LmrBgLights, LmrBgPond } from '../plugins/background/light-canvas-backgrounds';
import { VolumetricCloudBackgroundPlugin } from '../plugins/background/particle-cloud/particle-cloud-plugin';
import { installTuningPanel } from '../plugins/background/particle-cloud/tuning-panel';

/** The backgrounds that only a hosting page starts, under their class names. */
export const PAGE_BACKGROUNDS: PluginClasses = { CloudBackgroundPlugin, VolumetricCloudBackgroundPlugin };

export function installBackgroundExtras(): void {
  Object.assign(window, { LmrBgCloud, LmrBgLights, LmrBgPond });
  installTuningPanel();
}
