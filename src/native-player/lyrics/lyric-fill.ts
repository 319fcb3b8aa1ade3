import { flag, probe } from '../../kernel/probe';
import { mendAnswer } from '../../kernel/request/mend-answer';
import { createSharedRuns } from '../../kernel/request/shared-runs';
import { hasText, idOf, sameWork, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from '../../player-shell/core/player-core';
import { logFill } from './lyric-traces';
import { flushLyrics, wantsOther } from './wanted-work';

/** What the fill works with; each caller brings its own way to ask and to merge. */
export interface LyricFillEnv {
  track: WorkTrack;
  index?: number;
  player: PlayerCore;
  /** Base of the content endpoints, without an ending slash. */
  api: string;
  fetchJson(url: string): Promise<WorkAnswer | null>;
  /** May tell a `trackchange`, on which the fill runs again. */
  mergeWorkDetail(track: WorkTrack, work: WorkTrack, index: number): void;
}

export interface WorkAnswer {
  success?: boolean;
  work?: WorkTrack;
}

declare module '../../kernel/work' {
  interface WorkTrack {
    lyrics?: unknown;
    cues?: unknown;
    /** The whole text has arrived. */
    _lmrLyricsLoaded?: boolean;
  }
}

declare global {
  interface Window {
    LmrFillTrackLyrics?: { run(env: LyricFillEnv): void; fetchWork: typeof fetchWork };
  }
}

const KEPT_WORKS = 50;
/** A work that plays on without its words gets further chances, each after a longer wait. */
const AGAIN_MS = [2000, 5000, 15_000, 45_000];

/** Works with their texts, the oldest first. */
const known = new Map<string, WorkTrack>();
/** Two fills of one work share their request. */
const sharedAsks = createSharedRuns<WorkTrack | null>();
let again = 0;

function remember(id: string, work: WorkTrack): void {
  known.delete(id);
  known.set(id, work);
  for (const oldest of known.keys()) {
    if (known.size <= KEPT_WORKS) break;
    known.delete(oldest);
  }
}

const isFilled = (list: unknown) => Array.isArray(list) && list.length > 0;
const hasBody = (track: WorkTrack) => hasText(track) || isFilled(track.cues) || isFilled(track.lyrics);

/** The server's answer; out of its reach, what lies on the phone with a downloaded reading. */
async function answered(id: string, start: () => Promise<WorkAnswer | null>): Promise<WorkAnswer | null> {
  try {
    return await start();
  } catch (error) {
    const work = await window.LumoraAudioCache?.keptWork(id).catch(() => null);
    if (work) return { success: true, work };
    throw error;
  }
}

function ask(id: string, start: () => Promise<WorkAnswer | null>): Promise<WorkTrack | null> {
  return sharedAsks(id, async () => {
    const reply = await answered(id, start);
    const work = reply?.success && reply.work ? reply.work : null;
    if (work) remember(id, work);
    return work;
  });
}

function workUrl(api: string, id: string): string {
  return `${api}/work.php?id=${encodeURIComponent(id)}&include_lyrics=1`;
}

/** A work with its texts, for the native screen. It shares memory and request with the fill. */
async function fetchWork(id: string): Promise<WorkTrack | null> {
  const path = workUrl('api/content', id);
  const start = () => window.LmrNativeBootstrap!.fetchJson<WorkAnswer>(path);
  return known.get(id) ?? ask(id, () => window.LmrContentCache?.fetchJson(path, start) ?? start());
}

/** Fetches the texts of a work that is about to play. True when they are at hand. */
export async function warm(track: WorkTrack): Promise<boolean> {
  const id = idOf(track);
  if (!id || hasBody(track)) return false;
  if (known.has(id)) return true;
  const url = workUrl(window.LMR_CONTENT_CONFIG!.contentApiBase, id);
  const start = async () =>
    (await window.fetch(url, { credentials: 'include' })).json().then(mendAnswer) as Promise<WorkAnswer>;
  try {
    return Boolean(await ask(id, () => window.LmrPlayFirstLane?.lyricFetch(url, id, start) ?? start()));
  } catch {
    return false;
  }
}

/** Puts the texts into the track that the player wants, from memory or from the server. */
export async function fillLyrics(env: LyricFillEnv, failures = 0): Promise<void> {
  const { track, player } = env;
  const id = idOf(track);
  if (!id) return;
  logFill('enter', track, { loaded: flag(track._lmrLyricsLoaded), want: player._loadWantId });
  if (wantsOther(player, id)) return;
  const work = known.get(id);
  // Some works have no text at all.
  if (track._lmrLyricsLoaded && (hasBody(track) || (work && !hasBody(work)))) return show(env);
  track._lmrLyricsLoaded = false;
  if (work) return merge(env, work, 'cache-apply');
  showHead(env);
  if (track.yiwen?.trim() && !track._lmrLyricsHead && isTimed(track)) {
    track._lmrLyricsLoaded = true;
    return show(env);
  }
  const url = workUrl(env.api, id);
  const start = () => env.fetchJson(url);
  const since = Date.now();
  logFill('fetch-start', track);
  try {
    const fetched = await ask(id, () => window.LmrPlayFirstLane?.workJson(url, start) ?? start());
    logFill('net-done', track, { ms: Date.now() - since, success: flag(fetched) });
    if (fetched && idOf(track) === id && !track._lmrLyricsLoaded && !wantsOther(player, id))
      merge(env, fetched, 'merge-done');
  } catch {
    logFill('fetch-fail', track);
    const length = (text?: string) => (text ?? '').trim().length;
    probe('lyric.yinduiyi', {
      reason: 'get-fail',
      skip: 0,
      srtN: length(track.srt),
      yiwenN: length(track.yiwen),
      yuanN: length(track.yuanwen),
      parseN: isTimed(track) ? 1 : 0,
      trackId: id,
    });
    tryLater(env, failures);
  }
}

function tryLater(env: LyricFillEnv, failures: number): void {
  const { track, player } = env;
  const isMissed = () => sameWork(player.track, track) && !track._lmrLyricsLoaded;
  if (failures >= AGAIN_MS.length || !isMissed()) return;
  clearTimeout(again);
  again = window.setTimeout(() => isMissed() && fillLyrics(env, failures + 1), AGAIN_MS[failures]);
}

function isTimed(track: WorkTrack): boolean {
  return Boolean(window.LmrLyricsPanel?.parseSrt(track.srt).length);
}

/** Lists tell the first lines, which show while the rest is on its way. */
function showHead(env: LyricFillEnv): void {
  const { track } = env;
  const head = track.srt_head?.trim();
  if (!head || track._lmrLyricsHead) return;
  track.srt = head;
  track.yuanwen = track.yuanwen_head || track.yuanwen || '';
  track._lmrLyricsHead = 1;
  show(env);
}

/** The merge tells a track change at once, on which the fill runs again: hence the marks first. */
function merge(env: LyricFillEnv, work: WorkTrack, step: string): void {
  const { track, player, index = player.index } = env;
  track._lmrLyricsLoaded = true;
  track._lmrLyricsHead = 0;
  try {
    env.mergeWorkDetail(track, work, index);
  } catch (error) {
    track._lmrLyricsLoaded = false;
    throw error;
  }
  logFill(step, track);
  show(env);
}

function show({ track, player }: LyricFillEnv): void {
  if (track._lmrLyricsLoaded) track.lyricFetchOk = 1;
  logFill('loadedPush', track);
  flushLyrics(player, track);
}

export function installLyricFill(): void {
  window.LmrFillTrackLyrics = { run: env => void fillLyrics(env), fetchWork };
}
