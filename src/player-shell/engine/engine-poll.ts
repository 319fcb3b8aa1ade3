import type { EngineState } from '../../kernel/native-bridge';
import { idOf, type WorkTrack } from '../../kernel/work';
import { noteEngineTrack } from './engine-track';
import type { PhoneEngine } from './phone-engine';

const TICK_MS = 250;
/** The bridge is left alone while a switch needs it, and while the phone draws the player screen. */
const TICKS_IN_SWITCH = 4;
const TICKS_UNDER_SCREEN = 8;
/** Often enough for the sleep timer, the place that is kept and the seconds that are counted. */
const HIDDEN_MS = 1000;
const SILENT_MS = 7000;

export function isUnderNativeScreen(): boolean {
  return document.documentElement.classList.contains('lmr-native-player-ui');
}

/** Asks the engine how it stands, and keeps the core in step with it. */
export class EnginePoll {
  /** The latest answer. */
  last: EngineState | null = null;
  private timer = 0;
  private watchTimer = 0;
  private asking = false;
  /** The engine has told something since it was asked. */
  private hasNews = false;
  private askedAt = -HIDDEN_MS;

  constructor(private readonly engine: PhoneEngine) {}

  start(): void {
    if (this.timer) return;
    let ticks = 0;
    this.timer = window.setInterval(() => this.tick(++ticks), TICK_MS);
    void this.pull();
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = 0;
  }

  private tick(ticks: number): void {
    const { core, cut, ahead } = this.engine;
    if (core._cutPending) {
      if (ticks % TICKS_IN_SWITCH) return;
      cut.limit(this.last);
      void this.pull();
    } else if (isUnderNativeScreen() && ticks % TICKS_UNDER_SCREEN) ahead.step();
    else void this.pull();
  }

  /** The timers of a page out of sight stand still, but it hears the engine: whatever that tells drives the poll. */
  keepUp(): void {
    if (document.hidden && performance.now() - this.askedAt >= HIDDEN_MS) void this.pull();
  }

  /** What the engine tells may come late: how it stands now, only its answer says. */
  hearNews(): void {
    this.hasNews = this.asking;
    void this.pull();
  }

  /** Asks once, whatever the interval does. */
  async pull(): Promise<void> {
    const { core } = this.engine;
    if (!core._usingNative || this.asking) return;
    this.hasNews = false;
    this.asking = true;
    this.askedAt = performance.now();
    const { pausedBy } = core;
    const state = await this.engine.state();
    this.asking = false;
    // What the engine told before a press on play or pause says nothing of what follows it.
    if (state && core._usingNative && core.pausedBy === pausedBy) this.take(state);
    if (this.hasNews) void this.pull();
  }

  private take(state: EngineState): void {
    const { core, cut, ahead } = this.engine;
    const { trackId: id } = state;
    const wanted = idOf(core.track);
    this.last = state;
    if (this.engine.session.isLost(state)) return;
    if (id) noteEngineTrack(this.engine, id, state.currentTime);
    this.engine.meanwhile.look(state);
    this.compare(state, id, wanted);
    this.followPlaying(state);

    const isOther = core._wantOpen === 1 && id !== '';
    if ((core._cutPending && !cut.landed(id)) || this.engine.isElsewhere() || isOther) {
      core._nativeTime = 0;
      core.emit('timeupdate', 0, 0);
      ahead.step();
      return;
    }
    core._nativeTime = state.currentTime || 0;
    core._nativeDuration = state.duration || 0;
    core._nativeBuffered = state.buffered || 0;
    core._nativeReady = state.ready;
    if (id) core._nativeTrackId = id;
    if (state.url) core._nativeUrl = state.url;
    this.diagnose(state);
    core.emit('timeupdate', core._nativeTime, core._nativeDuration);
    if (isUnderNativeScreen()) window.LmrNativePlayDiag?.muteClock(core, id, wanted);
    ahead.step();
    this.seekParked();
    // The event of the end comes first, when the page hears it.
    if (state.ended && id === idOf(core.track)) this.engine.meanwhile.ended();
    this.engine.session.renewExpiring().catch(error => console.error('No new address', error));
  }

  private compare(state: EngineState, id: string, wanted: string): void {
    const { core } = this.engine;
    if (!id || !wanted || id === wanted) {
      core._idMisNoted = 0;
      core._idMisResync = 0;
    } else if (this.engine.isSwitching()) {
      window.LmrNativePlayDiag?.mismatch(core, state, id, wanted);
    } else if (state.playing) {
      core._nativeStartedAt = Date.now();
      core._nativeStartedId = id;
    }
  }

  /** While it buffers after a press, the engine counts as playing. */
  private followPlaying(state: EngineState): void {
    const { core } = this.engine;
    const works = state.ready || state.buffering;
    const playing = state.isPlaying || (core._wantPlaying && state.playing && works);
    // Later than the start of a work, it was somebody on the lock screen or a headset.
    const unsettled = this.engine.isSwitching() || this.engine.isElsewhere();
    if (works && !state.ended && !unsettled && performance.now() >= core._keepPlayUntil)
      core._wantPlaying = playing;
    this.engine.notePlaying(playing);
  }

  private diagnose(state: EngineState): void {
    const { core } = this.engine;
    if (!state.buffering) core._bufNoted = 0;
    else if (state.playing) window.LmrNativePlayDiag?.rebuf(core, state);
    window.LmrNativePlayDiag?.seekHead(core);
  }

  private seekParked(): void {
    const { core } = this.engine;
    const { _pendingNativeSeek: seconds, _pendingNativeSeekRatio: ratio } = core;
    if (!(core._nativeDuration > 0)) return;
    core._pendingNativeSeek = null;
    core._pendingNativeSeekRatio = null;
    if (seconds !== null) core.seek(seconds);
    if (ratio !== null) core.seek(ratio * core._nativeDuration);
  }

  /** Tells of a work that doesn't begin to sound. */
  watch(track: WorkTrack, token: number): void {
    const { core } = this.engine;
    clearTimeout(this.watchTimer);
    this.watchTimer = window.setTimeout(async () => {
      const stands = () =>
        core._loadToken === token &&
        core._usingNative &&
        !core._cutPending &&
        idOf(core.track) === idOf(track);
      const state = stands() ? await this.engine.state() : null;
      if (!state || !stands() || state.buffering) return;
      if (state.trackId === idOf(track) && (state.ready || state.playing)) return;
      core.failure.staysSilent(track);
    }, SILENT_MS);
  }
}
