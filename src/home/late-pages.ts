/** The directories and what they lead to come after the first screen. This stands in for them until then. */
import { lateRoom } from '../kernel/late-room';
import { createLatest } from '../kernel/request/latest';
import type { Home } from './home-state';

declare global {
  interface Window {
    /** The home page, for its pages that come later. */
    __lmrHome?: Home;
  }
}

export function createLatePages(home: Home): Pick<Home, 'catalog' | 'grids'> {
  const load = lateRoom('home-directories', '#home-btn-my-library');
  const latest = createLatest();
  const tabInView = () => document.querySelector('main > :not([hidden])');
  const tellFailure = () => home.state.ctx.toast('加载失败，请重试');
  // The script looks for itself which page is in view.
  const open = () => load().catch(tellFailure);
  window.__lmrHome = home;
  return {
    catalog: {
      openCatalogFromList(kind, id) {
        const isWanted = latest.begin();
        const tab = tabInView();
        load().then(() => {
          // Who has gone on to another tab meanwhile stays there.
          if (isWanted() && tabInView() === tab) home.catalog.openCatalogFromList(kind, id);
        }, tellFailure);
      },
      closeCatalog: latest.drop,
      isCatalogOpen: () => window.LmrLayers!.isOpen('home-catalog'),
      showPlaying() {},
    },
    grids: { visit: open, refresh: open },
  };
}
