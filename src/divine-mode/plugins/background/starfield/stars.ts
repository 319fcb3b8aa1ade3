/** Stars and the rules that move them and the meteors: no script runs for a frame. */
import type { StageSize } from '../../../stage';
import { between, block } from '../shared/stage-layer';

/**
 * The first and last frames are equal, so the endless loop has no jump. While it runs, its opacity
 * overrides the one createStar sets inline, which shows during the delay and where motion is
 * reduced.
 */
const twinkle = (name: string, least: number, most: number, scale: number) =>
  `@keyframes ${name} { 0%, 100% { opacity: ${least}; transform: scale(1) } 50% { opacity: ${most}; transform: scale(${scale}) } }`;
/**
 * The shadows grow with the star: a large one of 2px has a white blur of 2px and a fainter one of
 * 4px.
 */
const size = (name: string, px: number, halo: number, animation: string) =>
  `.divine-star.size-${name} { width: ${px}px; height: ${px}px; animation: ${animation} ease-in-out infinite;
    box-shadow: 0 0 ${px}px #fff, 0 0 ${2 * px}px rgba(255, 255, 255, ${halo}) }`;

/**
 * The tiny override must follow the rule built by size, since both have the same specificity and
 * the later wins. In shootingStar the transform stands only at 0% and 100%, so the flight is one
 * even line while opacity changes in between. The meteor variables and the real duration come
 * inline from createSingleMeteor.
 */
export const STAR_RULES = `
${twinkle('starTwinkle', 0.3, 1, 1.2)}
${twinkle('starTwinkleSlow', 0.4, 0.9, 1.15)}
${twinkle('starTwinkleFast', 0.2, 0.8, 1.3)}
.divine-star { position: absolute; border-radius: 50%; background: #fff }
${size('large', 2, 0.5, 'starTwinkleSlow 3s')}
${size('medium', 1.5, 0.4, 'starTwinkle 2s')}
${size('small', 1, 0.3, 'starTwinkleFast 1.5s')}
${size('tiny', 0.5, 0, 'starTwinkleFast 1s')}
.divine-star.size-tiny { background: #fff9; box-shadow: 0 0 0.5px #fffc }
@media (prefers-reduced-motion: reduce) { .divine-star { animation: none !important } }
.divine-shooting-star { position: absolute; width: 2px; height: 120px; transform-origin: top center; opacity: 0;
  visibility: hidden; animation: shootingStar 3s linear forwards;
  background: linear-gradient(var(--meteor-gradient-angle), #ffffffe6, #ffffffb3 20%, #fff6 50%, #ffffff1a 80%, #fff0) }
@keyframes shootingStar {
  0% { opacity: 0; visibility: hidden; transform: translate(0, 0) rotate(var(--meteor-angle)) }
  1% { opacity: 0; visibility: visible }
  10%, 90% { opacity: 1 }
  99% { opacity: 0 }
  100% { opacity: 0; visibility: hidden;
    transform: translate(var(--meteor-move-x), var(--meteor-move-y)) rotate(var(--meteor-angle)) }
}`;

/**
 * Both bounds are percentages of the layer's height. One random number picks the size: half are
 * tiny, 30% small, 15% medium and 5% large, so 0.82 gives a medium star. The random delay keeps
 * stars of one size from twinkling in step.
 */
export function createStar(top = 0, bottom = 100): HTMLElement {
  const lot = Math.random();
  const star = block(`left: ${between(0, 100)}%; top: ${between(top, bottom)}%;
    animation-delay: ${between(0, 3)}s; opacity: ${between(0.6, 1)}`);
  star.className = `divine-star size-${lot < 0.5 ? 'tiny' : lot < 0.8 ? 'small' : lot < 0.95 ? 'medium' : 'large'}`;
  return star;
}

/** The whole sky, and two denser bands. */
export function generateStars({ width, height }: StageSize): HTMLElement[] {
  // Density is stars per square pixel of the band. On 1000 by 800 the bands give about 480, 288
  // and 144 stars. The two narrow bands lie over the full one, so their stars add to those already
  // there.
  const band = (top: number, bottom: number, density: number) =>
    Array.from({ length: Math.floor(((width * height * (bottom - top)) / 100) * density) }, () =>
      createStar(top, bottom),
    );
  return [...band(0, 100, 0.0006), ...band(0, 30, 0.0012), ...band(65, 80, 0.0012)];
}
