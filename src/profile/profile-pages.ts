/*
 * Starts the profile tab: it publishes one table of functions on window and then hands the binders
 * of the separate pages to runList. Code that can't import these pages reaches them through
 * window.__lmrProfilePages. The panel is looked up whenever it is asked for and never kept. The
 * numbers on the tab have one way in, kickNumbers, which callers of the table and the
 * pull-to-refresh gesture share.
 */
import { flag, probe } from '../kernel/probe';
import { runList } from '../kernel/run-list';
import { installReleasePromotion } from '../updates/settings/release-promotion';
import { bindUpdateRows } from '../updates/settings/update-rows';
import { bindAboutAndDeletion } from './about-and-deletion';
import { bindAccountSettings } from './account-settings';
import { hideClosedPages } from './closed-pages';
import { bindEmailChange } from './email-change';
import { bindNotificationSettings } from './notification-settings';
import { bindPasswordChange } from './password-change';
import { bindPhoneChange } from './phone-change';
import { initPlaybackSettings } from './playback-settings';
import { bindPrivacySettings } from './privacy-settings';
import { initStaffPages } from './staff/staff-pages';
import { loadLibrarySize } from './statistics/library-size';
import {
  bindListeningCard,
  openListeningCard,
  paintKeptDurations,
  refreshListeningCard,
} from './statistics/listening-card';
import { initUserRankOverlay } from './statistics/rank-overlay';
import { bindSwitchAccount, openSwitchAccounts } from './switch-account';
import { openBindFlow } from './wechat-first-bind';
import { bindWechat, onNativeResult } from './wechat-login';
import { openManage } from './wechat-manage';
import { startWxLogin } from './wechat-services';

async function kickNumbers(): Promise<void> {
  // Both loads start together and neither waits for the other. If one rejects, the returned
  // promise rejects at once while the other still runs on.
  await Promise.all([loadLibrarySize(), refreshListeningCard()]);
}

const pages = {
  openSwitchAccounts,
  paintKeptDurations,
  openListeningCard,
  kickNumbers,
  startWxLogin,
  onNativeResult,
  openBindFlow,
  openManage,
};

/**
 * Taken from the object itself, so a function added to the table is in the type of the window
 * property too.
 */
export type ProfilePages = typeof pages;

declare global {
  interface Window {
    /** For the facades of the profile, which are there before. */
    __lmrProfilePages?: ProfilePages;
  }
}

const panel = () => document.getElementById('panel-profile');

function bindPullToRefresh(): void {
  window.LmrPullRefresh?.register({
    id: 'profile',
    root: panel,
    // A missing panel gives undefined here, which is not false, so the gesture counts as inactive
    // then too.
    active: () => panel()?.hidden === false,
    // The indicator ends at once; the numbers arrive by themselves.
    refresh: () => void kickNumbers(),
  });
}

export function installProfilePages(): void {
  // Set before the list runs, so that a binder or anything it triggers already finds the table.
  window.__lmrProfilePages = pages;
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
    installReleasePromotion,
    initPlaybackSettings,
    bindSwitchAccount,
    bindPhoneChange,
    bindWechat,
    initStaffPages,
    bindPullToRefresh,
  ]);
}
