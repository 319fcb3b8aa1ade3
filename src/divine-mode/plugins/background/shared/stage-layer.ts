/** A background's layer. It knows the size of the stage, and whether anybody can see it. */
import type { StageSize } from '../../../stage';

/** Starts something, and answers with how to stop it. */
type Activity = () => () => void;

const MIN_FRAME_MS = 16;
const FIRST_STEP_SEC = 0.016;
const MAX_DT_SEC = 0.05;
/** A graphics process that was taken away needs a moment to come back. */
export const RECOVERY_MS = 500;
const FALLBACK_STAGE = { width: 375, height: 667 };

export const between = (least: number, most: number) => least + (most - least) * Math.random();
export const pixelRatio = () => Math.min(devicePixelRatio || 1, 2);

export function block(style: string, id = ''): HTMLElement {
  const element = document.createElement('div');
  if (id) element.id = id;
  element.style.cssText = style;
  return element;
}

export function fullCanvas(): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.style.cssText = 'display: block; width: 100%; height: 100%; pointer-events: none';
  return canvas;
}

/** At most about sixty frames a second; after a pause the picture goes on where it was. Answers with its stop. */
export function runFrames(draw: (seconds: number) => void): () => void {
  let lastDrawMs = 0;
  let request = requestAnimationFrame(function frame(now) {
    request = requestAnimationFrame(frame);
    if (lastDrawMs && now - lastDrawMs < MIN_FRAME_MS) return;
    const step = lastDrawMs ? Math.min((now - lastDrawMs) / 1000, MAX_DT_SEC) : FIRST_STEP_SEC;
    lastDrawMs = now;
    draw(step);
  });
  return () => cancelAnimationFrame(request);
}

export class StageLayer {
  readonly element: HTMLElement;
  /** Never 0: a layer that is put away keeps its last size. */
  size: StageSize;
  private hasBox = false;
  private readonly life = new AbortController();
  private readonly refits: (() => void)[] = [];
  private readonly activities = new Set<{ start: Activity; inPocket: boolean; stop?(): void }>();
  private readonly observer = new ResizeObserver(() => this.measure());

  constructor(id: string, zIndex = -1) {
    const element = block(
      `position: fixed; top: 0; left: 0; width: 100%; height: 100%; overflow: hidden; pointer-events: none;
      z-index: ${zIndex}`,
      id,
    );
    this.element = element;
    if (window.mountDivineLayer) window.mountDivineLayer(element);
    else document.body.append(element);
    const stage = window.getDivineStageSize?.();
    this.size = {
      width: stage?.width || innerWidth || FALLBACK_STAGE.width,
      height: stage?.height || innerHeight || FALLBACK_STAGE.height,
    };
    this.measure();
    this.observer.observe(element);
    document.addEventListener('visibilitychange', () => this.settle(), { signal: this.signal });
  }

  /** For listeners that end with the layer. */
  get signal(): AbortSignal {
    return this.life.signal;
  }

  onResize(refit: () => void): void {
    this.refits.push(refit);
  }

  /**
   * Runs only while the layer is on the screen; with `inPocket`, also while the page is hidden.
   * Answers with how to end it before the layer does.
   */
  whileShown(start: Activity, inPocket = false): () => void {
    const activity: { start: Activity; inPocket: boolean; stop?(): void } = { start, inPocket };
    this.activities.add(activity);
    this.settle();
    return () => void (this.activities.delete(activity) && activity.stop?.());
  }

  /** Runs `act` once the layer has been on the screen for `ms`. Answers with how to call it off. */
  afterShownFor(ms: number, act: () => void): () => void {
    const end = this.whileShown(() => {
      const timer = setTimeout(() => {
        end();
        act();
      }, ms);
      return () => clearTimeout(timer);
    });
    return end;
  }

  /** A page without a colour of its own would shine through. It gets its own back with the layer's end. */
  darkenPage(): void {
    const { style } = document.body;
    const before = style.backgroundColor;
    if (this.element.parentElement !== document.body || !isClear(before)) return;
    style.setProperty('background-color', '#000000', 'important');
    this.signal.addEventListener('abort', () => style.setProperty('background-color', before));
  }

  remove(): void {
    this.observer.disconnect();
    this.life.abort();
    this.hasBox = false;
    this.settle();
    this.activities.clear();
    this.element.remove();
  }

  private measure(): void {
    const { clientWidth: width, clientHeight: height } = this.element;
    this.hasBox = width > 0 && height > 0;
    if (this.hasBox && (width !== this.size.width || height !== this.size.height)) {
      this.size = { width, height };
      for (const refit of this.refits) refit();
    }
    this.settle();
  }

  private settle(): void {
    for (const activity of this.activities) {
      if (this.hasBox && (activity.inPocket || !document.hidden)) activity.stop ??= activity.start();
      else {
        activity.stop?.();
        activity.stop = undefined;
      }
    }
  }
}

export const isClear = (colour: string) => ['', 'transparent', 'rgba(0, 0, 0, 0)'].includes(colour);

/** Runs `act` again and again, each time after the wait that it answers with. Answers with its stop. */
export function repeat(firstMs: number, act: () => number): () => void {
  let timer = window.setTimeout(function turn() {
    timer = window.setTimeout(turn, act());
  }, firstMs);
  return () => clearTimeout(timer);
}

export const coverPicture = (path: string, position = 'center') =>
  `url("${window.resolveZanferAsset!(path)}") ${position} / cover no-repeat`;

export function paintDisc(
  brush: CanvasRenderingContext2D,
  x: number,
  y: number,
  radius: number,
  stops: [number, string][],
): void {
  const fill = brush.createRadialGradient(x, y, 0, x, y, radius);
  for (const [at, colour] of stops) fill.addColorStop(at, colour);
  brush.fillStyle = fill;
  brush.beginPath();
  brush.arc(x, y, radius, 0, 2 * Math.PI);
  brush.fill();
}
