/*
 * Fills the stage with a pond picture and names the loop that the inherited code plays beside it.
 * The base class calls build on activation, after clearing the previous layer, and then ties the
 * sound to the new one.
 */
import { wantsStillness } from '../../page-marks';
import { backgroundMeta, imageVersion } from './shared/layer-plugin';
import { SoundingPlugin } from './shared/loop-sound';
import { StageLayer } from './shared/stage-layer';

const MOVING = '/images/hetang.gif';
const STILL = '/images/hetang.png';

export class PondBackgroundPlugin extends SoundingPlugin {
  static override meta = backgroundMeta('pond-background', '夏日荷塘背景效果插件，宁静的荷塘景色');
  protected readonly sound = { path: '/sound/chanming.mp3', tag: '[Pond]' };

  protected build(): void {
    const picture = Object.assign(new Image(), {
      alt: '',
      src: window.resolveZanferAsset!(wantsStillness() ? STILL : MOVING),
    });
    picture.style.cssText =
      'position: absolute; top: 0; left: 0; width: 100%; height: 100%; object-fit: cover';
    const showStill = () => (picture.src = window.resolveZanferAsset!(STILL));
    // Falls back to the still picture when loading fails. With once, a failure of the still
    // picture itself does not set off another attempt.
    picture.addEventListener('error', showStill, { once: true });
    this.layer = new StageLayer('divine-pond-layer');
    this.layer.element.style.background = '#12383a';
    this.layer.element.append(picture);
  }

  getImageVersion(): number {
    return imageVersion('img_pond_hetang', 'PondImageVersion');
  }
}
