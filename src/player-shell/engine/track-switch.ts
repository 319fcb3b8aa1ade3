import type { EngineState } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { hasText, idOf, type WorkTrack } from '../../kernel/work';
import { noteHeard } from '../core/address/play-url-binding';
import { otaHoldPlay } from '../core/ota-hold';
import type { LoadOptions } from '../core/player-types';
import { writeQueueSnapshot } from '../core/queue-snapshot';
import { silence, wantSound } from '../core/transport';
import { recordCut } from './cut-probe';
import { holdModelReading } from './engine-track';
import type { PhoneEngine } from './phone-engine';

/** A switch that takes longer gives the screens free again. */
const LIMIT_MS = 1000;
const TOO_SLOW = '切换太慢，先按当前曲目继续';

/**
 * The switch from the sounding work to another. The screens show the wanted work at once; the engine
 * jumps to it when it was put in before, else it is loaded. Until the engine sounds it, a window is
 * open in which nothing that the engine tells of the work before reaches the screens.
 *
 * | `_wantOpen` | `_cutPending` | |
 * |---|---|---|
 * | 1 | 1 | The engine is on its way. The screens show the wanted work, at 0:00. |
 * | 0 | 1 | The engine says that it is there; the next look at it closes the window. |
 * | 1 | 0 | It took too long or failed, or the audio element is to play. The screens keep the wanted work, though the engine may hold the one before. |
 * | 0 | 0 | At rest: the screens follow the engine. |
 */
export class TrackSwitch {
  /** When the poll first saw the present switch. */
  private since = 0;
  private seenId = '';
  private fromId = '';
  private tooSlowTold = false;
  /** The last landing on a third work that was put right. */
  private redeemed = '';
  /** The engine didn't have the wanted work, so it had to be loaded. */
  private missed = false;

  constructor(private readonly engine: PhoneEngine) {}

  async open(track: WorkTrack, options: LoadOptions): Promise<boolean> {
    const { core, items } = this.engine;
    const autoplay = options.autoplay !== false && !otaHoldPlay();
    // Voids every load and switch before.
    const token = ++core._loadToken;
    const current = () => core._loadToken === token;
    void window.LmrAudioStandby?.drop();
    this.begin(track, autoplay);
    this.show(track);

    if (core._usingNative && !items.addressOf(track)) this.engine.silence();
    const from = await options.from;
    // A jump within the engine begins at the start.
    const url = from || !current() ? '' : await items.find(track, current);
    if (!current()) return false;
    core._lastSeekHit = url ? 1 : 0;
    return url ? this.land(track, url, token) : this.miss(track, { ...options, from });
  }

  private begin(track: WorkTrack, autoplay: boolean): void {
    const { core, poll } = this.engine;
    this.fromId = core._nativeTrackId;
    this.missed = false;
    if (core._usingNative) poll.start();
    else core.audio.pause();
    if (autoplay) wantSound(core);
    else core._wantPlaying = false;
    core._nativeReady = false;
    core._nativeUrl = '';
    core._nativeTime = 0;
    core._nativeDuration = 0;
    core._lyricFlushPending = 0;
    window.LmrStateWrite!.cutPending(core, core._usingNative ? 1 : 0);
    window.LmrStateWrite!.loadWantId(core, idOf(track));
    core._wantOpen = 1;
    core._queueGen++;
    clearTimeout(core._pfNextTimer);
    core._pfNextTimer = 0;
    this.resetMarks();
  }

  private resetMarks(): void {
    this.since = 0;
    this.seenId = '';
    this.engine.core._clearNoTitleNoted = '';
    this.engine.core._slotClearedFor = '';
  }

  /** Everything that doesn't need the engine: it happens within the tap. */
  private show(track: WorkTrack): void {
    const { core } = this.engine;
    const id = idOf(track);
    core.track = track;
    const following = core.queue[core.index + 1];
    if (idOf(following)) core.headStart.after(() => void window.LmrLyricRetry?.warm(following!));
    core.emit('timeupdate', 0, core.getState().duration);
    window.LmrNextLane?.clearNative(core, id);
    core.emit('trackchange', track);
    if (core._wantPlaying) window.LmrMiniSyncTrack?.show(core);
    core.headStart.after(() => {
      const why = { reason: 'load-cut-local' };
      window.LmrLyricsSplit?.applySplitMissFallback(track, id, why, Number(id) || 0);
      if (!hasText(track)) window.LmrLyricNextPrefetch?.run(core, null);
    });
  }

