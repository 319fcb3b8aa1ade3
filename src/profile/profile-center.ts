import { oncePageParsed } from '../kernel/once-page-parsed';
import { flag, probe } from '../kernel/probe';
import { runList } from '../kernel/run-list';
import { closeOverlay } from '../native/layers/profile-pages';
import { bindUpdateRows, paintUpdateDots, showLatestBubble } from '../updates/settings/update-rows';
import { bindAboutAndDeletion } from './about-and-deletion';
import { bindAccountSettings, paintDefaultNameEdit } from './account-settings';
import { hideClosedPages } from './closed-pages';
import { bindEmailChange } from './email-change';
import { bindNotificationSettings } from './notification-settings';
import { bindPasswordChange } from './password-change';
import { bindPhoneChange } from './phone-change';
import { initPlaybackSettings } from './playback-settings';
import { bindPrivacySettings } from './privacy-settings';
import { syncAdminVisibility } from './staff/staff-entries';
import { initStaffPages } from './staff/staff-pages';
import { loadLibrarySize } from './statistics/library-size';
import {
  bindListeningCard,
  openListeningCard,
  paintKeptDurations,
  refreshListeningCard,
} from './statistics/listening-card';
import { initUserRankOverlay, syncRankBadges } from './statistics/rank-overlay';
import { bindSwitchAccount, openSwitchAccounts } from './switch-account';
import { bindWechat } from './wechat-login';

interface ProfileCenter {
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
  /** With what was opened from them. */
  closeSettings(): void;
  /** The red dots that tell of an update. */
  paintUpdateDots(): void;
  showLatestBubble(): void;
}

declare global {
  interface Window {
    LmrProfileCenter?: ProfileCenter;
  }
}

async function kickNumbers(): Promise<void> {
  await Promise.all([loadLibrarySize(), refreshListeningCard()]);
}

const panel = () => document.getElementById('panel-profile');

function bindPullToRefresh(): void {
  window.LmrPullRefresh?.register({
    id: 'profile',
    root: panel,
    active: () => panel()?.hidden === false,
    // The indicator ends at once; the numbers arrive by themselves.
    refresh: () => void kickNumbers(),
  });
}

export function installProfileCenter(): void {
  window.LmrProfileCenter = {
    paintDefaultNameEdit,
    openSwitchAccounts,
    syncAdminVisibility(level) {
      syncAdminVisibility(level);
      syncRankBadges();
    },
    closeSettings: () => closeOverlay('profile-settings'),
    paintCachedStats: paintKeptDurations,
    refreshStats: openListeningCard,
    kickNumbers,
    paintUpdateDots,
    showLatestBubble,
  };
  oncePageParsed(() => {
    probe('profile.init', { reason: 'go', key: document.readyState, panel: flag(panel()) });
    runList([
      hideClosedPages,
      bindAccountSettings,
      bindPasswordChange,
      bindEmailChange,
      bindListeningCard,
      initUserRankOverlay,
      bindNotificationSettings,
      bindAboutAndDeletion,
      bindPrivacySettings,
      bindUpdateRows,
      initPlaybackSettings,
      bindSwitchAccount,
      bindPhoneChange,
      bindWechat,
      initStaffPages,
      bindPullToRefresh,
    ]);
  });
}
