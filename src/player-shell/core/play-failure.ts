import { askToSignIn, isMember } from '../../kernel/account';
import { onceSignedIn } from '../../kernel/once-signed-in';
import { messageOf, sentenceOf } from '../../kernel/request/message-of';
import { NO_NETWORK } from '../../kernel/request/request';
import { withinOrNull } from '../../kernel/request/within';
import { idOf, type WorkTrack } from '../../kernel/work';
import { isOfflinePlayUrl, isUnsignedYpUrl } from './address/play-address';
import { heldBy } from './held-track';
import { loadElement } from './html-engine';
import type { PlayerCore } from './player-core';
import type { LoadRun } from './player-types';
import { silence, wantSound } from './transport';

/** For so long after a failure the sound comes back by itself with the connection. */
const RECONNECT_MS = 180_000;
const SERVER_FAULT = 500;
const SIGN_IN_FIRST = 'LOGIN_REQUIRED';
const REACH_MS = 3000;
const NEEDS_PRESS = '浏览器限制自动播放，请点击播放';

/** A source that stopped working. */
interface BrokenSource {
  /** Where it was. */
  url: string;
  /** It is a copy on the phone, which is gone or can't be read. */
  copy: boolean;
  /** Its address has run out. */
  expired: boolean;
  /** It was asked for in a form that the page may read, and may not be had so. */
  unreadable?: boolean;
}

/**
 * The one place that decides what a failure leads to: the address signed anew, the other engine, the
 * next work, or a sentence for the user.
 */
export class PlayFailure {
  /** The work whose source was renewed, until it is heard again: a second failure in a row is told. */
  private renewedFor = '';
  /** The server was reached, and doesn't give this work out. */
  private refused: WorkTrack | null = null;
  /** Whether the last press has had its answer: what fails after that has begun by itself, and opens no dialog. */
  private isAnswered: () => boolean;

  constructor(private readonly core: PlayerCore) {
    this.isAnswered = core.wishes.watch();
  }

  /** Sound that the connection has cost comes back with it. */
  bind(): void {
    const { core } = this;
    let toldAt = 0;
    let backAt = 0;
    const tryAgain = () => {
      const lost = core._wantPlaying && heldBy(core, core.track) === 'no';
      if (lost && Math.abs(toldAt - backAt) < RECONNECT_MS) void this.loadAgain();
    };
    core.on('error', () => {
      toldAt = Date.now();
      // A start from before the return fails of the connection that it had.
      if (navigator.onLine && (core._lastLoadMark?.mark?.t0 ?? toldAt) < backAt) tryAgain();
    });
    window.addEventListener('online', () => {
      backAt = Date.now();
      tryAgain();
    });
  }

  /** The track's address, asked for twice when it was the connection, or when it came without a signature. */
  async address(track: WorkTrack): Promise<string> {
    this.refused = null;
    try {
      const address = await this.core._resolvePlayUrl(track);
      if (!isUnsignedYpUrl(address)) return address;
    } catch (error) {
      if (!isConnection(error)) throw error;
      track._authRetry = 1;
      return this.core._resolvePlayUrl(track);
    }
    window.LmrStateWrite!.audioExpiresAt(track, 0);
    window.LmrStateWrite!.playbackUrl(track, '');
    return this.core._resolvePlayUrl(track);
  }

  noAddress({ track }: LoadRun, error: unknown): void {
    if (isRefusal(error)) this.refused = track;
    this.keepCopy(track);
    this.core.emit('error', sentenceOf(error, isConnection(error) ? NO_NETWORK : '音频加载失败'));
    const isAnswer = !this.isAnswered();
    this.isAnswered = this.core.wishes.watch();
    if (isAnswer && Object(error).code === SIGN_IN_FIRST) void this.offerSignIn(track);
  }

  /** A session may end on the server while the page still looks signed in. */
  private async offerSignIn(track: WorkTrack): Promise<void> {
    const { core } = this;
    // Whoever signs in may be somebody else: an own recording doesn't wait for them.
    if (core.playbackSource === 'myRead') return askToSignIn();
    const isWanted = core.wishes.watch();
    if (isMember()) await askToSignIn(isWanted);
    else window.UserHeader?.showLoginModal();
    if (isMember() || !isWanted()) return;
    onceSignedIn(() => {
      if (!isWanted()) return;
      core.stampClick(track);
      void core.playAt(core.index);
    });
  }

  /** What was given as the track's address can't be played. */
  unusable(address: string): false {
    this.core.emit('error', address ? '音频需鉴权，请再点一次' : '音频地址无效');
    return false;
  }

  /** An engine that has its source wouldn't begin. */
  startRefused(error: unknown, otherwise: string): false {
    const needsPress = (error as Error | null)?.name === 'NotAllowedError';
    this.core.emit('error', needsPress ? NEEDS_PRESS : sentenceOf(error, otherwise));
    // Out of sight it goes on when the user returns; in sight they have read that it waits for them.
    if (needsPress && !document.hidden) this.core._wantPlaying = false;
    return false;
  }

  /** Whether the queue may pass over the current work. After a press the user is to read why. */
  isPassable(): boolean {
    return this.refused !== null && this.refused === this.core.track;
  }

