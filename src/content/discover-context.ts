import type { DiscoverTab } from '../discover/discover-tab';
import type { SearchPage } from '../discover/search/search-page';
import type { WorkList } from '../discover/work-list';
import type { PlayerCore } from '../player-shell/core/player-core';
import type { PlayEntries } from '../player-shell/entries/play-entries';
import type { HubState } from './hub-box';
import type { PageOpeners } from './page-openers';
import type { PlayProgress } from './progress-glue';
import type { TabSwitch } from './tab-switch';

type Playing = 'prefetchWork' | 'playHomeWork' | 'playQueue' | 'playWork' | 'playFromList';

/** What the discover tab's own parts ask of one another. */
type OwnParts = Pick<
  DiscoverTab,
  'showDiscoverList' | 'closeDiscoverListUi' | 'playSquareShare' | 'loadBrowse' | 'runSearch'
> &
  Pick<WorkList, 'dropList'> &
  Pick<SearchPage, 'openSearchPage' | 'leaveSearchPage'>;

/** What the discover tab, its lists and the search page may ask of the app around them. */
export interface DiscoverContext
  extends Pick<PlayEntries, Playing>,
    Pick<PlayProgress, 'setTingdanCtx'>,
    Pick<TabSwitch, 'switchTab'>,
    Pick<PageOpeners, 'openPlaylistFromHome'>,
    OwnParts {
  state: HubState;
  player: Pick<PlayerCore, 'on' | 'off' | 'submitQueue' | 'wishes'>;
}
