/** "上一页 1 / 3 下一页" below a table. */
import { html, type Markup } from '../../kernel/html';
import { wholeNumber } from '../../kernel/whole-number';
import type { Row } from './staff-list';

const PAGE_SIZE = 100;

/** Nothing when all rows fit on one page. */
export function pageSteps(answer: Row, page: number): Markup {
  // A page size of zero or below falls back to 100, which also keeps the division sound. A total
  // of 250 then gives 3 pages, while 100 gives 1 and therefore no buttons.
  const size = Math.max(wholeNumber(answer['page_size']), 0) || PAGE_SIZE;
  const pages = Math.ceil(wholeNumber(answer['total']) / size);
  if (pages <= 1) return html``;
  const step = (text: string, to: number) =>
    html`<button class="lmr-promoter-pager-btn btn-ghost btn-sm" type="button" data-id="${to}" ${(to < 1 || to > pages) && 'disabled'}>${text}</button>`;
  return html`${step('上一页', page - 1)}<span>${page} / ${pages}</span>${step('下一页', page + 1)}`;
}
