import type { EngineState } from '../../kernel/native-bridge';
import { idOf, isAtEnd, sameWork, type WorkTrack } from '../../kernel/work';
import { isOfflinePlayUrl } from '../core/address/play-address';
import { isNativeEngineFlagOn } from '../core/engine-flag';
import type { GoOn } from '../core/player-types';
import { type QueueSnapshot, readQueueSnapshot, writeQueueSnapshot } from '../core/queue-snapshot';
import { silence } from '../core/transport';
import { skip } from './engine-events';
import { noteEngineTrack } from './engine-track';
import type { PhoneEngine } from './phone-engine';

const GO_BACK_FROM_S = 0.5;
/** The last work before the end of a sleep timer may begin so much later than the lengths in its list say. */
const BEHIND_LIST_S = 60;

/** What happens when the page meets an engine that has a life of its own: after a restart, a sleep, an hour. */
export class EngineSession {
  private adopting: Promise<boolean> | null = null;
  /** How many reloads have stopped the sound and not yet begun their load. */
  private reloads = 0;
  /** An address is renewed unasked only once, whatever comes of it. */
  private tried = '';

  constructor(private readonly engine: PhoneEngine) {}

  /** Takes over what the engine still plays from before the page was loaded. */
  adopt(): Promise<boolean> {
    if (this.engine.core._usingNative) return Promise.resolve(true);
    if (!isNativeEngineFlagOn()) return Promise.resolve(false);
    this.adopting ??= this.takeOver()
      .catch(() => false)
      .finally(() => {
        this.adopting = null;
      });
    return this.adopting;
  }

  private async takeOver(): Promise<boolean> {
    const { core, poll, meanwhile } = this.engine;
    const state = await this.engine.state();
    if (!state || !(state.ready || state.playing || state.isPlaying || state.url)) return false;
    const { trackId: id } = state;
    const snapshot = readQueueSnapshot();
    const kept = snapshot?.queue.length ? snapshot : lone(state);
    if (!kept) {
      this.engine.leave();
      return false;
    }
    const at = kept.queue.findIndex(row => id !== '' && idOf(row) === id);
    const index = at >= 0 ? at : kept.queue[kept.index] ? kept.index : 0;

    core.queue = [...kept.queue];
    core.index = kept.queue[kept.index] ? kept.index : 0;
    core.track = core.queue[core.index]!;
    // Only a recording stops after itself though the user has chosen to go on.
    if (kept.loop === 'once' && core._loopMode !== 'once') {
      core.playbackSource = 'myRead';
      core._playUrlKind = 'myRead';
      core.end.settleLoopRule();
    } else if (kept.loop !== 'keep') core._loopMode = kept.loop;
    core._nativeQueueLocked = true;
    Object.assign(core, {
      _nativeTrackId: id,
      _nativeReady: state.ready,
      _nativeUrl: state.url || kept.url || '',
      _nativePlaying: state.isPlaying,
      // A wish to play that makes no sound is nobody's wish, and what has ended before leads on to nothing.
      _nativeEndedHandled: state.ended,
      _wantPlaying: state.isPlaying,
    });
    this.engine.enter();
    meanwhile.begin();
    if (index !== core.index) meanwhile.wentOn(core.index, index, state.currentTime);
    meanwhile.look(state);
    core.index = index;
    core.track = core.queue[index]!;
    Object.assign(core, {
      _nativeTime: state.currentTime || 0,
      _nativeDuration: state.duration || 0,
      _nativeBuffered: state.buffered || 0,
    });
    core.emit('queue', core.queue, index);
    core.emit('trackchange', core.track);
    core.emit('playstate', core._nativePlaying);
    if (core._nativePlaying) poll.start();
    if (snapshot?.sleepsAt) this.keepTimer(snapshot.sleepsAt);
    writeQueueSnapshot(core);
    return true;
  }

  /** The sleep timer belongs to the sound that it is to end, not to the page that the phone has ended. */
  private keepTimer(endsAt: number): void {
    const { core } = this.engine;
    const timer = window.LmrSleepTimer?.active;
    const left = (endsAt - Date.now()) / 1000;
    // Whoever has begun another work since then wants to hear that.
    const isMeant = core._nativePlaying && core._nativeTime > -left - BEHIND_LIST_S;
    if (left > 0) {
      if (!timer?.isActive()) timer?.setSeconds(left, '', { toast: false });
    } else if (isMeant) void core.pause('timer');
  }

  /** The page is in sight again: follows what the engine did meanwhile. */
  async catchUp(): Promise<void> {
    const { core, events, meanwhile } = this.engine;
    if (!core._usingNative) {
      await this.adopt();
      return;
    }
    events.listen(true);
    const { pausedBy } = core;
    const state = await this.engine.state();
    if (!state) {
      window.LmrNativePlayDiag?.fail('player.reconcile', new Error('No answer'));
      return;
    }

    // It may have read on while the page slept.
    if (state.trackId === idOf(core.track) && !this.engine.isSwitching()) {
      core._nativeTime = state.currentTime || core._nativeTime;
    }
    if (state.isPlaying) core._wantPlaying = true;
    else if (!state.playing && !this.engine.isSwitching()) {
      // Not the press of somebody who was faster than the answer.
      if (core.pausedBy === pausedBy) core._wantPlaying = false;
    } else if (!core._wantPlaying) void silence(core);
    this.engine.notePlaying(state.isPlaying);
    core._nativeReady = state.ready;
    if (this.isLost(state)) return;
    if (state.isPlaying && !this.engine.cut.maySound(state.trackId)) return;
    noteEngineTrack(this.engine, state.trackId, state.currentTime);
    meanwhile.look(state);
    const plug = this.engine.plug();
    if (!state.pendingSkip || !plug?.ackPendingSkip) return;
    plug.ackPendingSkip().catch(() => {});
    if (!meanwhile.isOver()) await skip(this.engine, state.pendingSkip);
  }

