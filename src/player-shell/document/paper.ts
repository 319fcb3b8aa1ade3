/** A page of the document, laid out at one size for the preview, the close view and the file. */
import { buildSettings } from '../../kernel/build-settings';
import { html, toElement } from '../../kernel/html';
import { type DocFont, FONTS } from './fonts';

export const PAPER_WIDTH = 1240;
/** A4 */
export const PAPER_HEIGHT = (PAPER_WIDTH * 297) / 210;

/** Of the syllables above a line. */
export const SYLLABLE_FONT = '700 11.2px/1.2 Arial, Helvetica, sans-serif';

/** How the text is set. */
export interface Setting {
  font: DocFont;
  /** The room that each character of a line takes, so that the syllables above fit. */
  advance: number;
}

export function setText({ style, dataset }: HTMLElement, { font, advance }: Setting): void {
  dataset['docFont'] = font;
  style.fontFamily = FONTS[font].family;
  style.setProperty('--syllable-font', SYLLABLE_FONT);
  style.setProperty('--advance', `${advance}px`);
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
  setText(paper, setting);
  return paper;
}
