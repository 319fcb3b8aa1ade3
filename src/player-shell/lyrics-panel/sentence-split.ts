import {
  breaksToNewlines,
  closesNote,
  decodeReferences,
  hasField,
  opensNote,
  stripTags,
  workTitle,
} from './lyric-text';
import type { LyricWork, YinPack } from './lyric-types';
import { untimedRow } from './srt-parse';

/**
 * Pairs the sentences of a text with those of its translation. Splits are stored on the server and
 * paired by position with translations split anew on the phone: another result here would put
 * translations under the wrong sentences.
 */
interface AlignedSentences {
  texts: string[];
  yiwens: string[];
  /** The paragraph of this first row begins with two spaces. */
  indents: boolean[];
  /** First rows of paragraphs. */
  paraStarts: boolean[];
}

const INDENT = /^[ \u3000\u00a0\u2003]{2}/;
const STOPS = '。．.？?！!';
const CLOSING_QUOTES = '’”"\'';
const ONLY_QUOTES = /^[’”"']+$/;
const SHORT_SENTENCE = 10;
const LENGTH_DIFFERENCE = 2;

/** One sentence and its translation. */
type Pair = [text: string, translation: string];

function paragraphs(markup: string | undefined): string[] {
  return breaksToNewlines(
    decodeReferences(markup ?? '')
      .replace(/\r\n?/g, '\n')
      .replace(/<\/p>/gi, '\n')
      .replace(/<p[^>]*>/gi, ''),
  ).split('\n');
}

const withoutMarkup = (paragraph: string) =>
  stripTags(paragraph)
    .replace(/&nbsp;/g, '\u00a0')
    .replace(/&emsp;/g, '\u2003');

const collapse = (text: string) => text.replace(/\s+/g, ' ').trim();

/** Where the bracket group that begins at `from` ends. */
function endOfNote(text: string, from: number): number {
  let depth = 0;
  for (let i = from; i < text.length; i++) {
    if (opensNote(text[i]!)) depth++;
    if (closesNote(text[i]!) && --depth === 0) return i + 1;
  }
  return text.length;
}

/** A sentence keeps the quotes that close it and the note that explains it. */
function sentences(paragraph: string): string[] {
  const found: string[] = [];
  let depth = 0;
  let from = 0;
  for (let i = 0; i < paragraph.length; i++) {
    const sign = paragraph[i]!;
    if (opensNote(sign)) depth++;
    else if (closesNote(sign)) depth = Math.max(0, depth - 1);
    else if (depth === 0 && STOPS.includes(sign)) {
      let end = i + 1;
      while (end < paragraph.length && CLOSING_QUOTES.includes(paragraph[end]!)) end++;
      if (end < paragraph.length && opensNote(paragraph[end]!)) end = endOfNote(paragraph, end);
      found.push(paragraph.slice(from, end));
      from = end;
      i = end - 1;
    }
  }
  found.push(paragraph.slice(from));
  return found.filter(sentence => sentence.trim());
}

/** Two short calls or questions of one length belong together: 如切如磋！如琢如磨！ */
function belongTogether(first: string, second: string): boolean {
  const length = (text: string) => text.replace(/\([^)]*\)/g, '').length;
  if (Math.abs(length(first) - length(second)) > LENGTH_DIFFERENCE) return false;
  if (/[。．.]$/.test(first)) return false;
  if (/[？?]$/.test(first) && first.includes('，')) return false;
  const stop = first.lastIndexOf('。');
  return (stop < 0 ? length(first) : stop) <= SHORT_SENTENCE;
}

function joinShort(texts: string[], translations: string[]): Pair[] {
  const joined: Pair[] = [];
  for (let i = 0; i < texts.length; i++) {
    const pair: Pair = [texts[i]!, translations[i] ?? ''];
    const next = texts[i + 1];
    if (next !== undefined && belongTogether(pair[0], next)) {
      i++;
      pair[0] += next;
      pair[1] += translations[i] ?? '';
    }
    joined.push(pair);
  }
  return joined;
}

