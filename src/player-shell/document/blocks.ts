/** What is printed of a work, in pieces that a page never cuts. */
import { html, Markup, toElement } from '../../kernel/html';
import type { WorkTrack } from '../../kernel/work';
import { hasField, plainText, splitTokens, workTitle } from '../lyrics-panel/lyric-text';

/** What can stand below the text. */
export const SECTIONS = { yiwen: '译文', zhushi: '注释', jianjie: '简介', jianxi: '简析', shangxi: '赏析' };

export type Section = keyof typeof SECTIONS;
export type Part = Section | 'zhuyin';

export interface Extras extends Partial<Record<Section, string>> {
  /** The translation belongs to the sentences one by one. */
  yinduiyi?: string | number | boolean;
}

/** From that length on a sentence may end its piece. */
const LEAST_PIECE = 12;
/** A line doesn't begin with the first, nor end with the second. */
const CLOSING = /[，。、；：！？,.;:!?”’」』》〉）)…—]/;
const OPENING = /[“‘「『《〈（(]/;

function block(kind: string, content: string | Markup): HTMLElement {
  return toElement(html`<div class="lmr-doc-block lmr-doc-block--${kind}">${content}</div>`);
}

/** Browsers may break a line between any two characters that carry syllables: marks are tied to theirs. */
function tieMarks(line: HTMLElement): void {
  for (const pair of line.querySelectorAll('.py-pair')) {
    const before = pair.previousElementSibling;
    // A closing mark such as 。 is tied to what stands before it, and whatever follows an opening 《
    // is tied to that mark.
    const isTied = CLOSING.test(pair.textContent!) || OPENING.test(before?.textContent?.slice(-1) ?? '');
    if (!before || !isTied) continue;
    // The sign before may already sit in a tied span, as with 师。”: the span then grows, and the
    // whole run stays on one line.
    if (before.className === 'lmr-doc-tied') {
      before.append(pair);
      continue;
    }
    const tied = toElement(html`<span class="lmr-doc-tied"></span>`);
    // The span takes its place while the sign before is still in the line; only then can both move
    // into it.
    before.replaceWith(tied);
    tied.append(before, pair);
  }
}

function blockWithPinyin(kind: string, text: string, tokens: string[]): HTMLElement {
  if (!tokens.length) return block(kind, text);
  const line = block(kind, new Markup(window.LmrLyricsPanel!.combineTextWithPinyin(text, tokens)));
  tieMarks(line);
  return line;
}

/** Sentences of a long text, short ones together. */
export function piecesOf(text: string): string[] {
  const paragraphs = text.split(/[\r\n]+/).map(paragraph => paragraph.trim());
  return paragraphs.filter(Boolean).flatMap(paragraph => {
    const pieces = [''];
    for (const sentence of paragraph.match(/[^。！？；]*[。！？；]?/g)!) {
      // The length is checked before a sentence is added, so 12 is no upper limit: 静夜。 with 3
      // characters takes in a following sentence of 14, and the piece has 17.
      if (pieces.at(-1)!.length >= LEAST_PIECE) pieces.push('');
      pieces[pieces.length - 1] += sentence;
    }
    // The pattern also matches nothing at the end of a paragraph, which can open an empty piece
    // after a full one.
    return pieces.filter(piece => piece.trim());
  });
}

function heading(track: WorkTrack, hasPinyin: boolean): HTMLElement[] {
  const title = workTitle(track);
  const tokens =
    hasPinyin && hasField(track.biaotizhuyin)
      ? window.LmrLyricsPanel!.titlePinyinTokens(track.biaotizhuyin, title, track.dynasty_pinyin)
      : [];
  const maker = [track.author_name || track.artist, track.dynasty_name].map(name => name?.trim());
  return [blockWithPinyin('title', title, tokens), block('meta', maker.filter(Boolean).join('  '))];
}

export function buildBlocks(track: WorkTrack, extras: Extras, on: ReadonlySet<Part>): HTMLElement[] {
  const lyrics = window.LmrLyricsPanel!;
  const yiwen = hasField(extras.yiwen) ? extras.yiwen : track.yiwen;
  // The chosen translation goes into the copy before the cues are made, so that the lines and the
  // section below draw on the same text.
  const work = { ...track, yiwen };
  const { cues } = lyrics.decorateCues(work, lyrics.cuesFromTrack(work));
  const hasPinyin = on.has('zhuyin');
  // A 0 in the extras wins over a 1 of the track, which counts only where the extras say nothing.
  // A 1, '1' or true all pair.
  const isPaired = on.has('yiwen') && Number(extras.yinduiyi ?? track.yinduiyi) === 1;

  const blocks = heading(track, hasPinyin);
  // While this stays 0 the translation is still printed as a section, even if pairing was asked
  // for: no sentence has shown it yet.
  let paired = 0;
  for (const { meta, text, py, yi } of cues) {
    if (meta || !text.trim()) continue;
    blocks.push(blockWithPinyin('line', text, hasPinyin ? splitTokens(py) : []));
    const meaning = isPaired && plainText(yi).trim();
    if (!meaning) continue;
    blocks.push(block('yi', meaning));
    paired++;
  }
  // The sections come in the order of SECTIONS, whatever order the parts were chosen in.
  for (const [section, label] of Object.entries(SECTIONS) as [Section, string][]) {
    const text = section === 'yiwen' ? yiwen : extras[section];
    if (!on.has(section) || !hasField(text) || (section === 'yiwen' && paired)) continue;
    blocks.push(block('sec', label), ...piecesOf(plainText(text)).map(piece => block('p', piece)));
  }
  // Drops blocks without visible text, such as the meta line of a work that has neither author,
  // artist nor dynasty.
  return blocks.filter(({ textContent }) => textContent?.trim());
}
