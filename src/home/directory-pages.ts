/** What each category page loads when it comes into view, and when it is pulled down. */
import type { Home, PageId } from './home-state';

export interface DirectoryPages {
  lazyLoadPage(page: PageId): void;
  refreshActiveHomePage(): Promise<unknown>;
}

export function createDirectoryPages(home: Home): DirectoryPages {
  return {
    lazyLoadPage(page) {
      if (page === 'recommend' && !home.state.loaded.recommend) void home.feed.loadNext();
    },
    async refreshActiveHomePage() {
      if (home.tabs.activePage() === 'recommend') await home.feed.refresh();
    },
  };
}
