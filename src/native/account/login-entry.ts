/** The login dialog's facade, until the dialog's own script puts the real one in its place. */
import { lateRoom, tellNotLoaded, watchTap } from '../../kernel/late-room';
import { emitPageEvent } from '../../kernel/page-events';
import type { LoginModal } from './login-dialog';

/** Parts of the page's address that open the dialog. */
const OPENING_HASH = /^#(login|register|reset)/;

export function installLoginEntry(): void {
  const load = lateRoom('sign-in', '#loginModal');
  let isAsked = false;
  /** Whether the newest call that opens something still may. */
  let isWanted = () => true;

  /** As closing the dialog does: who has waited for it waits no longer. */
  function giveUp(): void {
    isAsked = false;
    emitPageEvent('lmr-login-modal-close');
    void window.LmrNativeAccounts!.cancelAddDeviceAccount();
  }

  function fail(): void {
    tellNotLoaded();
    giveUp();
  }

  /** What `opens` something is dropped when the user has gone on to something else. */
  function later<Name extends keyof LoginModal>(name: Name, { opens = false } = {}) {
    return (...given: Parameters<LoginModal[Name]>): void => {
      isAsked = true;
      const mayRun = opens ? watchTap() : () => true;
      if (opens) {
        // Whoever waits for a dialog that is wanted no more must not take this one for it.
        if (!isWanted()) emitPageEvent('lmr-login-modal-close');
        isWanted = mayRun;
      }
      load().then(() => {
        if (mayRun()) (window.LumoraLoginModal![name] as (...all: typeof given) => void)(...given);
        else if (!isWanted()) giveUp();
      }, fail);
    };
  }

  /** Rooms close whatever may be open: that alone needs no dialog. */
  function closing(name: 'hide' | 'hideLogoutConfirm' | 'hidePass') {
    const close = later(name);
    return () => void (isAsked && close());
  }

  window.LumoraLoginModal = {
    show: later('show', { opens: true }),
    hide: closing('hide'),
    handleLogin: later('handleLogin'),
    showLogoutConfirm: later('showLogoutConfirm', { opens: true }),
    hideLogoutConfirm: closing('hideLogoutConfirm'),
    confirmLogout: later('confirmLogout'),
    requireAgree: later('requireAgree', { opens: true }),
    showPass: later('showPass'),
    hidePass: closing('hidePass'),
  };
  // Whoever was to sign in first doesn't wait for the rest of the page.
  if (OPENING_HASH.test(location.hash)) load().catch(fail);
}
