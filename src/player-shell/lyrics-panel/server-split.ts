/**
 * Splitting a long text into sentences takes time, so finished splits are kept on the server. Until
 * its answer is there the phone splits by itself: the opening at once, the rest when the page is idle.
 */
import { flag, probe } from '../../kernel/probe';
import { wholeNumber } from '../../kernel/text/whole-number';
import { whenIdle } from '../../kernel/when-idle';
import type { WorkTrack } from '../../kernel/work';
import { currentCore } from '../core/current-core';
import { cuesFromTrack } from './lyric-cues';
import { isClassicShellMode, trackYinDuiYiOn, useYinDuiYiLyricLayout } from './lyric-mode';
import { decodeReferences } from './lyric-text';
import type { LyricCue, LyricWork } from './lyric-types';
import {
  noteServerHash,
  peekSplit,
  type SplitRow,
  splitFingerprint,
  splitMem,
  splitMemKey,
} from './split-store';
import { parseSrt } from './srt-parse';

interface SplitAnswer {
  hit?: number | string;
  cues?: unknown;
  /** The server's key of the work's present text. */
  hash?: string;
  yuanwen?: string;
  reason?: string;
  status?: number;
  saved?: boolean;
}

type SplitVia = 'click' | 'overlay';

interface LyricsSplit {
  /** Whether the work is shown sentence by sentence and has no subtitles to tell them. */
  shouldCloudSplit(track: LyricWork | null | undefined): boolean;
  /** Splits the opening of a work at once; `reply` names why. */
  applySplitMissFallback(track: WorkTrack, key: string, reply: SplitAnswer, workId: number): void;
  /** Hears that the texts of a work are complete, and tells the native player. */
  finishNativeLyricsFetch?(track: WorkTrack, phase: 'prefetch', wantId: string, fetchOk: boolean): unknown;
}

declare global {
  interface Window {
    LmrLyricsSplit?: LyricsSplit;
    LmrLyricSplitMiss?: { repush(track: WorkTrack): void };
  }
}

const PATH = 'api/lyric-split.php';
const FIRST_ROWS = 20;
/** A page that is never idle splits all the same. */
const IDLE_LIMIT_MS = 10_000;
const IDLE_MS = 80;

/** Works whose split the server is being asked for. */
const asked = new Set<string>();
/** The texts of each work at the time when the server last answered for it. */
const answered = new Map<string, string>();
/** When each work was last prefetched, and the how manieth time it was of all. */
const runs = new Map<string, { seq: number; since: number }>();
let runCount = 0;

const isBlank = (text: string | undefined) => !text?.trim();

function report(track: WorkTrack, reason: string, fields: Record<string, unknown>): void {
  probe('lyric.split', { reason, workId: wholeNumber(track.id), ...fields });
}

/** How long the way to the native screen took; -1 for what did not happen. */
function reportTimes(track: WorkTrack, fields: Record<string, unknown>): void {
  const run = runs.get(splitMemKey(track));
  const elapsed = run ? Math.round(performance.now() - run.since) : -1;
  const times = { seq: run?.seq ?? 0, fetchMs: elapsed, parseMs: -1, bytes: -1, firstPushMs: elapsed };
  report(track, 'probe-push', { ...times, ...fields });
}

function shouldCloudSplit(track: LyricWork | null | undefined): boolean {
  return Boolean(
    splitMemKey(track) && trackYinDuiYiOn(track) && isClassicShellMode() && !parseSrt(track?.srt).length,
  );
}

function isWanted(track: WorkTrack): boolean {
  const wanted = String(currentCore()?._loadWantId ?? '');
  const id = splitMemKey(track);
  return !wanted || !id || wanted === id;
}

/** The player wants another work by now: what is found is kept, but no longer shown. */
function isStale(track: WorkTrack): boolean {
  if (isWanted(track)) return false;
  probe('native-play.cut', {
    reason: 'lyric-split-stale',
    persist: true,
    screenId: String(currentCore()?._loadWantId),
    key: splitMemKey(track),
  });
  return true;
}

