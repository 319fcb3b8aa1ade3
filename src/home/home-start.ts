/** The order in which the parts of the home page are made, and in which they start. */
import type { HomeContext } from '../content/home-context';
import { oncePageParsed } from '../kernel/once-page-parsed';
import { painted } from '../kernel/painted';
import { probe } from '../kernel/probe';
import { watchTaps } from '../kernel/watch-taps';
import { whenIdle } from '../kernel/when-idle';
import { createAncientBooks } from './ancient-books';
import { createCategoryPager } from './category-pager';
import { createEntityStrips } from './entity-strips';
import { createFirstScreen } from './first-screen';
import { createForYou } from './for-you';
import { type Home, startingState } from './home-state';
import { keepTabFresh } from './home-tab';
import { createLatePages } from './late-pages';
import { createPageLoads } from './page-load-order';
import { createRecommendFeed } from './recommend-feed';
import { createSlideshow } from './slideshow';
import { createWorkGrid } from './work-grid';

const WARM_UP_MS = 1800;
const ROWS_APART_MS = 50;

export function createHome(context: HomeContext): Home {
  // Holds just the state at first, despite the cast. Each maker gets this same object and may keep
  // it, but a part made further down can be used only once it is called later, not while making.
  const home = { state: startingState(context) } as Home;
  home.tabs = createCategoryPager(home);
  home.firstScreen = createFirstScreen();
  home.grid = createWorkGrid(home);
  home.slideshow = createSlideshow(home);
  home.feed = createRecommendFeed(home);
  home.strips = createEntityStrips(home);
  home.forYou = createForYou(home);
  home.guji = createAncientBooks(home);
  Object.assign(home, createLatePages(home));
  home.dirs = createPageLoads(home);
  return home;
}

export function startHome(home: Home): void {
  const { state, tabs, grid, feed, strips, forYou, guji } = home;
  // The same object that the parts work on, not a copy, so changes show on both sides.
  window.LmrHomeShellState = state;
  window.LmrHomeVideoShell?.init(state);
  tabs.syncVideoTabPages();
  feed.start();
  window.LumoraNativeApp?.revealHomeAfterPaint();
  tabs.start();
  // The slide answers a tap before the rows below it are drawn, and between them. From above, so that nothing moves.
  const tapAnswered = watchTaps();
  // The rows start after the rest of this function has run, as the callback waits for a paint
  // first.
  oncePageParsed(async () => {
    await painted();
    // One after another, since the waits stand inside the loop. A load may answer before its row's
    // turn, so a start must cope with content already painted, as that of forYou does.
    for (const rows of [strips, guji, forYou, grid]) {
      await whenIdle(ROWS_APART_MS, 0);
      await tapAnswered();
      rows.start();
    }
  });
  probe('home.init-skip-fetch', { reason: 'kicked', page: tabs.activePage(), key: 'init' });
  window.LmrHomeVideoShell?.bindVideoScroll();
  keepTabFresh(home);
  // Looked up when the timer fires, so it may be installed after this call.
  setTimeout(() => window.LmrHomeWarm?.go(), WARM_UP_MS);
  window.addEventListener('resize', tabs.setTopbarHeightVar);
}
