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
  private life = new AbortController();

  protected build(manager: DivineModeManager, context: DivinePluginContext): void {
    const colour = (this.baseColor = baseColourOf(manager, context));
    manager.createFloatingLightPoints(colour);
    // Read after the call above, because that is what is relied on to have made the container.
    const layer = manager.divineLightPointsContainer!;
    // A closed player keeps its plugins, but leaves their layers no box.
    const settle = () => {
      const isShown = layer.clientWidth > 0 && !document.hidden;
      // The manager's colour comes first, since it may have changed since `build`; `colour` is the
      // fallback.
      if (isShown) manager.createFloatingLightPoints(manager.divineBaseColor || colour);
      else if (layer.isConnected) manager.clearTimer('lightGenerationInterval');
    };
    const observer = new ResizeObserver(settle);
    observer.observe(layer);
    // An aborted controller can't be used again, so each build takes a new one. Its signal ends
    // both the observer and the listener.
    this.life = new AbortController();
    const { signal } = this.life;
    signal.addEventListener('abort', () => observer.disconnect());
    document.addEventListener('visibilitychange', settle, { signal });
    // A hidden page isn't rendered, so the observer would not report yet.
    if (document.hidden) settle();
  }

  cleanup(manager?: DivineModeManager): void {
    this.life.abort();
    manager?.removeFloatingLightPoints();
  }
}
