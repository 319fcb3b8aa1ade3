/**
 * The identity of the recommendations in one run of the app, and what they showed last. A run lasts
 * as long as the session storage, so a reload asks for the same works in the same order again.
 */
import { mendAnswer } from '../kernel/request/mend-answer';
import { readNumber, readText, writeText } from '../kernel/storage/storage';
import { rowsOf } from '../kernel/text/ragged';
import type { WorkTrack } from '../kernel/work';
import type { Slide } from './home-state';
import { createPageMemory } from './page-memory';

/** "recent" holds the newest works, "all" the whole library. */
export type Pool = 'recent' | 'all';

export interface FeedState {
  /** The last page that was painted, 0 for none. */
  page: number;
  loading: boolean;
  items: WorkTrack[];
  mode: string;
  seed: string;
  pool: Pool;
  openId: string;
  hasMore: boolean;
  perPage: number;
}

export interface FirstPage {
  items: WorkTrack[];
  slideshow: Slide[];
  pool?: string;
  mode?: string;
  seed?: string;
}

const LAUNCHES = 'lmr_rec_launches';
const OPEN_ID = 'lmr_rec_open_id';
const POOL = 'lmr_rec_pool';
const SEED = 'lmr_rec_seed';
const PAGE_SIZE = 12;
const WIDE = { screen: '(min-width: 769px)', pageSize: 18 };

/** Asking for `innerWidth` would lay out the page, in the middle of its start. */
export const pageSize = (page: number) =>
  page === 1 && matchMedia(WIDE.screen).matches ? WIDE.pageSize : PAGE_SIZE;

export function feedQuery({ perPage, seed, pool }: FeedState, page: number): URLSearchParams {
  return new URLSearchParams({
    recommend: '1',
    recorded: '1',
    page: String(page),
    per_page: String(perPage),
    seed,
    pool,
  });
}

export const poolOf = (value: unknown): Pool => (value === 'all' ? 'all' : 'recent');

const randomLetters = (count: number) =>
  Array.from({ length: count }, () => Math.floor(Math.random() * 36).toString(36)).join('');

export function openRun(feed: FeedState): void {
  const openId = readText(OPEN_ID, '', 'session');
  if (openId) {
    const pool = poolOf(readText(POOL, '', 'session'));
    const seed = readText(SEED, feed.seed, 'session');
    Object.assign(feed, { openId, pool, seed, mode: pool });
    return;
  }
  const launches = Math.trunc(readNumber(LAUNCHES)) + 1;
  const isFirst = launches === 1;
  const run = {
    openId: Date.now().toString(36) + randomLetters(6),
    pool: poolOf(isFirst ? 'recent' : 'all'),
    seed: (isFirst && window.LMR_RECOMMEND_BOOTSTRAP?.seed) || randomLetters(8),
  };
  const isKept =
    writeText(LAUNCHES, String(launches)) &&
    writeText(OPEN_ID, run.openId, 'session') &&
    writeText(POOL, run.pool, 'session') &&
    writeText(SEED, run.seed, 'session');
  // Without storage the next request tries to open the run again, and keeps its order of works.
  if (isKept) Object.assign(feed, run, { mode: run.pool });
  else Object.assign(feed, { pool: 'recent', mode: 'recent', seed: feed.seed || run.seed });
}

export function keepSeed(feed: FeedState, seed: string): void {
  feed.seed = seed;
  writeText(SEED, seed);
  writeText(SEED, seed, 'session');
}

export function keepPool(feed: FeedState, pool: Pool): void {
  feed.pool = pool;
  feed.mode = pool;
  writeText(POOL, pool, 'session');
}

const hasItems = (page: unknown) => rowsOf((page as FirstPage).items).length > 0;
const memory = createPageMemory<FirstPage>('lmr_rec_paint_v2', hasItems);

export function keepFirstPage({ items, pool, mode, seed }: FeedState, slideshow: Slide[]): void {
  memory.write({ items, slideshow, pool, mode, seed });
}

const withRows = (page: FirstPage) => ({
  ...page,
  items: rowsOf(page.items),
  slideshow: rowsOf(page.slideshow),
});

/** The first page that the server has put into the page's head. */
export function sentFirstPage(): FirstPage | null {
  const sent = window.LMR_RECOMMEND_BOOTSTRAP;
  return sent && rowsOf(sent.items).length ? withRows(mendAnswer(sent)) : null;
}

/** The first page as it was painted last. Its addresses may have run out since. */
export function lastFirstPage(): FirstPage | null {
  const page = memory.read();
  for (const work of page?.items ?? []) {
    if (!work.playback_url || window.LumoraAudioAccessFresh?.signedUrlStillFresh(work)) continue;
    window.LmrStateWrite?.playbackUrl(work, '');
    window.LmrStateWrite?.audioExpiresAt(work, 0);
  }
  return page && withRows(page);
}
