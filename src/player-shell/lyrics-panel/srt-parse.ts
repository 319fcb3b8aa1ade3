import { breaksToNewlines, plainText, workTitle } from './lyric-text';
import type { LyricWork } from './lyric-types';

/** A row before it is decorated. */
export interface TimedText {
  start: number;
  end: number;
  text: string;
}

/** An untimed row covers every moment of the recording. */
const UNTIMED_END = 999_999;

const STAMP = String.raw`\d{1,2}:\d{2}:\d{2}[,.]\d{3}`;
const TIME_LINE = new RegExp(`(${STAMP})\\s*-->\\s*(${STAMP})`);
const BEFORE_TIME_LINE = new RegExp(`(?<!\\d)(?=${STAMP}\\s*-->)`);

/** Opening the player asks for the rows of one work from several places. */
const PARSED_MAX = 8;
const parsed = new Map<string, readonly TimedText[]>();

function seconds(stamp: string): number {
  const [hours = 0, minutes = 0, secs = 0, millis = 0] = stamp.split(/[:,.]/).map(Number);
  return hours * 3600 + minutes * 60 + secs + millis / 1000;
}

/** The time line comes first or after the cue's number. */
function readBlock(block: string): TimedText | null {
  const lines = block.trim().split('\n');
  const at = TIME_LINE.test(lines[0]!) ? 0 : 1;
  const stamps = lines[at]?.match(TIME_LINE);
  const text = lines
    .slice(at + 1)
    .join('<br>')
    .trim();
  if (!stamps || !text) return null;
  return { start: seconds(stamps[1]!), end: seconds(stamps[2]!), text };
}

function readBlocks(blocks: string[], max: number): TimedText[] {
  const rows: TimedText[] = [];
  for (const block of blocks) {
    if (rows.length >= max) break;
    const row = readBlock(block);
    if (row) rows.push(row);
  }
  return rows;
}

/**
 * The timed rows of subtitles, at most `maxCues` of them when that is positive.
 * Lists of whole parses are shared: copy before changing them.
 */
export function parseSrt(srt: string | null | undefined, maxCues = 0): readonly TimedText[] {
  if (!srt?.trim()) return [];
  const capped = maxCues > 0;
  const known = capped ? undefined : parsed.get(srt);
  if (known) return known;

  const max = capped ? maxCues : Number.POSITIVE_INFINITY;
  const source = breaksToNewlines(srt).replace(/\r\n?/g, '\n');
  let rows = readBlocks(source.split(/\n\s*\n/), max);
  if (!rows.length) rows = readBlocks(source.split(BEFORE_TIME_LINE), max);
  if (!capped) {
    if (parsed.size >= PARSED_MAX) parsed.clear();
    parsed.set(srt, rows);
  }
  return rows;
}

/** The lines of a plain text without its notes. A note ends at the first closing bracket. */
export function textLines(text: string): string[] {
  return text
    .replace(/[（(][^）)]*[）)]/g, '')
    .split(/[\r\n]+/)
    .map(line => line.trim())
    .filter(Boolean);
}

export function untimedRow(text: string): TimedText {
  return { start: 0, end: UNTIMED_END, text };
}

/** The title and the lines of a work that has no other rows. Their text is plain. */
export function buildFallbackRows(work: LyricWork, maxCues = 0): TimedText[] {
  const lines = textLines(plainText(work.yuanwen));
  if (!lines.length) return [];
  const title = workTitle(work);
  const rows = [...(title ? [title] : []), ...lines].map(untimedRow);
  return maxCues > 0 ? rows.slice(0, maxCues) : rows;
}

const number = (value: unknown) => {
  const read = Number(value);
  return Number.isFinite(read) ? read : 0;
};

/** New rows with numbers for times and text without markup; rows without text are left out. */
export function normalizeCueRows(
  rows: readonly Partial<TimedText>[],
  toText: (markup: string) => string,
): TimedText[] {
  return rows
    .map(row => ({
      start: number(row.start),
      end: number(row.end),
      text: toText(String(row.text ?? '')).trim(),
    }))
    .filter(row => row.text);
}
