/** The user's listening lists as the rest of the app reaches them. */

import { element } from '../kernel/element';
import { declareIsland } from '../kernel/open-island';
import { onAccountChange } from '../kernel/page-events';
import { toast } from '../kernel/toast';
import type { WorkId } from '../kernel/work';
import { claimLibrary } from './library-owner';
import { later, placeNow } from './list-pages-entry';
import { changePlaylists, createPlaylist } from './playlist-actions';
import {
  forgetPlaylists,
  LIBRARY_ISLAND,
  ownPlaylists,
  type Playlist,
  reloadPlaylists,
  showPlaylists,
} from './playlists';
import { runOnTap } from './run-on-tap';

/**
 * What other scripts may call on `window.LumoraLibrary`. The functions that open a page or a sheet
 * wait for a script that loads late; the others work at once.
 */
interface LibraryPages {
  init(): void;
  /** The tab with the lists has come into view. */
  onTabShow(): void;
  openPlaylist(id: WorkId, options?: { from?: 'library' | 'home' }): Promise<void>;
  showAddSheet(trackId: WorkId, title?: string): void;
  ownPlaylists(): Playlist[];
  reloadPlaylists: typeof reloadPlaylists;
  changePlaylists: typeof changePlaylists;
  createPlaylist: typeof createPlaylist;
}

declare global {
  interface Window {
    LumoraLibrary?: LibraryPages;
  }
}

/**
 * One listener on the panel serves the cards however often they are drawn anew. A tap beside a
 * card finds none and does nothing.
 */
function openCard({ target }: Event): void {
  const card = (target as Element).closest<HTMLElement>('.library-card');
  if (card) void window.LumoraLibrary!.openPlaylist(Number(card.dataset['plId']), { from: 'library' });
}

async function createFromTab(): Promise<void> {
  // More than a check: if the phone still keeps another member's library, this hands it over
  // before the new list is made.
  if (!claimLibrary()) return toast('请先登录');
  await createPlaylist('听单名称', window.LmrContentApp?.getCurrentTrack()?.id);
}

/**
 * Needs the panel and both buttons in the page, as a missing one throws here.
 */
function init(): void {
  element('panel-library')!.addEventListener('click', openCard);
  element('btn-library-new')!.addEventListener('click', () => void createFromTab());
  runOnTap(element('btn-library-retry')!, reloadPlaylists);
  onAccountChange(forgetPlaylists);
}

/**
 * Only sets up the entry points and touches no element of the panel; `init` does that.
 */
export function installLibrary(): void {
  declareIsland({ key: LIBRARY_ISLAND.key, label: '我的听单', file: 'library-island', defaultOn: true });
  window.LumoraLibrary = {
    init,
    // Starts the showing without waiting, so the caller gets nothing back to await.
    onTabShow: () => void showPlaylists(),
    openPlaylist: later('openPlaylist', placeNow),
    showAddSheet: later('showAddSheet', placeNow),
    ownPlaylists,
    reloadPlaylists,
    changePlaylists,
    createPlaylist,
  };
}
