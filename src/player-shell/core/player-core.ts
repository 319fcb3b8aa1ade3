import { createLatest, type Latest } from '../../kernel/request/latest';
import { idOf, type WorkId, type WorkTrack } from '../../kernel/work';
import { SoundAnalyser } from './analyser';
import { bindElement } from './element-events';
import type { NativeEngine } from './engine-seam';
import { bindPage } from './foreground';
import { HeadStart } from './head-start';
import { bufferedEnd, elementHolds } from './html-engine';
import { load } from './load-track';
import { LOOP_META, type LoopMode, type LoopRow, readStoredLoopMode } from './loop-modes';
import { PlayFailure } from './play-failure';
import { advanceTo, next, playAt, prev, recordPick, setQueue } from './play-queue';
import {
  isSignedUrlStale,
  resolvePlayUrl,
  type SourceSwitch,
  setPlaybackSource,
  stateSource,
} from './play-source';
import type {
  LoadMark,
  LoadOptions,
  Pauser,
  PlaybackSource,
  PlayerEvents,
  PlayerState,
  QueueOwner,
} from './player-types';
import { TrackEnd } from './track-end';
import { goOn, pause, replay, resumeIfWanted, seek, seekRatio, toggle } from './transport';

type Listener<Name extends keyof PlayerEvents> = (...args: PlayerEvents[Name]) => void;

/**
 * The page's one player: what plays, whether it ought to sound, and through which engine. What each
 * operation does stands in the file of its concern. Fields that begin with "_" are read by other rooms
 * too; modules that keep marks of their own on the player merge them into this class.
 */
export class PlayerCore {
  /** The track on screen. During a switch the engine may still sound the one before. */
  track: WorkTrack | null = null;
  queue: WorkTrack[] = [];
  index = -1;
  /** The queue is the user's own recordings. */
  _queueFromMyRead = false;

  /** The user's own. `getLoopMode` tells the one that holds. */
  _loopMode: LoopMode = readStoredLoopMode();
  _gapEndedAt = 0;

  /** Who keeps it silent; null while sound is wanted, whatever the engine does at the moment. */
  pausedBy: Pauser | null = 'user';
  /** Until then a silent engine counts as one that is about to sound. */
  _keepPlayUntil = 0;

  /** Numbers that void the answers of older requests. */
  _loadToken = 0;
  _htmlLoadToken = 0;
  _playAtGeneration = 0;
  _queueGen = 0;
  /** Token of the load whose address is being resolved, 0 for none. */
  inFlight = 0;
  /**
   * Where the work is to begin, until an engine has it, or where its sound broke off. A load that is told
   * nothing else begins there.
   */
  dueStart: { track: WorkTrack; from: number | Promise<number> } | null = null;
  _lastLoadMark: { token: number; trackId: string; mark: LoadMark | null } | null = null;
  _pfNextTimer = 0;
  /** After the first queue only a submission replaces it. */
  _nativeQueueLocked = false;

  /** The work under the finger that pressed, for the next `playAt`. */
  _playWantId = '';
  _playWantTrack: WorkTrack | null = null;
  _playWantAt = 0;
  /** The work that the user has picked, until it sounds. */
  picked: WorkTrack | null = null;
  /** The same, also once it sounds, until `content/listening-place.ts` has met it. */
  lastPick: WorkTrack | null = null;
  /** When a pick last began to load its work, then to sound. */
  pickedAt = -Infinity;
  /** Token of the newest list play; activations with an older one are dropped. */
  _homeActivateTok = 0;
  /**
   * What the user wants to hear, or that they want silence: each press begins a new one. Whoever has to
   * fetch a work before it can sound goes by it, and starts nothing for an older press.
   */
  readonly wishes: Latest = createLatest();
  /** Where the user was in a list when they picked a work beside it. */
  leftInList: WorkTrack | null = null;

  playbackSource: PlaybackSource = 'work';
  /** Source, square share and own take of the address that was loaded last. */
  _playUrlKind: PlaybackSource = 'work';
  _squareShareId = 0;
  _heldTakeId = 0;
  _myReadTakeId = 0;
  _myReadTakeByWork: Record<string, number> = {};
  /** Where the model reading stood when the user went to a recording. */
  _workTime = 0;

  _htmlTrackId = '';
  /** The work that failed on the phone's engine and stays on the audio element. */
  _htmlFallbackFor: string | null = null;

