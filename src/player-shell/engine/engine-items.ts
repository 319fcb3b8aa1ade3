import { type EngineTrack, isOn } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { withinOrNull } from '../../kernel/request/within';
import type { ProbeExtra } from '../../kernel/telemetry/probe-channel';
import { idOf, trackArtworkUrl, type WorkTrack } from '../../kernel/work';
import { isOfflinePlayUrl, isUnsignedYpUrl, toNativeEngineUrl } from '../core/address/play-address';
import { refuseOtherWork, signedUrlStillFresh } from '../core/address/play-url-binding';
import type { LoadRun } from '../core/player-types';
import { OVER_MS } from '../core/transport';
import { recordCut, surface } from './cut-probe';
import type { PhoneEngine } from './phone-engine';

/** An answer that takes longer is given up. */
const ANSWER_MS = 1000;
/** A work that was put in within this time isn't put in again. */
const LATELY_MS = 5000;
const SLOW_GAP_MS = 2500;
const OWN_RECORDING = '我的跟读';

interface EngineLoad extends LoadRun {
  /** In the form that the engine takes. */
  url: string;
}

/** The engine's own playlist: what it was given, how to get to it, and how to put something in. */
export class EngineItems {
  /** What the engine has under the id of each work, and since when. */
  private readonly given = new Map<string, { url: string; at: number; recording: boolean }>();

  constructor(private readonly engine: PhoneEngine) {}

  /** Without a track all of them. That the engine has a recording under the id of a work stays known. */
  forget(track?: WorkTrack): void {
    if (!track) this.given.clear();
    else if (!this.given.get(idOf(track))?.recording) this.given.delete(idOf(track));
  }

  private note(track: WorkTrack, url: string, recording = false): void {
    this.given.set(idOf(track), { url, at: Date.now(), recording });
  }

  gotLately(id: string): boolean {
    const held = this.given.get(id);
    return held !== undefined && !held.recording && Date.now() - held.at <= LATELY_MS;
  }

  /** What the engine is told of a track. */
  describe(track: WorkTrack, url: string): EngineTrack {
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
    const held = this.given.get(idOf(track));
    const url = held?.url ?? toNativeEngineUrl(track.playback_url);
    if (!url || held?.recording) return '';
    if (isOfflinePlayUrl(url)) return url;
    // Without an expiry anywhere it works for ever.
    const expires = Number(track._audioExpiresAt) > 0 || /Expires=/i.test(url);
    const good = expires ? signedUrlStillFresh({ ...track, playback_url: url }) : !isUnsignedYpUrl(url);
    return good ? url : '';
  }

  /**
   * Jumps to a work that was put in before, and answers its address; empty when the engine hasn't got it.
   * Recordings share the id of their work, so they are never looked for.
   */
  async find(track: WorkTrack, current: () => boolean): Promise<string> {
    const { core, arm } = this.engine;
    const id = idOf(track);
    if (!this.engine.plug()?.seekToTrack) {
      probe('native-play.list', { reason: 'no-seek', trackId: id });
      return '';
    }
    if (core.playbackSource !== 'work' || !this.engine.mayPlay(track)) return '';
    const asked = Date.now();
    await arm.settled(id);
    if (!current()) return '';
    // The page may have slept meanwhile.
    if (Date.now() - asked > OVER_MS) core._wantPlaying = false;
    const url = this.addressOf(track);
    return url && (await this.jump(id, url, core._wantPlaying)) ? url : '';
  }

  private async jump(id: string, url: string, play?: boolean): Promise<boolean> {
    const to = play === undefined ? { trackId: id, url } : { trackId: id, url, play };
    const answer = await withinOrNull(ANSWER_MS, this.engine.plug()?.seekToTrack?.(to));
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
    if (!seekable || !(await this.jump(id, load.url))) return this.prepare(load, started);
    load.mark.prep = Date.now() - started;
    if (this.overtaken(load)) return false;
    core._nativeUrl = load.url;
    void this.report(id, { didPrepare: 0, seekHit: 1, prepMs: load.mark.prep });
    return true;
  }

  private async prepare(load: EngineLoad, started: number): Promise<boolean> {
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
      const gapMs = Date.now() - asked;
      recordCut(core, { wantId: id, seekHit: 0, reason: 'fail', didPrepare: 1, gapMs, heardMs: 0 });
      throw error;
    }
    mark.prep = Date.now() - started;
    if (this.overtaken(load)) return false;
    this.note(track, url, core.playbackSource !== 'work');
    core._nativeUrl = url;
    this.noteGap(id, mark.prep);
    const gapMs = Date.now() - asked;
    void this.report(id, { didPrepare: 1, seekHit: 0, prevId, gapMs, heardMs: gapMs });
    return true;
  }

  private overtaken(load: EngineLoad): boolean {
    return this.engine.core._loadToken !== load.token;
  }

  /** Tells of a long silence between two works. */
  private noteGap(id: string, prepMs: number): void {
    const { core } = this.engine;
    const gapMs = core._gapEndedAt ? Date.now() - core._gapEndedAt : 0;
    core._gapEndedAt = 0;
    if (gapMs < SLOW_GAP_MS) return;
    probe('native-play.gap', { reason: 'gap-slow', gapMs, prepMs, waitMs: 0, key: `gap-${id}` });
  }

  /** Records how the engine got the work. The start doesn't wait for that. */
  private async report(
    curId: string,
    cut: { didPrepare: 0 | 1; seekHit: 0 | 1 } & ProbeExtra,
  ): Promise<void> {
    const state = await this.engine.state();
    recordCut(this.engine.core, { reason: 'ok', wantId: curId, ...cut }, state);
    const itemN = Number(state?.itemN) || 0;
    const nextId = String(state?.nextId ?? '');
    probe('native-play.list', {
      via: surface(),
      reason: itemN >= 2 && !nextId ? 'gap-empty' : 'ok',
      itemN,
      curId,
      nextId,
      didPrepare: cut.didPrepare,
      seekHit: cut.seekHit,
      key: `list-${curId}`,
    });
  }
}

declare module '../../kernel/work' {
  interface WorkTrack {
    _favorited?: boolean;
  }
}
