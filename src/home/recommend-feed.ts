/** The recommendations: asks for one page after the other, and plays what is tapped. */

import { neededElement } from '../kernel/element';
import { probe } from '../kernel/probe';
import type { FetchTally } from '../kernel/request/abort-fetch';
import { createLatest } from '../kernel/request/latest';
import { messageOf, sentenceOf } from '../kernel/request/message-of';
import type { ProbeExtra } from '../kernel/telemetry/probe-channel';
import { wholeNumber } from '../kernel/text/whole-number';
import { sameWork, type WorkTrack } from '../kernel/work';
import { askHome } from './home-requests';
import { type Home, isWork } from './home-state';
import { loadRecommendPage } from './page-load-order';
import { FAILED, type FeedReply, paintAnswer, paintFailure } from './recommend-paint';
import {
  feedQuery,
  keepPool,
  lastFirstPage,
  openRun,
  pageSize,
  poolOf,
  sentFirstPage,
} from './recommend-run';
import { bindTaps, type Target } from './recommend-taps';

export interface RecommendFeed {
  /** Shows the first page as the server has sent it with the page, or else as it was last time. */
  start(): void;
  /** Does nothing while a page is on its way, nor after the last one. */
  loadNext(): Promise<void>;
  /** For who comes near the end. Not soon after a failure. */
  loadAhead(): void;
  /** Asks for the first page anew; older requests count no more. */
  refresh(): Promise<void>;
  /** Plays the work and goes on with the list that holds it. */
  playListedWork(work: WorkTrack): void;
  /** What a finger finds on a work of these lists. */
  target(workId: string): Target;
  setLoadMoreText(text: string, shown: boolean): void;
}

/** One request, and what its reports tell. */
export interface FeedRequest {
  page: number;
  askedAt: number;
  /** The grid showed works when the request went out. */
  hadWorks: boolean;
  tally: FetchTally;
}

declare global {
  interface Window {
    /** The recommendations load a page. */
    __lmrHomeRecBusy?: boolean;
  }
}

const MORE = '加载更多';
const WAITS = '加载中...';
const OLDER = '继续加载更早作品';
const NO_MORE = '没有更多作品了';
const SCREENS_AHEAD = 2;
const LOOK_MS = 150;
/** After a failure the button asks again at once, swipes and scrolling after a while. */
const REST_MS = 5000;

