/** The list of what comes next: the one that plays, the user's own, and the shelves that the work stands on. */

import { neededElement } from '../../kernel/element';
import { html, toElement } from '../../kernel/html';
import { onAccountChange } from '../../kernel/page-events';
import { createPager } from '../../kernel/pager';
import { paintIcon } from '../../kernel/paint-icon';
import { flag, probe } from '../../kernel/probe';
import { renewChildren } from '../../kernel/renew-children';
import { createLatest } from '../../kernel/request/latest';
import { NO_NETWORK } from '../../kernel/request/request';
import { wholeNumber } from '../../kernel/text/whole-number';
import { idOf, sameWork, type WorkTrack } from '../../kernel/work';
import { isAbort } from '../../lanes/fetch-abort';
import { takeOf } from '../core/held-track';
import { onceSounding } from '../core/once-sounding';
import type { PlayerCore } from '../core/player-core';
import type { PlayerShellHost } from '../player-shell';
import { withShelves } from './catalog-index';
import type { SheetRow } from './catalog-window';
import { playRow } from './play-row';
import { askRows, rowsAtHand, type TabRows } from './playlist-rows';
import { createSlide } from './playlist-slide';
import { isShelf, openingTab, rangeOf, type SheetTab, tabsOf } from './playlist-tabs';
import { centreRow, isInView } from './row-centring';
import { offerToSquare, takeIdOf } from './row-markup';
import { TabPage } from './tab-page';

interface PlaylistSheet {
  open(): void;
  close(skipAnimation?: boolean): void;
  /** Another work plays, or more is known of it. */
  followTrack(): void;
}

export interface SheetOptions extends Pick<PlayerShellHost, 'onPlayQueue'> {
  core: PlayerCore;
  /**
   * Asked anew each time it is needed, because the sheet outlives many tracks.
   */
  currentTrack(): WorkTrack | null;
}

const tabButton = ({ type, name }: SheetTab, isActive: boolean) =>
  toElement(
    html`<button class="mini-queue-tab${isActive && ' is-active'}" type="button" role="tab" aria-selected="${String(isActive)}" data-tab="${type}">${name}</button>`,
  );

/** Some pages have one plain list in place of the pager. It takes the pager in. */
function completeSheet(): void {
  const list = document.getElementById('mini-queue-list');
  // Filling the list replaces its children, so a page that has its pager already must be left
  // alone.
  if (!list || document.getElementById('mini-queue-pager')) return;
  const pager = html`<div id="mini-queue-pager" class="mini-queue-pager"><div id="mini-queue-track" class="mini-queue-track"></div></div>`;
  list.replaceChildren(toElement(pager));
}

/**
 * `rebuild` turns the shelves of the current work into pages, `load` fills one of them, and
 * `settle` centres what plays or sends the search to the next shelf. These inner functions share
 * `pages`, `active`, `about` and `unsearched`, so the order in which they change them matters.
 */
