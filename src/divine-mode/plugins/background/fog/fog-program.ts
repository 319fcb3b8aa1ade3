/** The fog's two programs. The shell's own renderer draws the same ones. */
import { VALUE_NOISE } from '../../../../engine3d/shader-quad';

/**
 * Corners arrive in clip space already. The renderer passes one triangle, (-1, -1), (3, -1), (-1,
 * 3), which covers the whole view without a seam.
 */
export const FOG_VERT = 'attribute vec2 aPos; void main() { gl_Position = vec4(aPos, 0.0, 1.0); }';

/**
 * `P` is `uv` widened by the aspect ratio, so the noise isn't stretched. `A` and `B` lower the
 * sampled y as time goes on, which makes the pattern rise, at two speeds. `fold` is sampled a
 * second time at a place shifted by its first value, and this bends the folds. The weights in
 * `fbm2` add up to 1, so it keeps the range of `noise`. Density becomes cover through `1 -
 * exp(-d)`, capped at 0.90: at least a tenth of the ground shows through. The output is opaque.
 */
export const FOG_FRAG = `
precision highp float;
uniform float time, uPreset;
uniform vec2 uRes;
uniform vec3 pageColor, mistColor;

float hash(vec2 p) {
  vec2 q = fract(p * vec2(0.1031, 0.1030));
  q += dot(q, q.yx + 33.33);
  return fract((q.x + q.y) * q.x);
}
${VALUE_NOISE}
float fbm2(vec2 p) { return 0.48 * noise(p) + 0.30 * noise(2.10 * p) + 0.22 * noise(4.20 * p); }

void main() {
  vec2 uv = gl_FragCoord.xy / max(uRes, 1.0);
  vec2 P = vec2(uv.x * uRes.x / max(uRes.y, 1.0), uv.y);
  vec2 A = vec2(0.099, -0.58) * time, B = vec2(-0.058, -0.32) * time;

  float wide = fbm2(2.232 * P + B);
  float fold = fbm2(3.10 * P + A);
  fold = fbm2(3.10 * P + A + (fold - 0.5) * 0.26);
  float small = fbm2(4.278 * P + B + vec2(2.3, 0.9));
  float born = fbm2(3.472 * P + A);
  float n = mix(born, 0.34 * wide + 0.40 * fold + 0.26 * small, smoothstep(0.10, 0.44, uv.y));
  n = clamp((n - 0.5) * 2.15 + 0.5, 0.0, 1.0);
  float mid = fbm2(6.665 * P + B) - 0.5;
  float fine = fbm2(10.54 * P + 1.4 * A) - 0.5;
  float finer = noise(14.26 * P + 1.6 * B);

  float topMask = pow(max(1.0 - smoothstep(0.54, 1.0, uv.y), 0.0), 0.70);
  float nBot = fbm2(vec2(2.20 * uv.x + 0.07 * time, 1.70 + 0.055 * time) + 0.22 * B);
  float nBotFine = noise(vec2(3.40 * uv.x - 0.048 * time, 0.92 + 0.038 * time));
  float bottomEdge = 0.18 + 0.10 * (nBot - 0.5) + 0.05 * (nBotFine - 0.5);
  float botMask = smoothstep(bottomEdge, bottomEdge + 0.32, uv.y);
  float botLift = smoothstep(0.0, 0.30, uv.y);
  float envelope = pow(clamp(topMask * botMask, 0.0, 1.0), mix(0.70, 0.85, smoothstep(0.0, 0.34, uv.y)));
  float densEnv = max(envelope, botLift * (0.14 + 0.20 * born));
  float loBlend = max(envelope, botLift * 0.42);

  float nFull = clamp(n + 0.40 * mid + 0.42 * fine + 0.22 * (finer - 0.5), 0.0, 1.0);
  nFull = mix(nFull, 0.52, 0.02 * smoothstep(0.72, 0.95, uv.y));
  float wisp = clamp(1.0 - exp(-2.40 * (0.22 + 0.84 * nFull) * densEnv), 0.0, 1.0);
  wisp = clamp(wisp * (1.0 + 0.48 * mid + 0.70 * fine + 0.44 * (finer - 0.5)), 0.0, 0.90);

  vec3 facet = normalize(vec3(small - fold, 0.48, fold - wide));
  float nl = clamp(dot(facet, normalize(vec3(-0.32, 0.84, 0.42))), 0.0, 1.0);
  nl = clamp(nl + 0.40 * mid, 0.0, 1.0);
  vec3 hi = mistColor * mix(0.96, 1.12, nl), sh = mistColor * mix(0.55, 0.85, 1.0 - nl);
  vec3 fogCol = mix(sh, hi, nFull) * (0.88 + 0.24 * finer);
  vec3 lo = mix(pageColor * 0.34, mix(pageColor, mistColor, 0.20), loBlend);
  gl_FragColor = vec4(mix(lo, fogCol, wisp), 1.0);
}`;
