import { trackYinDuiYiOn } from './lyric-mode';
import type { LyricCue, LyricWork } from './lyric-types';

/** The finished rows of a work without subtitles, with the texts that they were built from. */
export interface SplitRow {
  /** Rows of the server may lack everything but times and text. */
  cues: Partial<LyricCue>[];
  /** 1 when nothing was cut off. */
  full: 0 | 1;
  /** The fingerprint of the work's texts. */
  fp: string;
  /** Built sentence by sentence; otherwise line by line. */
  yin: boolean;
  /** The server's hash of the text that was split, empty when it has none; nothing until it has looked. */
  hash?: string;
  /** A save of this row is under way or done. */
  put?: 0 | 1;
}

/** Lives as long as the page. */
export const splitMem = new Map<string, SplitRow>();

export function splitMemKey(work: LyricWork | null | undefined): string {
  return String(work?.id || '');
}

export function splitFingerprint(work: LyricWork | null | undefined): string {
  const texts = [work?.yuanwen, work?.yiwen, work?.zhuyintxt, work?.biaotizhuyin].map(text => text ?? '');
  return [...texts, trackYinDuiYiOn(work) ? '1' : '0'].join('\n');
}

/** The stored split of the work, unless its texts have changed since. */
export function peekSplit(work: LyricWork | null | undefined): SplitRow | null {
  const row = splitMem.get(splitMemKey(work));
  return row?.cues.length && row.fp === splitFingerprint(work) ? row : null;
}

/** Whether a stored split can stand for the work's rows: rows by line never pass for sentences. */
export function servesLayout(row: SplitRow | null, yinLayout: boolean): row is SplitRow {
  return row !== null && row.full === 1 && row.cues.length > 1 && (row.yin || !yinLayout);
}

/** Drops a split whose text has changed on the server since. */
export function noteServerHash(key: string, hash: string | undefined): void {
  const row = splitMem.get(key);
  if (!row || hash === undefined) return;
  if (row.hash && hash && row.hash !== hash) splitMem.delete(key);
  else row.hash ||= hash;
}
