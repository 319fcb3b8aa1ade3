/** The pages behind the profile tab: plays, favourites, own recordings, the app itself. */
import { isMember } from '../kernel/account';
import { toast } from '../kernel/toast';
import type { WorkTrack } from '../kernel/work';
import { bindBackButton, closeOverlay, isOverlayOpen, showOverlay } from '../native/layers/profile-pages';
import type { UserWorksContext } from '../sync/user-works';
import type { Hub } from './hub-box';

export interface ProfileLists {
  /** Repaints the list that is open, if any. */
  refreshUserWorksPanels(): void;
  openProfileOverlay(page: ListPage): void;
  closeProfileOverlay(): void;
}

const PAGES = ['profile-history', 'profile-favorites', 'profile-my-read', 'profile-download'] as const;
export type ListPage = (typeof PAGES)[number];

export function profileLists(hub: Hub): ProfileLists {
  PAGES.forEach(bindBackButton);

  // Built anew for each paint, so that loggedIn is true to that moment and not to when the lists
  // were made.
  const context = (): UserWorksContext => ({
    loggedIn: isMember(),
    toast,
    onPlay(item) {
      if (!item?.id) return;
      closeProfileOverlay();
      void hub.playHomeWork(item);
    },
    onPlayMyRead(items, index) {
      const row = items[index];
      if (!row) return;
      closeProfileOverlay();
      // A row without work_id is taken as the work itself, and one without take_id gives its own
      // id as the recording. With id 7, work_id 40 and no take_id, this plays recording 7 of work
      // 40.
      const id = (row.work_id || row.id)!;
      const take_id = row.take_id || row.id;
      // The recording is chosen before the queue starts, so the choice is in place when the work
      // comes up.
      hub.player.chooseTake(id, Number(take_id));
      const title = row.work_title || row.title || '';
      const work = { id, title, cover_url: row.cover_url, take_id } as WorkTrack;
      void hub.playQueue([work], 0, { from: 'myread' });
    },
    // Nothing has changed track: the event is sent again with the same one so that its listeners
    // repaint. Without a track there is nothing to repaint.
    onMyReadChange: () => hub.player.track && hub.player.emit('trackchange', hub.player.track),
    onFavoriteChange: () => hub.updateFavoriteButton(hub.player.track),
  });

  // Does nothing when no page is open, and nothing for 'profile-download', which has no list to
  // fill here.
  function paint(page?: ListPage): void {
    const works = window.LumoraUserWorks;
    if (page === 'profile-my-read') works?.refreshMyReadPanel(context());
    if (page === 'profile-history') works?.refreshHistoryPanel(context());
    if (page === 'profile-favorites') works?.refreshFavoritesPanel(context());
  }

  function closeProfileOverlay(): void {
    PAGES.filter(isOverlayOpen).forEach(closeOverlay);
  }

  return {
    refreshUserWorksPanels: () => paint(PAGES.find(isOverlayOpen)),
    openProfileOverlay(page) {
      showOverlay(page);
      paint(page);
    },
    closeProfileOverlay,
  };
}
