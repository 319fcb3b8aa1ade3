import { probe } from '../kernel/probe';
import { closeOverlay } from '../native/layers/profile-pages';
import type { Hub } from './hub-box';

export interface SignOut {
  /** Everything as a guest sees it. May run twice: when the page becomes a guest, and when the server knows. */
  paintLoggedOutProfile(): void;
  /** Nothing of the user's goes on: no sound, no account page. */
  afterLogoutCloseSettings(): void;
}

const ACCOUNT_PAGES = ['profile-settings', 'profile-switch-account', 'profile-account'];

export function signOut(hub: Hub): SignOut {
  return {
    paintLoggedOutProfile() {
      window.LumoraSync?.clearOnLogout();
      hub.applyProfileView(false);
      void window.LumoraAppBuildInfo?.refresh();
    },
    afterLogoutCloseSettings() {
      hub.closeFullPlayer(true);
      void hub.player.load(null);
      hub.shell?.miniBar.setVisible(false);
      ACCOUNT_PAGES.forEach(closeOverlay);
      void hub.switchTab('profile');
      probe('login.after-logout', { reason: 'stay-guest', mini: 'hid', key: 'logout' });
    },
  };
}
