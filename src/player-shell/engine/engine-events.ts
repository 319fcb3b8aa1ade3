/*
 * Turns the engine's events into changes of the core, and sends the lock screen its title and
 * picture. Events may come late or concern a work that was left, so the handlers compare the told
 * id with the wanted one before they act. Where an event alone doesn't settle how things stand,
 * the poll asks the engine. Nothing is heard until `listen` is first called with true while the
 * engine's plug is there.
 */
import { isOn, type NativeEvents, onNative } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { sentenceOf } from '../../kernel/request/message-of';
import { idOf, trackArtworkUrl, type WorkTrack } from '../../kernel/work';
import {
  expirySeconds,
  isOfflinePlayUrl,
  isUnsignedYpUrl,
  runsOut,
  writtenExpiry,
} from '../core/address/play-address';
import { START_GRACE_MS } from '../core/transport';
import { noteEngineTrack } from './engine-track';
import { settledByEngine } from './lock-screen-end';
import type { PhoneEngine } from './phone-engine';

type Events = NativeEvents['LumoraPlayback'];

/** What the engine answers when the server refuses an address. */
const REFUSED_CODE = 2004;
/** Its codes for what can't be read or isn't sound. Those above mean the decoder or the loudspeaker. */
const FILE_CODES = { from: 2000, to: 3999 };
const UNPLAYABLE = '这首暂时播不了';

/** What the engine tells, and what it is told for the lock screen. */
export class EngineEvents {
  pcm: { rms: number; samples: number[] | null } = { rms: 0, samples: null };
  private bound = false;

  constructor(private readonly engine: PhoneEngine) {}

  /** Tells the engine whether the page decides what follows. Its events are heard from the first time on. */
  listen(live: boolean): void {
    const plug = this.engine.plug();
    if (!plug) return;
    // The handlers are never taken off again, so a second binding would run each of them twice per
    // event.
    if (live && !this.bound) this.bind();
    plug.setQueueLive?.({ live }).catch(() => {});
  }

  private bind(): void {
    this.bound = true;
    // Events are dropped while the core doesn't use the engine. After each one that is handled the
    // poll gets its chance, as the timers of a hidden page can't be relied on.
    const hear = <Event extends keyof Events>(event: Event, run: (told: Events[Event]) => void) =>
      onNative('LumoraPlayback', event, told => {
        if (!this.engine.core._usingNative) return;
        run(told);
        this.engine.poll.keepUp();
      });
    const handOver = () => this.engine.ahead.handOver();
    document.addEventListener('visibilitychange', handOver);
    this.engine.core.on('queue', handOver);
    this.engine.ahead.followTimer();
    hear('engineError', told => this.failed(told));
    hear('engineEnded', told => this.ended(told));
    hear('engineSkip', told => this.skipped(told));
    hear('enginePlaying', told => this.turned(told));
    hear('engineFavorite', () => this.engine.core.emit('nativeFavorite'));
    hear('enginePcm', ({ rms, samples }) => {
      this.pcm = { rms: Number(rms) || 0, samples: samples ?? null };
    });
  }

  private failed(told: Events['engineError']): void {
    const { core } = this.engine;
    // The order counts: a stale error is dropped, and a failed standby is dealt with before the
    // ids are compared, since it needn't concern the current work.
    if (isOn(told.stale)) return;
    if (isOn(told.standbyFail)) {
      this.standbyFailed();
      return;
    }
    const wantId = idOf(core.track);
    const evTid = String(told.trackId ?? '');
    // An error of another work is only recorded. When either id is missing, the error is taken to
    // be the current work's.
    if (evTid && wantId && evTid !== wantId) {
      const key = 'yp403-leave';
      probe('native-play.cut', { reason: key, persist: true, evTid, wantId, http: 403, key });
      return;
    }
    const url = told.url ?? '';
    const refused =
      Number(told.errorCode) === REFUSED_CODE ||
      /Response code:\s*403/i.test(told.cause ?? '') ||
      isUnsignedYpUrl(url);
    // The expiry that the engine tells goes first; without one, it is read from the address.
    const exp = expirySeconds(told.expiresAt) || writtenExpiry(url);
    // A copy on the phone is blamed only for a fault of the file: code 2004 counts, 4001 doesn't.
    const copy = isOfflinePlayUrl(url) && isFileFault(told);
    const renewable = refused && (/OSSAccessKeyId=|Expires=/i.test(url) || isUnsignedYpUrl(url));
    const otherwise = refused && !runsOut(exp) ? UNPLAYABLE : sentence(told.message);
    const renews = core.failure.sourceBroke({ url, copy, expired: renewable }, otherwise);
    const key = 'yp403-reload';
    if (renews && !copy) probe('native-play.cut', { reason: key, persist: true, wantId, exp, key });
  }

  private standbyFailed(): void {
    const { core } = this.engine;
    window.LmrAudioStandby?.resetHeld();
    // The core forgets what the engine held before the failure is passed on; otherwise `holds`
    // could still take the work for loaded.
    core._nativeTrackId = '';
    core._nativeReady = false;
    core._nativePlaying = false;
    core.failure.handOverFailed();
  }

