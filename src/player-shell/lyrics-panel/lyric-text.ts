/** What every lyric module knows about text: Han characters, marks, notes in brackets, markup. */

/** With every extension: one character left out would shift the syllables of all that follow. */
const HAN = /[\u3400-\u9fff\u{20000}-\u{3fffd}]/u;
const OTHER_SIGNS = /[^\u3400-\u9fff\u{20000}-\u{3fffd}]+/gu;
const PINYIN_DOT = /^[·・•‧]$/;
const PLACEHOLDER = /^[_·・•‧]?$/;
const LINE_BREAK = /<br\s*\/?>/gi;

const CHARACTER_REFERENCES: Record<string, string> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  nbsp: '\u00a0',
  ensp: '\u2002',
  emsp: '\u2003',
  ldquo: '“',
  rdquo: '”',
  lsquo: '‘',
  rsquo: '’',
  mdash: '—',
  ndash: '–',
  hellip: '…',
  middot: '·',
  bull: '•',
};

/** Ends that open and close a note; both widths occur in one text. */
export const opensNote = (sign: string) => sign === '（' || sign === '(';
export const closesNote = (sign: string) => sign === '）' || sign === ')';

export const isHan = (sign: string) => HAN.test(sign);
export const isPinyinDot = (sign: string) => PINYIN_DOT.test(sign);

/** Placeholders of syllable lists: they stand for no syllable. */
export const isSkipToken = (token: unknown) => PLACEHOLDER.test(String(token ?? ''));

export function syllables(list: unknown): string[] {
  return Array.isArray(list) ? list.filter(token => !isSkipToken(token)).map(String) : [];
}

export function splitTokens(text: string): string[] {
  return text.split(/\s+/).filter(Boolean);
}

/** A stored text counts unless it is blank or one of the server's words for "nothing yet". */
export function hasField(value: unknown): boolean {
  const text = String(value ?? '').trim();
  return text !== '' && text !== '0' && !text.includes('待更新');
}

export function stripTags(markup: string): string {
  return markup.replace(/<[^>]+>/g, '');
}

export function breaksToNewlines(markup: string): string {
  return markup.replace(LINE_BREAK, '\n');
}

export function decodeReferences(markup: string): string {
  return markup.replace(/&(?:#(\d{1,7})|#x([\da-f]{1,6})|([a-z]+));/gi, (whole, decimal, hex, name) => {
    if (name) return CHARACTER_REFERENCES[name] ?? whole;
    const code = decimal ? Number(decimal) : Number.parseInt(hex, 16);
    return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : whole;
  });
}

/** A stored fragment as the plain text it shows, line breaks kept. */
export function plainText(markup: string | undefined): string {
  return stripTags(decodeReferences(breaksToNewlines(markup ?? '')));
}

/** The text without its notes in brackets; notes may hold notes. */
export function withoutNotes(text: string): string {
  if (!/[（(]/.test(text)) return text;
  let depth = 0;
  let kept = '';
  for (const sign of text) {
    if (opensNote(sign)) depth++;
    else if (closesNote(sign)) depth = Math.max(0, depth - 1);
    else if (depth === 0) kept += sign;
  }
  return kept;
}

export const hanOnly = (text: string) => text.replace(OTHER_SIGNS, '');

export const countHan = (text: string) => Array.from(hanOnly(text)).length;

export function workTitle(work: { full_title?: string; title?: string }): string {
  return (work.full_title || work.title || '').trim();
}

export function authorOf(work: { artist?: string; author_name?: string }): string {
  return plainText(work.artist || work.author_name);
}
