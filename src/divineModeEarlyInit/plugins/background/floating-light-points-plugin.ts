/** Starts and stops the manager's rising lights. */
import type { DivineModeManager } from '../../manager';
import type { DivinePluginContext } from '../../plugin';
import { backgroundMeta, baseColourOf, LayerPlugin } from './shared/layer-plugin';

export class FloatingLightPointsPlugin extends LayerPlugin {
  static override meta = backgroundMeta(
    'floating-light-points',
    '梦幻气泡效果插件，实现向上飘动的小亮点效果',
  );

  /**
   * Null until the first build, then the colour that build passed to the manager. Cleanup leaves
   * it as it is.
   */
  baseColor: string | null = null;

  protected build(manager: DivineModeManager, context: DivinePluginContext): void {
    this.baseColor = baseColourOf(manager, context);
    manager.createFloatingLightPoints(this.baseColor);
  }

  /**
   * The lights belong to the manager and not to this plugin, so a call without a manager removes
   * nothing.
   */
  cleanup(manager?: DivineModeManager): void {
    manager?.removeFloatingLightPoints();
  }
}