  /** What the phone's engine last told. */
  _usingNative = false;
  _nativePlaying = false;
  _nativeTime = 0;
  _nativeDuration = 0;
  _nativeBuffered = 0;
  _nativeReady = false;
  _nativeUrl = '';
  _nativeTrackId = '';
  _engineTrackId = '';
  _nativeStartedAt = 0;
  _nativeStartedId = '';
  _nativeEndedHandled = false;
  _pendingNativeSeek: number | null = null;
  _pendingNativeSeekRatio: number | null = null;

  /** The switch to another work; both are written only through `LmrStateWrite`. */
  _cutPending: 0 | 1 = 0;
  _loadWantId = '';
  /** 1 while the native screen still waits for lyrics. */
  _lyricFlushPending: 0 | 1 = 0;
  /** The works whose lyrics there were emptied, and whose missing title was told, in this switch. */
  _slotClearedFor = '';
  _clearNoTitleNoted = '';
  /** A fault of the phone's engine was told, or repaired; cleared when it is over. */
  _bufNoted: 0 | 1 = 0;
  _idMisNoted: 0 | 1 = 0;
  _idMisResync: 0 | 1 = 0;
  /** 1 until the engine has followed the last request. */
  _wantOpen: 0 | 1 = 0;

  readonly engine: NativeEngine;
  readonly headStart: HeadStart = new HeadStart(this);
  readonly end: TrackEnd = new TrackEnd(this);
  readonly failure: PlayFailure = new PlayFailure(this);
  readonly analyser: SoundAnalyser = new SoundAnalyser(this);
  private readonly listeners = new Map<string, readonly Listener<never>[]>();

  constructor(
    readonly audio: HTMLAudioElement,
    makeEngine: (core: PlayerCore) => NativeEngine,
  ) {
    this.engine = makeEngine(this);
    bindElement(this);
    bindPage(this);
    this.failure.bind();
  }

  on<Name extends keyof PlayerEvents>(event: Name, listener: Listener<Name>): this {
    this.listeners.set(event, [...(this.listeners.get(event) ?? []), listener as Listener<never>]);
    return this;
  }

  off<Name extends keyof PlayerEvents>(event: Name, listener: Listener<Name>): this {
    const rest = this.listeners.get(event)?.filter(other => other !== (listener as Listener<never>));
    if (rest) this.listeners.set(event, rest);
    return this;
  }

  /** Calls those who listen as the event begins. One that throws doesn't keep it from the others. */
  emit<Name extends keyof PlayerEvents>(event: Name, ...args: PlayerEvents[Name]): void {
    if (this.headStart.holdsBack(event)) return;
    for (const listener of this.listeners.get(event) ?? []) {
      try {
        (listener as unknown as Listener<Name>)(...args);
      } catch (error) {
        console.error(`A listener of the player's ${event} failed`, error);
      }
    }
  }

  // Queue

  /** Once there is a queue this only points at the current track; `submitQueue` replaces the queue. */
  setQueue(items: WorkTrack[] | null, index?: number, owner?: QueueOwner, submit = false): void {
    setQueue(this, items, index, owner, submit);
  }
  submitQueue(items: WorkTrack[] | null, index?: number, owner?: QueueOwner): void {
    setQueue(this, items, index, owner, true);
  }
  /** A list that is still being fetched for an earlier pick must not become the queue. */
  outdateLists(): void {
    this._homeActivateTok++;
    this.wishes.drop();
  }
  /** Says which work the finger is on, for the play request that follows. */
  stampClick(track: WorkTrack): void {
    this.outdateLists();
    if (this.queue.length > 1) this.leftInList = this.track;
    this._playWantId = idOf(track);
    this._playWantTrack = track;
    this._playWantAt = Date.now();
  }
  playAt(index: number, options?: LoadOptions): Promise<boolean> {
    return playAt(this, index, options);
  }
  prev(): Promise<boolean> {
    this.wishes.drop();
    return prev(this);
  }
  next(): Promise<boolean> {
    return next(this);
  }
  _advanceTo(index: number): Promise<boolean> {
    return advanceTo(this, index);
  }

  // Loading

  load(track: WorkTrack | null, options?: LoadOptions): Promise<boolean> {
    return load(this, track, options);
  }
  _resolvePlayUrl(track: WorkTrack): Promise<string> {
    return resolvePlayUrl(this, track);
  }
  _isSignedUrlStale(track: WorkTrack | null): boolean {
    return isSignedUrlStale(this, track);
  }

  // Source

