/** The row of authors above the feed. */
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { probe } from '../kernel/probe';
import { renewChildren } from '../kernel/renew-children';
import { createLatest } from '../kernel/request/latest';
import { messageOf } from '../kernel/request/message-of';
import { rowsOf } from '../kernel/text/ragged';
import { avatar } from './moment-parts';
import { type Raw, Refused, readPage, toEntry } from './moments-api';
import { SCOPE, SLOW_MS } from './moments-list';

/**
 * With a row 300 px wide, one tap scrolls by 240 px, so the last 60 px in view stay in sight.
 */
const ARROW_STEP = 0.8;
const SCROLLED_PX = 10;

/**
 * The choice is kept as text because it is compared with `data-user-id`, and '0' stands for
 * everyone, so the element for everyone must carry that id to be marked. It stays the first child
 * of the row through each repaint.
 */
export function createAuthorFilter(choose: (userId: number) => void) {
  const row = neededElement('filterContainer');
  const everyone = neededElement('filterAll');
  const [prev, next] = [neededElement('filterNavPrev'), neededElement('filterNavNext')];
  const latest = createLatest();
  let chosen = '0';

  // The way back shows once the row has moved by more than 10 px. The way on stays even at the end
  // of the row.
  function paintArrows(): void {
    const overflows = row.scrollWidth > row.clientWidth;
    next.hidden = !overflows;
    prev.hidden = !overflows || row.scrollLeft <= SCROLLED_PX;
  }

  function mark(items: Iterable<HTMLElement>): void {
    for (const item of items) {
      const isChosen = item.classList.toggle('active', item.dataset['userId'] === chosen);
      item.setAttribute('aria-pressed', String(isChosen));
    }
  }

  function pick(userId: string): void {
    chosen = userId;
    mark(row.querySelectorAll<HTMLElement>('.filter-item'));
    choose(Number(userId));
  }

  function show(answer: Raw): void {
    const items = rowsOf(answer['users'])
      .map(toEntry)
      .map(user =>
        toElement(html`
          <button class="filter-item" type="button" data-user-id="${user.id}">
            <span class="filter-icon">${avatar(user, '')}</span><span class="filter-label">${user.name}</span>
          </button>`),
      );
    mark([everyone, ...items]);
    renewChildren(row, [everyone, ...items]);
    // New buttons change `scrollWidth` but not the row's own box, so the observer below may not
    // notice them.
    setTimeout(paintArrows);
  }

  row.addEventListener('click', ({ target }) => {
    const item = (target as Element).closest<HTMLElement>('.filter-item');
    if (item) pick(item.dataset['userId']!);
  });
  for (const arrow of [prev, next]) {
    const step = arrow === prev ? -ARROW_STEP : ARROW_STEP;
    arrow.addEventListener('click', () => row.scrollBy({ left: row.clientWidth * step, behavior: 'smooth' }));
  }
  row.addEventListener('scroll', paintArrows, { passive: true });
  new ResizeObserver(paintArrows).observe(row);

  return {
    /** True when an author was chosen, so that the feed loads anew. */
    showAll(): boolean {
      const isFiltered = chosen !== '0';
      if (isFiltered) pick('0');
      return isFiltered;
    },
    /** Asks until it has authors. Without them the feed can still be read. */
    load(): void {
      // The button for everyone counts as one child. A failed load leaves it alone in the row, so
      // the next call asks again.
      if (row.childElementCount > 1) return;
      const current = latest.begin();
      const began = Date.now();
      const report = (reason: string, fields: object) => {
        const ms = Date.now() - began;
        const persist = reason !== 'ok' || ms >= SLOW_MS;
        probe('moments.filter.load', { reason, key: 'moments-filter', ms, persist, ...fields });
      };
      void readPage('moments.php', { action: 'get_users' }, 2, SCOPE).show(
        answer => {
          if (!current()) return;
          show(answer);
          report('ok', { n: row.childElementCount - 1 });
        },
        error => {
          // An abort is no failure worth reporting.
          const err = messageOf(error).slice(0, 80);
          if (err !== 'abort') report(error instanceof Refused ? 'fail' : 'http', { err });
        },
      );
    },
    // Sets the choice without `pick`, so `choose` is not called. The row shrinks to one child,
    // which lets `load` ask again.
    reset(): void {
      latest.drop();
      chosen = '0';
      show({});
    },
  };
}
