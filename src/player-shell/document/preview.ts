/** Shows the pages below one another, as wide as the sheet has room. */

import { html, toElement } from '../../kernel/html';
import { runChecks, type SelfCheck } from '../../kernel/self-check';
import { openCloseView } from './close-view';
import { PAPER_HEIGHT, PAPER_WIDTH } from './paper';

const PAGE_CHECKS: SelfCheck<HTMLElement>[] = [
  {
    probe: 'player-doc.py',
    key: 'doc-py',
    find(paper) {
      const tops = paper.querySelectorAll<HTMLElement>('.lmr-doc-block--line .py-top');
      const widths = [...tops].map(top => ({
        py: top.scrollWidth,
        pair: top.closest('.py-pair')!.clientWidth,
      }));
      // Both widths are whole, rounded pixels, so one pixel more is tolerated: in a pair of 300,
      // 301 passes and 302 overlaps.
      const overlaps = widths.some(({ py, pair }) => py > pair + 1);
      // The 0 keeps a page without such lines from giving -Infinity.
      const widest = (of: 'py' | 'pair') => Math.max(0, ...widths.map(width => width[of]));
      const sizes = { maxPy: widest('py'), pairW: widest('pair'), applied: Number(widths.length > 0) };
      return { reason: overlaps ? 'overlap' : 'ok', ...sizes };
    },
  },
];

function slotOf(paper: HTMLElement, number: number): HTMLElement {
  const slot = toElement(
    html`<div class="lmr-doc-preview-slot"><button type="button" aria-label="放大第 ${number} 页"></button></div>`,
  );
  slot.prepend(paper);
  // The surrounding sheet is looked up at the click, since the slot isn't in the document yet when
  // it is made. Presses on the button bubble up to here as well.
  slot.addEventListener('click', () => openCloseView(slot.closest('.lmr-doc-export')!, paper));
  return slot;
}

export function createPreview(scroller: HTMLElement): (papers: HTMLElement[]) => void {
  new ResizeObserver(([scrolled]) => {
    // Half the paper's width gives a scale of 0.5, and the height shrinks with it.
    const scale = scrolled!.contentRect.width / PAPER_WIDTH;
    scroller.style.setProperty('--scale', String(scale));
    scroller.style.setProperty('--height', `${PAPER_HEIGHT * scale}px`);
  }).observe(scroller);

  return papers => {
    scroller.replaceChildren(...papers.map((paper, i) => slotOf(paper, i + 1)));
    const [first] = papers;
    // Only the first page is checked, and the check counts only as long as that page is still
    // shown: another call replaces it.
    if (first) void runChecks(PAGE_CHECKS, first, () => first.isConnected);
    else scroller.append(toElement(html`<p class="lmr-empty">暂无正文</p>`));
  };
}
