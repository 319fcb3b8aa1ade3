import { oncePageParsed } from '../kernel/once-page-parsed';
import { runList } from '../kernel/run-list';
import { bindAboutAndDeletion } from './about-and-deletion';
import { bindAccountSettings, paintDefaultNameEdit } from './account-settings';
import { bindEmailChange } from './email-change';
import { bindPasswordChange } from './password-change';
import { bindPhoneChange } from './phone-change';
import { bindPrivacySettings } from './privacy-settings';
import { bindOverlay } from './profile-overlays';
import { bindSwitchAccount, openSwitchAccounts } from './switch-account';
import { bindWechat } from './wechat-login';

export interface ProfileCenter {
  /** Shows the pencil beside a name that the user hasn't chosen; empty for a guest. */
  paintDefaultNameEdit(username: string): void;
  openSwitchAccounts(): void;
  // Statistics, signs of updates and the pages of the staff join with their own modules.
  paintCachedStats?(): void;
  refreshStats?(): Promise<unknown>;
  kickNumbers?(): Promise<unknown>;
  paintUpdateDots?(): void;
  syncAdminVisibility?(level: string): void;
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
  };
  oncePageParsed(() => {
    runList([
      bindAccountSettings,
      bindPasswordChange,
      bindEmailChange,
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
