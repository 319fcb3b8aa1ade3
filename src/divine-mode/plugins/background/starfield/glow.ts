/** A lattice of fine specks over the sky, for a caller that asks for it. */
import { getEngine3d, loadEngine3d } from '../../../../engine3d/engine3d-loader';
import { SINE_HASH } from '../../../../engine3d/shader-quad';
import { probe } from '../../../../kernel/probe';
import { StageLayer } from '../shared/stage-layer';

const GLOW_FRAGMENT_SHADER = `
precision highp float;
uniform float intensity;
varying vec2 vUv;
${SINE_HASH}
void main() {
  vec2 p = 60.0 * vUv;
  vec2 jitter = 0.02 * (vec2(hash(p + vec2(1.0, 0.0)), hash(p + vec2(0.0, 1.0))) - 0.5);
  float light = step(0.4, hash(p)) * 1.5 * (1.0 - smoothstep(0.0, 0.03, length(fract(p) - 0.5 - jitter))) * intensity;
  gl_FragColor = vec4(vec3(min(4.0 * light, 8.0)), min(light, 0.8));
}`;

export interface Glowing {
  glowIntensity: number;
  /** Set while the glow is being built, too. */
  glow: { draw?(): void; remove?(): void } | null;
  cleanupGlowEffect(): void;
}

/** The picture depends on the strength alone, so it is drawn when that or the stage changes, and not every frame. */
async function createGlowEffect(plugin?: Glowing): Promise<void> {
  if (!plugin) return probe('divine.glow', { reason: 'no-ctx' });
  if (plugin.glow) return;
  const glow: Glowing['glow'] = (plugin.glow = {});
  try {
    await loadEngine3d();
    if (plugin.glow !== glow) return;
    const { Renderer, perspectiveCamera } = getEngine3d()!;
    const renderer = new Renderer({ antialias: false, powerPreference: 'high-performance' });
    const layer = new StageLayer('divine-meteor-glow-effect', 0);
    const mesh = { width: 2000, height: 2000, fragment: GLOW_FRAGMENT_SHADER, uniforms: { intensity: 0 } };
    renderer.canvas.style.cssText = 'width: 100%; height: 100%; image-rendering: pixelated';
    layer.element.append(renderer.canvas);
    glow.remove = () => {
      layer.remove();
      renderer.dispose();
    };
    glow.draw = () => {
      const { width, height } = layer.size;
      mesh.uniforms.intensity = plugin.glowIntensity;
      renderer.setSize(width, height, 0.5);
      renderer.render([mesh], perspectiveCamera(75, width / height, 800));
    };
    layer.onResize(glow.draw);
    glow.draw();
  } catch (error) {
    console.error('[Starfield] 创建炫光特效失败:', error);
    if (plugin.glow === glow) plugin.cleanupGlowEffect();
  }
}

export const LmrStarfieldGlow = { createGlowEffect };
