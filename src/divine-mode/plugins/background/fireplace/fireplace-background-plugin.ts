/*
 * Shows a picture of a hearth with a drawn fire on it, while the base class is told which sound to
 * loop. `build` puts up the picture and an empty container at once; the fire follows when the
 * engine is there. `putOut` belongs to the fire that burns, and is used up before another is lit.
 * A resize or a lost context leads to a new fire after a delay.
 */
import { getEngine3d, loadEngine3d } from '../../../../engine3d/engine3d-loader';
import { backgroundMeta, imageVersion } from '../shared/layer-plugin';
import { SoundingPlugin } from '../shared/loop-sound';
import { block, coverPicture, RECOVERY_MS, StageLayer } from '../shared/stage-layer';
import { lightFire } from './fire';

const RESIZE_MS = 200;

export class FireplaceBackgroundPlugin extends SoundingPlugin {
  static override meta = backgroundMeta('fireplace-background', '壁炉背景效果插件，温暖的壁炉火焰');
  protected readonly sound = { path: '/sound/fireplace-loop-original-noise.mp3', tag: '[Fireplace]' };
  private putOut: (() => void) | null = null;
  private callOffRelight?: () => void;

  protected build(): void {
    const layer = (this.layer = new StageLayer('divine-fireplace-layer'));
    // Held at the hearth, so that it stays under the fire when the stage is turned.
    const picture = block(
      `position: absolute; inset: 0; background: #1a0f0c ${coverPicture('/images/bilu.jpg', '50% 72%')}`,
    );
    const container = block('position: absolute; inset: 0', 'divine-fireplace-fire-container');
    layer.element.append(picture, container);
    // The fire takes its size from the layer when it is lit, so a new size needs a new fire.
    layer.onResize(() => this.relight(RESIZE_MS, layer, container));
    void this.createFireEffect(layer, container);
  }

  override cleanup(): void {
    this.cleanupFireEffect();
    super.cleanup();
  }

  /** Picture and sound don't wait for the fire, and stay without it. */
  async createFireEffect(layer: StageLayer, container: HTMLElement): Promise<void> {
    try {
      if (!getEngine3d()) await loadEngine3d();
      // While the engine loaded, the plugin may have been given another layer; a fire for the old
      // one would burn unseen.
      if (layer !== this.layer) return;
      this.cleanupFireEffect();
      this.putOut = lightFire(getEngine3d()!, layer, container, () => {
        // Puts out what is left of the lost fire at once, and waits before asking for a new
        // context.
        this.cleanupFireEffect();
        this.relight(RECOVERY_MS, layer, container);
      });
    } catch (error) {
      console.error('[Fireplace] 创建火焰效果失败:', error);
    }
  }

  getImageVersion(): number {
    return imageVersion('img_fireplace_bilu', 'FireplaceImageVersion');
  }

  /** Each fire costs a context and a program, so a run of changes makes one. */
  private relight(ms: number, layer: StageLayer, container: HTMLElement): void {
    this.callOffRelight?.();
    this.callOffRelight = layer.afterShownFor(ms, () => void this.createFireEffect(layer, container));
  }

  cleanupFireEffect(): void {
    this.putOut?.();
    this.putOut = null;
  }
}
