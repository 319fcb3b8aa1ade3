/** Starts and stops the manager's rising lights. */
import type { DivineModeManager } from '../../manager';
import type { DivinePluginContext } from '../../plugin';
import { backgroundMeta, baseColourOf, LayerPlugin } from './shared/layer-plugin';

export class FloatingLightPointsPlugin extends LayerPlugin {
  static override meta = backgroundMeta(
    'floating-light-points',
    '梦幻气泡效果插件，实现向上飘动的小亮点效果',
  );

  baseColor: string | null = null;
  private observer: ResizeObserver | null = null;

  protected build(manager: DivineModeManager, context: DivinePluginContext): void {
    const colour = (this.baseColor = baseColourOf(manager, context));
    manager.createFloatingLightPoints(colour);
    const layer = manager.divineLightPointsContainer!;
    // A closed player keeps its plugins, but leaves their layers no box.
    this.observer = new ResizeObserver(() => {
      if (layer.clientWidth) manager.createFloatingLightPoints(manager.divineBaseColor || colour);
      else if (layer.isConnected) manager.clearTimer('lightGenerationInterval');
    });
    this.observer.observe(layer);
  }

  cleanup(manager?: DivineModeManager): void {
    this.observer?.disconnect();
    manager?.removeFloatingLightPoints();
  }
}
