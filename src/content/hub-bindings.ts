import { isMember, viewer } from '../kernel/account';
import { onAccountChange, onPageEvent } from '../kernel/page-events';
import { toast } from '../kernel/toast';
import { bindDownloadPage } from './download-page';
import { bindFavouriteButton } from './favourite-button';
import { startSync } from './hub-boot';
import { byId, type Hub } from './hub-box';
import { bindOfflinePanel } from './offline-download';
import type { ListPage } from './profile-lists';

function onTap(id: string, run: () => unknown): void {
  byId(id)?.addEventListener('click', () => void run());
}

function tapTab(hub: Hub, { action, tab = '' }: DOMStringMap): void {
  if (action === 'random') {
    window.LmrVideoPager?.close();
    return void hub.playRandom();
  }
  if (tab === 'moments' && !isMember()) return;
  if (tab === 'home') hub.goHome();
  else if (tab === 'discover') hub.openDiscoverFromNav();
  else void hub.switchTab(tab);
  hub.maybeOpenWxGuestLogin('link');
}

/** Opens one of the user's lists, or the login dialog for a guest. */
function openOwnList(hub: Hub, page: ListPage): void {
  if (isMember()) return hub.openProfileOverlay(page);
  toast('请先登录');
  hub.openLogin();
}

function closeLibrary(hub: Hub): void {
  if (!window.LmrLayers!.close('library')) void hub.switchTab('profile');
}

export function bindHub(hub: Hub): void {
  for (const button of document.querySelectorAll<HTMLElement>('.bottom-nav-item')) {
    button.addEventListener('click', () => tapTab(hub, button.dataset));
  }
  // Before the link's own handlers, which may lead away.
  document.addEventListener(
    'click',
    ({ target }) => {
      const link = (target as Element | null)?.closest?.('a[href]');
      if (link && !link.closest('#loginModal, #panel-player')) hub.maybeOpenWxGuestLogin('link');
    },
    true,
  );

  onTap('btn-profile-library', () => hub.openLibraryFrom('profile'));
  onTap('btn-library-close', () => closeLibrary(hub));
  onTap('btn-profile-history', () => hub.openProfileOverlay('profile-history'));
  onTap('btn-profile-favorites', () => openOwnList(hub, 'profile-favorites'));
  onTap('btn-profile-my-read', () => openOwnList(hub, 'profile-my-read'));
  // Buttons that only some pages have.
  onTap('btn-profile-history-guest', () => hub.openProfileOverlay('profile-history'));
  onTap('btn-discover-categories', async () => {
    await hub.switchTab('home');
    window.LmrHomeShell?.goToPage?.('genre');
  });
  onTap('btn-discover-all-works', () => hub.openAllWorks());
  onTap('btn-login-open', hub.openLogin);
  onTap('btn-logout', () => window.LumoraLoginModal?.showLogoutConfirm());
  onTap('full-btn-download', hub.downloadCurrentTrack);
  onTap('full-btn-add-playlist', hub.addCurrentToPlaylist);
  bindFavouriteButton(hub);
  bindDownloadPage(hub);
  bindOfflinePanel(hub);
}

export function followAccount(hub: Hub): void {
  onAccountChange(({ to }) => {
    for (const track of hub.player.queue) delete track._favorited;
    hub.updateFavoriteButton(hub.player.track);
    // A sign-in is painted once it is through: until then its dialog stays.
    if (!to) hub.applyProfileView(false);
  });
  onPageEvent('lumora-auth-guest', () => {
    hub.paintLoggedOutProfile();
    toast('已退出');
    hub.afterLogoutCloseSettings();
  });
  onPageEvent('lumora-auth-changed', () => {
    // The server takes its time; someone may have signed in again meanwhile.
    if (!isMember()) hub.paintLoggedOutProfile();
  });
  onPageEvent('lumora-login-success', async user => {
    // Who it is stands in the record already; the server may take its time to tell the rest.
    hub.applyProfileView(true, viewer());
    await hub.refreshProfile(true);
    if (!(user && 'isReturn' in user)) toast('登录成功');
    window.LumoraLibrary?.onTabShow();
    startSync();
  });
}
