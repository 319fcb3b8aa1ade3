import { hanOnly, hasField, withoutNotes } from './lyric-text';
import { sentencePairs, splitAlignedSentences } from './sentence-split';

/** Stands for the title, which has no translation. */
const TITLE_ENTRY = '1.  ';
const NUMBER_PREFIX = /^\d+\.\s*/;
const BLANKS = /\s|\u200b|\u200c|\u200d|\ufeff/g;

const isBlank = (text: string) => !text.replace(BLANKS, '');

const bodyOf = (entry: string) => entry.replace(NUMBER_PREFIX, '').trim();

export function translationTextAt(translations: readonly string[] | null | undefined, index: number): string {
  return bodyOf(translations?.[index] ?? '');
}

/** The translation's sentences, numbered from 2 because the title is 1. Empty ones take no number. */
export function extractNumberedTranslations(
  yuanwen: string | undefined,
  yiwen: string | undefined,
): string[] {
  if (!hasField(yiwen)) return [TITLE_ENTRY];
  const told = splitAlignedSentences(yuanwen, yiwen).yiwens.filter(text => !isBlank(text));
  return [TITLE_ENTRY, ...told.map((text, i) => `${i + 2}. ${text}`)];
}

const spoken = (text: string) => hanOnly(withoutNotes(text));

/**
 * Gives each row the translation of the sentences that begin in it. Null when the rows say something
 * else than the text does.
 */
export function translationsInPlace(
  yuanwen: string | undefined,
  yiwen: string | undefined,
  rowTexts: readonly string[],
  metaCount: number,
): string[] | null {
  const pairs = hasField(yiwen) ? sentencePairs(yuanwen, yiwen) : [];
  const rows = rowTexts.map((text, i) => (i < metaCount ? '' : spoken(text)));
  const told = rows.join('');
  const from = pairs
    .map(([text]) => spoken(text))
    .join('')
    .indexOf(told);
  if (!told || from < 0) return null;

  const placed = rows.map(() => '');
  let row = 0;
  let rowEnd = 0;
  let at = -from;
  for (const [text, translation] of pairs) {
    if (at >= told.length) break;
    while (rowEnd <= at) rowEnd += rows[row++]!.length;
    if (at >= 0) placed[row - 1] += isBlank(translation) ? '' : translation;
    at += spoken(text).length;
  }
  return placed.map(text => text.trim());
}

/** Deals the sentences out to the rows after the title, in order, whatever sentence they translate. */
export function alignTranslationsToCues(
  numbered: readonly string[],
  cueCount: number,
  metaCount: number,
): string[] {
  const bodies = numbered.filter(entry => bodyOf(entry) !== '');
  return Array.from({ length: cueCount }, (_, i) => (i < metaCount ? '' : (bodies[i - metaCount] ?? '')));
}