  /** A work that the phone's engine can't play stays on the audio element. */
  engineRefused(run: LoadRun, url: string, error: unknown): Promise<boolean> {
    const { core } = this;
    const trackId = idOf(run.track);
    core.emit('error', sentenceOf(error, '原生播放失败，改用网页播放器'));
    if (trackId) core._htmlFallbackFor = trackId;
    return loadElement(core, run, url, messageOf(error) || 'native-fail');
  }

  /** The engine was told to play the track, and makes no sound. Another load helps at once or not at all. */
  staysSilent(track: WorkTrack): void {
    if (track._lmrPlayWatch) return;
    track._lmrPlayWatch = 1;
    this.core.engine.reloadFresh(track).catch(() => {});
  }

  /** The engine's second player, which had taken over the current work, has lost it. */
  handOverFailed(): void {
    const { engine, track } = this.core;
    if (track) engine.reloadFresh(track).catch(() => {});
  }

  /**
   * After a switch that failed, the lock screen has started the work before, which the engine still holds.
   * The screens go back to it. False: they can't, so the wanted work is tried again in its place.
   */
  workBeforeSounds(id: string): boolean {
    const { core } = this;
    wantSound(core);
    const areWorks = core.playbackSource === 'work' && core._playUrlKind === 'work';
    if (areWorks && core.queue.some(row => idOf(row) === id)) {
      core.engine.followTo(id);
      return true;
    }
    void silence(core);
    void core.load(core.track, { force: true });
    return false;
  }

  /** The current work is heard. */
  heard(): void {
    const { core } = this;
    this.renewedFor = '';
    this.isAnswered = core.wishes.watch();
    // Whoever has started it again, it goes on from here. A load under way still needs its own start.
    if (!core.inFlight && heldBy(core, core.track) !== 'no') core.dueStart = null;
    const { track } = core;
    if (!track?._lmrCopyBroke) return;
    track._lmrCopyBroke = undefined;
    window.LumoraAudioCache?.removeTrack(track.id).catch(() => {});
  }

  /** A source that breaks for a reason that passes is loaded again from where it stood. False: the next press does that. */
  sourceBroke({ url, copy, expired, unreadable }: BrokenSource, fault: string): boolean {
    const { core } = this;
    const { track } = core;
    const id = idOf(track);
    if (track) core.dueStart = { track, from: core.getState().currentTime };
    if (!track || !id || !(copy || expired || unreadable) || this.renewedFor === id) {
      void this.tellBroken(url, fault);
      return false;
    }
    this.renewedFor = id;
    // Who draws the sound does without it.
    if (unreadable) track._audioProxyUrl = '';
    void this.renew(track, copy).catch(() => this.tellBroken(url, fault));
    return true;
  }

  /** Nothing sounds in its place: the next press tries the copy again, and then the server. */
  private keepCopy(track: WorkTrack | null): void {
    if (!track?._lmrCopyBroke) return;
    track._lmrCopyBroke = undefined;
    this.renewedFor = '';
  }

  /** Without a connection every source looks broken. */
  private async tellBroken(url: string, fault: string): Promise<void> {
    const { core } = this;
    const { track, _loadToken } = core;
    this.keepCopy(track);
    const isReached = await canReach(url);
    if (core.track === track && core._loadToken === _loadToken)
      core.emit('error', isReached ? fault : NO_NETWORK);
  }

  /** What keeps the new start silent is told where it happens. */
  private async renew(track: WorkTrack, copy: boolean): Promise<void> {
    if (copy) track._lmrCopyBroke = 1;
    if (this.core._usingNative) await this.core.engine.reloadFresh(track);
    else await this.loadAgain();
  }

  private loadAgain(): Promise<boolean> {
    const { core } = this;
    return core.load(core.track, { force: true, autoplay: core._wantPlaying });
  }
}

/** A phone may count as online and reach nothing: only the server's own answer tells. */
async function canReach(url: string): Promise<boolean> {
  if (!/^https?:/i.test(url) || isOfflinePlayUrl(url)) return true;
  if (!navigator.onLine) return false;
  const asking = fetch(url, { method: 'HEAD', mode: 'no-cors', cache: 'no-store' });
  return (await withinOrNull(REACH_MS, asking)) !== null;
}

/** Whether it was the connection, so that asking once more may help. */
function isConnection(error: unknown): boolean {
  const { code, name, message = '' } = (error ?? {}) as Partial<Error & { code: string }>;
  if (code === 'AUTH_TIMEOUT' || code === 'BAD_JSON' || name === 'AbortError') return false;
  if (/需鉴权|登录/.test(message)) return false;
  if (code === 'NETWORK') return true;
  if (name === 'TypeError' && /failed to fetch|networkerror|load failed|network/i.test(message)) return true;
  return /timeout|econnreset|err_network|err_internet_disconnected/i.test(message);
}

/** The server's word on this one work. Without a session, or with the server down, the next fares no better. */
function isRefusal(error: unknown): boolean {
  const { code, payload } = Object(error) as { code?: string; payload?: { _httpStatus?: number } };
  return Boolean(payload) && code !== SIGN_IN_FIRST && (payload?._httpStatus ?? 0) < SERVER_FAULT;
}

declare module '../../kernel/work' {
  interface WorkTrack {
    /** 1 once the work was loaded again because it stayed silent. */
    _lmrPlayWatch?: 1;
    /** 1: its copy on the phone couldn't be read. It goes when another source sounds in its place. */
    _lmrCopyBroke?: 1;
  }
}
