import { probe } from '../kernel/probe';
import { hideOverlay } from '../profile/profile-overlays';
import type { Hub } from './hub-box';

export interface SignOut {
  /** Everything as a guest sees it. May run twice: when the page becomes a guest, and when the server knows. */
  paintLoggedOutProfile(): void;
  /** Nothing of the user's goes on: no sound, no account page. */
  afterLogoutCloseSettings(): void;
}

/** The settings, and what was opened from them: the topmost first. */
const ACCOUNT_PAGES = ['profile-account', 'profile-switch-account', 'profile-settings'];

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
      window.LmrOverlayStack!.closeUntil('profile-settings');
      for (const page of ACCOUNT_PAGES) {
        hideOverlay(page);
        if (window.LmrOverlayStack!.contains(page)) window.LmrOverlayStack!.discard(page);
      }
      void hub.switchTab('profile');
      probe('login.after-logout', { reason: 'stay-guest', mini: 'hid', key: 'logout' });
    },
  };
}
