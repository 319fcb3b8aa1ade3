/** The rows of old books: on the recommend page, and at the top of their own. */

import { afterLayout } from '../kernel/after-layout';
import { neededElement } from '../kernel/element';
import { painted } from '../kernel/painted';
import { pause } from '../kernel/pause';
import { probe } from '../kernel/probe';
import { renewChildren } from '../kernel/renew-children';
import { createLatest } from '../kernel/request/latest';
import type { ServerAnswer } from '../kernel/request/request';
import { isNative } from './category-pager';
import { type BookRow, bookElement, bookFaceReady, bookNames, clipBookNames } from './guji-book';
import { askHome, failureOf, isCancelled } from './home-requests';
import type { Home } from './home-state';
import { createPageMemory } from './page-memory';

export interface AncientBooks {
  /** Shows the books of last time. */
  start(): void;
  loadHomeGujiRec(): Promise<void>;
  loadAncientGujiRec(): Promise<void>;
}

interface BooksReply extends ServerAnswer {
  items?: BookRow[];
  poolN?: number;
}

const memory = createPageMemory<BookRow[]>('lmr_home_strip_ancient_v1', Array.isArray);
const MOST_BOOKS = 12;
const HOME = { wrap: 'home-guji-rec', scroller: 'home-guji-rec-scroller', report: 'home.guji-rec', gap: 8 };
const OWN_PAGE = {
  wrap: 'home-ancient-guji-rec',
  scroller: 'home-ancient-guji-scroller',
  report: 'ancient.guji-rec',
  gap: 6,
};
const BOOK_HEIGHT = 172.5;
const FACE_SETTLES_MS = 200;

/** Whether the names are set in the brush face that the books are made for. */
async function reportFace(scroller: Element): Promise<void> {
  // Asking for the fonts makes the browser lay out the page.
  await afterLayout(scroller);
  await document.fonts.ready;
  await pause(FACE_SETTLES_MS);
  const name = scroller.querySelector('.home-guji-names > .name');
  if (!name) return;
  const ff = getComputedStyle(name).fontFamily;
  const face = ff.includes('江西拙楷') ? 1 : 0;
  const told = { reason: face ? 'ok' : 'miss', ff: ff.slice(0, 80), face, native: isNative() };
  probe('home.guji-face', { ...told, key: 'cover' });
}

export function createAncientBooks(home: Home): AncientBooks {
  function createStrip(place: typeof HOME) {
    const wrap = neededElement(place.wrap);
    const scroller = neededElement(place.scroller);
    const latest = createLatest();
    /** Also those that still wait for their turn to show. */
    let bookCount = 0;
    const isDrawn = () => bookCount > 0;

    function report(reason: string, poolN = 0): void {
      const size = { bookH: BOOK_HEIGHT, homeGap: place.gap, native: isNative() };
      const told = { reason, n: bookCount, hid: wrap.hidden ? 1 : 0, poolN, dual: 0 };
      probe(place.report, { ...told, ...size, key: 'strip' });
    }

    function bookOf(row: BookRow): HTMLElement | null {
      if (!row.id) return null;
      const dual = bookNames(row).length > 1 ? 1 : 0;
      return bookElement(row, () => {
        home.catalog.openCatalogFromList('ancient', row.id);
        const told = { reason: 'open', n: 1, hid: 0, poolN: 0, dual, gujiId: row.id };
        probe(place.report, { ...told, key: `open-${row.id}` });
      });
    }

    /** New books wait for their typeface, those of last time don't. */
    async function paint(rows: BookRow[], reason: string, poolN = 0, waits = true): Promise<void> {
      const isCurrent = latest.begin();
      const books = rows.map(bookOf).filter(book => book !== null);
      bookCount = books.length;
      if (books.length && waits) await bookFaceReady();
      const show = () => {
        if (!isCurrent()) return;
        renewChildren(scroller, books);
        wrap.hidden = !books.length;
        void afterLayout(scroller).then(() => clipBookNames(scroller));
        report(books.length || reason === 'fail' ? reason : 'empty', poolN);
        if (place !== HOME) return;
        home.firstScreen.settle('guji');
        if (books.length) void reportFace(scroller);
      };
      // Without books there is nothing either that the blocks above need to wait for.
      if (place === HOME && window.LmrHomeLaneHold) window.LmrHomeLaneHold.ready('guji', show);
      else show();
    }

    async function load(): Promise<void> {
      try {
        const url = `${home.state.ctx.libraryApi}/home-guji.php?limit=${MOST_BOOKS}`;
        const answer = askHome<BooksReply>(url);
        answer.fresh.catch(error => {
          if (!isCancelled(error) && isDrawn()) report('fail');
        });
        await answer.show(({ items = [], poolN }) => {
          memory.write(items);
          return paint(items, 'ok', poolN);
        });
      } catch (error) {
        if (!isCancelled(error) && !isDrawn()) await paint([], failureOf(error));
      }
    }

    function start(): void {
      const rows = memory.read();
      if (rows && !isDrawn()) void paint(rows, 'ok', 0, false);
    }

    return { start, load };
  }

  const onHome = createStrip(HOME);
  const onOwnPage = createStrip(OWN_PAGE);
  // The brush face is wider than the one that stands in for it.
  document.fonts.addEventListener('loadingdone', () => clipBookNames(document.body));

  return {
    start() {
      onHome.start();
      void painted().then(onOwnPage.start);
    },
    loadHomeGujiRec: onHome.load,
    loadAncientGujiRec: onOwnPage.load,
  };
}
