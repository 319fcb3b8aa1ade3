import {
  authorOf,
  closesNote,
  countHan,
  hanOnly,
  hasField,
  isHan,
  isPinyinDot,
  isSkipToken,
  opensNote,
  plainText,
  splitTokens,
  syllables,
  withoutNotes,
  workTitle,
} from './lyric-text';
import type { LyricWork } from './lyric-types';

const META_MAX = 4;
const CLAUSE_MARK = /[，。,．；;、：:！？!?]/;

/**
 * At most one syllable per character. Surplus ones usually belong to words that the line leaves
 * out before its first mark.
 */
export function alignPinyinToText(text: string, tokens: unknown): string[] {
  const given = syllables(tokens);
  const need = countHan(text);
  const surplus = given.length - need;
  if (!need || surplus <= 0) return need ? given : [];
  const mark = text.search(CLAUSE_MARK);
  const before = mark < 0 ? need : countHan(text.slice(0, mark));
  return [...given.slice(0, before), ...given.slice(before + surplus)];
}

/**
 * Every character of a line with the syllable that stands over it, if any. Notes in brackets are
 * read aloud only where there is a syllable for each of their characters.
 */
export function pinyinPairs(text: string, tokens: unknown): [sign: string, syllable: string][] {
  const readsNotes = syllables(tokens).length >= countHan(text);
  const tops = alignPinyinToText(readsNotes ? text : withoutNotes(text), tokens);
  let next = 0;
  let depth = 0;
  return Array.from(text, sign => {
    if (opensNote(sign)) depth++;
    if (closesNote(sign)) depth = Math.max(0, depth - 1);
    const read = isHan(sign) && (readsNotes || depth === 0);
    return [sign, read ? (tops[next++] ?? '') : ''];
  });
}

/** The syllables of rows that the server lists row by row, or null when it doesn't. */
function listedRows(field: string): string[][] | null {
  if (!field.startsWith('[')) return null;
  try {
    const rows: unknown = JSON.parse(field);
    if (!Array.isArray(rows)) return null;
    return rows.map(row => syllables(typeof row === 'string' ? splitTokens(row) : row));
  } catch {
    return null;
  }
}

/** The syllables that sound: those of notes in the text are used up and left out. */
function soundingSyllables(tokens: string[], text: string): string[] {
  if (!text.trim()) return tokens;
  const kept: string[] = [];
  let depth = 0;
  let next = 0;
  for (const sign of text) {
    if (next >= tokens.length) break;
    if (opensNote(sign)) depth++;
    else if (closesNote(sign)) depth = Math.max(0, depth - 1);
    else if (isHan(sign)) {
      const token = tokens[next++]!;
      if (depth === 0) kept.push(token);
    }
  }
  return kept;
}

/** The syllables of each row, dealt out in reading order after the title rows. */
export function buildZhuyinPerLine(
  zhuyin: string | undefined,
  rowTexts: readonly string[],
  yuanwen: string | undefined,
  skipLeadingTitle: number | boolean = true,
): string[][] {
  const field = hasField(zhuyin) ? zhuyin!.trim() : '';
  if (!field) return [];
  const listed = listedRows(field);
  if (listed) return listed;

  const metaCount = Number(skipLeadingTitle);
  const sounding = soundingSyllables(syllables(splitTokens(field)), plainText(yuanwen));
  let next = 0;
  return rowTexts.map((text, i) => {
    if (i < metaCount) return [];
    const from = next;
    next += countHan(withoutNotes(plainText(text)));
    return sounding.slice(from, next);
  });
}

/** What a row says, for comparisons: its characters, or without any its letters. */
function essence(text: string): string {
  const spoken = withoutNotes(text);
  return hanOnly(spoken) || spoken.replace(/\s+/g, '');
}

/**
 * How many rows lead in with title, author or a heading before the text itself begins. A verse may
 * hold the title or the author, so a row that stands in the text must be one of them, each once.
 */
export function leadingLyricMetaCount(
  rowTexts: readonly string[],
  work: LyricWork | null | undefined,
): number {
  const text = withoutNotes(plainText(work?.yuanwen)).replace(/\s+/g, '');
  const hanText = hanOnly(text);
  const plainTitle = plainText(workTitle(work ?? {}));
  const title = essence(plainTitle);
  const core = essence(plainTitle.split(/[·•,，]/)[0]!);
  const author = essence(authorOf(work ?? {}));
  const names = [title, core, author].filter(Boolean);
  const unseen = new Set(names);

  const isMeta = (row: string, index: number) => {
    if (!row) return true;
    if (hanText.includes(row) || text.includes(row)) return unseen.has(row);
    return index === 0 || title.includes(row) || names.some(name => row.includes(name));
  };
  const leading = rowTexts.slice(0, META_MAX).map(row => essence(plainText(row)));
  // Rows that tell the text from its first word on have no heading, though the first may be the title.
  if (leading.every(Boolean) && hanText.startsWith(leading.join(''))) return 0;
  const body = leading.findIndex((row, i) => {
    if (!isMeta(row, i)) return true;
    for (const name of names) if (row.includes(name)) unseen.delete(name);
    return false;
  });
  return body < 0 ? leading.length : body;
}

/** Reads the syllables of one part of a title; its dots may have placeholders of their own. */
function takeSyllables(part: string, tokens: string[], from: number): { taken: string[]; next: number } {
  const taken: string[] = [];
  let next = from;
  for (const sign of part) {
    if (isPinyinDot(sign) && next < tokens.length && isSkipToken(tokens[next])) next++;
    if (!isHan(sign)) continue;
    while (next < tokens.length && isSkipToken(tokens[next])) next++;
    if (next < tokens.length) taken.push(tokens[next++]!);
  }
  return { taken, next };
}

/**
 * The syllables of a title row. Those of its author are stored before those of the title, also when
 * the row shows one of the two alone.
 */
export function titlePinyinTokens(
  titlePinyin: string | undefined,
  rowText: string,
  dynastyPinyin: string | undefined,
  authorName = '',
  fullTitle = '',
): string[] {
  if (!hasField(titlePinyin)) return [];
  const tokens = splitTokens(titlePinyin!);
  const [title = '', author] = rowText.split(/[，,]/);
  if (author === undefined) {
    const stored = syllables(tokens);
    const row = hanOnly(rowText);
    const whole = fullTitle && countHan(fullTitle) <= stored.length ? hanOnly(fullTitle) : row;
    // Not every work has its author's syllables stored.
    const surplus = Math.max(0, stored.length - countHan(whole));
    const ofAuthor = Math.min(surplus, countHan(authorName) || surplus);
    if (row === hanOnly(authorName)) return stored.slice(0, whole === row ? countHan(row) : ofAuthor);
    const from = ofAuthor + countHan(whole.slice(0, Math.max(0, whole.indexOf(row))));
    return stored.slice(from, from + countHan(row));
  }
  const first = takeSyllables(author, tokens, 0);
  const second = takeSyllables(title, tokens, first.next);
  return [...second.taken, ...first.taken, ...syllables(splitTokens(dynastyPinyin ?? ''))];
}
