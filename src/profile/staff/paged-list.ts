/** A table that comes page by page, with "上一页 1 / 3 下一页" below it. */
import { html, type Markup } from '../../kernel/html';
import { wholeNumber } from '../../kernel/text/whole-number';
import { apiGet } from '../profile-data';
import {
  createStaffList,
  itemsOf,
  type ListSource,
  onRowButton,
  type Row,
  type StaffList,
} from './staff-list';

const PAGE_SIZE = 100;

interface PagedSource extends Pick<ListSource, 'loading' | 'failed'> {
  /** Without its query. */
  path: string;
  draw(answer: Row, page: number): Markup;
}

export interface PagedList extends StaffList {
  /** The rows of this page as the server has them now. What is drawn stays. */
  read(): Promise<Row[]>;
  loadFirst(): Promise<void>;
}

export function createPagedList(body: HTMLElement, pager: HTMLElement, source: PagedSource): PagedList {
  let page = 1;
  const path = () => `${source.path}?page=${page}`;
  const list = createStaffList(body, {
    ...source,
    path,
    draw: answer => source.draw(answer, page),
    clear: () => pager.replaceChildren(),
  });

  function turnTo(wanted: number): Promise<void> {
    page = wanted;
    return list.load();
  }

  onRowButton(pager, turnTo);
  return {
    ...list,
    read: async () => itemsOf(Object(await apiGet<Row>(path()))),
    loadFirst: () => turnTo(1),
  };
}

/** Nothing when all rows fit on one page. */
export function pageSteps(answer: Row, page: number): Markup {
  const size = Math.max(wholeNumber(answer['page_size']), 0) || PAGE_SIZE;
  const pages = Math.ceil(wholeNumber(answer['total']) / size);
  if (pages <= 1) return html``;
  const step = (text: string, to: number) =>
    html`<button class="lmr-promoter-pager-btn btn-ghost btn-sm" type="button" data-id="${to}" ${(to < 1 || to > pages) && 'disabled'}>${text}</button>`;
  return html`${step('上一页', page - 1)}<span>${page} / ${pages}</span>${step('下一页', page + 1)}`;
}
