/** Three flames in one small rectangle over the hearth, and the sparkles that rise into them. */
import type { Engine3d } from '../../../../engine3d/engine3d-loader';
import { SINE_HASH, VALUE_NOISE } from '../../../../engine3d/shader-quad';
import { wantsStillness } from '../../../page-marks';
import { between, block, pixelRatio, repeat, runFrames, type StageLayer } from '../shared/stage-layer';

/**
 * The centres of the flames as shares of the width, the same three that `main` in the shader draws
 * at. Sparkles rise from these, so the two lists have to change together.
 */
const FLAMES = [0.35, 0.5, 0.65];
/**
 * `max` joins the flames where they overlap, so `f` stays within 0 to 1 where a sum would
 * overshoot and burn out the colour. The offsets 0, 2 and 4 keep them from swaying in step. A
 * flame ends where `abs(dx + sway)` reaches 1 / 1.3 = 0.77, about 0.38 of the width from its
 * centre. The glow sets in above an `f` of 0.95.
 */
const FIRE_FRAG = `
precision highp float;
uniform float time;
varying vec2 vUv;
${SINE_HASH}${VALUE_NOISE}
float fbm(vec2 p) { return 0.5 * noise(p) + 0.25 * noise(2.0 * p) + 0.125 * noise(4.0 * p) + 0.0625 * noise(8.0 * p); }
float flame(float cx, float o, float y) {
  float dx = 2.0 * (vUv.x - cx);
  float sway = 0.1 * sin(6.28 * fbm(vec2(2.0 * dx, 3.0 * y + 0.2 * time + o)) + 0.8 * time + o);
  float pulse = 0.7 + 0.3 * sin(6.28 * fbm(vec2(3.0 * dx, 4.0 * y + 0.6 * time + o)) + 1.2 * time + o);
  return smoothstep(0.0, 0.3, y) * (1.0 - smoothstep(0.7, 1.0, y)) * max(0.0, 1.0 - 1.3 * abs(dx + sway)) * pulse;
}
void main() {
  float y = 1.0 - vUv.y;
  float f = max(flame(0.35, 0.0, y), max(flame(0.5, 2.0, y), flame(0.65, 4.0, y)));
  vec3 orange = vec3(1.0, 0.5, 0.0);
  vec3 colour = y < 0.3 ? mix(vec3(0.8, 0.2, 0.0), orange, y / 0.3) : mix(orange, vec3(1.0, 0.9, 0.3), (y - 0.3) / 0.7);
  float glow = 0.5 * smoothstep(0.95, 1.0, f);
  gl_FragColor = vec4(colour * (f + glow), 0.9 * f + 0.3 * glow);
}`;

function createSparkle(container: HTMLElement, centerX: number, distance: number): void {
  const size = between(1, 3);
  const sparkle =
    block(`position: absolute; bottom: 0; left: ${centerX + between(-15, 15)}px; width: ${size}px;
    height: ${size}px; border-radius: 50%; background: #fde36e; box-shadow: 0 0 6px #fde36e, 0 0 12px #fde36e99`);
  sparkle.className = 'divine-fireplace-sparkle';
  container.append(sparkle);
  const stop = (offset: number, opacity: number, rise: number, scale: number) => ({
    offset,
    opacity,
    transform: `translateY(${-rise}px) scale(${scale})`,
    easing: 'ease-out',
  });
  // It brightens in place for the first tenth, climbs until nine tenths, then shrinks and fades at
  // the top.
  const stops = [
    stop(0, 0, 0, 0.5),
    stop(0.1, 1, 0, 1),
    stop(0.9, 1, distance, 0.8),
    stop(1, 0, distance, 0.3),
  ];
  // `forwards` holds the last, invisible stop until the element is removed; without it the dot
  // could show again at the bottom for a moment.
  sparkle.animate(stops, { duration: between(1500, 2500), fill: 'forwards' }).onfinish = () =>
    sparkle.remove();
}

/** Answers with how to put it out. `onLost` is called when the system takes the context away. */
export function lightFire(
  engine: Engine3d,
  layer: StageLayer,
  container: HTMLElement,
  onLost: () => void,
): () => void {
  const camera = { width: 0.2 * layer.size.width, height: 0.15 * layer.size.height };
  const { width, height } = camera;
  // The top is drawn by lot once for each fire, and shared by canvas and sparkles so that they
  // stay aligned.
  const place = `position: absolute; left: 40%; top: ${between(60, 70)}%; width: ${width}px`;
  const mesh = { width, height, fragment: FIRE_FRAG, uniforms: { time: 0 } };
  const renderer = new engine.Renderer({ antialias: true, powerPreference: 'high-performance' });
  const frame = () => {
    // Time goes by frames and not by the clock: sixty frames add 0.48.
    mesh.uniforms.time += 0.008;
    renderer.render([mesh], camera);
  };
  // Nobody else holds the renderer yet, so a failure here has to dispose of it before the error
  // goes on. Where stillness is wanted, this first frame is the whole fire.
  try {
    renderer.setSize(width, height, pixelRatio());
    frame();
  } catch (error) {
    renderer.dispose();
    throw error;
  }
  renderer.canvas.style.cssText = `${place}; height: ${height}px`;
  renderer.canvas.addEventListener('webglcontextlost', onLost);
  // Same top as the canvas but twice its height: a sparkle starts one canvas height below the
  // flames, and its rise of one to two heights ends between their lower and upper edge.
  const sparkles = block(`${place}; height: ${2 * height}px; overflow: hidden`, 'divine-fireplace-sparkles');
  container.append(renderer.canvas, sparkles);

  const emitter = (x: number, at: number) => () =>
    repeat(at * 500 + between(0, 1000), () => {
      // `left` is a fraction, so 0.4 makes one sparkle and 1.4 makes two.
      for (let left = between(0, 2); left > 0; left--)
        createSparkle(sparkles, x * width, height * between(1, 2));
      return between(1000, 3000);
    });
  const motions = wantsStillness() ? [] : [() => runFrames(frame), ...FLAMES.map(emitter)];
  const stops = motions.map(start => layer.whileShown(start));
  // The loops stop first, so that no frame reaches a disposed renderer. The listener goes before
  // `dispose`, so a loss of the context that comes with it isn't reported as the system's.
  return () => {
    for (const stop of stops) stop();
    sparkles.remove();
    renderer.canvas.removeEventListener('webglcontextlost', onLost);
    renderer.dispose();
  };
}
