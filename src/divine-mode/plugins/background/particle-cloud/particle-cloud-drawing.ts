/** No particle is drawn: a soft, lit disc lies between each two that are linked. */
import { clamp } from '../../../../kernel/clamp';
import { parseColour } from '../../../../kernel/colour';
import { DivineModeUtils } from '../../../colours';
import { paintDisc } from '../shared/stage-layer';
import type { CloudConfig, Particle } from './particles';

const DISC = [
  [0, 1],
  [0.2, 0.9],
  [0.5, 0.6],
  [0.8, 0.3],
  [1, 0],
] as const;
const SPRITE = 64;

const get3DDistance = (a: Particle, b: Particle) =>
  Math.sqrt((a.x - b.x) ** 2 + (a.y - b.y) ** 2 + (a.z - b.z) ** 2);

/**
 * Adds up the directions to the linked particles, each with length 1, so a near one counts no more
 * than a far one. The sum is then brought to length 1 for the lighting.
 */
function normalOf(particle: Particle): Particle['normal'] {
  let [x, y, z] = [0, 0, 0];
  for (const other of particle.connections) {
    // Two particles in the same place have no direction between them; dividing by `Infinity` adds
    // 0 where dividing by 0 would give `NaN`.
    const distance = get3DDistance(particle, other) || Infinity;
    x += (other.x - particle.x) / distance;
    y += (other.y - particle.y) / distance;
    z += (other.z - particle.z) / distance;
  }
  const length = Math.hypot(x, y, z);
  // No links, or links that cancel out, leave no direction; such a particle faces along z.
  return length ? { x: x / length, y: y / length, z: z / length } : { x: 0, y: 0, z: 1 };
}

/** The cap counts only the links that a particle makes to later ones. */
export function connectParticles(particles: Particle[], config: CloudConfig): void {
  // All lists are emptied before the first link is made. Links are entered on both sides, so
  // emptying them one by one in the next loop would drop those from earlier particles.
  for (const particle of particles) particle.connections = [];
  for (const [at, particle] of particles.entries()) {
    for (let later = at + 1, made = 0; later < particles.length && made < config.maxConnections; later++) {
      const other = particles[later]!;
      // Written as a negation so that a distance of `NaN` is refused too.
      if (!(get3DDistance(particle, other) < config.connectionDistance)) continue;
      particle.connections.push(other);
      other.connections.push(particle);
      made++;
    }
  }
  for (const particle of particles) particle.normal = normalOf(particle);
}

function project3DTo2D({ x, y, z, normal, opacity, baseOpacity }: Particle, config: CloudConfig) {
  // `cameraZ` has to be greater than any `z`, or the scale becomes infinite or negative. With a
  // camera at 1000, a `z` of 500 gives 2 and one of -500 gives 0.67.
  const scale = config.cameraZ / (config.cameraZ - z);
  // Works against the scale: 0.375 at a `z` of 500 and 1.625 at -500, so near particles don't
  // outgrow the rest.
  const depth = 1 - z / 800;
  const light = config.lightSource;
  const facing = normal.x * light.x + normal.y * light.y + normal.z * light.z;
  return {
    x: x * scale,
    y: y * scale,
    size: config.baseSize * scale * depth,
    opacity: (config.baseOpacity * Math.max(0.2, depth) * opacity) / baseOpacity,
    brightness: clamp(config.ambientLight + Math.max(0, facing) * config.diffuseLight, 0, 1),
  };
}

function getColorByBrightness(colour: string, brightness: number): string {
  // The shift is slight: a weight of at most 0.12 for white at full brightness, and 0.06 for black
  // at none.
  if (brightness > 0.7) return DivineModeUtils.mixColor(colour, '#ffffff', (brightness - 0.7) * 0.4);
  return brightness < 0.4 ? DivineModeUtils.mixColor(colour, '#000000', (0.4 - brightness) * 0.15) : colour;
}

/** Thousands of discs a frame: each shade is painted once, and stamped from then on. */
export function createCloudPainter(brush: CanvasRenderingContext2D, colour: string) {
  const sprites = new Map<number, HTMLCanvasElement>();

  function sprite(brightness: number): HTMLCanvasElement {
    // Brightness from 0 to 1 becomes one of 51 steps, which bounds the number of sprites. They
    // hold one colour, so another colour needs another painter.
    const step = Math.round(brightness * 50);
    if (!sprites.has(step)) {
      const canvas = Object.assign(document.createElement('canvas'), { width: SPRITE, height: SPRITE });
      const { r, g, b } = parseColour(getColorByBrightness(colour, step / 50)) ?? { r: 187, g: 199, b: 164 };
      paintDisc(
        canvas.getContext('2d')!,
        SPRITE / 2,
        SPRITE / 2,
        SPRITE / 2,
        DISC.map(([at, alpha]) => [at, `rgba(${r}, ${g}, ${b}, ${alpha})`]),
      );
      sprites.set(step, canvas);
    }
    return sprites.get(step)!;
  }

  return function render(particles: Particle[], config: CloudConfig): void {
    brush.clearRect(0, 0, brush.canvas.width, brush.canvas.height);
    // From low `z` to high, so nearer particles are handled later. `filter` has made a new list,
    // so the sorting leaves the caller's order alone.
    const living = particles.filter(({ opacity }) => opacity > 0).sort((a, b) => a.z - b.z);
    const points = new Map(living.map(particle => [particle, project3DTo2D(particle, config)]));
    for (const [particle, p] of points) {
      // Links stand on both sides, so a pair is stamped twice, once from each end. The density of
      // the cloud rests on that.
      for (const other of particle.connections) {
        const q = points.get(other);
        // A linked particle may have faded or been dropped since the links were made.
        if (!q) continue;
        const distance = Math.hypot(p.x - q.x, p.y - q.y);
        const radius = (distance / 2 + p.size + q.size) * config.cloudRadiusMultiplier;
        // Links are renewed just now and then, while particles move each frame. One that has
        // wrapped to the other side would otherwise be joined by a disc across the whole canvas.
        if (!(distance < 1.5 * config.connectionDistance && radius > 0)) continue;
        brush.globalAlpha = Math.min(1, ((p.opacity + q.opacity) / 2) * config.connectionOpacity);
        brush.drawImage(
          sprite((p.brightness + q.brightness) / 2),
          (p.x + q.x) / 2 - radius,
          (p.y + q.y) / 2 - radius,
          2 * radius,
          2 * radius,
        );
      }
    }
    brush.globalAlpha = 1;
  };
}
