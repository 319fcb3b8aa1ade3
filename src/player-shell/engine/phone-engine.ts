import { type EngineState, isOn, nativePlugin, type Plugin } from '../../kernel/native-bridge';
import { pause } from '../../kernel/pause';
import { withinOrNull } from '../../kernel/request/within';
import { idOf, type WorkTrack } from '../../kernel/work';
import { toNativeEngineUrl } from '../core/address/play-address';
import { currentCore } from '../core/current-core';
import { isNativeEngineFlagOn } from '../core/engine-flag';
import type { NativeEngine } from '../core/engine-seam';
import { stripHtmlAudio } from '../core/html-engine';
import type { PlayerCore } from '../core/player-core';
import type { GoOn, LoadOptions, LoadRun } from '../core/player-types';
import { clearQueueSnapshot } from '../core/queue-snapshot';
import { PressArm } from '../entries/press-arm';
import { EngineEvents } from './engine-events';
import { EngineItems } from './engine-items';
import { EnginePoll } from './engine-poll';
import { EngineSession } from './engine-session';
import { followAdvance } from './engine-track';
import { LookAhead } from './look-ahead';
import { LyricPush } from './lyric-push';
import { Meanwhile } from './meanwhile';
import { loadNative } from './native-load';
import { watchStart } from './play-start-checks';
import { TrackSwitch } from './track-switch';

const PLUGIN_LOOK_MS = 80;
const ANSWER_MS = 3000;
/** The timers of a dark page stand still: there a slow phone may take longer than that. */
const TRUE_FOR_MS = 10_000;

export type Playback = Plugin<'LumoraPlayback'>;

/**
 * The phone's own engine, which plays on with the screen dark. Each concern has an object of its own;
 * what the rest of the app knows of the engine stands on the core. A page without the plugin goes the
 * same ways and ends at its audio element.
 */
export class PhoneEngine implements NativeEngine {
  readonly events = new EngineEvents(this);
  readonly poll = new EnginePoll(this);
  readonly items = new EngineItems(this);
  readonly cut = new TrackSwitch(this);
  readonly session = new EngineSession(this);
  readonly meanwhile = new Meanwhile(this);
  readonly ahead = new LookAhead(this);
  readonly arm = new PressArm(this);
  readonly lyrics: LyricPush;
  /** Waited for in vain: an older shell, where no later work should wait again. */
  private hasNoPlug = false;

  constructor(readonly core: PlayerCore) {
    this.lyrics = new LyricPush(core);
  }

  plug(): Playback | null {
    return nativePlugin('LumoraPlayback');
  }

  /** How the engine stands, or null when it can't say. */
  async state(): Promise<EngineState | null> {
    const askedAt = Date.now();
    const told = await withinOrNull(ANSWER_MS, this.plug()?.getState?.());
    // A page that was suspended meanwhile reads in the morning how the engine stood in the evening.
    if (!told || Date.now() - askedAt > TRUE_FOR_MS) return null;
    return {
      ...told,
      trackId: String(told.trackId ?? ''),
      ready: isOn(told.ready),
      playing: isOn(told.playing),
      isPlaying: isOn(told.isPlaying),
      buffering: isOn(told.buffering),
      ended: isOn(told.ended),
    };
  }

  canUse(url?: string): boolean {
    const plug = this.plug();
    if (!isNativeEngineFlagOn() || !plug?.prepare || !plug.play) return false;
    return url === undefined || toNativeEngineUrl(url) !== '';
  }

  /** Takes over a work that the engine has loaded before the tap was through, if it is that one. */
  adoptPrepared(state: EngineState | null, track: WorkTrack, url: string): boolean {
    const { core } = this;
    const trackId = String(state?.trackId ?? '');
    if (!state?.url || !trackId || trackId !== idOf(track)) return false;
    this.enter();
    core._nativeReady = Boolean(state.ready);
    core._nativeTrackId = trackId;
    core._nativeUrl = state.url;
    core._nativeTime = state.currentTime || 0;
    core._nativeBuffered = state.buffered || 0;
    if (state.duration > 0) core._nativeDuration = state.duration;
    const urlSame = state.url === url ? 1 : 0;
    core._armSyncMeta = { trackId, urlSame, durValid: state.duration > 0 ? 1 : 0, at: Date.now() };
    return true;
  }

  /** A work that failed here once stays on the audio element. */
  mayPlay(track: WorkTrack): boolean {
    return this.canUse() && idOf(track) !== this.core._htmlFallbackFor;
  }

  /** A switch or a load is under way: what the engine tells may still mean the work before. */
  isSwitching(): boolean {
    const { _cutPending, inFlight, _loadToken } = this.core;
    return _cutPending === 1 || (inFlight !== 0 && inFlight === _loadToken) || this.session.isReloading();
  }

