import { oncePageParsed } from '../kernel/once-page-parsed';
import { runList } from '../kernel/run-list';
import { bindAboutAndDeletion } from './about-and-deletion';
import { bindAccountSettings, paintDefaultNameEdit } from './account-settings';
import { bindEmailChange } from './email-change';
import { loadLibrarySize } from './library-size';
import {
  bindListeningCard,
  openListeningCard,
  paintKeptDurations,
  refreshListeningCard,
} from './listening-card';
import { bindNotificationSettings } from './notification-settings';
import { bindPasswordChange } from './password-change';
import { bindPhoneChange } from './phone-change';
import { bindPrivacySettings } from './privacy-settings';
import { bindOverlay, hideOverlay } from './profile-overlays';
import { syncAdminVisibility } from './roles';
import { bindSwitchAccount, openSwitchAccounts } from './switch-account';
import { bindWechat } from './wechat-login';

export interface ProfileCenter {
  /** Shows the pencil beside a name that the user hasn't chosen; empty for a guest. */
  paintDefaultNameEdit(username: string): void;
  openSwitchAccounts(): void;
  /** The listening times that the phone keeps. */
  paintCachedStats(): void;
  /** The card as it shows on entering the tab. */
  refreshStats(): Promise<void>;
  /** All numbers of the tab anew. */
  kickNumbers(): Promise<void>;
  /** Shows the staff entries that the level allows; empty for a guest. */
  syncAdminVisibility(level: string): void;
  /** Hides the settings page and leaves its entry on the back stack to the caller. */
  closeSettings(): void;
  // Signs of updates join with their own module.
  paintUpdateDots?(): void;
  showLatestBubble?(): void;
}

declare global {
  interface Window {
    LmrProfileCenter?: ProfileCenter;
  }
}

export function installProfileCenter(): void {
  window.LmrProfileCenter = {
    paintDefaultNameEdit,
    openSwitchAccounts,
    syncAdminVisibility,
    closeSettings: () => hideOverlay('profile-settings'),
    paintCachedStats: paintKeptDurations,
    refreshStats: openListeningCard,
    async kickNumbers() {
      await Promise.all([loadLibrarySize(), refreshListeningCard()]);
    },
  };
  oncePageParsed(() => {
    runList([
      bindAccountSettings,
      bindPasswordChange,
      bindEmailChange,
      bindListeningCard,
      bindNotificationSettings,
      bindAboutAndDeletion,
      bindPrivacySettings,
      () => bindOverlay('btn-profile-settings', 'profile-settings'),
      () => bindOverlay('btn-settings-playback', 'profile-playback', () => window.LmrProgressKeep?.pin()),
      bindSwitchAccount,
      bindPhoneChange,
      bindWechat,
    ]);
  });
}
