/** A meteor now and then, and for a minute a shower of them under a blue tint. */
import { clamp } from '../../../../kernel/clamp';
import { wantsStillness } from '../../../page-marks';
import type { StageSize } from '../../../stage';
import { between, block, repeat, type StageLayer } from '../shared/stage-layer';

/**
 * Length of one shower. The stop timer and the progress countdown both use it, while the 60 in
 * batchAt is the same span in seconds, so a change here needs one there too.
 */
const SHOWER_MS = 60_000;
const MAX_ACTIVE_METEORS = 20;

/**
 * Strength is 0.3 until second 5, climbs to 1 by second 10, holds to second 50 and sinks back to
 * 0.3 at 60. At 0.3 a batch has 3 to 5 meteors and the next wait is 600 to 1025 ms; at 1 it has 6
 * to 10 and waits 250 to 500 ms.
 */
function batchAt(seconds: number): { ms: number; count: number } {
  const strength = 0.3 + 0.7 * clamp(Math.min((seconds - 5) / 5, (60 - seconds) / 10), 0, 1);
  return {
    ms: between(1.5 - strength, 2.5 - 1.5 * strength) * 500,
    count: Math.floor(between(Math.floor(2 + 4 * strength), Math.floor(4 + 6 * strength) + 1)),
  };
}

function generateWavePattern({ width, height }: StageSize): string {
  // Five patches plus 3.5 per million square pixels: a stage of 1920 by 1080 gives 5 + 7.26, so
  // 12.
  return Array.from({ length: Math.floor(5 + ((width * height) / 1e6) * 3.5) }, () => {
    const centre = `${between(-0.12, 1.08) * width}px ${between(-0.12, 1.08) * height}px`;
    const rx = 0.35 * Math.min(width, height) * between(0.6, 1);
    const alpha = between(0.3, 0.7);
    return `radial-gradient(ellipse ${rx}px ${rx * between(0.6, 1.4)}px at ${centre},
      rgba(30, 58, 95, ${alpha}) 30%, rgba(30, 58, 95, ${alpha / 2}) 50%, transparent 70%)`;
  }).join(', ');
}

export class Meteors {
  meteorShowerStartTime: number | null = null;
  private meteorShowerTimer = 0;
  private stopStream = () => {};

  constructor(
    private readonly sky: StageLayer,
    private readonly tint: HTMLElement,
    private readonly onShowerChange: () => void,
  ) {
    tint.style.opacity = '0';
    tint.style.transition = 'opacity 2s ease-in-out';
    // The patches are sized in pixels, so a resize makes them stale. Outside a shower nothing is
    // repainted, as the next start paints afresh.
    sky.onResize(() => this.isShower && this.paintTint());
    // With stillness wanted, the idle stream doesn't start. The returned function is the undoing:
    // it stops the stream itself, because stopMeteorShower leaves the stream running.
    sky.whileShown(() => {
      if (!wantsStillness()) this.stream(between(0, 5000), 1);
      return () => {
        this.stopStream();
        this.stopMeteorShower();
        for (const meteor of this.flying()) meteor.remove();
      };
    });
  }

  get isShower(): boolean {
    return this.meteorShowerStartTime !== null;
  }

  getProgress(): number {
    // Counts down from 100 to 0: 15 seconds into the shower it gives 75.
    return this.isShower ? clamp(100 - (this.elapsedMs() / SHOWER_MS) * 100, 0, 100) : 0;
  }

  startMeteorShower(): void {
    if (this.isShower) return;
    // Set before onShowerChange, because the listener asks isShower and must already see the new
    // state.
    this.meteorShowerStartTime = Date.now();
    this.onShowerChange();
    this.paintTint();
    this.tint.style.opacity = '1';
    // The stream first fires after its wait, so this batch makes the shower begin at once.
    this.launch(batchAt(0).count);
    const { ms, count } = batchAt(0);
    this.stream(ms, count);
    this.meteorShowerTimer = window.setTimeout(() => this.stopMeteorShower(), SHOWER_MS);
  }

  /**
   * The stream isn't touched: its next tick launches the batch already drawn, sees that the shower
   * is over and goes back to one meteor per 10 to 20 seconds.
   */
  stopMeteorShower(): void {
    if (!this.isShower) return;
    this.meteorShowerStartTime = null;
    clearTimeout(this.meteorShowerTimer);
    this.tint.style.opacity = '0';
    this.onShowerChange();
  }

  /**
   * Has meaning only during a shower, so callers check isShower first.
   */
  private readonly elapsedMs = () => Date.now() - this.meteorShowerStartTime!;

  private flying(): Element[] {
    return [...this.sky.element.querySelectorAll('.divine-shooting-star')];
  }

  private paintTint(): void {
    this.tint.style.backgroundImage = generateWavePattern(this.sky.size);
  }

  private stream(ms: number, count: number): void {
    // Holds the batch for the coming tick, drawn together with the wait before it. The first tick
    // uses the arguments.
    let next = { ms, count };
    // Ends the stream before, or two would launch side by side.
    this.stopStream();
    this.stopStream = repeat(ms, () => {
      this.launch(next.count);
      next = this.isShower ? batchAt(this.elapsedMs() / 1000) : { ms: between(10_000, 20_000), count: 1 };
      return next.ms;
    });
  }

  private launch(count: number): void {
    // With 18 in flight and a count of 5, two are launched. At the cap the loop doesn't run.
    for (let left = Math.min(count, MAX_ACTIVE_METEORS - this.flying().length); left > 0; left--)
      this.createSingleMeteor();
  }

  private createSingleMeteor(): void {
    // In percent of the layer: along the top edge, along the left edge, or within the upper left
    // quarter. Since the path covers at least 1.5 times the stage both ways, it ends outside the
    // stage from each of them.
    const starts = [
      [between(0, 100), -5],
      [-5, between(0, 100)],
      [between(0, 50), between(0, 50)],
    ];
    const [left, top] = starts[Math.floor(between(0, 3))]!;
    const dx = this.sky.size.width * between(1.5, 2);
    const dy = this.sky.size.height * between(1.5, 2);
    // The meteor is an upright bar turned about its top, and upright means 90 degrees here. Equal
    // dx and dy give 45, so the bar is turned by -45 to lie along its path.
    const angle = (Math.atan2(dy, dx) * 180) / Math.PI;
    const meteor = block(`left: ${left}%; top: ${top}%; animation-duration: ${between(2.5, 3.5)}s;
      --meteor-move-x: ${dx}px; --meteor-move-y: ${dy}px; --meteor-angle: ${angle - 90}deg;
      --meteor-gradient-angle: ${(angle + 270) % 360}deg`);
    meteor.className = 'divine-shooting-star';
    // Flying meteors are counted from the DOM, so removal is what frees a place under the cap.
    meteor.addEventListener('animationend', () => meteor.remove());
    this.sky.element.append(meteor);
  }
}
