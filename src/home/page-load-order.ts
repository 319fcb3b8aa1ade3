/**
 * What a page of the home tab loads when it comes into view, and when it is pulled down. The recommend page
 * begins with the works and the row for the user; then come the strips, two at a time.
 */
import { inParallel } from '../kernel/request/in-parallel';
import { whenIdle } from '../kernel/when-idle';
import type { Home, PageId } from './home-state';

export interface PageLoads {
  /** Loads what a visit of the page needs. */
  lazyLoadPage(page: PageId): void;
  /** Loads the page in view anew. */
  refreshActiveHomePage(): Promise<void>;
}

const IDLE_LIMIT_MS = 800;
const STRIPS_AT_ONCE = 2;

async function loadStrips({ strips, guji }: Home): Promise<void> {
  await whenIdle(IDLE_LIMIT_MS, 1);
  const loads = [
    () => strips.load('tingdan'),
    guji.loadHomeGujiRec,
    () => strips.load('author'),
    strips.loadGroups,
  ];
  await inParallel(loads, STRIPS_AT_ONCE, load => load());
}

/** Settles with the recommendations. */
export async function loadRecommendPage(home: Home): Promise<void> {
  const works = home.state.loaded.recommend ? null : home.feed.loadNext();
  void home.forYou.load();
  void loadStrips(home);
  await works;
}

/** Settles with the new recommendations. */
function refreshRecommendPage(home: Home): Promise<void> {
  void home.forYou.load();
  void loadStrips(home);
  return home.feed.refresh();
}

export const createPageLoads = (home: Home): PageLoads => ({
  lazyLoadPage(page) {
    if (page === 'recommend') void loadRecommendPage(home);
    else home.grids.visit(page);
  },
  refreshActiveHomePage() {
    const page = home.tabs.activePage();
    if (page === 'recommend') return refreshRecommendPage(home);
    home.state.loaded[page] = false;
    return home.grids.refresh(page);
  },
});
