/** The way to WeChat in the login dialog. What comes of it is in the script of the profile pages. */

import { element } from '../kernel/element';
import { tellNotLoaded } from '../kernel/late-room';
import { isNativeApp, nativePlugin } from '../kernel/native-bridge';
import { oncePageParsed } from '../kernel/once-page-parsed';
import { onPageEvent } from '../kernel/page-events';
import type { ProfilePages } from './profile-pages';

interface WxBind extends Pick<ProfilePages, 'startWxLogin' | 'onNativeResult'> {
  openBindFlow(): void;
  openManage(): void;
  refreshLoginButton(): void;
  isAvailable(): boolean;
}

declare global {
  interface Window {
    LmrWxBind?: WxBind;
  }
}

/** The shell may list the plugin only after the first scripts have run. */
const CHECKS = 8;
const CHECK_MS = 300;

let checks = 0;

const isAvailable = () => isNativeApp() && nativePlugin('LmrWxLogin') !== null;

function refreshLoginButton(): void {
  const entry = element('loginTabWx');
  if (!entry) return;
  entry.hidden = !isAvailable();
  if (!entry.hidden) checks = 0;
  else if (checks < CHECKS) setTimeout(refreshLoginButton, CHECK_MS * ++checks);
}

export function installWechatEntry(profilePages: () => Promise<ProfilePages>): void {
  const withPages = (run: (pages: ProfilePages) => unknown) =>
    profilePages().then(async pages => void (await run(pages)), tellNotLoaded);

  window.LmrWxBind = {
    startWxLogin: purpose => withPages(pages => pages.startWxLogin(purpose)),
    /** The phone calls it when the app is back from WeChat, perhaps as the first of all. */
    onNativeResult: result => withPages(pages => pages.onNativeResult(result)),
    openBindFlow: () => void withPages(pages => pages.openBindFlow()),
    openManage: () => void withPages(pages => pages.openManage()),
    refreshLoginButton,
    isAvailable,
  };
  onPageEvent('lmr-login-modal-open', refreshLoginButton);
  oncePageParsed(refreshLoginButton);
}
