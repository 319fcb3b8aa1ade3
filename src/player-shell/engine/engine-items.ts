import { type EngineState, type EngineTrack, isOn } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import type { WorkTrack } from '../../kernel/work';
import { refuseOtherWork, signedUrlStillFresh } from '../core/play-url-binding';
import type { LoadMark, LoadRun } from '../core/player-types';
import {
  idOf,
  isOfflinePlayUrl,
  isUnsignedYpUrl,
  toNativeEngineUrl,
  trackArtworkUrl,
} from '../core/player-utils';
import { recordCut, surface } from './cut-probe';
import type { PhoneEngine } from './phone-engine';

const LOOK_MS = 40;
/** A jump that takes longer has failed. */
const JUMP_MS = 1000;
/** A work that was put in within this time isn't put in again. */
const LATELY_MS = 5000;
/** How long an item may take to be ready: one that the engine is on already, and one that it isn't. */
const HERE_MS = 3200;
const ELSEWHERE_MS = 200;
const SLOW_GAP_MS = 2500;
const OWN_RECORDING = '我的跟读';

export interface EngineLoad extends LoadRun {
  /** In the form that the engine takes. */
  url: string;
}

/** The engine's own playlist: what it was given, how to get to it, and how to put something in. */
export class EngineItems {
  /** Under which address the engine knows each work, and since when. */
  private readonly given = new Map<string, { url: string; at: number }>();

  constructor(private readonly engine: PhoneEngine) {}

  forget(): void {
    this.given.clear();
  }

  private note(track: WorkTrack, url: string): void {
    this.given.set(idOf(track), { url, at: Date.now() });
  }

  gotLately(id: string): boolean {
    return Date.now() - (this.given.get(id)?.at ?? 0) <= LATELY_MS;
  }

  /** What the engine is told of a track. */
  describe(track: WorkTrack & { genre?: string }, url: string): EngineTrack {
    return {
      url,
      title: track.title ?? '',
      coverUrl: trackArtworkUrl(track),
      trackId: idOf(track),
      artist: track.artist ?? '',
      genre: track.genre_name || track.genre || '',
      favorited: Boolean(track._favorited),
    };
  }

  /** Puts a work behind the sounding one. False: it was kept out. */
  async add(track: WorkTrack, address: string): Promise<boolean> {
    const plug = this.engine.plug();
    const url = toNativeEngineUrl(address);
    if (isUnsignedYpUrl(url)) {
      const wantId = idOf(track);
      probe('native-play.ahead', { reason: 'yp-direct', ypDirect: 1, aheadN: 0, wantId, key: 'ahead-yp' });
      return false;
    }
    const what = this.describe(track, url);
    if (plug?.addNext) await plug.addNext(what);
    else if (plug?.prepareStandby) await plug.prepareStandby(what);
    else return false;
    this.note(track, url);
    return true;
  }

  /** Makes a work the current item of an engine that rests. */
  async prepareIdle(track: WorkTrack, address: string): Promise<void> {
    const url = toNativeEngineUrl(address);
    await this.engine.plug()?.prepare?.(this.withExpiry(track, url));
    this.note(track, url);
  }

  private withExpiry(track: WorkTrack, url: string): EngineTrack {
    return { ...this.describe(track, url), expiresAt: Number(track._audioExpiresAt) || 0 };
  }

  /** An address that still works, and under which the engine may hold the work; else empty. */
  addressOf(track: WorkTrack): string {
    const url = this.given.get(idOf(track))?.url ?? toNativeEngineUrl(track.playback_url);
    if (!url || isOfflinePlayUrl(url)) return url;
    // Without an expiry anywhere it works for ever.
    const expires = Number(track._audioExpiresAt) > 0 || /Expires=/i.test(url);
    const good = expires ? signedUrlStillFresh({ ...track, playback_url: url }) : !isUnsignedYpUrl(url);
    return good ? url : '';
  }

  /**
   * Jumps to a work that was put in before, and answers its address; empty when the engine hasn't got it.
   * Recordings share the id of their work, so only the model reading is looked for.
   */
  async find(track: WorkTrack, current: () => boolean): Promise<string> {
    const { core, arm } = this.engine;
    const id = idOf(track);
    if (!this.engine.plug()?.seekToTrack) {
      probe('native-play.list', { reason: 'no-seek', trackId: id });
      return '';
    }
    if (core.playbackSource !== 'work' || !this.engine.mayPlay(track)) return '';
    await arm.settled(id);
    const url = current() ? this.addressOf(track) : '';
    return url && (await this.jump(id, url, core._wantPlaying)) ? url : '';
  }

  private async jump(id: string, url: string, play?: boolean): Promise<boolean> {
    const to = play === undefined ? { trackId: id, url } : { trackId: id, url, play };
    const seeking = this.engine
      .plug()
      ?.seekToTrack?.(to)
      .catch(() => null);
    const answer = await Promise.race([seeking, pause(JUMP_MS).then(() => null)]);
    const there = isOn(answer?.ok) && String(answer?.trackId) === id;
    if (!there) this.given.delete(id);
    return there;
  }

