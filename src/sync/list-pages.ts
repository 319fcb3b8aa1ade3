/** The pages of the user's lists. They stand on what the lists' facades know. */
import { onAccountChange } from '../kernel/page-events';
import { bindAddSheet, showAddSheet } from './add-sheet';
import { forgetFavoritesPanel, refreshFavoritesPanel } from './favourites-panel';
import { forgetHistoryPanel, refreshHistoryPanel } from './history-panel';
import { bindPlaylistPage, openPlaylist } from './playlist-page';
import { forgetMyReadPanel, refreshMyReadPanel } from './recordings-panel';

const pages = {
  openPlaylist,
  showAddSheet,
  refreshHistoryPanel,
  refreshFavoritesPanel,
  refreshMyReadPanel,
};

export type ListPages = typeof pages;

declare global {
  interface Window {
    /** Reached through `LumoraLibrary` and `LumoraUserWorks`, which wait for it. */
    __lmrListPages?: ListPages;
  }
}

export function installListPages(): void {
  bindPlaylistPage();
  bindAddSheet();
  for (const forget of [forgetHistoryPanel, forgetFavoritesPanel, forgetMyReadPanel]) onAccountChange(forget);
  window.__lmrListPages = pages;
}