  /** The phone has ended its engine, and with it the work: the next press loads it where it stood. */
  isLost({ trackId, url }: EngineState): boolean {
    const { core } = this.engine;
    const { track, _nativeTime: from } = core;
    if (trackId || url || !track || !core._nativeTrackId || this.engine.isSwitching()) return false;
    core.dueStart = { track, from: this.hasEnded() ? 0 : from };
    Object.assign(core, { _nativeTrackId: '', _nativeUrl: '', _nativeReady: false });
    this.engine.notePlaying(false);
    return true;
  }

  /** Goes on with the track that the engine holds, from its start when it had ended. */
  async resume({ fromStart, otherwise }: GoOn): Promise<boolean> {
    const { core, poll } = this.engine;
    const plug = this.engine.plug();
    if (fromStart || this.hasEnded()) {
      plug?.seek?.({ seconds: 0 }).catch(() => {});
      core._nativeEndedHandled = false;
      core._nativeTime = 0;
    } else if (core._nativePlaying) return true;
    try {
      const starting = plug?.play?.();
      poll.start();
      const isStarted = await starting;
      const state = isStarted === false ? await this.engine.state() : null;
      if (!state || state.trackId || core.inFlight) return true;
      this.isLost(state);
      return core.load(core.track, { force: true });
    } catch (error) {
      return core.failure.startRefused(error, otherwise);
    }
  }

  private hasEnded(): boolean {
    const { _nativeDuration: duration, _nativeTime: time, _nativeEndedHandled: ended } = this.engine.core;
    return ended || isAtEnd(time, duration);
  }

  isReloading(): boolean {
    return this.reloads > 0;
  }

  /** Signs the track anew and goes on from where it stood. */
  reloadFresh(track: WorkTrack): Promise<boolean> {
    this.engine.arm.forget(track);
    // A jump to what has failed would not try it again.
    this.engine.items.forget(track);
    setAddress(track, {});
    return this.reload(track);
  }

  private async reload(track: WorkTrack, address?: string): Promise<boolean> {
    const { core } = this.engine;
    const token = core._loadToken;
    this.tried = core._nativeUrl;
    this.reloads++;
    let from: number;
    try {
      if (window.__lmrStandbyHandoff || window.LmrAudioStandby?.holding()) {
        await window.LmrAudioStandby?.drop();
      }
      this.engine.silence();
      from = await this.position(track);
    } finally {
      this.reloads--;
    }
    if (core._loadToken !== token || !sameWork(core.track, track)) return false;
    core._nativeReady = false;
    const loaded = await core.load(track, { autoplay: core._wantPlaying, force: true, from, address });
    // Nothing is won by another address when this one was about to expire as soon as it was signed.
    if (loaded && core._isSignedUrlStale(track)) this.tried = core._nativeUrl;
    return loaded;
  }

  /** Where to go on. The engine is asked, because the poll stands still while the screen is dark. */
  private async position(track: WorkTrack): Promise<number> {
    const state = await this.engine.state();
    const own = state?.trackId === idOf(track) ? state : null;
    const { dueStart, _nativeTime } = this.engine.core;
    const due = dueStart?.track === track ? await dueStart.from : 0;
    const time = own?.currentTime || due || _nativeTime;
    return own?.ended || this.hasEnded() || time <= GO_BACK_FROM_S ? 0 : time;
  }

  /** Before the address of the sounding work stops working. It sounds on until there is a new one. */
  async renewExpiring(): Promise<void> {
    const { core, arm } = this.engine;
    const { track, _nativeUrl: old } = core;
    const isDue = () => core._usingNative && !this.engine.isSwitching() && !this.hasEnded();
    if (!track || old === this.tried || !isDue() || !core._isSignedUrlStale(track)) return;
    this.tried = old;
    const signed = { ...track };
    arm.forget(track);
    setAddress(signed, {});
    // A failure is told when the old address stops working, or at the next press.
    const address = await core.failure.address(signed).catch(() => '');
    if (!address || !isDue() || core.track !== track || core._nativeUrl !== old) return;
    setAddress(track, signed);
    track._audioProxyUrl = signed._audioProxyUrl;
    await this.reload(track, address);
  }
}

export function setAddress(
  track: WorkTrack,
  { playback_url = '', _audioExpiresAt = 0 }: Partial<WorkTrack>,
): void {
  window.LmrStateWrite!.audioExpiresAt(track, Number(_audioExpiresAt));
  window.LmrStateWrite!.playbackUrl(track, playback_url);
}

/** The queue of an engine that plays, though the page kept none. */
function lone(state: EngineState): Pick<QueueSnapshot, 'queue' | 'index' | 'loop' | 'url'> | null {
  if (!state.trackId && !state.url) return null;
  const local = isOfflinePlayUrl(state.url) ? state.url : '';
  const row = { id: state.trackId, title: '', playback_url: local, expiresAt: 0 };
  return { queue: [row], index: 0, loop: 'list', url: state.url };
}