function attachQuotes(pairs: Pair[]): Pair[] {
  const attached: Pair[] = [];
  for (const [text, translation] of pairs) {
    const last = attached[attached.length - 1];
    if (last && ONLY_QUOTES.test(text.trim())) {
      last[0] += text;
      last[1] += translation;
    } else attached.push([text, translation]);
  }
  return attached;
}

/** Cuts after every semicolon outside brackets. */
function atSemicolons(sentence: string): string[] {
  const pieces: string[] = [];
  let depth = 0;
  let from = 0;
  for (let i = 0; i < sentence.length; i++) {
    const sign = sentence[i]!;
    if (opensNote(sign)) depth++;
    if (closesNote(sign)) depth--;
    if (sign !== '；' || depth !== 0) continue;
    pieces.push(sentence.slice(from, i + 1));
    from = i + 1;
  }
  if (from < sentence.length) pieces.push(sentence.slice(from));
  return pieces;
}

function cutPair([text, translation]: Pair): Pair[] {
  const pieces = atSemicolons(text);
  if (pieces.length < 2) return [[text, translation]];
  const translated = atSemicolons(translation);
  return pieces.map((piece, i) => [piece, translated[i] ?? '']);
}

const readSentences = (paragraph: string | undefined) => sentences(collapse(withoutMarkup(paragraph ?? '')));

/** Pairs by position. The last piece gets what is left of the translation. */
function pairAll(texts: string[], translations: string[]): Pair[] {
  const last = texts.length - 1;
  return texts.map((text, i) => [text, i < last ? (translations[i] ?? '') : translations.slice(i).join('')]);
}

/** Every sentence, cut at its semicolons, with what stands at its place in the translation. None is joined. */
export function sentencePairs(yuanwen: string | undefined, yiwen: string | undefined): Pair[] {
  const translated = paragraphs(yiwen);
  return paragraphs(yuanwen)
    .flatMap((paragraph, k) => attachQuotes(pairAll(readSentences(paragraph), readSentences(translated[k]))))
    .flatMap(([text, translation]) => pairAll(atSemicolons(text), atSemicolons(translation)));
}

/** At most `maxTexts` sentences when that is positive. */
export function splitAlignedSentences(
  yuanwen: string | undefined,
  yiwen: string | undefined,
  maxTexts = 0,
): AlignedSentences {
  const split: AlignedSentences = { texts: [], yiwens: [], indents: [], paraStarts: [] };
  const max = maxTexts > 0 ? maxTexts : Number.POSITIVE_INFINITY;
  const translated = paragraphs(yiwen);

  paragraphs(yuanwen).forEach((paragraph, k) => {
    if (split.texts.length >= max) return;
    const raw = withoutMarkup(paragraph);
    const pairs = joinShort(readSentences(paragraph), readSentences(translated[k]));
    let first = true;
    for (const [text, translation] of attachQuotes(pairs).flatMap(cutPair)) {
      if (!text.trim()) continue;
      if (split.texts.length >= max) return;
      split.texts.push(text.trim());
      split.yiwens.push(translation.trim());
      split.indents.push(first && INDENT.test(raw));
      split.paraStarts.push(first);
      first = false;
    }
  });
  return split;
}

/** The rows of the sound and meaning layout: the title, then sentence by sentence. */
export function buildYinDuiYiSubtitles(work: LyricWork, maxCues = 0): YinPack {
  const title = workTitle(work);
  const bodyMax = maxCues > 0 && title ? Math.max(1, maxCues - 1) : maxCues;
  const yiwen = hasField(work.yiwen) ? work.yiwen : '';
  const { texts, yiwens } = splitAlignedSentences(work.yuanwen, yiwen, bodyMax);
  if (!texts.length) return { rows: [], translations: [] };
  return {
    rows: [...(title ? [title] : []), ...texts].map(untimedRow),
    translations: [...(title ? [''] : []), ...yiwens],
  };
}
