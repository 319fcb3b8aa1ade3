/** The user's listening lists as the rest of the app reaches them. */

import { element } from '../kernel/element';
import { declareIsland } from '../kernel/open-island';
import { onAccountChange } from '../kernel/page-events';
import { toast } from '../kernel/toast';
import type { WorkId } from '../kernel/work';
import { bindAddSheet, showAddSheet } from './add-sheet';
import { claimLibrary } from './library-owner';
import { createPlaylist } from './playlist-actions';
import { bindPlaylistPage, openPlaylist } from './playlist-page';
import { forgetPlaylists, LIBRARY_ISLAND, reloadPlaylists, showPlaylists } from './playlists';
import { runOnTap } from './run-on-tap';

interface LibraryPages {
  init(): void;
  /** The tab with the lists has come into view. */
  onTabShow(): void;
  openPlaylist(id: WorkId, options?: { from?: 'library' | 'home' }): Promise<void>;
  showAddSheet(trackId: WorkId, title?: string): void;
}

declare global {
  interface Window {
    LumoraLibrary?: LibraryPages;
  }
}

function openCard({ target }: Event): void {
  const card = (target as Element).closest<HTMLElement>('.library-card');
  if (card) void openPlaylist(Number(card.dataset['plId']), { from: 'library' });
}

async function createFromTab(): Promise<void> {
  if (!claimLibrary()) return toast('请先登录');
  await createPlaylist('听单名称', window.LmrContentApp?.getCurrentTrack()?.id);
}

function init(): void {
  element('panel-library')!.addEventListener('click', openCard);
  runOnTap(element('btn-library-new')!, createFromTab);
  runOnTap(element('btn-library-retry')!, reloadPlaylists);
  bindPlaylistPage();
  bindAddSheet();
  onAccountChange(forgetPlaylists);
}

export function installLibrary(): void {
  declareIsland({ key: LIBRARY_ISLAND.key, label: '我的听单', file: 'library-island', defaultOn: true });
  window.LumoraLibrary = { init, onTabShow: () => void showPlaylists(), openPlaylist, showAddSheet };
}