/** Brings the lyrics of the wanted work to the native player screen once more. */
export function repush(track: WorkTrack): void {
  if (isStale(track)) return;
  const core = currentCore();
  if (!core) return;
  if (String(core._loadWantId) === splitMemKey(track)) core.oweLyrics();
  void window.LmrCutAlign?.flushAfterAlign(core);
}

/** Sends a whole split to the server, once, and only when it is known to be of the text there. */
export async function saveSplit(track: WorkTrack): Promise<void> {
  const row = splitMem.get(splitMemKey(track));
  if (!row?.full || row.hash === undefined || row.put || !shouldCloudSplit(track)) return;
  row.put = 1;
  const fields = { via: 'api', nCue: row.cues.length };
  try {
    const answer = await window.LumoraNativeApp!.fetchJson<SplitAnswer>(PATH, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ workId: wholeNumber(track.id), cues: row.cues, hash: row.hash }),
    });
    const { reason = 'put', saved, hit } = answer ?? {};
    report(track, reason, { ...fields, saved: flag(saved), hit: flag(Number(hit)) });
  } catch {
    row.put = 0;
    report(track, 'put-fail', { ...fields, hit: 0 });
  }
}

function store(track: WorkTrack, cues: SplitRow['cues'], whole: boolean, hash?: string): SplitRow {
  const row: SplitRow = {
    cues,
    full: whole && cues.length > 1 ? 1 : 0,
    fp: splitFingerprint(track),
    yin: useYinDuiYiLyricLayout(track) && !parseSrt(track.srt).length,
    hash,
  };
  splitMem.set(splitMemKey(track), row);
  return row;
}

/** The finished split of the work as it is shown now. */
function wholeSplit(track: WorkTrack): SplitRow | null {
  const row = peekSplit(track);
  return row?.full && row.yin ? row : null;
}

function splitRest(track: WorkTrack): void {
  const row = splitMem.get(splitMemKey(track));
  // The texts may have changed since, or the server's split has come.
  if (!row || row.full || row.fp !== splitFingerprint(track)) return;
  store(track, cuesFromTrack(track).cues, true, row.hash);
  void saveSplit(track);
  repush(track);
}

function splitOpening(track: WorkTrack, reply: SplitAnswer): void {
  const stale = isStale(track);
  const { hash } = reply;
  noteServerHash(splitMemKey(track), hash);

  const started = performance.now();
  const { cues } = cuesFromTrack(track, FIRST_ROWS);
  track.__lyricParseMs = Math.round(performance.now() - started);
  // A finished split stays, with its hash and whether it was sent.
  const isKept = wholeSplit(track) !== null;
  const whole = isKept || cues.length < FIRST_ROWS;
  if (!isKept) store(track, cues, whole, hash);
  report(track, reply.reason || 'miss', {
    status: reply.status ?? 0,
    hit: 0,
    empty: flag(!cues.length),
    nCue: cues.length,
    skipIdle: flag(whole),
    ywLen: track.yuanwen?.length ?? 0,
    srtN: track.srt?.length ?? 0,
    parseN: parseSrt(track.srt).length,
  });
  if (stale) return;

  if (cues.some(cue => !cue.meta)) repush(track);
  reportTimes(track, { parseMs: track.__lyricParseMs });
  if (whole) void saveSplit(track);
  else void whenIdle(IDLE_LIMIT_MS, IDLE_MS).then(() => splitRest(track));
}

function noteSeen(track: WorkTrack): void {
  track.lyricCloudSeen = 1;
  const fetchOk = track.lyricFetchOk === 1;
  window.LmrLyricsSplit?.finishNativeLyricsFetch?.(track, 'prefetch', String(track.id), fetchOk);
}

