/** Three small backgrounds for a canvas of the caller's, who starts them, stops them and tells of new sizes. */
import { between, paintDisc, pixelRatio, runFrames } from './shared/stage-layer';

type Brush = CanvasRenderingContext2D;

interface Look<Item> {
  /** Painted once at the start, under trails. */
  ground?: string;
  /** Without it, the items outlast a change of size. */
  seed?(w: number, h: number): Item[];
  /** Answers with the items that go on. */
  frame(brush: Brush, items: Item[], w: number, h: number): Item[];
}

function fill(brush: Brush, style: string | CanvasGradient, w: number, h: number): void {
  brush.fillStyle = style;
  brush.fillRect(0, 0, w, h);
}

function circle(brush: Brush, { x, y, r }: { x: number; y: number; r: number }): void {
  brush.beginPath();
  brush.arc(x, y, r, 0, 2 * Math.PI);
}

/**
 * Turns a look into a background with its own items, size and loop for each canvas. Without a
 * canvas or a 2D context the three methods do nothing, so callers needn't check.
 */
const factory = <Item>(look: Look<Item>) => ({
  create(canvas?: HTMLCanvasElement | null) {
    const brush = canvas?.getContext('2d');
    let items: Item[] = [];
    let [w, h] = [0, 0];
    let stopFrames: (() => void) | null = null;

    function resize(): void {
      if (!canvas || !brush) return;
      const ratio = pixelRatio();
      // A canvas that isn't laid out yet measures 0 and is taken as 320 by 480.
      [w, h] = [canvas.clientWidth || 320, canvas.clientHeight || 480];
      canvas.width = Math.floor(w * ratio);
      canvas.height = Math.floor(h * ratio);
      // Setting the width has reset the transform, so the ratio doesn't pile up from one resize to
      // the next. The looks draw in CSS pixels.
      brush.scale(ratio, ratio);
      items = look.seed?.(w, h) ?? items;
    }

    return {
      resize,
      start(): void {
        // A second start while it runs would leave a loop that nobody could stop.
        if (stopFrames || !brush) return;
        resize();
        // After `resize`, which empties the canvas and would wipe the ground away.
        if (look.ground) fill(brush, look.ground, w, h);
        stopFrames = runFrames(() => (items = look.frame(brush, items, w, h)));
      },
      stop(): void {
        stopFrames?.();
        // Lets `start` work again; the items are sown anew there if the look has a seed.
        stopFrames = null;
        items = [];
      },
    };
  },
});

export const LmrBgCloud = factory({
  // One cloud for 120 pixels of width, but at least 5: a width of 1200 gives 10.
  seed: (w, h) =>
    Array.from({ length: Math.max(5, Math.floor(w / 120)) }, () => ({
      x: between(0, w),
      y: between(0, 0.75 * h),
      r: between(40, 130),
      a: between(0.08, 0.22),
      vx: between(0.15, 0.5),
    })),
  frame(brush, clouds, w, h) {
    fill(brush, '#0c1218', w, h);
    for (const cloud of clouds) {
      cloud.x += cloud.vx;
      // Once its left edge has passed the right side, the cloud comes back from just outside the
      // left at a new height, so the jump isn't seen.
      if (cloud.x - cloud.r > w) Object.assign(cloud, { x: -cloud.r, y: between(0, 0.75 * h) });
      paintDisc(brush, cloud.x, cloud.y, cloud.r, [
        [0, `rgba(220, 230, 240, ${cloud.a})`],
        [0.55, `rgba(180, 195, 210, ${(cloud.a / 2).toFixed(3)})`],
        [1, 'rgba(120, 140, 160, 0)'],
      ]);
    }
    return clouds;
  },
});

export const LmrBgLights = factory({
  ground: '#04060c',
  seed: (w, h) =>
    Array.from({ length: Math.max(12, Math.floor((w * h) / 12_000)) }, () => ({
      x: between(0, w),
      y: between(0, h),
      r: between(1, 3.5),
      vx: between(-0.1, 0.1),
      vy: -between(0.15, 0.6),
      phase: between(0, 2 * Math.PI),
      hue: between(40, 120),
    })),
  frame(brush, lights, w, h) {
    // A quarter of cover leaves 0.75 of the former picture each frame. After 8 frames a tenth of a
    // light is left, and that is its trail.
    fill(brush, 'rgba(4, 6, 12, 0.25)', w, h);
    for (const light of lights) {
      light.phase += 0.03;
      light.x += light.vx;
      light.y += light.vy;
      // The 8 pixels are more than the largest radius of 3.5, so a light is fully out of sight
      // when it moves to the bottom.
      if (light.y < -8) Object.assign(light, { x: between(0, w), y: h + 8 });
      // Runs from -0.10 to 0.80. CSS takes a negative alpha as 0, so a light goes out for a part
      // of each pulse, which lasts about 209 frames.
      brush.fillStyle = `hsla(${light.hue}, 85%, 72%, ${(0.35 + 0.45 * Math.sin(light.phase)).toFixed(2)})`;
      circle(brush, light);
      brush.fill();
    }
    return lights;
  },
});

const WATER = [
  [0, '#061510'],
  [0.45, '#0a2418'],
  [0.75, '#0f3a28'],
  [1, '#124832'],
] as const;

/**
 * Without a seed the pond starts empty, and its ripples live through a resize.
 */
export const LmrBgPond = factory<Record<'x' | 'y' | 'r' | 'max' | 'a', number>>({
  frame(brush, ripples, w, h) {
    const water = brush.createLinearGradient(0, 0, 0, h);
    for (const [at, colour] of WATER) water.addColorStop(at, colour);
    fill(brush, water, w, h);
    // A chance of 2 in 100 for each frame, so one ripple in about 50 frames.
    if (Math.random() <= 0.02)
      ripples.push({ x: between(0, w), y: h * between(0.55, 0.9), r: 0, max: between(20, 70), a: 0.35 });
    // Both limits end a ripple, but the radius comes first: at 0.6 a frame, the largest `max` of
    // 70 is passed after 116 frames, when the alpha is still about 0.06.
    const open = ripples
      .map(ripple => ({ ...ripple, r: ripple.r + 0.6, a: ripple.a * 0.985 }))
      .filter(({ a, r, max }) => a >= 0.02 && r <= max);
    brush.lineWidth = 1.2;
    for (const ripple of open) {
      brush.strokeStyle = `rgba(160, 220, 180, ${ripple.a.toFixed(3)})`;
      circle(brush, ripple);
      brush.stroke();
    }
    return open;
  },
});
