/** Joins the parts of the home page, and tells them when the home tab comes and goes. */
import type { HomeContext } from '../content/home-context';
import { oncePageParsed } from '../kernel/once-page-parsed';
import { painted } from '../kernel/painted';
import { createPartRegistry } from '../kernel/part-registry';
import { probe } from '../kernel/probe';
import { watchTaps } from '../kernel/watch-taps';
import { whenIdle } from '../kernel/when-idle';
import type { WorkId, WorkTrack } from '../kernel/work';
import { createAncientBooks } from './ancient-books';
import { createCategoryPager } from './category-pager';
import { createEntityStrips } from './entity-strips';
import { createFirstScreen } from './first-screen';
import { createForYou } from './for-you';
import { type Home, startingState } from './home-state';
import { createLatePages } from './late-pages';
import { createPageLoads } from './page-load-order';
import { createRecommendFeed } from './recommend-feed';
import { createSlideshow } from './slideshow';
import { createWorkGrid } from './work-grid';

/** What the rest of the app asks of the home page once it has started. */
export interface HomePage {
  /** The home page is in view again, or no longer. */
  onHomeTabShow(): void;
  onHomeTabHide(): void;
  goToPage(page: string, animate?: boolean): void;
  /** Opens the page of an author, a genre, a type, a collection or a book over the present tab. */
  openCatalog(kind: string, id: WorkId): void;
  closeCatalog(): void;
  isCatalogOpen(): boolean;
  /** Marks the work that plays. */
  syncPlaying(track: WorkTrack | null, playing: boolean): void;
  /** The next recommendations, while something else still covers the page. */
  prefetchMore(): void;
  /** The pages have changed with the user. */
  syncVideoTabPages(): void;
  refreshActiveHomePage(): Promise<unknown>;
  /** Load the rows of recommendations anew. */
  loadHomeTingdanRec(): Promise<void>;
  loadHomeAuthorRec(): Promise<void>;
  loadHomeHejiTypeRec(): Promise<void>;
  loadHomeForYou(): Promise<void>;
  loadHomeGujiRec(): Promise<void>;
  loadAncientGujiRec(): Promise<void>;
  /** Whether every part of the first screen has painted, or found that it has nothing to paint. */
  homeModulesSettled(): boolean;
  showNav(shown: boolean): void;
  setTopbarHeightVar(): void;
}

declare global {
  interface Window {
    LmrHomeShell?: {
      init(context: HomeContext): void;
      /** The page stands, though it may still wait for what it shows. */
      hasStarted?: boolean;
    } & Partial<HomePage>;
  }
}

const WARM_UP_MS = 1800;
const ROWS_APART_MS = 50;

const isInView = () => document.getElementById('panel-home')?.hidden === false;

function createHome(context: HomeContext): Home {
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

function startHome({ state, tabs, grid, feed, strips, forYou, guji, dirs }: Home): void {
  window.LmrHomeShellState = state;
  window.LmrHomeVideoShell?.init(state);
  tabs.syncVideoTabPages();
  feed.start();
  window.LumoraNativeApp?.revealHomeAfterPaint();
  tabs.start();
  // The slide answers a tap before the rows below it are drawn, and between them. From above, so that nothing moves.
  const tapAnswered = watchTaps();
  oncePageParsed(async () => {
    await painted();
    for (const rows of [strips, guji, forYou, grid]) {
      await whenIdle(ROWS_APART_MS, 0);
      await tapAnswered();
      rows.start();
    }
  });
  probe('home.init-skip-fetch', { reason: 'kicked', page: tabs.activePage(), key: 'init' });
  window.LmrHomeVideoShell?.bindVideoScroll();
  window.LmrPullRefresh?.register({
    id: 'home',
    // The pages beside it keep their place, which must not keep this one from being pulled.
    root: () => tabs.pageElement(),
    active: isInView,
    refresh: dirs.refreshActiveHomePage,
  });
  setTimeout(() => window.LmrHomeWarm?.go(), WARM_UP_MS);
  window.addEventListener('resize', tabs.setTopbarHeightVar);
  window.addEventListener('online', () => {
    const page = tabs.activePage();
    if (isInView() && !state.loaded[page]) dirs.lazyLoadPage(page);
  });
}

function homePage(home: Home): HomePage {
  const { state, tabs, grid, slideshow, feed, strips, forYou, guji, catalog, dirs } = home;
  return {
    onHomeTabShow() {
      const page = tabs.activePage();
      tabs.showNav(true);
      dirs.lazyLoadPage(page);
      void window.LmrHomeWarm?.bar();
      window.LmrHomeWarm?.go();
      probe('home.tab-load', { reason: 'show', page, n: 1, empty: 0, key: 'home-tab' });
      if (page === 'recommend') slideshow.startSlideshow();
    },
    onHomeTabHide() {
      tabs.showNav(false);
      slideshow.stopSlideshow();
      window.LmrPullRefresh?.reset();
    },
    goToPage: tabs.goToPage,
    openCatalog: (kind, id) => catalog.openCatalogFromList(kind, id),
    closeCatalog: () => catalog.closeCatalog(),
    isCatalogOpen: catalog.isCatalogOpen,
    syncPlaying(track, playing) {
      grid.syncPlaying(track, playing);
      catalog.showPlaying(track);
    },
    prefetchMore() {
      window.LmrHomeWarm?.go();
      if (state.recommendState.items.length) void feed.loadNext();
    },
    syncVideoTabPages: tabs.syncVideoTabPages,
    refreshActiveHomePage: dirs.refreshActiveHomePage,
    loadHomeTingdanRec: () => strips.load('tingdan'),
    loadHomeAuthorRec: () => strips.load('author'),
    loadHomeHejiTypeRec: strips.loadGroups,
    loadHomeForYou: forYou.load,
    loadHomeGujiRec: guji.loadHomeGujiRec,
    loadAncientGujiRec: guji.loadAncientGujiRec,
    homeModulesSettled: home.firstScreen.isSettled,
    showNav: tabs.showNav,
    setTopbarHeightVar: tabs.setTopbarHeightVar,
  };
}

export function installHomeShell(): void {
  const door = createPartRegistry();
  window.LmrHomeDoor = door;
  window.LmrHomeShell = {
    init(context) {
      const { state, ...parts } = createHome(context);
      for (const [name, part] of Object.entries(parts)) door.register(`home.${name}`, part);
      Object.assign(this, homePage({ state, ...parts }));
      startHome({ state, ...parts });
      this.hasStarted = true;
    },
  };
}
