/** What the discover tab and the search page show. It comes after the first screen, and takes over what has been opened by then. */
import { neededElement } from '../kernel/element';
import { createPager } from '../kernel/pager';
import type { DiscoverPages } from './discover-tab';
import { createFeedStrips } from './feed-strips';
import { createRankPages } from './rank-pages';
import { createSearch } from './search/search-run';
import { createSquareColumn, createSquarePage } from './square';
import { createWorkList } from './work-list';

/**
 * Runs once the hub has been attached: without attach there is no app to read the state from or to
 * add these functions to.
 */
export function installDiscoverPages(): void {
  const discover = window.LmrDiscoverRank!;
  const app = discover.app!;
  const { state } = app;
  const ranks = createRankPages(app);
  const loadFeed = createFeedStrips(app);
  const loadSquare = createSquareColumn(app.playSquareShare);
  const squarePage = createSquarePage(app.playSquareShare);
  const late: DiscoverPages = {
    ...createWorkList(app),
    runSearch: createSearch(app),
    loadBrowse() {
      squarePage.close();
      ranks.replay();
      void ranks.load();
      // The strips' promise is handed on unawaited, so both requests can run side by side while
      // the readings stay hidden until the strips have come.
      void loadSquare(loadFeed());
    },
  };
  createPager({
    tabs: neededElement('discover-rank-tabs'),
    pager: neededElement('discover-rank-pager'),
    track: neededElement('discover-rank-track'),
  });
  neededElement('btn-discover-rank-retry').addEventListener('click', late.loadBrowse);
  discover.replayPaints = ranks.replay;
  Object.assign(app, late);

  // The versions that attach gave out drop their arguments, so an early search or list call is
  // made again here from what the state has kept. The search tab goes first, whatever the mode.
  if (state.tab === 'search') late.runSearch(state.query);
  else if (state.mode === 'list') void late.loadList(1);
  else if (state.tab === 'discover') late.loadBrowse();
  // So that the tab opens filled.
  else void ranks.load();
}