  /** The engine rests on another work than the one that was asked for last. */
  isElsewhere(): boolean {
    return this.core._wantOpen === 1 && !this.core._nativePlaying;
  }

  /** The engine has begun to sound, or fallen silent: every screen hears of it. */
  notePlaying(on: boolean): void {
    const { core } = this;
    if (on === core._nativePlaying) return;
    core._nativePlaying = on;
    core.emit('playstate', on);
  }

  /** Stops the sound; what the user wants stays. */
  silence(): void {
    this.plug()
      ?.pause?.()
      .catch(() => {});
  }

  async waitForPlug(maxMs: number): Promise<boolean> {
    const until = this.hasNoPlug ? 0 : Date.now() + maxMs;
    while (isNativeEngineFlagOn() && !this.plug() && Date.now() < until) {
      await pause(PLUGIN_LOOK_MS);
    }
    this.hasNoPlug = !this.plug();
    return isNativeEngineFlagOn() && !this.hasNoPlug;
  }

  /** The engine takes over from the audio element. */
  enter(): void {
    const { core } = this;
    core._setUsingNative(true);
    stripHtmlAudio(core.audio);
    core._htmlTrackId = '';
    this.events.listen(true);
    window.LumoraAudioAccess?.bindReporterCore(core);
  }

  leave(): void {
    const { core } = this;
    this.poll.stop();
    this.events.listen(false);
    core._setUsingNative(false);
    Object.assign(core, {
      _nativePlaying: false,
      _nativeTime: 0,
      _nativeDuration: 0,
      _nativeBuffered: 0,
      _nativeReady: false,
      _nativeUrl: '',
      _nativeTrackId: '',
      _engineTrackId: '',
      _nativeEndedHandled: false,
      _pendingNativeSeek: null,
    });
    this.items.forget();
    this.cut.abandon();
    clearQueueSnapshot();
    this.plug()
      ?.stopEngine?.()
      .catch(() => {});
  }

  load(run: LoadRun, url: string): Promise<boolean> {
    return loadNative(this, run, url);
  }
  resume(how: GoOn): Promise<boolean> {
    return this.session.resume(how);
  }
  isHeard(): boolean {
    const { core, poll } = this;
    return core._nativePlaying && poll.last?.isPlaying === true && poll.last.trackId === idOf(core.track);
  }
  reloadFresh(track: WorkTrack): Promise<boolean> {
    return this.session.reloadFresh(track);
  }
  openCut(track: WorkTrack, options: LoadOptions): Promise<boolean> {
    return this.cut.open(track, options);
  }

  followTo(id: string): void {
    followAdvance(this, id);
  }
  followHandOver(): void {
    this.core._wantPlaying = true;
    this.core._nativeEndedHandled = false;
    this.poll.start();
  }
  startPoll(): void {
    this.poll.start();
  }
  readClock(): Promise<void> {
    return this.poll.pull();
  }
  soundingTrack(): WorkTrack | null {
    const { queue, track, _engineTrackId: id } = this.core;
    if (idOf(track) === id || this.isElsewhere()) return track;
    return (id && queue.find(row => idOf(row) === id)) || track;
  }

  watchStart(index: number, options: LoadOptions): () => void {
    return watchStart(this, index, options);
  }
  armNext(track: WorkTrack): void {
    if (this.core.playbackSource !== 'work') return;
    if (this.canUse()) void this.arm.start(track, { armEngine: 1, press: 1 });
    else this.ahead.restart();
  }
  elementLoaded(): void {
    window.LmrStateWrite!.loadWantId(this.core, this.core._htmlTrackId);
    this.core._wantOpen = 0;
    this.ahead.restart();
  }

  keepAlive(sounding: boolean): void {
    const plug = this.plug();
    if (this.core._usingNative || !plug) return;
    (sounding ? plug.start?.() : plug.stop?.())?.catch(() => {});
  }
  pageHidden(): void {
    this.poll.stop();
    this.events.listen(false);
  }
  catchUp(): Promise<void> {
    return this.session.catchUp();
  }
  adoptSession(): Promise<boolean> {
    return this.session.adopt();
  }

  syncChrome(chrome?: { track?: WorkTrack | null; favorited?: boolean }): void {
    this.events.syncChrome(chrome);
  }
  pcm(): { rms: number; samples: number[] | null } | null {
    return this.core._usingNative ? this.events.pcm : null;
  }
}

/** The engine of the page's player, once there is one. */
export function phoneEngine(): PhoneEngine | null {
  return (currentCore()?.engine as PhoneEngine | undefined) ?? null;
}