  holds({ track, url }: EngineLoad): boolean {
    const { core } = this.engine;
    return core._nativeReady && core._nativeTrackId === idOf(track) && core._nativeUrl === url;
  }

  /** Makes a track the engine's current item: by a jump when the engine has it, else prepared anew. */
  async take(load: EngineLoad): Promise<boolean> {
    const { core } = this.engine;
    const id = idOf(load.track);
    const started = Date.now();
    await this.engine.arm.settled(id);
    const seekable = core.playbackSource === 'work' && this.given.get(id)?.url === load.url;
    if (!seekable || !(await this.jump(id, load.url))) return this.prepare(load, started, { seekHit: 0 });
    load.mark.prep = Date.now() - started;
    if (this.overtaken(load)) return false;

    const waited = Date.now();
    const state = await this.whenReady(load, await this.state());
    load.mark.wait = Date.now() - waited;
    if (this.overtaken(load)) return false;
    const there = String(state?.trackId) === id;
    const { prep: prepMs, wait: waitMs } = load.mark;
    const found = {
      wantId: id,
      seekHit: 1,
      tid: String(state?.trackId ?? ''),
      ready: state?.ready ? 1 : 0,
      prepMs,
      waitMs,
    } as const;
    if (!there) return this.prepare(load, started, { ...found, reason: 'seek-wait' });
    this.hold(load.url);
    recordCut(core, { ...found, reason: 'ok', didPrepare: 0, gapMs: waitMs, heardMs: waitMs }, state);
    this.noteList(id, state, { didPrepare: 0, seekHit: 1 });
    return true;
  }

  /** The engine's state once it is ready with the work, or when the time for that is over. */
  private async whenReady(load: EngineLoad, first: EngineState | null): Promise<EngineState | null> {
    const id = idOf(load.track);
    const until = Date.now() + (String(first?.trackId) === id ? HERE_MS : ELSEWHERE_MS);
    let state = first;
    while (!(state?.ready && String(state.trackId) === id) && Date.now() < until && !this.overtaken(load)) {
      await pause(LOOK_MS);
      state = await this.state();
    }
    return state;
  }

  private async prepare(load: EngineLoad, started: number, found: CutFound): Promise<boolean> {
    const { core } = this.engine;
    const { track, url, mark } = load;
    const id = idOf(track);
    if (this.overtaken(load)) return false;
    const prevId = core._nativeTrackId;
    const asked = Date.now();
    refuseOtherWork(track, id);
    const what = this.withExpiry(track, url);
    if (core.playbackSource === 'myRead') {
      what.title = [track.title, OWN_RECORDING].filter(Boolean).join(' · ');
    }
    try {
      await this.engine.plug()?.prepare?.(what);
    } catch (error) {
      recordCut(core, { ...found, wantId: id, reason: 'fail', didPrepare: 1, heardMs: 0 });
      throw error;
    }
    mark.prep = Date.now() - started;
    if (this.overtaken(load)) return false;
    this.note(track, url);
    this.hold(url);
    this.noteGap(id, mark);
    const gapMs = Date.now() - asked;
    const cut = { prevId, reason: 'ok', ...found, wantId: id, didPrepare: 1, gapMs, heardMs: gapMs };
    // The start doesn't wait for the record of it.
    this.state().then(state => {
      recordCut(core, cut, state);
      this.noteList(id, state, { didPrepare: 1, seekHit: 0 });
    });
    return true;
  }

  /** The engine is on this address now. */
  hold(url: string): void {
    this.engine.core._nativeUrl = url;
  }

  private overtaken(load: EngineLoad): boolean {
    return this.engine.core._loadToken !== load.token;
  }

  private async state(): Promise<EngineState | null> {
    return (
      (await this.engine
        .plug()
        ?.getState?.()
        .catch(() => null)) ?? null
    );
  }

  /** Tells of a long silence between two works. */
  private noteGap(id: string, { prep: prepMs, wait: waitMs }: LoadMark): void {
    const { core } = this.engine;
    const gapMs = core._gapEndedAt ? Date.now() - core._gapEndedAt : 0;
    core._gapEndedAt = 0;
    if (gapMs < SLOW_GAP_MS) return;
    probe('native-play.gap', { reason: 'gap-slow', gapMs, prepMs, waitMs, key: `gap-${id}` });
  }

  private noteList(
    curId: string,
    state: EngineState | null,
    how: { didPrepare: 0 | 1; seekHit: 0 | 1 },
  ): void {
    const itemN = Number(state?.itemN) || 0;
    const nextId = String(state?.nextId ?? '');
    const reason = itemN >= 2 && !nextId ? 'gap-empty' : 'ok';
    probe('native-play.list', { via: surface(), reason, itemN, curId, nextId, ...how, key: `list-${curId}` });
  }
}

declare module '../../kernel/work' {
  interface WorkTrack {
    _favorited?: boolean;
  }
}

interface CutFound {
  seekHit: 0 | 1;
  reason?: string;
  tid?: string;
  ready?: 0 | 1;
  prepMs?: number;
  waitMs?: number;
}

function pause(ms: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, ms));
}
