/** The particle cloud's settings, one particle's life, and the noise that makes them billow. */
import { between } from '../shared/stage-layer';

export const defaultConfig = () => ({
  particleCount: 600,
  connectionDistance: 60,
  maxConnections: 10,
  riseSpeed: 1,
  noiseScale: 0.01,
  noiseStrength: 0.4,
  lightSource: { x: 0.3, y: -0.5, z: 0.8 },
  ambientLight: 0.3,
  diffuseLight: 0.5,
  cameraZ: 800,
  baseOpacity: 0.35,
  baseSize: 1,
  connectionOpacity: 0.7,
  connectionWidth: 2,
  useGradient: true,
  spawnAreaTop: 0.55,
  spawnAreaBottom: 0.65,
  fadeInSpeed: 0.015,
  fadeOutSpeed: 0.015,
  initialParticleCount: 60,
  spawnInterval: 100,
  spawnCountMin: 30,
  spawnCountMax: 50,
  maxParticles: 1000,
  particleLifetime: 25_000,
  fadeInDuration: 100,
  fadeOutDuration: 100,
  cloudRadiusMultiplier: 0.6,
});
export type CloudConfig = ReturnType<typeof defaultConfig>;

/**
 * Both halves meet at 0.5 with zero slope at the ends, so a fade starts and stops gently: 0.25
 * gives 4 × 0.015625 = 0.0625, and 0.75 gives 1 − 0.125 / 2 = 0.9375.
 */
const easeInOutCubic = (t: number) => (t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2);

/** Speeds and ages count frames. */
export class Particle {
  z = between(-250, 250);
  /**
   * At least 0.3, so startFadeOut can divide by it.
   */
  readonly baseOpacity = between(0.3, 0.8);
  opacity = 0;
  connections: Particle[] = [];
  normal = { x: 0, y: 0, z: 1 };
  fadeState: 'fadeIn' | 'visible' | 'fadeOut' | 'dead' = 'fadeIn';
  private fadeProgress = 0;
  private age = 0;

  constructor(
    public x: number,
    public y: number,
    private fadeSpeed: number,
    private readonly maxAge: number,
  ) {}

  /**
   * Moves the fade on by one frame per call. Progress is clamped to exactly 0 or 1, which is what
   * the equality tests that change the state rely on. A maxAge of 0 or less means no end by age.
   */
  updateFade(): void {
    if (this.fadeState === 'fadeIn') {
      this.fadeProgress = Math.min(1, this.fadeProgress + this.fadeSpeed);
      if (this.fadeProgress === 1) this.fadeState = 'visible';
    } else if (this.fadeState === 'fadeOut') {
      this.fadeProgress = Math.max(0, this.fadeProgress - this.fadeSpeed);
      if (this.fadeProgress === 0) this.fadeState = 'dead';
    } else if (this.maxAge > 0 && this.age >= this.maxAge) this.startFadeOut();
    this.opacity = this.baseOpacity * easeInOutCubic(this.fadeProgress);
    // Counts through the fade-in too, so maxAge runs from the first update and not from full
    // visibility.
    this.age++;
  }

  /**
   * Does nothing once a fade-out has begun, so a second call can't restart it or change its speed.
   */
  startFadeOut(speed = this.fadeSpeed): void {
    if (this.fadeState === 'fadeOut' || this.fadeState === 'dead') return;
    this.fadeState = 'fadeOut';
    this.fadeProgress = this.opacity / this.baseOpacity;
    this.fadeSpeed = speed;
  }
}

/**
 * Leaves 0, 0.5 and 1 where they are and is flat at both ends, so neighbouring noise cells join
 * without a crease.
 */
const fade = (f: number) => f ** 3 * (f * (6 * f - 15) + 10);
const blend = (a: number, b: number, share: number) => a + (b - a) * share;

/**
 * The low four bits pick two of the three distances and their signs: 0 gives x + y, 14 gives y −
 * x.
 */
function gradient(hash: number, x: number, y: number, z: number): number {
  const h = hash & 15;
  const u = h < 8 ? x : y;
  const v = h < 4 ? y : h === 12 || h === 14 ? x : z;
  return (h & 1 ? -u : u) + (h & 2 ? -v : v);
}

/** Gradient noise in three dimensions, from about -1 to 1. */
export class SimpleNoise {
  private readonly table = Uint8Array.from({ length: 256 }, (_, at) => at);

  constructor() {
    const { table } = this;
    // Shuffles in place from the end. The table keeps each value from 0 to 255 once, and j can
    // equal i.
    for (let i = 255; i > 0; i--) {
      const j = Math.floor(between(0, i + 1));
      [table[i], table[j]] = [table[j]!, table[i]!];
    }
  }

  noise(x: number, y: number, z: number): number {
    const [cx, cy, cz] = [Math.floor(x), Math.floor(y), Math.floor(z)];
    // Wraps negative indexes as well, −1 becoming 255, so the pattern repeats every 256 units
    // along an axis.
    const at = (index: number) => this.table[index & 255]!;
    // Chains three lookups to hash the corner, then measures the point from that same corner. At
    // whole coordinates the result is therefore 0.
    const corner = (i: number, j: number, k: number) =>
      gradient(at(at(at(cx + i) + cy + j) + cz + k), x - cx - i, y - cy - j, z - cz - k);
    const edge = (j: number, k: number) => blend(corner(0, j, k), corner(1, j, k), fade(x - cx));
    const face = (k: number) => blend(edge(0, k), edge(1, k), fade(y - cy));
    return blend(face(0), face(1), fade(z - cz));
  }
}
