/** Fills pages with the pieces of a document. */
import { textScale } from '../lyrics-panel/text-scale';
import type { DocFont } from './fonts';
import { BODY_HEIGHT, BODY_WIDTH, makePaper, SYLLABLE_FONT, setText } from './paper';

/** Out of sight and at full size for as long as `run` takes. */
export function laidOut<T>(content: HTMLElement[], width: number, run: (desk: HTMLElement) => T): T {
  const desk = document.createElement('div');
  desk.className = 'lmr-doc-desk';
  desk.style.width = `${width}px`;
  desk.append(...content);
  document.body.append(desk);
  try {
    return run(desk);
  } finally {
    desk.remove();
  }
}

/** Asked of a brush, since laying a long text out takes a while: once is enough. */
function widestSyllable(blocks: HTMLElement[]): number {
  const syllables = blocks
    .filter(block => block.matches('.lmr-doc-block--line'))
    .flatMap(line => Array.from(line.querySelectorAll('.py-top'), ({ textContent }) => textContent!));
  const brush = document.createElement('canvas').getContext('2d')!;
  brush.font = SYLLABLE_FONT;
  return Math.max(0, ...Array.from(new Set(syllables), syllable => brush.measureText(syllable).width));
}

export function paginate(blocks: HTMLElement[], font: DocFont): HTMLElement[] {
  const setting = { font, advance: widestSyllable(blocks), textScale: textScale() };
  return laidOut(blocks, BODY_WIDTH, desk => {
    setText(desk, setting);
    const heights = blocks.map(({ offsetHeight }) => offsetHeight);
    const pages: HTMLElement[][] = [];
    let room = 0;
    blocks.forEach((block, i) => {
      if (!pages.length || heights[i]! > room) {
        pages.push([]);
        room = BODY_HEIGHT;
      }
      pages.at(-1)!.push(block);
      room -= heights[i]!;
    });
    return pages.map((page, i) => makePaper(page, i + 1, pages.length, setting));
  });
}
