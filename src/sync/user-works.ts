/** The user's own lists as the rest of the app reaches them. */

import { declareIsland } from '../kernel/open-island';
import { reportFailure } from '../kernel/report-failure';
import type { WorkTrack } from '../kernel/work';
import { isFavorite, loadFavorites, toggleFavorite } from './favourites';
import { later } from './list-pages-entry';
import {
  deleteMyRead,
  flushPendingReads,
  loadMyReads,
  newestKnown,
  sendRead,
  stagedRead,
  stageRead,
} from './own-recordings';
import { loadHistory, ownPlays, recordPlay } from './play-history';
import type { HistorySnapshot, MyReadRow } from './user-lists';

/** What the pages of the lists ask of the hub. */
export interface UserWorksContext {
  loggedIn: boolean;
  toast(message: string): void;
  onPlay(item: WorkTrack): void;
  onPlayMyRead(items: MyReadRow[], index: number): void;
  onMyReadChange(): void;
  onFavoriteChange(): void;
}

/** Stores a member's history and favourites on the phone. */
async function syncWorks(): Promise<void> {
  await Promise.all([
    loadHistory(true),
    loadFavorites(true).catch(error => reportFailure('favorite.sync', error)),
  ]);
}

/** Brings all lists up to date and shows nothing of it. */
async function syncQuiet(loggedIn: boolean): Promise<void> {
  if (!loggedIn) return;
  await Promise.all([syncWorks(), loadMyReads(true).then(flushPendingReads)]);
}

const userWorks = {
  syncQuiet,
  syncWorks,
  recordPlay,
  lastPlayed: () => ownPlays().read()[0] as (WorkTrack & HistorySnapshot) | undefined,
  isFavorite,
  toggleFavorite,
  stageRead,
  stagedRead,
  newestKnown,
  sendRead,
  deleteMyRead,
  refreshHistoryPanel: later('refreshHistoryPanel'),
  refreshFavoritesPanel: later('refreshFavoritesPanel'),
  refreshMyReadPanel: later('refreshMyReadPanel'),
  // What these pages stand on.
  ownPlays,
  loadHistory,
  loadFavorites,
  loadMyReads,
  flushPendingReads,
};

declare global {
  interface Window {
    LumoraUserWorks?: typeof userWorks;
  }
}

export function installUserWorks(): void {
  declareIsland({ key: 'lmr-view-history', label: '播放历史', file: 'history-island', defaultOn: true });
  declareIsland({ key: 'lmr-view-favorites', label: '我的收藏', file: 'favorites-island', defaultOn: true });
  window.LumoraUserWorks = userWorks;
}