  /** The engine has jumped to the work, and sounds it if that is wanted. */
  private land(track: WorkTrack, url: string, token: number): boolean {
    const { core, poll, ahead } = this.engine;
    const id = idOf(track);
    this.engine.enter();
    core._nativeUrl = url;
    core._nativeEndedHandled = false;
    core._prefetchTried = false;
    core._pendingNativeSeek = null;
    core._nativeTrackId = id;
    holdModelReading(core);
    core._lastLoadMark = { token, trackId: id, mark: null };
    core.inFlight = 0;
    writeQueueSnapshot(core);
    if (!core._wantPlaying) this.close();
    core.emit('trackchange', track);
    poll.start();
    if (!core._wantPlaying) return true;
    recordCut(
      core,
      { reason: 'ok', wantId: id, seekHit: 1, didPrepare: 0, waitMs: 0, heardMs: 0 },
      poll.last,
    );
    poll.watch(track, token);
    ahead.restart();
    return true;
  }

  private async miss(track: WorkTrack, options: LoadOptions): Promise<boolean> {
    const { core } = this.engine;
    const autoplay = core._wantPlaying;
    this.missed = true;
    noteHeard(core, idOf(track));
    void silence(core);
    const loading = core.load(track, { ...options, autoplay, _cutDone: true });
    const token = core._loadToken;
    const loaded = await loading;
    // Nobody waits for a work that can't be had.
    if (!loaded && core._loadToken === token) this.abandon();
    return loaded;
  }

  /** False: what the engine sounds is left over from a failed switch, and makes way for the wanted work. */
  maySound(id: string): boolean {
    const { core } = this.engine;
    const isLeftOver = this.missed && core._wantOpen && id !== '' && id !== core._loadWantId;
    return !isLeftOver || this.engine.isSwitching() || core.failure.workBeforeSounds(id);
  }

  /** Whether the engine has reached the wanted work. Closes the window then. */
  landed(id: string): boolean {
    const { core } = this.engine;
    const wanted = core._loadWantId;
    if (id === wanted) {
      this.release();
      return true;
    }
    if (id && id !== this.fromId) this.redeem(id, wanted);
    return false;
  }

  /** After quick taps the engine may settle on an earlier one: it is sent on, once. */
  private redeem(id: string, wanted: string): void {
    const { core, items } = this.engine;
    const key = `${id}>${wanted}#${core._queueGen}`;
    if (key === this.redeemed || !core.track) return;
    this.redeemed = key;
    this.engine.silence();
    const url = core.playbackSource === 'work' ? items.addressOf(core.track) : '';
    if (!url) return;
    this.engine
      .plug()
      ?.seekToTrack?.({ trackId: wanted, url, play: core._wantPlaying })
      .catch(() => {});
  }

  /** Called by the poll while the window is open; a newer tap starts the clock anew. */
  limit(state: EngineState | null): void {
    const { core } = this.engine;
    const wantId = core._loadWantId;
    if (wantId !== this.seenId || !this.since) {
      this.seenId = wantId;
      this.since = Date.now();
      return;
    }
    const cutPMs = Date.now() - this.since;
    if (cutPMs < LIMIT_MS) return;
    const engTid = state?.trackId ?? '';
    const seekHit = core._lastSeekHit ?? 0;
    probe('native-play.cut', {
      reason: 'cut-stuck',
      cutPMs,
      cutP: 1,
      wantId,
      cutFromId: this.fromId,
      itemN: Number(state?.itemN ?? -1),
      engTid,
      seekHit,
      didPrepare: seekHit ? 0 : 1,
      key: `cut-stuck:${wantId}`,
    });
    this.releaseBy('cut-timeout');
    if (engTid && engTid !== wantId) this.redeem(engTid, wantId);
  }

  private close(): void {
    window.LmrStateWrite!.cutPending(this.engine.core, 0);
    this.fromId = '';
    this.resetMarks();
  }

  release(): void {
    const { core, lyrics } = this.engine;
    this.close();
    if (core.track) core.emit('trackchange', core.track);
    void lyrics.flush();
  }

  private releaseBy(reason: string): void {
    const { core } = this.engine;
    const cutWant = core._loadWantId;
    probe('native-play.cut', { reason, cutWant, key: `cut-release:${reason}:${cutWant}` });
    if (!this.tooSlowTold) window.LmrContentApp?.toast(TOO_SLOW);
    this.tooSlowTold = true;
    this.release();
    window.LmrQueueActivate?.flushPending(core);
  }

  /** The engine was left in the middle of a switch, or the work can't be had. */
  abandon(): void {
    const { core } = this.engine;
    if (!core._cutPending) return;
    this.release();
    window.LmrQueueActivate?.flushPending(core);
  }
}

declare module '../core/player-core' {
  interface PlayerCore {
    /** 1 when the last switch was a jump within the engine, 0 when the work had to be loaded. */
    _lastSeekHit?: 0 | 1;
  }
}
