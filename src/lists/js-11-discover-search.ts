/*
 * Hands runList the discover tab, then the search page.
 */
import { installDiscoverTab } from '../discover/discover-tab';
import { installSearchPage } from '../discover/search/search-page';
import { runList } from '../kernel/run-list';

runList([installDiscoverTab, installSearchPage]);
