import { hasField } from './lyric-text';
import { splitAlignedSentences } from './sentence-split';

/** Stands for the title, which has no translation. */
const TITLE_ENTRY = '1.  ';
const NUMBER_PREFIX = /^\d+\.\s*/;
const BLANKS = /\s|\u200b|\u200c|\u200d|\ufeff/g;

const bodyOf = (entry: string) => entry.replace(NUMBER_PREFIX, '').trim();

export function translationTextAt(translations: readonly string[] | null | undefined, index: number): string {
  return bodyOf(translations?.[index] ?? '');
}

export function hasBodyTranslation(translations: readonly string[]): boolean {
  return translations.some(entry => bodyOf(entry) !== '');
}

/** The translation's sentences, numbered from 2 because the title is 1. Empty ones take no number. */
export function extractNumberedTranslations(
  yuanwen: string | undefined,
  yiwen: string | undefined,
): string[] {
  if (!hasField(yiwen)) return [TITLE_ENTRY];
  const told = splitAlignedSentences(yuanwen, yiwen).yiwens.filter(text => text.replace(BLANKS, ''));
  return [TITLE_ENTRY, ...told.map((text, i) => `${i + 2}. ${text}`)];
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
