/** Shows the pages below one another, as wide as the sheet has room. */
import { html, toElement } from '../../kernel/html';
import { openCloseView } from './close-view';
import { PAPER_HEIGHT, PAPER_WIDTH } from './paper';

function slotOf(paper: HTMLElement, number: number): HTMLElement {
  const slot = toElement(
    html`<button class="lmr-doc-preview-slot" type="button" aria-label="放大第 ${number} 页"></button>`,
  );
  slot.append(paper);
  slot.addEventListener('click', () => openCloseView(slot.closest('.lmr-doc-export')!, paper));
  return slot;
}

export function createPreview(scroller: HTMLElement): (papers: HTMLElement[]) => void {
  new ResizeObserver(([scrolled]) => {
    const scale = scrolled!.contentRect.width / PAPER_WIDTH;
    scroller.style.setProperty('--scale', String(scale));
    scroller.style.setProperty('--height', `${PAPER_HEIGHT * scale}px`);
  }).observe(scroller);

  return papers => {
    scroller.replaceChildren(...papers.map((paper, i) => slotOf(paper, i + 1)));
    if (!papers.length) scroller.append(toElement(html`<p class="lmr-empty">暂无正文</p>`));
  };
}
