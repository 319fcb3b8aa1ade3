/** Our 3D layer: rectangles at the origin, each under a program of its own, seen from straight ahead. */
import { createQuad, openContext, type Quad, releaseContext, type Uniforms } from './shader-quad';

export const REVISION = '1';

const CORNERS = [-1, -1, 1, -1, -1, 1, 1, 1];
const VERTEX = `attribute vec2 aPos; uniform vec2 uReach; varying vec2 vUv;
void main() { vUv = aPos * 0.5 + 0.5; gl_Position = vec4(aPos * uReach, 0.0, 1.0); }`;

/** How much it sees of the plane through the origin. */
export interface Camera {
  width: number;
  height: number;
}

export interface Mesh {
  width: number;
  height: number;
  /** Gets the place in the rectangle as `vUv`. Its colour is added to the canvas, weighted by its alpha. */
  fragment: string;
  uniforms: Uniforms;
}

export function perspectiveCamera(degrees: number, aspect: number, distance: number): Camera {
  const height = 2 * distance * Math.tan((degrees * Math.PI) / 360);
  return { width: height * aspect, height };
}

export class Renderer {
  readonly canvas = document.createElement('canvas');
  private readonly gl: WebGLRenderingContext;
  private readonly quads = new Map<Mesh, Quad>();

  constructor(options: WebGLContextAttributes) {
    this.gl = openContext(this.canvas, { alpha: true, ...options });
    this.gl.enable(this.gl.BLEND);
    this.gl.blendFunc(this.gl.SRC_ALPHA, this.gl.ONE);
  }

  setSize(width: number, height: number, ratio: number): void {
    this.canvas.width = Math.max(1, Math.floor(width * ratio));
    this.canvas.height = Math.max(1, Math.floor(height * ratio));
  }

  render(scene: Mesh[], camera: Camera): void {
    this.gl.clear(this.gl.COLOR_BUFFER_BIT);
    for (const mesh of scene) {
      if (!this.quads.has(mesh)) this.quads.set(mesh, createQuad(this.gl, VERTEX, mesh.fragment, CORNERS));
      const uReach = [mesh.width / camera.width, mesh.height / camera.height];
      this.quads.get(mesh)!.draw({ ...mesh.uniforms, uReach });
    }
  }

  dispose(): void {
    for (const quad of this.quads.values()) quad.dispose();
    releaseContext(this.gl);
    this.canvas.remove();
  }
}
