import { sentenceOf } from '../../kernel/message-of';
import type { EngineState } from '../../kernel/native-bridge';
import { idOf, type WorkTrack } from '../../kernel/work';
import { isOfflinePlayUrl } from '../core/address/play-address';
import { isNativeEngineFlagOn } from '../core/engine-flag';
import { type QueueSnapshot, readQueueSnapshot, writeQueueSnapshot } from '../core/queue-snapshot';
import { settleLoopRule } from '../core/track-end';
import { skip } from './engine-events';
import { noteEngineTrack } from './engine-track';
import type { PhoneEngine } from './phone-engine';

const END_S = 0.25;
const GO_BACK_FROM_S = 0.5;

/** What happens when the page meets an engine that has a life of its own: after a restart, a sleep, an hour. */
export class EngineSession {
  private adopting: Promise<boolean> | null = null;
  private renewing = false;
  /** An address that was about to expire as soon as it was signed: nothing is won by another. */
  private shortLived = '';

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
    const { core, poll } = this.engine;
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
    core.index = index;
    core.track = core.queue[index]!;
    // Only a recording stops after itself though the user has chosen to go on.
    if (kept.loop === 'once' && core._loopMode !== 'once') {
      core.playbackSource = 'myRead';
      core._playUrlKind = 'myRead';
      settleLoopRule(core);
    } else if (kept.loop !== 'keep') core._loopMode = kept.loop;
    core._nativeQueueLocked = true;
    Object.assign(core, {
      _nativeTrackId: id,
      _nativeReady: state.ready,
      _nativeUrl: state.url || kept.url || '',
      _nativeTime: state.currentTime || 0,
      _nativeDuration: state.duration || 0,
      _nativeBuffered: state.buffered || 0,
      _nativePlaying: state.isPlaying,
      _nativeEndedHandled: false,
      // A wish to play that makes no sound is nobody's wish.
      _wantPlaying: state.isPlaying,
    });
    this.engine.enter();
    core.emit('queue', core.queue, index);
    core.emit('trackchange', core.track);
    core.emit('playstate', core._nativePlaying);
    if (core._nativePlaying) poll.start();
    writeQueueSnapshot(core);
    return true;
  }

  /** The page is in sight again: follows what the engine did meanwhile. */
  async catchUp(): Promise<void> {
    const { core, events } = this.engine;
    if (!core._usingNative) {
      await this.adopt();
      return;
    }
    events.listen(true);
    const state = await this.engine.state();
    if (!state) {
      window.LmrNativePlayDiag?.fail?.('player.reconcile', new Error('No answer'));
      return;
    }

    if (state.isPlaying) core._wantPlaying = true;
    else if (!state.playing && !this.engine.isSwitching()) core._wantPlaying = false;
    else if (!core._wantPlaying) void core.pause();
    core._nativePlaying = state.isPlaying;
    core._nativeReady = state.ready;
    const plug = this.engine.plug();
    if (state.pendingSkip && plug?.ackPendingSkip) {
      plug.ackPendingSkip().catch(() => {});
      await skip(this.engine, state.pendingSkip);
    } else noteEngineTrack(this.engine, state.trackId);
  }

  /** Goes on with the track that the engine holds, from its start when it had ended. */
  async resume(track: WorkTrack): Promise<boolean> {
    const { core, poll } = this.engine;
    const plug = this.engine.plug();
    const { _nativeDuration: duration, _nativeTime: time } = core;
    if (core._nativeEndedHandled || (duration > 0 && duration - time <= END_S)) {
      plug?.seek?.({ seconds: 0 }).catch(() => {});
      core._nativeEndedHandled = false;
      core._nativeTime = 0;
    }
    if (core._nativePlaying || !plug?.play) return true;
    if (core._isSignedUrlStale(track)) return this.reloadFresh(track);
    try {
      await plug.play();
      poll.start();
      return true;
    } catch (error) {
      core.emit('error', sentenceOf(error, '无法自动播放，请点击播放'));
      return false;
    }
  }

  /** Signs the track anew and goes on from where it stood. */
  async reloadFresh(track: WorkTrack): Promise<boolean> {
    const { core } = this.engine;
    if (window.__lmrStandbyHandoff || window.LmrAudioStandby?.holding?.()) {
      await window.LmrAudioStandby?.drop?.().catch(() => {});
    }
    const { _nativeTime: time, _wantPlaying: autoplay } = core;
    core._nativeReady = false;
    this.renewing = true;
    this.engine
      .plug()
      ?.pause?.()
      .catch(() => {});
    window.LmrStateWrite?.audioExpiresAt(track, 0);
    window.LmrStateWrite?.playbackUrl(track, '');
    this.engine.arm.forget(track);
    try {
      const from = time > GO_BACK_FROM_S ? time : 0;
      const loaded = await core.load(track, { autoplay, force: true, from });
      if (loaded && core._isSignedUrlStale(track)) this.shortLived = core._nativeUrl;
      return loaded;
    } finally {
      this.renewing = false;
    }
  }

  /** Before the address of the sounding work stops working. */
  renewExpiring(): void {
    const { core } = this.engine;
    if (!core.track || this.renewing || !core._usingNative || core._nativeUrl === this.shortLived) return;
    if (core._isSignedUrlStale(core.track)) this.reloadFresh(core.track).catch(() => {});
  }
}

/** The queue of an engine that plays, though the page kept none. */
function lone(state: EngineState): Pick<QueueSnapshot, 'queue' | 'index' | 'loop' | 'url'> | null {
  if (!state.trackId && !state.url) return null;
  const local = isOfflinePlayUrl(state.url) ? state.url : '';
  const row = { id: state.trackId, title: '', playback_url: local, expiresAt: 0 };
  return { queue: [row], index: 0, loop: 'list', url: state.url };
}
