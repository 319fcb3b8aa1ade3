/** Fills pages with the pieces of a document. */
import { makePaper, PAPER_HEIGHT, PAPER_WIDTH, type Setting, setText } from './paper';

const BODY_WIDTH = (PAPER_WIDTH * (210 - 32)) / 210;
const BODY_HEIGHT = (PAPER_HEIGHT * (297 - 40)) / 297;

/** Far from sight, at full size. Whatever is laid out there goes when the work is done. */
export async function laidOut<T>(
  content: HTMLElement[],
  width: number,
  run: (desk: HTMLElement) => T,
): Promise<Awaited<T>> {
  const desk = document.createElement('div');
  desk.className = 'lmr-doc-desk';
  desk.style.width = `${width}px`;
  desk.append(...content);
  document.body.append(desk);
  try {
    return await run(desk);
  } finally {
    desk.remove();
  }
}

function widestSyllable(desk: HTMLElement): number {
  const syllables = desk.querySelectorAll<HTMLElement>('.lmr-doc-block--line .py-top');
  return Math.max(0, ...Array.from(syllables, ({ offsetWidth }) => offsetWidth));
}

export function paginate(blocks: HTMLElement[], font: Setting['font']): Promise<HTMLElement[]> {
  return laidOut(blocks, BODY_WIDTH, desk => {
    setText(desk, { font, advance: 0 });
    const setting = { font, advance: widestSyllable(desk) };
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
