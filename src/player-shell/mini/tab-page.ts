import { html, toElement } from '../../kernel/html';
import { renewChildren } from '../../kernel/renew-children';
import { createLatest } from '../../kernel/request/latest';
import { sameWork, type WorkTrack } from '../../kernel/work';
import { askBeyond, type SheetRow, type Side } from './catalog-window';
import { followRows } from './play-row';
import type { TabRows } from './playlist-rows';
import { isShelf, type SheetTab } from './playlist-tabs';
import { markRow, notice, recordingRow, unmarkRow, workRow } from './row-markup';

/** So close to an end of a shelf the next works are asked for. */
const NEAR_START_PX = 48;
const NEAR_END_PX = 64;

/** One list of the playlist sheet, and the page that shows it. */
export class TabPage {
  readonly element: HTMLElement;
  /** Tells whether an answer is still wanted. */
  readonly asking = createLatest();
  /** What the page shows; nothing while it waits. */
  rows: TabRows | null = null;
  private isExtending = false;

  constructor(
    public tab: SheetTab,
    private readonly isPlaying: (tab: SheetTab, row: SheetRow) => boolean,
  ) {
    this.element = toElement(
      html`<ul class="mini-queue-list mini-queue-page" data-tab="${tab.type}" role="list"></ul>`,
    );
  }

  show(rows: TabRows): void {
    const { type } = this.tab;
    const { items, empty, squares } = rows;
    this.rows = rows;
    // A row that only gets another number stays in the page, and what the user reads with it.
    for (const row of this.element.querySelectorAll('.mini-queue-item')) unmarkRow(row);
    const elements = items.map(row => (type === 'myread' ? recordingRow(row, squares) : workRow(row)));
    renewChildren(this.element, items.length ? elements : [notice(empty)]);
    this.mark();
    if (type === window.__lmrUserQueueTab) followRows(type, items);
  }

  say(text: string, kind: 'waiting' | 'failed'): void {
    this.rows = null;
    this.element.replaceChildren(notice(text, kind));
  }

  /** It belonged to somebody else. */
  forget(): void {
    this.asking.drop();
    this.rows = null;
    this.element.replaceChildren();
  }

  mark(): void {
    this.rows?.items.forEach((row, i) => {
      markRow(this.element.children[i]!, i, this.isPlaying(this.tab, row));
    });
  }

  /** The row of what plays. */
  get current(): HTMLElement | null {
    return this.element.querySelector('.mini-queue-item.is-active');
  }

  /** Whether the rows are those around another work, or of a listening list that has ended. */
  isOutdated(about: WorkTrack | null): boolean {
    const items = this.rows?.items;
    if (this.tab.type === 'tingdan') return items !== window.__LMR_TINGDAN__?.items;
    return isShelf(this.tab.type) && !items?.some(row => sameWork(row, about));
  }

  /** Asks for more of a shelf when the user comes near one of its ends, or sees both. */
  extendNearEnd(): void {
    const { scrollTop, scrollHeight, clientHeight } = this.element;
    const near: Side[] = [];
    if (scrollTop < NEAR_START_PX) near.push('before');
    if (scrollHeight - clientHeight - scrollTop < NEAR_END_PX) near.push('after');
    const side = near.find(end => !this.rows?.ended.has(end));
    if (side) void this.extend(side);
  }

  async extend(side: Side): Promise<void> {
    const { rows, tab } = this;
    if (!isShelf(tab.type) || !rows?.items.length || rows.isStored || rows.ended.has(side)) return;
    if (this.isExtending) return;
    this.isExtending = true;
    const more = await askBeyond(tab, rows.items.at(side === 'before' ? 0 : -1)!, side);
    this.isExtending = false;
    if (!more || this.rows !== rows) return;
    if (!more.length) rows.ended.add(side);
    else this.join(rows, side === 'before' ? [...more, ...rows.items] : [...rows.items, ...more], side);
    this.fill();
  }

  /** A page that can't be scrolled would never ask for more. */
  fill(): void {
    const { scrollHeight, clientHeight } = this.element;
    if (clientHeight && scrollHeight <= clientHeight) this.extendNearEnd();
  }

  /** What the user is looking at stays in place. */
  private join(rows: TabRows, items: SheetRow[], side: Side): void {
    const { element } = this;
    const { scrollHeight, scrollTop } = element;
    this.show({ ...rows, items });
    if (side === 'before') element.scrollTop = scrollTop + element.scrollHeight - scrollHeight;
  }
}