  getPlaybackSource(): 'work' | 'myRead' {
    return this.playbackSource === 'myRead' ? 'myRead' : 'work';
  }
  /** Changes what the current work plays, and goes on with it. Null: something newer overtook that. */
  setPlaybackSource(source: PlaybackSource, how?: SourceSwitch): Promise<boolean | null> {
    return setPlaybackSource(this, source, how);
  }
  /** The take that plays when the user next turns to their own recording of the work. */
  chooseTake(workId: WorkId, takeId: number): void {
    this._myReadTakeId = takeId;
    this._myReadTakeByWork[workId] = takeId;
  }
  /** Every way into playback says first what it is about to play. */
  stateSource(source: PlaybackSource): void {
    stateSource(this, source);
  }

  // Transport

  pause(by: Pauser = 'user'): Promise<void> {
    this.wishes.drop();
    return pause(this, by);
  }
  /** Goes on after an own pause, unless somebody else wants silence by now. */
  endPause(by: Pauser): void {
    if (this.pausedBy === by) void goOn(this);
  }
  get _wantPlaying(): boolean {
    return this.pausedBy === null;
  }
  set _wantPlaying(on: boolean) {
    if (on !== this._wantPlaying) this.pausedBy = on ? null : 'user';
  }
  /** The play/pause press. */
  toggle(): void {
    this.wishes.drop();
    toggle(this);
  }
  seek(seconds: number): void {
    seek(this, seconds);
  }
  seekRatio(ratio: number): void {
    seekRatio(this, ratio);
  }
  /** The current work is heard. */
  heard(): void {
    this.failure.heard();
    recordPick(this);
  }
  _replayCurrent(): Promise<boolean> {
    return replay(this);
  }
  wantsPlaying(): boolean {
    return this._wantPlaying;
  }
  resumeIfWanted(): void {
    resumeIfWanted(this);
  }

  // Track end and loop mode

  _onTrackEnded(): void {
    this.end.reached();
  }
  requestStopAfterCurrent(): void {
    this.end.stopAfterCurrent(true);
  }
  clearStopAfterCurrent(): void {
    this.end.stopAfterCurrent(false);
  }
  setHoldEnded(on: boolean): void {
    this.end.hold(on);
  }
  getLoopMode(): LoopMode {
    return this.end.loopMode();
  }
  getLoopMeta(): LoopRow {
    return LOOP_META[this.getLoopMode()] ?? LOOP_META.list;
  }
  setLoopMode(mode: LoopMode): LoopMode {
    return this.end.setLoopMode(mode);
  }
  cycleLoopMode(): LoopMode {
    return this.end.cycleLoopMode();
  }

  // The phone's engine

  _nativePlug() {
    return this.engine.plug();
  }
  _startNativePoll(): void {
    this.engine.startPoll();
  }
  _engineQueueTrack(): WorkTrack | null {
    return this.engine.soundingTrack();
  }
  _setUsingNative(on: boolean): void {
    this._usingNative = on;
  }
  tryAdoptNativeSession(): Promise<boolean> {
    return this.engine.adoptSession();
  }
  syncNativeChrome(chrome?: { track?: WorkTrack | null; favorited?: boolean }): void {
    this.engine.syncChrome(chrome);
  }
  getNativePcm() {
    return this.engine.pcm();
  }
  /** The end of the switch is to send the lyrics to the native screen. */
  oweLyrics(): void {
    this._lyricFlushPending = 1;
  }
  /** True once for as long as a fault lasts. */
  oncePerFault(mark: '_bufNoted' | '_idMisNoted' | '_idMisResync'): boolean {
    const isFirst = !this[mark];
    this[mark] = 1;
    return isFirst;
  }
  /** True once for a work in one switch. */
  oncePerSwitch(mark: '_slotClearedFor' | '_clearNoTitleNoted', workId: string): boolean {
    const isFirst = this[mark] !== workId;
    this[mark] = workId;
    return isFirst;
  }

  // What others see

  /** The sound of the audio element, for those who draw it; null when it can't be had. */
  getAnalyser(): AnalyserNode | null {
    return this.analyser.node();
  }
  getState(): PlayerState {
    const { queue, index, audio } = this;
    if (this._usingNative) {
      return {
        track: this.engine.soundingTrack(),
        queue: [...queue],
        index,
        currentTime: this._nativeTime,
        duration: this._nativeDuration,
        buffered: this._nativeBuffered,
        playing: this._nativePlaying,
        startedAt: this._nativeStartedAt,
        startedId: this._nativeStartedId,
        src: this._nativeUrl,
      };
    }
    const current = elementHolds(this);
    return {
      track: this.track,
      queue: [...queue],
      index,
      currentTime: current ? audio.currentTime : 0,
      duration: (current && audio.duration) || 0,
      buffered: current ? bufferedEnd(audio) : 0,
      playing: audio.hasAttribute('src') && !audio.paused,
    };
  }
}
