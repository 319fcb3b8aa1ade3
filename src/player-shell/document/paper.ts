/** A page of the document, laid out at one size for the preview, the close view and the file. */
import { buildSettings } from '../../kernel/build-settings';
import { html, toElement } from '../../kernel/html';

export const PAPER_WIDTH = 1240;
/** A4 */
export const PAPER_HEIGHT = (PAPER_WIDTH * 297) / 210;

export const FONTS = {
  song: { label: '宋体', family: 'SimSun, "Songti SC", "Noto Serif SC", serif' },
  zhuokai: { label: '拙楷', family: '"江西拙楷", serif' },
};

export type DocFont = keyof typeof FONTS;

/** How the text is set. */
export interface Setting {
  font: DocFont;
  /** The room that each character of a line takes, so that the syllables above fit. */
  advance: number;
}

export function setText({ style }: HTMLElement, { font, advance }: Setting): void {
  style.fontFamily = FONTS[font].family;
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
      <div class="lmr-doc-paper__header">Lumora：${buildSettings.publicOrigin}</div>
      <div class="lmr-doc-paper__body"></div>
      <div class="lmr-doc-paper__footer">第 ${number} 页 / 共 ${count} 页</div>
    </div>`);
  paper.querySelector('.lmr-doc-paper__body')!.append(...blocks);
  setText(paper, setting);
  return paper;
}