export function createPlaylistSheet(options: SheetOptions): PlaylistSheet {
  const { core, currentTrack } = options;
  // Comes before the lookups below, since it may have to create the pager and the track that they
  // need.
  completeSheet();
  const strip = neededElement('mini-queue-tabs');
  const rail = neededElement('mini-queue-track');
  const slide = createSlide();
  const pager = createPager({ tabs: strip, pager: neededElement('mini-queue-pager'), track: rail }, onTurn);
  let pages: TabPage[] = [];
  let active: TabPage | undefined;
  /** Shelves to look for what plays; none once it is found, or the user has chosen. */
  let unsearched: TabPage[] = [];
  /** The work whose shelves the tabs are. */
  let about: WorkTrack | null = null;
  /** The user has turned a page or touched the rows since the sheet opened. */
  let isTouched = false;
  let range = '';
  /** The work and its lists that were loaded ahead: the player may tell of one work several times. */
  let readied = '';
  // Of several calls to `followTrack` that wait for sound, only the last goes on.
  const following = createLatest();

  function isPlaying({ type }: SheetTab, row: SheetRow): boolean {
    // Two recordings of one work would both match by work, so a row of the user's recordings is
    // compared by the number of its recording instead.
    if (type !== 'myread') return sameWork(row, currentTrack());
    return core.playbackSource === 'myRead' && takeOf(core, core.track) === wholeNumber(takeIdOf(row));
  }

  /** A page that is open stays on show until its new rows have come. */
  function rebuild(isOpen = slide.isOpen()): void {
    const old = pages;
    about = currentTrack();
    const tabs = tabsOf(about && withShelves(about));
    noteRange(rangeOf(tabs), isOpen);
    pages = tabs.map(tab => {
      // While the sheet is open the type is enough: going from genre 3 to genre 5 keeps the page
      // with its old rows until the new ones arrive. When it is closed the scope must match too,
      // so that it doesn't open on the rows of another shelf.
      const isSame = ({ tab: { type, scope } }: TabPage) =>
        type === tab.type && (isOpen || scope === tab.scope);
      const page = old.find(isSame) ?? new TabPage(tab, isPlaying);
      // A page that was kept gets the new tab, and its next request then asks for the new shelf.
      page.tab = tab;
      return page;
    });
    unsearched = [];
    // An open sheet keeps the page the user is on, as long as that still exists. Otherwise the
    // opening tab is chosen again.
    if (!isOpen || !active || !pages.includes(active)) {
      const opening = openingTab(
        pages.map(({ tab }) => tab.type),
        active?.tab.type,
      );
      active = pages.find(({ tab }) => tab.type === opening)!;
    }
    renewChildren(
      strip,
      pages.map(page => tabButton(page.tab, page === active)),
    );
    putPages();
    pager.show(pages.indexOf(active));
  }

  // Runs before the pages are put in place, so `listN` counts the rows of the old range. The range
  // is replaced last because `prevKey` still needs it.
  function noteRange(next: string, isOpen: boolean): void {
    if (next === range) return;
    const [reason, key] = isOpen ? ['keep', 'sheet-keep'] : ['ok', 'sheet-key'];
    const listN = rail.querySelectorAll('.mini-queue-item').length;
    const keys = { prevKey: range.slice(0, 64), nextKey: next.slice(0, 64), key };
    probe('playlist.sheet', { reason, queueOpen: flag(isOpen), wipe: flag(!isOpen), listN, ...keys });
    range = next;
  }

  /** A page that moves within the document would forget how far it was scrolled. */
  function putPages(): void {
    const elements = pages.map(({ element }) => element);
    // The children are copied first: the live collection shrinks with each removal, and the loop
    // would skip elements.
    for (const old of [...rail.children]) if (!elements.includes(old as HTMLElement)) old.remove();
    // Only what is out of place gets inserted. With A and C in the rail and A, B, C wanted, B goes
    // in before C, and C itself never moves.
    elements.forEach((element, i) => {
      if (rail.children[i] !== element) rail.insertBefore(element, rail.children[i] ?? null);
    });
  }

  function enter(page: TabPage): void {
    active = page;
    if (page.tab.type !== 'tingdan') window.__LMR_TINGDAN_FOCUS = 0;
    void load(page);
  }

  function onTurn(index: number, by: 'tab' | 'swipe'): void {
    const page = pages[index]!;
    isTouched = true;
    unsearched = [];
    // A tap on a tab chooses the list for playback, a swipe only looks at it. It is set before
    // `enter`, which can show rows at once.
    if (by === 'tab') window.__lmrUserQueueTab = page.tab.type;
    enter(page);
  }

  /** With `stays` the user reads somewhere else than at what plays. */
  async function load(page: TabPage, { isAhead = false, stays = false } = {}): Promise<void> {
    const { type } = page.tab;
    if (isAhead && window.LmrHomeLaneHold?.allowSilentWarm() === false) return;
    // Rows of a shelf that the server gave for this work are shown again without a request. Stored
    // rows are asked for anew, and so are the user's own lists when the page is entered rather
    // than loaded ahead.
    const isFresh = page.rows && !page.isOutdated(about);
    if (!isAhead) {
      const atHand = isFresh ? page.rows : rowsAtHand(page.tab, about);
      if (atHand) page.show(atHand);
      else if (!page.rows) page.say('加载中...', 'waiting');
      if (atHand && !stays) settle(page);
    }
    // The user's own lists change with every play and every heart.
    if (isFresh && !page.rows!.isStored && (isAhead || isShelf(type) || type === 'tingdan')) return;

    const isNewest = page.asking.begin();
    // An answer counts only if no later request was made for the page and no rebuild has dropped
    // it meanwhile.
    const isWanted = () => isNewest() && pages.includes(page);
    try {
      const rows = await askRows(page.tab, about, !isAhead);
      if (isWanted()) renew(page, rows, stays);
    } catch (error) {
      if (isWanted()) fail(page, error as Error, isAhead);
    }
  }

  function renew(page: TabPage, rows: TabRows, stays: boolean): void {
    // An empty answer doesn't wipe the stored rows of a shelf. For the user's own lists it does,
    // since they may really have been emptied.
    const isBetter = rows.items.length > 0 || !page.rows?.isStored || !isShelf(page.tab.type);
    if (!isBetter) return;
    const before = page.current;
    // Taken before the new rows go in, because they can push the marked row out of view. Only a
    // row that was seen is brought back; if the user had scrolled away from it, the page stays.
    const wasSeen = before !== null && isInView(before);
    page.show(rows);
    if (stays) return;
    if (!before) settle(page);
    else if (wasSeen) bringBack(page);
  }

  function fail(page: TabPage, error: Error, isAhead: boolean): void {
    const kind = page.tab.type;
    const cacheN = page.rows?.items.length ?? 0;
    if (isAhead && isAbort(error)) return;
    if (isAhead) probe('playlist.warm', { reason: 'fail', silent: 1, kind, cacheN, key: `warm-${kind}` });
    // Old rows are worth more than a message, and a failure while loading ahead for a closed sheet
    // is of no interest to the user.
    if (cacheN || (isAhead && !slide.isOpen())) return;
    page.say(isAbort(error) ? NO_NETWORK : error.message, 'failed');
  }

  /** Puts what plays into the middle, or looks for it on the other shelves. */
  function settle(page: TabPage): void {
    // A page loaded ahead, or one left before its answer came, must not scroll or start a search.
    if (!slide.isOpen() || page !== active) return;
    if (!page.current) return searchNext(page);
    unsearched = [];
    void centreRow(page.current, slide.isOpen).then(() => page.fill());
  }

  function bringBack(page: TabPage): void {
    const { current } = page;
    if (slide.isOpen() && current && !isInView(current)) void centreRow(current, slide.isOpen);
  }

  function searchNext({ tab: { type: kind }, rows }: TabPage): void {
    // Each shelf is taken off the list before it is entered, so the search ends. From the history
    // it may go to the genre and then the author; if neither has the work, the sheet stays on the
    // last.
    const next = unsearched.shift();
    if (!next) return;
    const curId = idOf(currentTrack());
    const tab = next.tab.type;
    const found = { has: 0, actN: 0, busy: 0, hid: 1, winN: rows?.items.length ?? 0 };
    probe('playlist.window', { reason: 'pin', tab, kind, curId, ...found, key: `pin-${tab}-${curId}` });
    // Below the screen nothing needs to slide.
    pager.show(pages.indexOf(next), strip.closest('.is-open') !== null);
    // `enter` and not `onTurn`: this turn isn't the user's, so it must neither end the search nor
    // count as a touch.
    enter(next);
  }

  /** Gets ready what the user is about to see. */
  function loadAhead(): void {
    const at = pages.indexOf(active!);
    // The page on show and its neighbours on both sides. At either end one of them is undefined
    // and is passed over.
    for (const page of [active!, pages[at - 1], pages[at + 1]]) if (page) void load(page, { isAhead: true });
  }

  async function followTrack(): Promise<void> {
    const isNewest = following.begin();
    // Nobody sees a closed sheet: the work sounds first.
    if (!slide.isOpen()) await onceSounding();
    if (!isNewest()) return;

    // Kept for comparison, because the rebuild may make another page active.
    const before = active;
    // The lists that somebody reads only mark what plays.
    const isRead = isTouched && slide.isOpen();
    if (!isRead) rebuild();
    // The same work with the same tabs gives the same text, so a repeated message doesn't load
    // ahead again. The text changes when shelves become known later.
    const lists = `${idOf(currentTrack())}:${range}`;
    const isNew = lists !== readied;
    readied = lists;
    if (!slide.isOpen() && isNew) loadAhead();

    const page = active!;
    // Read before `mark` moves the mark on to the new work. Afterwards it could no longer be told
    // whether the user was following what plays.
    const marked = page.current;
    const isOther = page !== before || page.isOutdated(about);
    // The page holds still if the user is reading, or if it is the same list and the old mark was
    // already scrolled out of view.
    const stays = isRead || (!isOther && marked !== null && !isInView(marked));
    for (const other of pages) other.mark();
    const hasGrown = isNew && page.tab.type === 'history';
    if (slide.isOpen() && (isOther || hasGrown)) void load(page, { stays });
    else if (page.current !== marked && !stays) bringBack(page);

    // Playback goes on beyond what the sheet has shown so far.
    const playing = pages.find(({ tab }) => tab.type === window.__lmrUserQueueTab);
    if (playing?.current && !playing.current.nextElementSibling) void playing.extend('after');
  }

  async function open(): Promise<void> {
    if (slide.isOpen()) return;
    // A `followTrack` that still waits for sound is dropped, as opening rebuilds the pages itself.
    following.drop();
    isTouched = false;
    // The slide starts before the rows are there, and is awaited only after they are asked for, so
    // neither holds up the other.
    const rising = slide.raise();
    // `false` makes the pages match the work by scope, though the sheet is already rising.
    rebuild(false);
    // Stands between the rebuild, which empties this list, and the load, whose `settle` may search
    // it at once.
    unsearched = pages.filter(page => page !== active && isShelf(page.tab.type));
    void load(active!);
    if (!(await rising)) return;
    const key = `win-open-${active!.tab.type}`;
    probe('playlist.window', { via: 'overlay', reason: 'ok', around: 1, key });
    window.LmrQueueActivate?.flushPending(core);
  }

  function tap({ target }: MouseEvent): void {
    const item = (target as Element).closest('li');
    const page = pages.find(({ element }) => element === item?.parentElement);
    if (!item || !page) return;
    if ((target as Element).closest('.mini-queue-retry')) return void load(page);
    const { rows, tab, element } = page;
    // Rows and items share one order, so the place of the element among its siblings is the index
    // of its row. A message in place of rows finds no item and ends below.
    const index = [...element.children].indexOf(item);
    const row = rows?.items[index];
    if (!row) return;
    const offer = (target as Element).closest<HTMLElement>('.mini-queue-share');
    // The share key lies within the row. A tap on it must not start the recording as well.
    if (offer) void offerToSquare(offer, row, rows.squares!);
    else playRow(tab.type, rows.items, index, options);
  }

  function forgetAccount(): void {
    // Before the first rebuild there are no pages to renew. Shelves of the catalogue keep their
    // rows, as these belong to no account.
    if (pages.length) rebuild();
    for (const page of pages) if (!isShelf(page.tab.type)) page.forget();
    if (slide.isOpen()) void load(active!);
  }

  rail.addEventListener('click', tap);
  rail.addEventListener('pointerdown', () => {
    isTouched = true;
  });
  // A scroll event of an element doesn't bubble, so the rail hears those of its pages only while
  // capturing.
  rail.addEventListener(
    'scroll',
    ({ target }) => {
      if (slide.isOpen()) pages.find(({ element }) => element === target)?.extendNearEnd();
    },
    { capture: true, passive: true },
  );
  onAccountChange(forgetAccount);

  const button = neededElement('mini-playlist');
  for (const key of [button, neededElement('full-btn-open-playlist')]) {
    // The finger comes down before the click, and this head start is used to ask for the rows.
    key.addEventListener('pointerdown', () => {
      if (slide.isOpen()) return;
      rebuild();
      loadAhead();
    });
  }
  button.addEventListener('click', () => (slide.isOpen() ? slide.close() : void open()));
  // Only some pages have a button of its own to close the sheet.
  document.getElementById('mini-queue-close')?.addEventListener('click', () => slide.close());
  const closeIcon = document.getElementById('mini-queue-close-icon') as HTMLImageElement | null;
  paintIcon(closeIcon, window.LMR_CONTENT_IMAGES?.['close']);

  // `open` and `followTrack` hand back no promise, so a caller can't wait for the rows or the
  // slide.
  return { open: () => void open(), close: slide.close, followTrack: () => void followTrack() };
}
