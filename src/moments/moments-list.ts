/** The feed, ten moments at a time. */
import { neededElement } from '../kernel/element';
import { flag, probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import { messageOf } from '../kernel/request/message-of';
import { whenIdle } from '../kernel/when-idle';
import { isAbort } from '../lanes/fetch-abort';
import { momentCard } from './moment-card';
import { paintNote } from './moment-parts';
import { momentsOf, type Raw, Refused, readPage } from './moments-api';

export const SCOPE = 'moments';
export const SLOW_MS = 800;
const PAGE_SIZE = 10;
const MORE_WITHIN = '100px';
/** A card is taller than a finger scrolls in this time. */
const CARD_WITHIN_MS = 50;

const rowCount = ({ moments }: Raw) => (Array.isArray(moments) ? moments.length : 0);

export function createMomentsList() {
  const list = neededElement('momentsList');
  const waiting = neededElement('loadingMore');
  const failed = neededElement('momentsFailed');
  const end = neededElement('momentsEnd');
  const latest = createLatest();
  let author = 0;
  /** The page that follows those on screen, 0 when none does. */
  let nextPage = 0;
  let askedPage = 1;

  // A hidden tab has no end in sight, so only scrolling this one loads more.
  const nearEnd = new IntersectionObserver(
    entries => {
      if (entries.at(-1)!.isIntersecting && nextPage && waiting.hidden) void load(nextPage);
    },
    { rootMargin: MORE_WITHIN },
  );

  /** Cards of a further page come one by one: all at once, they would hold up the scrolling. */
  async function show(answer: Raw, page: number, isWanted: () => boolean): Promise<void> {
    if (page === 1) list.replaceChildren();
    for (const moment of momentsOf(answer)) {
      if (page > 1) await whenIdle(CARD_WITHIN_MS, CARD_WITHIN_MS);
      if (!isWanted()) return;
      // A moment that is published meanwhile pushes the last of one page into the next.
      if (list.querySelector(`[data-moment-id="${moment.id}"]`)) continue;
      list.append(momentCard(moment, 'list'));
    }
    nextPage = rowCount(answer) === PAGE_SIZE ? page + 1 : 0;
    if (!list.firstElementChild && !nextPage) paintNote(list, '暂无动态');
  }

  async function load(page: number, { keptFirst = false } = {}): Promise<void> {
    const current = latest.begin();
    const began = Date.now();
    const report = (reason: string, n: number, more?: object) => {
      const ms = Date.now() - began;
      const persist = reason !== 'ok' || ms >= SLOW_MS;
      probe('moments.list.load', { reason, n, empty: flag(!n), key: 'moments', ms, persist, ...more });
    };
    askedPage = page;
    waiting.hidden = false;
    failed.hidden = true;
    const fields = { action: 'list', page, limit: PAGE_SIZE, user_id: author || undefined };
    const answer = readPage('moments.php', fields, page === 1 ? 2 : 0, SCOPE);
    try {
      const kept = keptFirst ? await answer.first() : undefined;
      if (kept && current()) await show(kept, page, current);
      const fresh = await answer.fresh;
      if (!current()) return;
      // The same cards again would close the comments that were opened meanwhile.
      const isShown = JSON.stringify(fresh) === JSON.stringify(kept);
      const n = rowCount(fresh);
      report(n ? 'ok' : 'empty', n);
      if (!isShown) await show(fresh, page, current);
      if (!current()) return;
      // Looks again: a short page may leave the end in sight.
      nearEnd.unobserve(end);
      nearEnd.observe(end);
    } catch (error) {
      if (!current()) return;
      const err = messageOf(error).slice(0, 80);
      const reason = err === 'timeout' ? err : isAbort(error) ? 'abort' : 'http';
      report(error instanceof Refused ? 'fail' : reason, 0, { err });
      failed.hidden = false;
    }
    waiting.hidden = true;
  }

  function reload(): Promise<void> {
    // A request that is under way would be joined, and its answer is older than what was just published.
    window.LmrFetchLane!.release(SCOPE);
    window.LmrPageDirectFetch?.abortScope(SCOPE);
    return load(1, { keptFirst: !list.firstElementChild });
  }

  function clear(): void {
    latest.drop();
    list.replaceChildren();
    nextPage = 0;
    waiting.hidden = true;
    failed.hidden = true;
  }

  failed.querySelector('button')!.addEventListener('click', () => void load(askedPage));
  return {
    /** An empty list first shows what it showed last time; cards on screen wait for the server's own answer. */
    reload,
    showAuthor(userId: number): void {
      author = userId;
      clear();
      void reload();
    },
    reset(): void {
      author = 0;
      clear();
    },
  };
}
