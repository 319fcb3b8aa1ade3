import { probe } from '../kernel/probe';
import { byId, type Hub } from './hub-box';

export interface SignOut {
  /** Everything as a guest sees it. May run twice: when the page becomes a guest, and when the server knows. */
  paintLoggedOutProfile(): void;
  /** Nothing of the user's goes on: no sound, no account page. */
  afterLogoutCloseSettings(): void;
}

const ACCOUNT_PAGES = ['profile-account', 'profile-switch-account'];

export function signOut(hub: Hub): SignOut {
  return {
    paintLoggedOutProfile() {
      window.LumoraSync?.clearOnLogout();
      hub.applyProfileView(false);
      window.UserHeader?.refreshStatus();
      void window.LumoraAppBuildInfo?.refresh?.();
    },
    afterLogoutCloseSettings() {
      hub.closeFullPlayer(true);
      void hub.player.load(null);
      hub.shell?.miniBar.setVisible(false);
      window.LmrProfileCenter?.closeSettings();
      for (const page of ACCOUNT_PAGES) {
        const panel = byId(`${page}-overlay`);
        if (panel) panel.hidden = true;
      }
      for (const page of [...ACCOUNT_PAGES, 'profile-settings']) {
        if (window.LmrOverlayStack?.contains(page)) window.LmrOverlayStack.discard(page);
      }
      void hub.switchTab('profile');
      probe('login.after-logout', { reason: 'stay-guest', mini: 'hid', key: 'logout' });
    },
  };
}
