/** A page of the document, laid out at one size for the preview, the close view and the file. */
import { buildSettings } from '../../kernel/build-settings';
import { html, toElement } from '../../kernel/html';
import { type DocFont, FONTS } from './fonts';

export const PAPER_WIDTH = 1240;
/** A4 is 210 by 297 mm. */
const mm = (length: number) => (PAPER_WIDTH * length) / 210;
export const PAPER_HEIGHT = mm(297);

const SIDE_MARGIN = mm(16);
const END_MARGIN = mm(20);
export const BODY_WIDTH = PAPER_WIDTH - 2 * SIDE_MARGIN;
export const BODY_HEIGHT = PAPER_HEIGHT - 2 * END_MARGIN;

/** Of the syllables above a line. */
export const SYLLABLE_FONT = '700 11.2px/1.2 Arial, Helvetica, sans-serif';

/** How the text is set. */
export interface Setting {
  font: DocFont;
  /** The room that each character of a line takes, so that the syllables above fit. */
  advance: number;
  /** How much larger than asked the phone draws letters: what is printed doesn't grow with them. */
  textScale: number;
}

export function setText({ style, dataset }: HTMLElement, { font, advance, textScale }: Setting): void {
  dataset['docFont'] = font;
  style.fontFamily = FONTS[font].family;
  style.setProperty('--syllable-font', SYLLABLE_FONT);
  style.setProperty('--advance', `${advance}px`);
  style.setProperty('--text-scale', String(textScale));
}

export function makePaper(
  blocks: HTMLElement[],
  number: number,
  count: number,
  setting: Setting,
): HTMLElement {
  const paper = toElement(html`
    <div class="lmr-doc-paper">
      <div class="lmr-doc-paper__header">Lumora：${buildSettings.apiBase}/<hr></div>
      <div class="lmr-doc-paper__body"></div>
      <div class="lmr-doc-paper__footer"><hr>第 ${number} 页 / 共 ${count} 页</div>
    </div>`);
  paper.querySelector('.lmr-doc-paper__body')!.append(...blocks);
  paper.style.setProperty('--side-margin', `${SIDE_MARGIN}px`);
  paper.style.setProperty('--end-margin', `${END_MARGIN}px`);
  setText(paper, setting);
  return paper;
}
