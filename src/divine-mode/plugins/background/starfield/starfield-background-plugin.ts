/** 静谧星空: a night picture, the shower's tint, and the stars over both. */
import { clamp } from '../../../../kernel/clamp';
import { glyph } from '../../../glyph';
import { putStyle } from '../../../style-element';
import type { SpecialEffectConfig } from '../effect-button';
import { backgroundMeta } from '../shared/layer-plugin';
import { SoundingPlugin } from '../shared/loop-sound';
import { coverPicture, StageLayer } from '../shared/stage-layer';
import { type Glowing, LmrStarfieldGlow } from './glow';
import { Meteors } from './meteors';
import { createStar, generateStars, STAR_RULES } from './stars';

export class StarfieldBackgroundPlugin extends SoundingPlugin implements Glowing {
  static override meta = backgroundMeta('starfield-background', '星空背景效果插件，细腻美观的星空');
  protected readonly sound = { path: '/sound/xiaye.mp3', tag: '[Starfield]' };

  override specialEffectConfig: SpecialEffectConfig = {
    buttonId: 'divine-starfield-meteor-shower-btn',
    title: '流星雨',
    icon: glyph('star'),
    onClick: () => this.toggleMeteorShower(),
    getActiveState: () => this.isMeteorShowerActive,
    getProgress: () => this.meteors?.getProgress() ?? 0,
    defaultBottom: 175,
    defaultLeft: 10,
  };
  meteors: Meteors | null = null;
  glow: Glowing['glow'] = null;
  glowIntensity = 0;
  private readonly dynamicStars: HTMLElement[] = [];
  private grounds: { remove(): void }[] = [];

  get isMeteorShowerActive(): boolean {
    return this.meteors?.isShower ?? false;
  }

  /**
   * Three layers stack by z-index: picture at -4, tint at -3, stars and meteors at -2. The sky
   * becomes this.layer, while the rest goes into grounds for cleanup to remove.
   */
  protected build(): void {
    const photograph = new StageLayer('divine-starfield-background-image', -4);
    photograph.element.style.background = `#070d1c ${coverPicture('/background/996.jpg', '50% 72%')}`;
    const tint = new StageLayer('divine-starfield-background-color', -3);
    this.grounds = [photograph, tint, putStyle('divine-starfield-animation', STAR_RULES)];
    const sky = (this.layer = new StageLayer('divine-starfield-layer', -2));
    sky.element.append(...generateStars(sky.size));
    // Stars sit at percentages and move with the layer by themselves, so just the buttons need
    // placing again. The number of stars stays as it was built.
    sky.onResize(() => {
      this.specialEffectManager?.updateButtonPosition();
      this.audioToggleManager?.updateButtonPosition();
    });
    // Called at both ends of a shower. The button is refreshed either way, but the glow and the
    // added stars are dropped only when the shower has ended.
    this.meteors = new Meteors(sky, tint.element, () => {
      this.specialEffectManager?.updateButtonState();
      if (this.isMeteorShowerActive) return;
      this.cleanupGlowEffect();
      this.removeDynamicStars();
    });
  }

  override cleanup(): void {
    super.cleanup();
    this.cleanupGlowEffect();
    this.removeDynamicStars();
    // Splicing empties the list while it is walked, so a second cleanup finds nothing left to
    // remove.
    for (const ground of this.grounds.splice(0)) ground.remove();
    // From here the shower reads as inactive with progress 0, and toggling does nothing until the
    // next build.
    this.meteors = null;
  }

  toggleMeteorShower(): void {
    if (this.isMeteorShowerActive) this.meteors?.stopMeteorShower();
    else this.meteors?.startMeteorShower();
  }

  addDynamicStars(count: number): void {
    // Without a layer the loop ends at once and no star is made.
    for (let made = 0; this.layer && made < count; made++)
      this.dynamicStars.push(this.layer.element.appendChild(createStar()));
  }

  removeDynamicStars(count = Infinity): void {
    // Takes the newest first: with 8 stars and a count of 3 the splice starts at index 5. The
    // default Infinity gives minus Infinity, which the maximum lifts to 0, so the whole list goes.
    for (const star of this.dynamicStars.splice(Math.max(0, this.dynamicStars.length - count))) star.remove();
  }

  /**
   * Zero tears the glow down, an existing glow is redrawn at the new strength, and otherwise one
   * is requested without waiting for it. The strength is stored first, so it is in place when the
   * glow's code runs.
   */
  updateGlowIntensity(intensity: number): void {
    this.glowIntensity = clamp(intensity, 0, 1);
    if (!this.glowIntensity) this.cleanupGlowEffect();
    else if (this.glow) this.glow.draw?.();
    else void LmrStarfieldGlow.createGlowEffect(this);
  }

  /**
   * Can be called with no glow present. The strength goes back to 0 with it.
   */
  cleanupGlowEffect(): void {
    this.glow?.remove?.();
    this.glow = null;
    this.glowIntensity = 0;
  }
}
