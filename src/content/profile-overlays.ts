/** The lists behind the profile tab: plays, favourites, own recordings; and the login dialog. */
import { toast } from '../kernel/toast';
import type { WorkTrack } from '../kernel/work';
import type { UserWorksContext } from '../sync/user-works';
import { byId, type Hub } from './hub-box';

export interface ProfileLists {
  openLogin(): void;
  closeLogin(): void;
  /** Repaints the list that is open, if any. */
  refreshUserWorksPanels(): void;
  openProfileOverlay(id: string, onOpen?: () => void): void;
  closeProfileOverlay(skipNav?: boolean): void;
}

const CLOSE_BUTTONS = [
  'profile-history-close',
  'profile-favorites-close',
  'profile-my-read-close',
  'profile-download-close',
];

export function profileLists(hub: Hub): ProfileLists {
  // May be undefined when the script that provides it is absent; every use below then quietly does
  // nothing.
  const overlay = window.LmrProfileOverlay?.create();
  for (const id of CLOSE_BUTTONS) overlay?.bindClose(id);

  // Made for each paint, so that the panel gets the login state of that moment.
  const context = (): UserWorksContext => ({
    loggedIn: hub.isAppLoggedIn(),
    toast,
    onPlay(item) {
      if (!item?.id) return;
      closeProfileOverlay(true);
      // The traces of an earlier listening list or own recording go first. Then the queue becomes
      // this one item, which is what index 0 in the playWork call points at.
      hub.setTingdanCtx(null);
      hub.player._queueFromMyRead = false;
      hub.state.items = [item];
      void hub.playWork(item, 0);
    },
    onPlayMyRead(items, index) {
      const row = items[index];
      if (!row) return;
      closeProfileOverlay(true);
      const { player } = hub;
      // Falls back to the row's own id for the work as well as for the recording, so a row with
      // only id 9 plays work 9 with take 9.
      const id = (row.work_id || row.id)!;
      const take_id = row.take_id || row.id;
      player._myReadTakeId = Number(take_id);
      // Copies the map and sets one entry, so the recordings chosen for other works stay: { 12: 5
      // } with take 9 of work 30 becomes { 12: 5, 30: 9 }.
      player._myReadTakeByWork = { ...player._myReadTakeByWork, [id]: Number(take_id) };
      const title = row.work_title || row.title || '';
      const work = { id, title, cover_url: row.cover_url, take_id } as WorkTrack;
      void hub.playQueue([work], 0, { from: 'myread' });
    },
    onMyReadChange: () => hub.player.track && hub.player.emit('trackchange', hub.player.track),
    onFavoriteChange: () => hub.updateFavoriteButton(hub.player.track),
  });

  // Takes null for no open overlay. Null and ids without a list, such as the download page's,
  // paint nothing.
  function paint(id: string | null): void {
    const works = window.LumoraUserWorks;
    if (id === 'profile-my-read-overlay') works?.refreshMyReadPanel(context());
    if (id === 'profile-history-overlay') works?.refreshHistoryPanel(context());
    if (id === 'profile-favorites-overlay') works?.refreshFavoritesPanel(context());
  }

  function closeProfileOverlay(skipNav = false): void {
    if (overlay?.isOpen()) overlay.close(skipNav);
  }

  return {
    openLogin: () => window.LumoraLoginModal?.show(),
    closeLogin() {
      // Hides the dialog only while it carries the 'show' class, so callers need not check whether
      // it is open.
      if (byId('loginModal')?.classList.contains('show')) window.LumoraLoginModal?.hide();
    },
    refreshUserWorksPanels() {
      if (overlay?.isOpen()) paint(overlay.currentId());
    },
    // A caller's own onOpen takes the place of the painting, so it has to fill the overlay itself.
    openProfileOverlay: (id, onOpen = () => paint(id)) => overlay?.open(id, onOpen),
    closeProfileOverlay,
  };
}