/** The rows of a stored split. Older ones hold their text as markup. */
function readCues(answer: SplitAnswer): Partial<LyricCue>[] {
  if (Number(answer.hit) !== 1 || !Array.isArray(answer.cues)) return [];
  return answer.cues
    .filter((cue): cue is LyricCue => typeof cue?.text === 'string')
    .map(cue => ({ ...cue, text: decodeReferences(cue.text) }));
}

function takeAnswer(track: WorkTrack, answer: SplitAnswer, hadText: boolean, via: SplitVia): void {
  const hasLooked = answer.hit !== undefined;
  const hash = answer.hash ?? (hasLooked ? '' : undefined);
  // The phone may hold an older text than the one that the hash is of.
  const sameText = !hadText || isBlank(answer.yuanwen) || answer.yuanwen === track.yuanwen;
  const times = { via, bytes: JSON.stringify(answer).length, parseMs: track.__lyricParseMs ?? -1 };
  if (sameText) noteServerHash(splitMemKey(track), hash);
  noteSeen(track);
  answered.set(splitMemKey(track), splitFingerprint(track));

  const cues = readCues(answer);
  if (cues.length) {
    store(track, cues, true, hash).put = 1;
    report(track, 'hit', { hit: 1, nCue: cues.length, empty: 0 });
    repush(track);
    reportTimes(track, times);
    return;
  }
  if (isBlank(track.yuanwen) && !isBlank(answer.yuanwen)) track.yuanwen = answer.yuanwen!;
  if (!hadText && !isBlank(track.yuanwen)) splitOpening(track, { ...answer, hash });
}

/** Sees to the split of a work that is about to be shown. */
export async function prefetchSplit(track: WorkTrack | null | undefined, via: SplitVia): Promise<void> {
  if (!track || !shouldCloudSplit(track)) return;
  const key = splitMemKey(track);
  runs.set(key, { seq: ++runCount, since: performance.now() });

  const known = splitMem.get(key);
  // Before the server has looked for it a split can't be sent.
  if (wholeSplit(track) && (known?.hash !== undefined || answered.get(key) === known?.fp)) {
    noteSeen(track);
    reportTimes(track, { via, fetchMs: 0 });
    return saveSplit(track);
  }
  const hasText = !isBlank(track.yuanwen);
  if (asked.has(key)) {
    // The text has come by another way than the answer that is still awaited.
    if (!hasText || (known?.cues.length ?? 0) > 1) return;
    splitOpening(track, { reason: 'yuanwen-arrived' });
    report(track, 'yuanwen-arrived', { hit: 0, empty: 0, key: `yw-${key}` });
    return;
  }

  asked.add(key);
  report(track, 'prefetch', { via, hit: 0, empty: 0 });
  if (hasText) splitOpening(track, { reason: 'prefetch-local' });
  else report(track, 'wait-yuanwen', { hit: 0, empty: 1, ywLen: 0 });
  try {
    const answer = await window.LumoraNativeApp!.fetchJson<SplitAnswer>(
      `${PATH}?id=${wholeNumber(track.id)}`,
    );
    takeAnswer(track, answer ?? {}, hasText, via);
  } catch (error) {
    const status = Number(/HTTP (\d+)/.exec(String(error))?.[1] ?? 0);
    reportTimes(track, { via, fetchMs: -1, firstPushMs: -1, fetchErr: 1 });
    report(track, 'get-fail', { status, hit: 0, empty: 1 });
  }
  asked.delete(key);
  if (isWanted(track)) void saveSplit(track);
}

export function installLyricSplit(): void {
  window.LmrLyricsSplit = {
    finishNativeLyricsFetch: (...heard) => window.LmrNativePlayerBridge?.finishNativeLyricsFetch(...heard),
    shouldCloudSplit,
    applySplitMissFallback: (track, _key, reply) => splitOpening(track, reply),
  };
  window.LmrLyricSplitMiss = { repush };
}
