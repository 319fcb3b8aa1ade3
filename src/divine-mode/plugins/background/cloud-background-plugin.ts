/** 纯色渐变: a wash of the work's colour under six blurred clouds. Style rules move them. */
import type { DivineModeManager } from '../../manager';
import type { DivinePluginContext } from '../../plugin';
import { putStyle } from '../../style-element';
import { backgroundMeta, baseColourOf, LayerPlugin } from './shared/layer-plugin';
import { block, StageLayer } from './shared/stage-layer';

/** A path lists its points: x and y in pixels, scale, and a share of the cloud's opacity. */
// biome-ignore format: a table
const CLOUDS = [
  { x: 50, y: 40, size: 150, opacity: 0.35, duration: 30, delay: 0, path: '0 0 1 1,0 0 1 1.1,0 0 1 1,0 0 1 .95,0 0 1 1' },
  { x: 25, y: 20, size: 15, opacity: 0.25, duration: 25, delay: 0,
    path: '0 0 1 .6,2 -8 1.05 1,4 -12 1.08 1.1,2 -6 1.03 .9,0 0 1 .7,-2 4 .98 .5,0 8 .95 .6,0 0 1 .6' },
  { x: 50, y: 16, size: 14, opacity: 0.22, duration: 28, delay: 5,
    path: '0 0 1 .5,3 5 1.02 .7,6 10 1.05 1,4 8 1.03 1.05,2 4 1 .9,-1 -2 .98 .7,-2 -4 .96 .6,0 0 1 .5' },
  { x: 75, y: 22, size: 14, opacity: 0.24, duration: 26, delay: 10,
    path: '0 0 1 .6,-3 -6 1.03 .8,-5 -10 1.06 1,-3 -8 1.04 1.08,-1 -4 1.01 .85,1 2 .99 .65,2 4 .97 .55,0 0 1 .6' },
  { x: 30, y: 55, size: 24, opacity: 0.23, duration: 27, delay: 3,
    path: '0 0 1 .55,4 -5 1.04 .75,7 -9 1.07 .95,5 -7 1.05 1.1,2 -3 1.02 .88,-1 1 .98 .68,-3 3 .96 .58,0 0 1 .55' },
  { x: 50, y: 52, size: 22, opacity: 0.21, duration: 24, delay: 8,
    path: '0 0 1 .58,-4 6 1.02 .78,-7 11 1.05 .98,-5 9 1.03 1.12,-2 5 1 .87,1 -1 .97 .67,3 -3 .95 .57,0 0 1 .58' },
];
type Cloud = (typeof CLOUDS)[number];

/**
 * The animation is set inline on each cloud, so the rule for reduced motion needs `!important` to
 * win. The clouds then stand still at their own opacity.
 */
const RULES = `.divine-smoke-cloud { position: absolute; border-radius: 50%; transform: translate(-50%, -50%) }
.divine-smoke-cloud.layer-back { filter: blur(40px) }
.divine-smoke-cloud.layer-mid { filter: blur(30px) }
@media (prefers-reduced-motion: reduce) { .divine-smoke-cloud { animation: none !important } }`;

/**
 * Spreads the points of a path evenly over the run. The first cloud has five, at 0, 25, 50, 75 and
 * 100 percent, and its second stop has opacity 0.35 * 1.1 = 0.385. A path needs two points or
 * more, since one would divide by zero, and its last should equal its first or the cloud jumps at
 * each repeat.
 */
function generateCloudAnimation({ path, opacity }: Cloud, index: number): string {
  const stops = path.split(',').map((point, at, { length }) => {
    const [x, y, scale, share] = point.split(' ').map(Number);
    // A keyframe's transform replaces that of the style rule, so the centring by -50% has to be
    // repeated before the drift.
    return `${(at / (length - 1)) * 100}% { opacity: ${opacity * share!};
      transform: translate(-50%, -50%) translate(${x}px, ${y}px) scale(${scale}) }`;
  });
  return `@keyframes smokeDrift${index} { ${stops.join(' ')} }`;
}

/** The first is the wide one behind the others. */
function createSmokeCloudElement(
  { x, y, size, opacity, duration, delay }: Cloud,
  index: number,
  colour: string,
): HTMLElement {
  // The animation's name carries the index in `CLOUDS`, which must be the one given to
  // `generateCloudAnimation`. Until the delay is over, the inline opacity applies.
  const cloud = block(
    `left: ${x}%; top: ${y}%; width: ${size}%; height: ${index ? `${size}%` : '44.6vh'}; opacity: ${opacity};
    animation: smokeDrift${index} ${duration}s cubic-bezier(0.4, 0.1, 0.6, 0.9) ${delay}s infinite`,
    `smoke-cloud-${index}`,
  );
  cloud.className = `divine-smoke-cloud layer-${index ? 'mid' : 'back'}`;
  // The wide cloud's ellipse reaches three box widths to each side, so along its middle the colour
  // stays solid from edge to edge and it thins out only upward and downward.
  const solid = index ? `circle, ${colour} 45%` : `ellipse 300% 100%, ${colour} 35%`;
  cloud.style.background = `radial-gradient(${solid}, transparent 80%)`;
  return cloud;
}

/**
 * `build` puts up a layer and a style element, and `cleanup` takes both down again.
 */
export class CloudBackgroundPlugin extends LayerPlugin {
  static override meta = backgroundMeta('cloud-background', '云雾背景效果插件，实现细腻的云雾飘荡效果');

  private built: { remove(): void }[] = [];

  protected build(manager: DivineModeManager, context: DivinePluginContext): void {
    const colour = baseColourOf(manager, context);
    const layer = new StageLayer('divine-background-layer');
    // The colour lies at a quarter of its strength over the layer's black, which keeps the wash
    // dark even for a pale work.
    const base = Object.assign(block('position: absolute; inset: 0; opacity: 0.25'), {
      className: 'divine-cloud-base-layer',
    });
    base.style.background = colour;
    // The page may have a light colour of its own, and the words are white.
    layer.element.style.background = '#000';
    layer.darkenPage();
    layer.element.append(
      base,
      ...CLOUDS.map((cloud, index) => createSmokeCloudElement(cloud, index, colour)),
    );
    this.built = [
      layer,
      putStyle('divine-background-animation', CLOUDS.map(generateCloudAnimation).join('\n') + RULES),
    ];
  }

  cleanup(): void {
    // Emptying the list while removing makes a second call harmless and leaves it ready for the
    // next build.
    for (const part of this.built.splice(0)) part.remove();
  }
}
