import { withinOrNull } from '../../kernel/request/within';
import type { WorkTrack } from '../../kernel/work';
import { isNativeEngineFlagOn } from './engine-flag';
import { onceSounding } from './once-sounding';
import type { PlayerCore } from './player-core';
import type { PlayerEvents } from './player-types';

/** An answer within this time still feels immediate. */
const LONGEST_MS = 100;
const HELD_BACK: (keyof PlayerEvents)[] = ['trackchange', 'timeupdate', 'playstate'];

/** A page that is busy, as at its start, has heard of the tap late. */
const sinceTap = () => (window.event ? performance.now() - window.event.timeStamp : 0);

/**
 * The audio element sends its request only after the frame that follows a tap, and needs the page's
 * thread until it sounds. So the screen hears afterwards of a work that was tapped, or drawn at random.
 */
export class HeadStart {
  private run: { track: WorkTrack; waiting: (() => void)[] } | null = null;

  constructor(private readonly core: PlayerCore) {}

  begin(track: WorkTrack): void {
    const left = LONGEST_MS - sinceTap();
    // The phone's engine has its own thread, and the timers of a page that is hidden or still loads are slow.
    if (isNativeEngineFlagOn() || document.hidden || document.readyState !== 'complete' || left <= 0) return;
    const run = { track, waiting: [] };
    this.run = run;
    void withinOrNull(left, onceSounding()).then(() => this.run === run && this.end());
  }

  isOn(): boolean {
    return this.run !== null;
  }

  holdsBack(event: keyof PlayerEvents): boolean {
    return this.run?.track === this.core.track && HELD_BACK.includes(event);
  }

  /** At once when no work has a head start. */
  after(work: () => void): void {
    if (this.run) this.run.waiting.push(work);
    else work();
  }

  end(): void {
    const { run, core } = this;
    if (!run) return;
    this.run = null;
    if (run.track === core.track) {
      core.emit('trackchange', run.track);
      core.emit('playstate', core.getState().playing);
    }
    for (const work of run.waiting) work();
  }
}
