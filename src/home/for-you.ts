/** Works chosen for the user, in columns that scroll sideways. */

import { watchAccount } from '../kernel/account';
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { onAccountChange } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { renewChildren } from '../kernel/renew-children';
import { messageOf } from '../kernel/request/message-of';
import type { ServerAnswer } from '../kernel/request/request';
import { rowsOf } from '../kernel/text/ragged';
import { sameWork, type WorkTrack } from '../kernel/work';
import { askHome, failureOf, isCancelled } from './home-requests';
import type { Home } from './home-state';
import { createPageMemory } from './page-memory';
import { bindTaps } from './recommend-taps';
import { forYouRow } from './work-cell';

export interface ForYou {
  /** Shows what it showed last time, or where it will stand. */
  start(): void;
  /**
   * A failed request doesn't reject this promise: load catches it and falls back on the kept row.
   */
  load(): Promise<void>;
}

interface ForYouReply extends ServerAnswer {
  items?: WorkTrack[];
  /** What to say to a user for whom there is nothing yet. */
  empty?: string;
}

interface Kept {
  items: WorkTrack[];
  /** Earlier versions kept a member's works among those of guests. */
  user?: number;
}

/**
 * What paint is told besides the works. The reason is reported when no column comes out, and empty
 * is the note that then takes their place.
 */
interface Outcome {
  reason: string;
  empty?: string;
  error?: unknown;
}

/**
 * Needs at least one item and no user, so a row with user 7 is turned down while user 0 or none
 * passes.
 */
const isKept = (kept: unknown) => rowsOf((kept as Kept).items).length > 0 && !(kept as Kept).user;
const memory = createPageMemory<Kept>('lmr_foryou_paint_v1', isKept, { isPersonal: true });
const ROWS = 3;
const MOST_COLUMNS = 6;

/**
 * Fills columns from top to bottom: 7 works give columns of 3, 3 and 1, and 18 rows are the limit.
 * A work without an id leaves its column shorter, as no later work moves up; a column left with
 * none is skipped and doesn't count towards the six.
 */
function columnsOf(works: readonly WorkTrack[]): HTMLElement[] {
  const columns: HTMLElement[] = [];
  for (let at = 0; at < works.length && columns.length < MOST_COLUMNS; at += ROWS) {
    const rows = works.slice(at, at + ROWS).filter(({ id }) => id);
    if (!rows.length) continue;
    const column = toElement(html`<div class="home-foryou-group"></div>`);
    column.append(...rows.map(work => forYouRow(work, 'L')));
    columns.push(column);
  }
  return columns;
}

export function createForYou(home: Home): ForYou {
  const { state } = home;
  const wrap = neededElement('home-foryou');
  const scroller = neededElement('home-foryou-scroller');
  /** None before the first ones are painted. */
  let works: WorkTrack[] | undefined;

  // Tells rows from the note, which also fills the scroller.
  const isDrawn = () => scroller.querySelector('.home-foryou-row') !== null;

  // Each outcome ends here, also one with nothing to show: then the block hides, but it still
  // settles, because the first screen waits for all its modules.
  function paint(items: WorkTrack[], { reason, empty = '', error }: Outcome): void {
    works = items;
    const columns = columnsOf(items);
    const note = empty ? [toElement(html`<p class="home-empty-inline">${empty}</p>`)] : [];
    renewChildren(scroller, columns.length ? columns : note);
    wrap.hidden = scroller.children.length === 0;
    if (columns.length) home.grid.hideEmpty();
    const groups = columns.length;
    const err = messageOf(error).slice(0, 40);
    // Drawn columns make the reason ok, even when they come from memory after a failure; err still
    // carries the message.
    const told = { reason: groups ? 'ok' : reason, n: items.length, hid: wrap.hidden ? 1 : 0, groups };
    probe('home.foryou', { ...told, key: 'strip', abort: /abort/i.test(err) ? 1 : 0, err });
    home.firstScreen.settle('foryou');
  }

  bindTaps(scroller, touched => {
    const id = touched.closest<HTMLElement>('.home-foryou-row')?.dataset['workId'];
    if (!id) return null;
    // A row whose work isn't in the list can still be played by its id alone.
    const work = works?.find(other => sameWork(other, { id })) ?? { id };
    return {
      key: id,
      tap() {
        home.feed.playListedWork(work);
        const told = { reason: 'open', n: 1, hid: 0, groups: 0, workId: id };
        probe('home.foryou', { ...told, key: `open-${id}` });
      },
    };
  });

  async function load(): Promise<void> {
    // Taken before the request, so that an answer or failure arriving after a change of account is
    // dropped.
    const sameAccount = watchAccount();
    try {
      await askHome<ForYouReply>(`${state.ctx.libraryApi}/home-foryou.php`).show(({ items = [], empty }) => {
        if (!sameAccount()) return;
        paint(items, { reason: items.length ? 'ok' : 'empty', empty });
        // A reply without rows leaves the kept ones as they were.
        if (isDrawn()) memory.write({ items });
      });
    } catch (error) {
      // Rows on screen outlast a failure. Without them the kept row is painted, or an empty list,
      // which hides the block.
      if (!sameAccount() || isCancelled(error) || isDrawn()) return;
      paint(memory.read()?.items ?? [], { reason: failureOf(error), error });
    }
  }

  onAccountChange(() => {
    // Clearing comes first: the last account's rows would otherwise stay during the request, and
    // after a failure too, since load spares drawn rows.
    paint([], { reason: 'empty' });
    void load();
  });

  return {
    start() {
      const kept = memory.read();
      // An answer may have been painted before start runs, and the older kept row must not replace
      // it.
      if (kept && !works) paint(kept.items, { reason: 'ok' });
      void home.firstScreen.placed.then(() => {
        // Once paint has run, even with an empty list, it has decided whether the block shows.
        if (!works) wrap.hidden = false;
      });
    },
    load,
  };
}
