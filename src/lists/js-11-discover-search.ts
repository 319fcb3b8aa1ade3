import { installDiscoverTab } from '../discover/discover-tab';
import { installSearchPage } from '../discover/search/search-page';
import { installWorkList } from '../discover/work-list';
import { runList } from '../kernel/run-list';

runList([installDiscoverTab, installWorkList, installSearchPage]);
