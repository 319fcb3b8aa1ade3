/** What is printed of a work, in pieces that a page never cuts. */
import { html, Markup, toElement } from '../../kernel/html';
import type { WorkTrack } from '../../kernel/work';
import { breaksToNewlines, hasField, stripTags } from '../lyrics-panel/lyric-text';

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

function block(kind: string, content: string | Markup): HTMLElement {
  return toElement(html`<div class="lmr-doc-block lmr-doc-block--${kind}">${content}</div>`);
}

function withPinyin(text: string, tokens: string[]): string | Markup {
  return tokens.length ? new Markup(window.LmrLyricsPanel!.combineTextWithPinyin(text, tokens)) : text;
}

/** Sentences of a long text, short ones together. */
export function piecesOf(text: string): string[] {
  const paragraphs = text.split(/[\r\n]+/).map(paragraph => paragraph.trim());
  return paragraphs.filter(Boolean).flatMap(paragraph => {
    const pieces = [''];
    for (const sentence of paragraph.match(/[^。！？；]*[。！？；]?/g)!) {
      if (pieces.at(-1)!.length >= LEAST_PIECE) pieces.push('');
      pieces[pieces.length - 1] += sentence;
    }
    return pieces.filter(piece => piece.trim());
  });
}

export function buildBlocks(track: WorkTrack, extras: Extras, on: ReadonlySet<Part>): HTMLElement[] {
  const lyrics = window.LmrLyricsPanel!;
  const yiwen = hasField(extras.yiwen) ? extras.yiwen : track.yiwen;
  const work = { ...track, yiwen };
  const { cues } = lyrics.decorateCues(work, lyrics.cuesFromTrack(work));
  const hasPinyin = on.has('zhuyin');
  const isPaired = on.has('yiwen') && Number(extras.yinduiyi ?? track.yinduiyi) === 1;

  const title = (track.full_title || track.title || '').trim();
  const titleTokens = hasPinyin
    ? lyrics.titlePinyinTokens(track.biaotizhuyin, title, track.dynasty_pinyin)
    : [];
  const author = track.author_name || track.artist || '';
  const blocks = [block('title', withPinyin(title, titleTokens)), block('meta', author)];

  let paired = 0;
  for (const { meta, text, py, yi } of cues) {
    if (meta || !text.trim()) continue;
    blocks.push(block('line', withPinyin(text, hasPinyin ? py.split(/\s+/).filter(Boolean) : [])));
    if (!isPaired || !yi.trim()) continue;
    blocks.push(block('yi', yi.trim()));
    paired++;
  }
  for (const [section, label] of Object.entries(SECTIONS) as [Section, string][]) {
    const text = section === 'yiwen' ? yiwen : extras[section];
    if (!on.has(section) || !hasField(text) || (section === 'yiwen' && paired)) continue;
    blocks.push(
      block('sec', label),
      ...piecesOf(stripTags(breaksToNewlines(text!))).map(piece => block('p', piece)),
    );
  }
  return blocks.filter(({ textContent }) => textContent?.trim());
}
