/** The login dialog's facade, until the dialog's own script puts the real one in its place. */
import { lateRoom, tellNotLoaded } from '../../kernel/late-room';
import { emitPageEvent } from '../../kernel/page-events';
import type { LoginModal } from './login-dialog';

/** Parts of the page's address that open the dialog. */
const OPENING_HASH = /^#(login|register|reset)/;

export function installLoginEntry(): void {
  const load = lateRoom('sign-in', '#loginModal');
  let isAsked = false;

  /** As closing the dialog does: who has waited for it waits no longer. */
  function giveUp(): void {
    isAsked = false;
    tellNotLoaded();
    emitPageEvent('lmr-login-modal-close');
    void window.LmrNativeAccounts!.cancelAddDeviceAccount();
  }

  function later<Name extends keyof LoginModal>(name: Name) {
    return (...given: Parameters<LoginModal[Name]>): void => {
      isAsked = true;
      load().then(() => (window.LumoraLoginModal![name] as (...all: typeof given) => void)(...given), giveUp);
    };
  }

  /** Rooms close whatever may be open: that alone needs no dialog. */
  function closing(name: 'hide' | 'hideLogoutConfirm' | 'hidePass') {
    const close = later(name);
    return () => void (isAsked && close());
  }

  window.LumoraLoginModal = {
    show: later('show'),
    hide: closing('hide'),
    handleLogin: later('handleLogin'),
    showLogoutConfirm: later('showLogoutConfirm'),
    hideLogoutConfirm: closing('hideLogoutConfirm'),
    confirmLogout: later('confirmLogout'),
    requireAgree: later('requireAgree'),
    showPass: later('showPass'),
    hidePass: closing('hidePass'),
  };
  // Whoever was to sign in first doesn't wait for the rest of the page.
  if (OPENING_HASH.test(location.hash)) load().catch(giveUp);
}
