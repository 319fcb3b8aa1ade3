/** The feed, ten moments at a time. */
import { neededElement } from '../kernel/element';
import { flag, probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import { messageOf } from '../kernel/request/message-of';
import { whenIdle } from '../kernel/when-idle';
import { isAbort } from '../lanes/fetch-abort';
import { createCardList } from './card-list';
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
  const cards = createCardList(list, 'list');
  let author = 0;
  /** The page that follows those on screen, 0 when none does. */
  let nextPage = 0;
  let askedPage = 1;

  // A hidden tab has no end in sight, so only scrolling this one loads more.
  const nearEnd = new IntersectionObserver(
    entries => {
      const isReached = entries.some(
        ({ isIntersecting, boundingClientRect: { height, bottom } }) =>
          isIntersecting || (height > 0 && bottom < 0),
      );
      if (isReached && nextPage && waiting.hidden) void load(nextPage);
    },
    { rootMargin: MORE_WITHIN },
  );

  /** Cards of a further page come one by one: all at once, they would hold up the scrolling. */
  async function show(answer: Raw, page: number, askedAt: number, isWanted: () => boolean): Promise<void> {
    const isWhole = rowCount(answer) < PAGE_SIZE;
    if (page === 1) cards.restart();
    for (const moment of momentsOf(answer)) {
      if (page > 1) await whenIdle(CARD_WITHIN_MS, CARD_WITHIN_MS);
      if (!isWanted()) return;
      cards.name(moment, askedAt);
      if (page > 1) cards.paint(false);
    }
    cards.paint(isWhole);
    nextPage = isWhole ? 0 : page + 1;
  }

  async function load(page: number, { keptFirst = false } = {}): Promise<void> {
    const current = latest.begin();
    const [began, askedAt] = [Date.now(), performance.now()];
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
      if (keptFirst && answer.kept) await show(answer.kept, page, 0, current);
      const fresh = await answer.fresh;
      if (!current()) return;
      const n = rowCount(fresh);
      report(n ? 'ok' : 'empty', n);
      await show(fresh, page, askedAt, current);
      if (!current()) return;
      // Looks again: a short page may leave the end in sight.
      nearEnd.disconnect();
      // The card may be gone before it is reached.
      for (const mark of [cards.unnamed(), end]) if (mark) nearEnd.observe(mark);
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
    return load(1, { keptFirst: !list.querySelector('article') });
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
    isWrittenIn: () => cards.isWrittenIn(),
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