export function createRecommendFeed(home: Home): RecommendFeed {
  const { state } = home;
  const feed = state.recommendState;
  const latest = createLatest();
  const page = neededElement('home-page-recommend');
  const more = neededElement<HTMLButtonElement>('home-load-more');
  const waiting = neededElement('home-recommend-loading');
  let failedAt = 0;

  function setBusy(busy: boolean): void {
    feed.loading = busy;
    window.__lmrHomeRecBusy = busy;
  }

  function setLoadMoreText(text: string, shown: boolean): void {
    if (more.textContent !== text) more.textContent = text;
    more.hidden = !shown;
    more.disabled = !feed.hasMore;
  }

  const lists = () => [feed.items, state.slideshowItems.filter(isWork)];

  /** Works that are on screen already, so that no later page repeats them. */
  function shownIds(): number[] {
    const moments = state.slideshowItems.map(slide => (isWork(slide) ? 0 : slide.work_id));
    const ids = [...lists().flatMap(works => works.map(({ id }) => id)), ...moments];
    return [...new Set(ids.map(wholeNumber).filter(id => id > 0))];
  }

  function addressOf(number: number): string {
    const query = feedQuery(feed, number);
    const exclude = number > 1 ? shownIds().join(',') : '';
    if (exclude) query.set('exclude', exclude);
    return `${state.ctx.api}/works.php?${query}`;
  }

  /** A line says that works are coming, unless works are there or the ring of the start turns. */
  function showWaiting(): void {
    const chrome = window.LmrHomeChromeReady;
    waiting.hidden = !chrome || chrome.firstScreenShown() || chrome.snap()['shellLoad'] === 1;
  }

  async function loadPage(number: number, isPulled = false): Promise<void> {
    if (!feed.openId) openRun(feed);
    if (feed.loading || (number > 1 && !feed.hasMore)) return;
    const isCurrent = latest.begin();
    const hadWorks = !home.grid.isEmpty();
    const request: FeedRequest = { page: number, askedAt: Date.now(), hadWorks, tally: {} };
    feed.perPage = pageSize(number);
    setBusy(true);
    if (number === 1) showWaiting();
    const seen = { cache: hadWorks ? 1 : 0, loadOn: waiting.hidden ? 0 : 1 };
    probe('home.recommend', { reason: 'kick', key: `kick-p${number}`, page: number, ...seen });
    const trace = (step: string, fields: ProbeExtra = {}) => {
      const told = { step: isCurrent() ? step : `${step}-stale`, page: number, key: `p${number}` };
      probe('home.rec.trace', { ...told, ms: Date.now() - request.askedAt, ...fields });
    };
    trace('kick');

    let received = -1;
    let fresh: Promise<unknown> | undefined;
    let deliveries = 0;
    try {
      const answer = askHome<FeedReply>(addressOf(number), { pri: 2, failed: FAILED, tally: request.tally });
      await answer.show(reply => {
        trace('then', { rows: reply.items?.length ?? -1 });
        if (!isCurrent()) return;
        received = reply.items?.length ?? 0;
        deliveries++;
        waiting.hidden = true;
        paintAnswer(home, request, reply);
      });
      // What was kept from last time stays when nothing better comes.
      fresh = answer.fresh.catch(error => isPulled && state.ctx.toast(sentenceOf(error, FAILED)));
    } catch (error) {
      failedAt = Date.now();
      trace('catch', { err: messageOf(error).slice(0, 60) });
      if (isCurrent()) paintFailure(home, request, error as Error);
      // Of a cancelled request nothing is said, but nobody waits for it any more.
      if (isCurrent() && more.textContent === WAITS) setLoadMoreText(MORE, true);
    }
    trace('finally', { hasMore: feed.hasMore ? 1 : 0 });
    if (!isCurrent()) return;
    setBusy(false);
    waiting.hidden = true;
    if (number === 1) window.LmrHomeChromeReady?.setShellLoading(false);
    if (received < 0) return;
    const before = deliveries;
    await goOn(received);
    await fresh;
    if (!isCurrent() || deliveries === before) return;
    feed.hasMore = true;
    await goOn(received);
  }

  /** A page that isn't full was the last one of the newest works: older ones follow, up to the very last. */
  async function goOn(received: number): Promise<void> {
    if (received >= feed.perPage) {
      const isAwaited = more.textContent === WAITS;
      setLoadMoreText(MORE, true);
      return isAwaited ? loadNext() : undefined;
    }
    if (feed.pool === 'recent') {
      keepPool(feed, 'all');
      setLoadMoreText(OLDER, true);
      return loadPage(feed.page + 1);
    }
    feed.hasMore = false;
    setLoadMoreText(NO_MORE, feed.items.length > 0);
    if (home.grid.isEmpty()) home.grid.showEmpty();
  }

  function playListedWork(work: WorkTrack): void {
    for (const works of lists()) {
      const index = works.findIndex(other => sameWork(other, work));
      if (index >= 0) return void state.ctx.playQueue(works, index);
    }
    void state.ctx.playWork(work);
  }

  function target(id: string): Target {
    const known = lists().map(works => works.find(work => sameWork(work, { id })));
    const work = known.find(Boolean) ?? { id };
    return {
      key: id,
      press: () => state.ctx.prefetchWork(work, { armEngine: 1, press: 1 }),
      tap: () => playListedWork(work),
    };
  }

  const loadNext = () => loadPage(feed.page + 1);

  /** Nothing can follow the works of last time before the server has renewed them: the button remembers it. */
  function waitForFirst(): boolean {
    if (!feed.loading || feed.page || !feed.items.length) return false;
    setLoadMoreText(WAITS, true);
    more.disabled = true;
    return true;
  }

  const loadAhead = () => {
    if (Date.now() - failedAt > REST_MS && !waitForFirst()) void loadNext();
  };

  // Without a first page the strips may be missing as well.
  more.addEventListener('click', async () => {
    if (waitForFirst()) return;
    more.disabled = true;
    const loading = feed.page ? loadNext() : loadRecommendPage(home);
    waitForFirst();
    await loading;
    more.disabled = !feed.hasMore;
  });
  let lookAgain = 0;
  const look = () => {
    lookAgain = 0;
    const left = page.scrollHeight - page.scrollTop - page.clientHeight;
    if (left < SCREENS_AHEAD * page.clientHeight) loadAhead();
  };
  // Each look makes the browser lay out the page, too much for every frame.
  page.addEventListener('scroll', () => (lookAgain ||= window.setTimeout(look, LOOK_MS)), { passive: true });
  for (const grid of ['home-work-grid', 'home-view-host']) {
    bindTaps(neededElement(grid), touched => {
      const id = touched.closest<HTMLElement>('.home-work-item')?.dataset['workId'];
      return id ? target(id) : null;
    });
  }

  return {
    start() {
      openRun(feed);
      const sent = sentFirstPage();
      const first = sent ?? lastFirstPage();
      if (!first) return;
      feed.items = [...first.items];
      if (first.pool) feed.pool = poolOf(first.pool);
      if (first.mode) feed.mode = first.mode;
      home.grid.show(first.items);
      if (first.slideshow.length) home.slideshow.renderSlideshow(first.slideshow);
      setLoadMoreText(MORE, true);
      if (!sent) return;
      feed.page = 1;
      state.loaded.recommend = true;
      window.LmrHomeLaneHold?.markFirstPaint('recommend');
      home.firstScreen.settle('grid');
    },
    loadNext,
    loadAhead,
    refresh() {
      latest.drop();
      setBusy(false);
      Object.assign(feed, { page: 0, hasMore: true });
      state.loaded.recommend = false;
      return loadPage(1, true);
    },
    playListedWork,
    target,
    setLoadMoreText,
  };
}
