/** Members' readings: the first five on the discover tab, all of them on a page of their own. */
import { neededElement } from '../kernel/element';
import { flag, probe } from '../kernel/probe';
import { renewChildren } from '../kernel/renew-children';
import { createLatest } from '../kernel/request/latest';
import { createSharedRuns } from '../kernel/request/shared-runs';
import { rowsOf, textOf } from '../kernel/text/ragged';
import { wholeNumber } from '../kernel/text/whole-number';
import { toast } from '../kernel/toast';
import { coverFacts } from './cover-facts';
import { indexedRow, onRow } from './indexed-rows';
import { bindPageButtons } from './page-buttons';
import { apiUrl, askRows, loadBlock } from './requests';
import type { SquareSubmission } from './square-play';

/**
 * The total may come as text, so it is read through wholeNumber wherever it is used.
 */
interface SquareFeed {
  items: SquareSubmission[];
  total: number | string;
}

type Play = (item: SquareSubmission) => unknown;

const COLUMN_ROWS = 5;
const PER_PAGE = 20;
const PAGE_KEY = 'discover-square-page';
const OPEN_CLASS = 'lmr-square-more-open';

/** Gives the function that paints an answer into the list and tells what it has painted. */
function bindRows(list: Element, play: Play) {
  // Holds the rows as painted, in the same order, so that the index of a tapped row finds its
  // reading. The click handler is bound once and sees each new list through this variable.
  let items: SquareSubmission[] = [];
  onRow(list, 'click', index => play(items[index]!));
  return (answer: Partial<SquareFeed>) => {
    // Entries with neither id are dropped before the rows are numbered; dropping them later would
    // shift the indexes.
    items = rowsOf(answer.items).filter(item => item.share_id || item.id);
    const rows = items.map(({ title, cover_url, username }, index) =>
      indexedRow(index, { title: textOf(title), cover: textOf(cover_url), meta: textOf(username) }),
    );
    renewChildren(list, rows);
    const n = items.length;
    // Counts covers that are not absolute http or https addresses, missing ones included. With 5
    // rows of which 2 lack one, coverEmpty is 2 and the reason is 'cover-empty'.
    const coverEmpty = items.filter(({ cover_url }) => !/^https?:\/\//i.test(textOf(cover_url))).length;
    const reason = !n ? 'empty' : coverEmpty ? 'cover-empty' : 'ok';
    // Without a usable total the number of painted rows stands in: 5 rows and no total give 5.
    return { n, empty: flag(!n), reason, coverEmpty, total: wholeNumber(answer.total) || n };
  };
}

/** Gives the function that loads it. It shows once the strips above have come, which would push it down. */
export function createSquareColumn(play: Play): (above: Promise<void>) => Promise<void> {
  const once = createSharedRuns<void>();
  const paintRows = bindRows(neededElement('discover-square-list').firstElementChild!, play);

  // Already resolved, so a paint without strips to wait for would not be held back.
  let above = Promise.resolve();

  function paint(answer: Partial<SquareFeed>, failure?: { reason: string; url: string }): void {
    const told = paintRows(answer);
    // The rows are painted at once, but the block is shown or hidden only after the strips have
    // settled. The promise is the one current at the time of painting.
    void above.then(() => {
      neededElement('discover-square').hidden = told.n === 0;
    });
    probe('square.feed', { ...told, limit: COLUMN_ROWS, ...failure, key: 'feed' });
  }

  return strips => {
    // Set before the load starts, since paint reads it.
    above = strips;
    const url = apiUrl(`square/feed.php?limit=${COLUMN_ROWS}`);
    // A failure paints an empty answer, which empties the list, gives n = 0 and so hides the
    // block. Its reason 'http' overrides 'empty' in the probe.
    return once(url, () => loadBlock<SquareFeed>(url, 0, paint, () => paint({}, { reason: 'http', url })));
  };
}

export function createSquarePage(play: Play): { close(): void } {
  const root = neededElement(PAGE_KEY);
  const list = neededElement('discover-square-page-list');
  const more = neededElement('btn-discover-square-more');
  const paintRows = bindRows(list, play);
  const paintButtons = bindPageButtons(
    {
      prev: 'btn-discover-square-prev',
      label: 'discover-square-pager-label',
      next: 'btn-discover-square-next',
    },
    load,
  );
  const latest = createLatest();
  let page = 1;
  let total = 0;

  const report = (fields: object) =>
    probe('square.more', { reason: 'ok', n: 0, page, per: PER_PAGE, total, key: 'square.more', ...fields });

  /** What stands where there are no rows. */
  function showInstead(what?: 'waiting' | 'empty' | 'failed'): void {
    // Called without an argument it hides all three, which is the state for a list with rows.
    for (const name of ['waiting', 'empty', 'failed'])
      neededElement(`${PAGE_KEY}-${name}`).hidden = name !== what;
    // A total of 20 fits on one page and hides the pager; 41 gives ceil(41 / 20) = 3 pages. A
    // total of 0 still counts as one page.
    neededElement('discover-square-pager').hidden = total <= PER_PAGE;
    paintButtons({ page, totalPages: Math.max(1, Math.ceil(total / PER_PAGE)) });
  }

  async function load(wanted: number): Promise<void> {
    const current = latest.begin();
    const url = apiUrl(`square/feed.php?page=${wanted}&per_page=${PER_PAGE}`);
    // Rows already on show stay there while another page loads; the waiting notice is only for an
    // empty list.
    if (!list.childElementCount) showInstead('waiting');
    const answer = await askRows<SquareFeed>(url).catch(() => null);
    if (!current()) return;
    if (!answer) {
      // On failure `page` has not moved, so rows that are still shown keep their matching page
      // number and only a toast appears.
      if (list.childElementCount) toast('加载失败');
      else showInstead('failed');
      return report({ reason: 'http', url });
    }
    // Readings that were taken back may have left fewer pages.
    const last = Math.max(1, Math.ceil(wholeNumber(answer.total) / PER_PAGE));
    // If page 3 is asked for and comes back empty with a total of 21, last is 2 and that page is
    // loaded instead. Each repeat asks for a lower page and never one below 1, so this ends.
    if (wanted > last && !rowsOf(answer.items).length) return load(last);
    const told = paintRows(answer);
    page = wanted;
    // Takes the total from paintRows, not from the answer, to keep its fallback to the row count.
    // It must be set before showInstead, which works out the pager from it.
    total = told.total;
    showInstead(told.n ? undefined : 'empty');
    list.parentElement!.scrollTop = 0;
    probe('square.feed', { ...told, page, per: PER_PAGE, more: 1, key: 'square.feed' });
  }

  function mark(isOpen: boolean): void {
    for (const { classList } of [document.documentElement, document.body])
      classList.toggle(OPEN_CLASS, isOpen);
  }

  function open(): void {
    report({ via: 'click', n: 1 });
    window.LmrLayers!.open({
      key: PAGE_KEY,
      kind: 'page',
      element: root,
      focus: '.lmr-back',
      show: () => mark(true),
      hide() {
        // An answer that arrives after the page has closed is ignored.
        latest.drop();
        mark(false);
      },
    });
    // Measured after the layer has been opened, so the probe tells where the page really stands.
    const { reason, position, top, width, height, botVis } = coverFacts(root);
    const box = { pagePos: position, pageT: top, pageH: height, pageW: width, botVis };
    report({ via: 'overlay', reason, n: 1, vis: 1, ...box });
    page = 1;
    total = 0;
    // Emptying the list makes load show the waiting notice and keeps rows of an earlier visit from
    // flashing up. With the total at 0 the pager is hidden as well.
    list.replaceChildren();
    void load(1);
  }

  const close = () => void window.LmrLayers!.close(PAGE_KEY);

  more.addEventListener('click', open);
  neededElement('btn-discover-square-back').addEventListener('click', close);
  neededElement('btn-discover-square-retry').addEventListener('click', () => void load(page));
  return { close };
}
