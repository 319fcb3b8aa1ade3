/** The fog on a canvas of its owner's. Knows nothing of plugins, so the stand-in shell draws with it too. */
import { createQuad, openContext, type Quad, releaseContext } from '../../../../engine3d/shader-quad';
import { FOG_FRAG, FOG_VERT } from './fog-program';
import { type FogTheme, mistColour, pageColour } from './fog-theme';

export const FOG_COMBO = 6;
/** Buffer pixels for one CSS pixel, on any screen: fog has no edges that would show it. */
export const RENDER_SCALE_LO = 0.4;
const TIME_PER_SEC = 0.035 / 0.033;
const TRIANGLE = [-1, -1, 3, -1, -1, 3];

export class FogRenderer {
  readonly gl: WebGLRenderingContext;
  shaderTime = 0;
  private readonly quad: Quad;

  /** Throws a `ShaderError` where it cannot draw. */
  constructor(readonly canvas: HTMLCanvasElement) {
    this.gl = openContext(canvas, { alpha: false, antialias: false, preserveDrawingBuffer: false });
    try {
      this.quad = createQuad(this.gl, FOG_VERT, FOG_FRAG, TRIANGLE);
    } catch (error) {
      this.release();
      throw error;
    }
  }

  resize(cssW: number, cssH: number): void {
    this.canvas.width = Math.max(1, Math.floor(cssW * RENDER_SCALE_LO));
    this.canvas.height = Math.max(1, Math.floor(cssH * RENDER_SCALE_LO));
  }

  /** `seconds` have gone by since the last frame. */
  draw(theme: FogTheme, seconds = 0): void {
    const { gl, canvas } = this;
    const pageColor = pageColour(theme);
    this.shaderTime += seconds * TIME_PER_SEC;
    gl.clearColor(...pageColor, 1);
    gl.clear(gl.COLOR_BUFFER_BIT);
    this.quad.draw({
      time: this.shaderTime,
      uRes: [canvas.width, canvas.height],
      pageColor,
      mistColor: mistColour(theme),
      uPreset: FOG_COMBO,
    });
  }

  release(): void {
    releaseContext(this.gl);
  }
}
