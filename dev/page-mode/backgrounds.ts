/** Shows a background that no tile offers: `?background=particles`, `LmrBgCloud`, `LmrBgLights` or `LmrBgPond`. */
import type { PluginClass } from '../../src/divine-mode/plugin';
import type { LmrBgCloud } from '../../src/divine-mode/plugins/background/light-canvas-backgrounds';
import { pause } from '../../src/kernel/pause';

export async function showAskedBackground(): Promise<void> {
  const name = new URLSearchParams(location.search).get('background');
  if (!name) return;
  const manager = () => window.DivineModeManagerEarly?.PluginManager;
  // The page starts its chosen backgrounds first, the lights among the last.
  while (!manager()?.isActive('floating-light-points')) await pause(200);
  await pause(200);
  const plugins = manager()!;
  await plugins.switchPluginByType('background');
  if (name === 'particles') {
    const cloud: PluginClass = Reflect.get(window, 'VolumetricCloudBackgroundPlugin');
    plugins.register(cloud);
    await plugins.activate(cloud.meta.name);
    return;
  }
  const canvas = window.mountDivineLayer!(document.createElement('canvas'), -1);
  const { start, resize } = (Reflect.get(window, name) as typeof LmrBgCloud).create(canvas);
  addEventListener('resize', resize);
  start();
}
