/** What the rooms of the hub share. Each part adds its members; all of them look the others up when called. */

import type { DiscoverTab } from '../discover/discover-tab';
import type { SearchPage } from '../discover/search/search-page';
import type { WorkList } from '../discover/work-list';
import type { WorkTrack } from '../kernel/work';
import type { PlayerCore } from '../player-shell/core/player-core';
import type { PlayEntries } from '../player-shell/entries/play-entries';
import type { PlayWorkApi } from '../player-shell/entries/play-work';
import type { FavouriteButton } from './favourite-button';
import type { GuestRules } from './guest-rules';
import type { OfflineDownload } from './offline-download';
import type { PageOpeners } from './page-openers';
import type { PlayerGlue } from './player-glue';
import type { ProfileHeader } from './profile-header';
import type { ProfileLists } from './profile-lists';
import type { PlayProgress } from './progress-glue';
import type { SignOut } from './sign-out';
import type { TabSwitch } from './tab-switch';

/** What the top bar of some pages calls them. */
export const TAB_LABELS = {
  home: '首页',
  moments: '动态',
  discover: '发现',
  library: '听单',
  profile: '我的',
  search: '搜索',
};

export type Tab = keyof typeof TAB_LABELS;
export const TABS = Object.keys(TAB_LABELS) as Tab[];

export const isTab = (name: unknown): name is Tab => TABS.includes(name as Tab);

export interface HubState {
  tab: Tab;
  tabBeforePlayer: Tab;
  tabBeforeSearch: Tab;
  /** The list that works on screen are played from. */
  items: WorkTrack[];
  /** What the discover tab shows: its own page, or a list of works that was opened there. */
  mode: 'browse' | 'list' | 'search';
  /** The tab that the list was opened from. */
  discoverFrom: '' | 'home' | 'discover';
  /** Filter of that list and its head: a genre or an author. */
  cid: number;
  zid: number;
  cidLabel: string;
  cidAvatar: string;
  cidIntro: string;
  query: string;
}

export interface Hub
  extends GuestRules,
    PlayProgress,
    PlayerGlue,
    PlayEntries,
    TabSwitch,
    ProfileHeader,
    ProfileLists,
    SignOut,
    FavouriteButton,
    OfflineDownload,
    PageOpeners,
    DiscoverTab,
    WorkList,
    SearchPage {
  state: HubState;
  player: PlayerCore;
  playWorkApi?: PlayWorkApi;
}

export function startingState(): HubState {
  return {
    tab: 'home',
    tabBeforePlayer: 'home',
    tabBeforeSearch: 'home',
    items: [],
    mode: 'browse',
    discoverFrom: '',
    cid: 0,
    zid: 0,
    cidLabel: '',
    cidAvatar: '',
    cidIntro: '',
    query: '',
  };
}

export const contentApi = () => window.LMR_CONTENT_CONFIG!.contentApiBase;
export const libraryApi = () => `${window.LMR_CONTENT_CONFIG!.apiBase}/api/library`;
export const byId = <T extends HTMLElement = HTMLElement>(id: string) =>
  document.getElementById(id) as T | null;
