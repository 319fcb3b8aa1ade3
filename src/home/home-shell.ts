/** What other rooms call of the home page. */
import type { HomeContext } from '../content/home-context';
import { createPartRegistry } from '../kernel/part-registry';
import type { WorkId, WorkTrack } from '../kernel/work';
import { createHome, startHome } from './home-start';
import type { Home } from './home-state';
import { tabHooks } from './home-tab';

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

function homePage(home: Home): HomePage {
  const { state, tabs, grid, feed, strips, forYou, guji, catalog, dirs } = home;
  return {
    ...tabHooks(home),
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
