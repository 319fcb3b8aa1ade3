/** One flat shape under one fragment program: all that the fog, the fire and the glow need of WebGL. */

export class ShaderError extends Error {
  constructor(
    readonly reason: 'no-webgl' | 'shader' | 'link',
    readonly log = '',
  ) {
    // The trim drops the space that an empty log would leave, so the message is then just the
    // reason.
    super(`${reason} ${log}`.trim());
  }
}

export type Uniforms = Record<string, number | readonly number[]>;

export function openContext(
  canvas: HTMLCanvasElement,
  options: WebGLContextAttributes,
): WebGLRenderingContext {
  // Older web views know the context only by its second name. Both calls give null where WebGL is
  // not to be had, which becomes a `no-webgl` error.
  const gl = canvas.getContext('webgl', options) ?? canvas.getContext('experimental-webgl', options);
  if (!gl) throw new ShaderError('no-webgl');
  return gl as WebGLRenderingContext;
}

/** A page gets only a few contexts, and a dropped canvas holds its own until it is collected. */
export function releaseContext(gl: WebGLRenderingContext): void {
  // Without the extension this does nothing, and the context stays until the canvas is collected.
  gl.getExtension('WEBGL_lose_context')?.loseContext();
}

function link(gl: WebGLRenderingContext, vertex: string, fragment: string): WebGLProgram {
  const shaders = [gl.createShader(gl.VERTEX_SHADER), gl.createShader(gl.FRAGMENT_SHADER)].map(
    (shader, at) => {
      if (!shader) throw new ShaderError('no-webgl');
      // Index 0 is the vertex shader and index 1 the fragment shader, in the order of the array
      // above.
      gl.shaderSource(shader, at ? fragment : vertex);
      gl.compileShader(shader);
      return shader;
    },
  );
  // Checked after both have compiled, so that the error carries the logs of both.
  if (!shaders.every(shader => gl.getShaderParameter(shader, gl.COMPILE_STATUS))) {
    throw new ShaderError('shader', shaders.map(shader => gl.getShaderInfoLog(shader) ?? '').join(' '));
  }
  const program = gl.createProgram();
  for (const shader of shaders) gl.attachShader(program, shader);
  gl.linkProgram(program);
  if (gl.getProgramParameter(program, gl.LINK_STATUS)) return program;
  throw new ShaderError('link', gl.getProgramInfoLog(program) ?? '');
}

/** `corners` is a strip of x, y pairs, which the vertex program gets as `aPos`. */
export function createQuad(gl: WebGLRenderingContext, vertex: string, fragment: string, corners: number[]) {
  const program = link(gl, vertex, fragment);
  const aPos = gl.getAttribLocation(program, 'aPos');
  // Locations are looked up at the first draw that names them. A null for a uniform the program
  // does not use is kept too, which is why the test is `has`; WebGL ignores values set at a null
  // location.
  const places = new Map<string, WebGLUniformLocation | null>();
  const buffer = gl.createBuffer();
  gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array(corners), gl.STATIC_DRAW);

  return {
    draw(uniforms: Uniforms): void {
      // Set at each draw because the canvas may have been resized since the last one.
      gl.viewport(0, 0, gl.canvas.width, gl.canvas.height);
      gl.useProgram(program);
      for (const [name, value] of Object.entries(uniforms)) {
        if (!places.has(name)) places.set(name, gl.getUniformLocation(program, name));
        const place = places.get(name)!;
        // Arrays must hold two or three numbers: a length of 2 goes to `uniform2fv`, and every
        // other length to `uniform3fv`.
        if (typeof value === 'number') gl.uniform1f(place, value);
        else gl[value.length === 2 ? 'uniform2fv' : 'uniform3fv'](place, value);
      }
      // Quads that share a context each have their own buffer, and `vertexAttribPointer` reads
      // from the one bound at that moment.
      gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
      gl.enableVertexAttribArray(aPos);
      gl.vertexAttribPointer(aPos, 2, gl.FLOAT, false, 0, 0);
      // Eight numbers make 8 / 2 = 4 corners, which a strip draws as two triangles.
      gl.drawArrays(gl.TRIANGLE_STRIP, 0, corners.length / 2);
    },
    // Frees only this quad's buffer and program; the context may serve others and is given up
    // through `releaseContext`.
    dispose(): void {
      gl.deleteBuffer(buffer);
      gl.deleteProgram(program);
    },
  };
}

export type Quad = ReturnType<typeof createQuad>;

/** Value noise from 0 to 1, for a program that has defined `hash`. */
export const VALUE_NOISE = `
float noise(vec2 p) {
  vec2 i = floor(p), f = fract(p), u = f * f * (3.0 - 2.0 * f);
  float a = hash(i), b = hash(i + vec2(1.0, 0.0)), c = hash(i + vec2(0.0, 1.0)), d = hash(i + vec2(1.0));
  return mix(a, b, u.x) + (c - a) * u.y * (1.0 - u.x) + (d - b) * u.x * u.y;
}`;

/**
 * Must stand before `VALUE_NOISE` in a program, as GLSL wants a function declared before it is
 * called. `fract` keeps the result from 0 up to, but not including, 1.
 */
export const SINE_HASH =
  'float hash(vec2 p) { return fract(sin(dot(p, vec2(12.9898, 78.233))) * 43758.5453123); }';
