/** Puts what became of a request for recommendations on the screen. */

import { probe } from '../kernel/probe';
import { sentenceOf } from '../kernel/request/message-of';
import type { ServerAnswer } from '../kernel/request/request';
import { wholeNumber } from '../kernel/text/whole-number';
import type { WorkTrack } from '../kernel/work';
import { isCancelled } from './home-requests';
import type { Home } from './home-state';
import type { FeedRequest } from './recommend-feed';
import { type FirstPage, keepFirstPage, keepPool, keepSeed, poolOf } from './recommend-run';

export interface FeedReply extends ServerAnswer, Partial<FirstPage> {
  /** The server's own time. */
  rec_ms?: number | string;
}

export const FAILED = '推荐加载失败';
const RETRY = '加载失败，点击重试';

/**
 * Drops works that are listed already or come twice within the batch. Ids are compared as text, so
 * 7 and "7" are the same; works without an id all stay. With 1 to 5 listed, a batch of 4 to 7
 * leaves 6 and 7.
 */
function withoutListed(batch: WorkTrack[], listed: readonly WorkTrack[]): WorkTrack[] {
  const seen = new Set(listed.map(({ id }) => String(id)));
  // `add` returns the set, which is truthy, so a new id is noted and kept in one step.
  return batch.filter(({ id }) => !id || (!seen.has(String(id)) && seen.add(String(id))));
}

function report(reason: string, { page, askedAt, hadWorks }: FeedRequest, fields: object): void {
  const told = { reason, key: `p${page}`, ms: Date.now() - askedAt, page, cache: hadWorks ? 1 : 0 };
  probe('home.recommend', { ...told, ...fields });
}

export function paintAnswer(home: Home, request: FeedRequest, reply: FeedReply): void {
  const feed = home.state.recommendState;
  // `keepPool` also sets the mode to the pool, so the reply's own mode has to come after it.
  if (reply.pool) keepPool(feed, poolOf(reply.pool));
  if (reply.mode) feed.mode = reply.mode;
  if (reply.seed) keepSeed(feed, reply.seed);

  const isFirst = request.page === 1;
  // A first page replaces the list, while later ones are added to it.
  const before = isFirst ? [] : feed.items;
  const news = withoutListed(reply.items ?? [], before);
  feed.items = [...before, ...news];
  feed.page = request.page;
  if (before.length) home.grid.append(news);
  else if (news.length) home.grid.show(news);
  if (isFirst) {
    const slides = reply.slideshow ?? [];
    // An empty answer doesn't wipe slides that are there. Without any, the empty list is still
    // rendered.
    if (slides.length || !home.slideshow.hasSlides()) home.slideshow.renderSlideshow(slides);
    // What is kept includes the pool, mode and seed set above. A page without works leaves the
    // kept one alone.
    if (news.length) keepFirstPage(feed, slides);
  }
  home.state.loaded.recommend = true;
  if (isFirst) home.firstScreen.settle('grid');
  const recMs = wholeNumber(reply.rec_ms);
  report('ok', request, { recMs, n: news.length, pool: feed.pool });
}

export function paintFailure(home: Home, request: FeedRequest, error: Error): void {
  const { tally, page } = request;
  const abort = isCancelled(error) ? 1 : (tally.abort ?? 0);
  const err = error.message.slice(0, 40);
  report(abort ? 'abort' : 'fail', request, { recMs: 0, n: 0, http: tally.http ?? 0, abort, err });
  // The page was left, and keeps what it shows.
  if (page === 1 && isCancelled(error)) return;
  if (page === 1) {
    if (!home.slideshow.hasSlides()) home.slideshow.renderSlideshow([]);
    home.state.ctx.toast(sentenceOf(error, FAILED));
  }
  // A later page that fails shows only this text, without a toast.
  home.feed.setLoadMoreText(RETRY, true);
  home.firstScreen.settle('grid');
}
