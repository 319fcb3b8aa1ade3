/*
 * Picks works from the home page and has the phone engine ready them one at a time, before a
 * finger touches them. A look is taken once the page is parsed and again when rows come or go in
 * the watched lists; each takes the first candidate that wasn't tried before. Looks share the set
 * of tried works and the two flags that keep them from overlapping. A press on a row for the user
 * goes to the engine directly, past all of this.
 */
import { isMember } from '../../kernel/account';
import { oncePageParsed } from '../../kernel/once-page-parsed';
import { idOf, type WorkTrack } from '../../kernel/work';
import { randomOwnsPlayer } from '../core/current-core';
import type { PlayerCore } from '../core/player-core';
import type { PhoneEngine } from '../engine/phone-engine';

const LISTS = ['home-slideshow-slides', 'home-foryou', 'home-work-grid', 'home-view-host'];
const MOST_SLIDES = 3;
const FIRST_PAGE = { wide: 18, narrow: 6, from: '(min-width: 769px)' };

/** Readies one work of a home page at rest, so that the first tap is fast without a press before it. */
interface HomeIdleAhead {
  pump(core?: PlayerCore | null): Promise<void>;
}

declare global {
  interface Window {
    LmrHomeIdleAhead?: HomeIdleAhead;
    /** 1 once another part of home has signed an address ahead. */
    __lmrHomePrefetchClaimed?: 0 | 1;
  }
}

function rows(selector: string): HTMLElement[] {
  const found = document.querySelectorAll<HTMLElement>(`${selector}[data-work-id]:not([data-kind="moment"])`);
  // The selector also matches an empty `data-work-id`, which names no work.
  return [...found].filter(row => row.dataset['workId']);
}

/** The slide on show, a few more, the rows for the user, and the first page of the grid. */
function candidates(): HTMLElement[] {
  const slides = rows('#home-slideshow-slides .home-slide');
  const shown = slides.filter(slide => slide.classList.contains('is-active'));
  const others = slides.filter(slide => !shown.includes(slide));
  const page = matchMedia(FIRST_PAGE.from).matches ? FIRST_PAGE.wide : FIRST_PAGE.narrow;
  // The order is the priority, as `pump` takes the first that is left. One active slide among six
  // gives three slides; four active ones would all stay.
  return [
    ...[...shown, ...others].slice(0, Math.max(MOST_SLIDES, shown.length)),
    ...rows('#home-foryou .home-foryou-row'),
    ...rows('#home-work-grid .home-work-item').slice(0, page),
  ];
}

function trackOf(row: HTMLElement): WorkTrack {
  const title = row.querySelector('h3, .home-foryou-name, .home-work-title')?.textContent?.trim() ?? '';
  return { id: row.dataset['workId']!, title };
}

export function installHomeLookAhead(engine: () => PhoneEngine | null): void {
  const done = new Set<string>();
  let busy = false;
  let again = false;

  async function pump(): Promise<void> {
    const phone = engine();
    const rests = !randomOwnsPlayer() && !window.__lmrHomePrefetchClaimed;
    if (!phone || !isMember() || !rests || phone.core._cutPending) return;
    if (busy) {
      // However many changes come while one work is being readied, they lead to a single further
      // look.
      again = true;
      return;
    }
    const track = candidates()
      .map(trackOf)
      .find(({ id }) => !done.has(String(id)) && String(id) !== idOf(phone.core.track));
    if (!track) return;
    // Marked before the wait, so a work is tried once, whatever comes of it.
    done.add(idOf(track));
    busy = true;
    await phone.arm.start(track);
    busy = false;
    if (!again) return;
    again = false;
    await pump();
  }

  window.LmrHomeIdleAhead = { pump };
  oncePageParsed(() => {
    // Only nodes that come or go count: a slide that merely turns active starts no look.
    const watcher = new MutationObserver(() => pump());
    for (const id of LISTS) {
      const list = document.getElementById(id);
      if (list) watcher.observe(list, { childList: true, subtree: true });
    }
    void pump();
  });

  // In the capture phase, before the row's own handlers.
  const press = (event: PointerEvent) => {
    const row = (event.target as Element | null)?.closest?.<HTMLElement>('.home-foryou-row');
    if (row?.dataset['workId']) void engine()?.arm.start(trackOf(row), { press: 1 });
  };
  document.addEventListener('pointerdown', press, { capture: true });
}