  private ended(told: Events['engineEnded']): void {
    const { core, meanwhile } = this.engine;
    const id = String(told.trackId ?? '');
    // During a load the work being loaded is the wanted one, even if the core's track differs. An
    // end without an id counts as the wanted work's.
    const isOther = id !== '' && id !== (core._loadWantId || idOf(core.track));
    // The end of a work that was left already doesn't start the next one.
    if (!isOn(told.javaNext) && (core._nativeEndedHandled || isOther)) return;
    if (settledByEngine(told)) return this.wentOn();
    if (id) core._nativeTrackId = id;
    window.LmrAudioStandby?.noteDropped();
    meanwhile.ended();
  }

  /** That is what is wanted from now on. */
  private wentOn(): void {
    const { core, poll } = this.engine;
    // A switch under way has its own target, which must not be overruled by what the engine did.
    if (core._cutPending) return;
    core._wantOpen = 0;
    poll.start();
    poll.hearNews();
  }

  private skipped(told: Events['engineSkip']): void {
    // Acknowledged first, whoever carries out the skip. Nothing waits for it, and a failure is
    // only reported.
    this.engine
      .plug()
      ?.ackSkip?.()
      .catch(error => window.LmrNativePlayDiag?.fail('player.ack-skip', error));
    // The engine has moved already; a skip by the page as well would pass over a work.
    if (isOn(told.nativeAdvanced)) return this.wentOn();
    const dir = told.dir || 'next';
    probe('native-play.skip', { via: 'click', reason: 'ok', queueLive: 1, dir, key: 'skip-js' });
    skip(this.engine, dir).catch(error => console.error('No skip', error));
  }

  private turned(told: Events['enginePlaying']): void {
    const { core } = this.engine;
    const on = isOn(told.playing);
    const id = String(told.trackId ?? '');
    const wanted = core._loadWantId || idOf(core.track);
    // During a switch the work before may still start or stop: the play button doesn't follow it.
    if (id && wanted && id !== wanted && this.engine.isSwitching()) return;
    if (on && !this.engine.cut.maySound(id)) return;
    // The engine has gone on by itself, or tells of what was long ago.
    if (id && id !== idOf(core.track)) return this.engine.poll.hearNews();
    if (on && id) noteEngineTrack(this.engine, id);
    // Kept so that `playstate` is told only when the state changes, not for every repeated event.
    const before = core._nativePlaying;
    core._nativePlaying = on;
    if (on) this.started(id || wanted, told.at);
    else this.engine.poll.hearNews();
    if (before !== on) core.emit('playstate', on);
  }

  private started(id: string, at: number): void {
    const { core, cut, poll, ahead } = this.engine;
    core._nativeStartedAt = at || Date.now();
    core._nativeStartedId = id;
    // Until this time the poll leaves `_wantPlaying` alone, so an early answer that the engine
    // doesn't play yet can't undo the start.
    core._keepPlayUntil = performance.now() + START_GRACE_MS;
    // Lets the end of this work count again: `ended` ignores an end while this is set.
    core._nativeEndedHandled = false;
    core.heard();
    if (core._cutPending) cut.release();
    poll.start();
    // `start` asks only when it sets a new timer, so a poll that already runs is asked here. If a
    // question is still open, this one does nothing.
    void poll.pull();
    ahead.afterStart();
  }

  syncChrome({ track, favorited }: { track?: WorkTrack | null; favorited?: boolean } = {}): void {
    const { core } = this.engine;
    const playing = core.track;
    if (!core._usingNative || !core.getState().playing || !idOf(playing)) return;
    // The lock screen names what the engine holds, since that is what its keys start and stop.
    if (core._engineTrackId !== idOf(playing)) return;
    // A given track is shown if it has no id or that of the playing work; any other gives way to
    // the core's own track.
    const shown = track && (!idOf(track) || idOf(track) === idOf(playing)) ? track : playing!;
    this.engine
      .plug()
      ?.setChrome?.({
        title: shown.title ?? '',
        artist: shown.artist ?? '',
        genre: shown.genre_name ?? '',
        coverUrl: trackArtworkUrl(shown),
        favorited: Boolean(favorited),
      })
      .catch(() => {});
  }
}

/** What was pressed on the lock screen or a headset. */
export async function skip(
  { core, meanwhile }: PhoneEngine,
  dir: Events['engineSkip']['dir'],
): Promise<void> {
  // An end leads on by itself. For a press the video pager is asked first, and only if it doesn't
  // take it does the core move, so one press never moves both.
  if (dir === 'ended') meanwhile.leadOn();
  else if (!window.LmrVideoPager?.press(dir === 'prev' ? 'previoustrack' : 'nexttrack'))
    await (dir === 'prev' ? core.prev() : core.next());
}

function isSourceError(message = ''): boolean {
  return /source error|no supported source/i.test(message);
}

function isFileFault({ errorCode, message }: Events['engineError']): boolean {
  // A missing, zero or unreadable code is falsy, and then the message decides.
  const code = Number(errorCode);
  return code ? code >= FILE_CODES.from && code <= FILE_CODES.to : isSourceError(message);
}

function sentence(message?: string): string {
  return sentenceOf(message, isSourceError(message) ? '音频暂时无法播放，请再点一次' : '播放失败');
}
