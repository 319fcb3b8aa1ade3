/** The one dialog in which guests sign in, register or set a new password. */

import { element } from '../../kernel/element';
import { isNativeApp } from '../../kernel/native-bridge';
import { oncePageParsed } from '../../kernel/once-page-parsed';
import { emitPageEvent } from '../../kernel/page-events';
import { painted } from '../../kernel/painted';
import { probe } from '../../kernel/probe';
import { removeStored } from '../../kernel/storage/storage';
import { GUEST_PLAYER_KEY } from '../../kernel/storage/stored-keys';
import { userIdOf } from '../../kernel/user';
import type { Leaving } from '../layers/layers';
import { onTap } from './form-parts';
import { createAgreement } from './login-agreement';
import { watchAutofill } from './login-autofill';
import { createLoginForms } from './login-forms';
import { createLoginLayout } from './login-layout';
import { FORMS, MODES, type Mode, type Way } from './login-rules';
import { createLoginVeil } from './login-veil';
import { createLogoutConfirm } from './logout-confirm';
import type { SignInAnswer } from './user-record';

/**
 * Ties the parts of the sign-in dialog to one layer and publishes their joint control on `window`.
 * A submit passes the agreement to the terms, except for a new password; then the forms check it
 * and send it. A completed sign-in comes back through `done`, which closes the layer and announces
 * it to the page. Whether the dialog is open is asked of `LmrLayers` and not kept here, so opening
 * and closing must go through it. The clean-up sits in the layer's hide callback.
 */
export interface LoginModal {
  show(): void;
  hide(): void;
  /** Does what the button "登录" does. */
  handleLogin(event?: Event): void;
  showLogoutConfirm(): void;
  hideLogoutConfirm(): void;
  /** Signs out without asking further. */
  confirmLogout(onDone?: () => void): void;
  /** Runs the action once the user has agreed to the terms. */
  requireAgree(proceed: () => void): void;
  showPass(): void;
  hidePass(): void;
}

declare global {
  interface Window {
    LumoraLoginModal?: LoginModal;
    /** The name of the account that is to sign in again. */
    __lmrLoginPrefill?: string;
  }
}

/** Parts of the page's address that open the dialog. */
const HASHES: Record<string, Mode> = {
  '#login': 'login',
  '#login-sms': 'login',
  '#register': 'register',
  '#reset': 'reset',
};
/**
 * Wait before the first field gets the focus.
 */
const FOCUS_MS = 50;
/**
 * Opening, closing and `isOpen` must name the same key, or they would speak of different layers.
 */
const LAYER = 'login';

/**
 * Changes nothing on the page. `done` calls it after a paint, so that the styles it reads are
 * those left once the dialog has been told to close.
 */
function reportStatusBar(dialog: HTMLElement): void {
  const bar = window.LmrStatusBar;
  const { light = false, why = '' } = bar?.wantDecision() ?? {};
  const root = document.documentElement;
  const topbar = document.querySelector('.topbar');
  const top = topbar && getComputedStyle(topbar);
  // Null is reported as -1, to keep it apart from false (0) and true (1).
  const lastLight = bar?.lastLightIcons() ?? null;
  probe('login.status-bar', {
    reason: 'after-ok',
    htmlBg: getComputedStyle(root).backgroundColor,
    bodyBg: getComputedStyle(document.body).backgroundColor,
    topbarBg: top?.backgroundColor,
    topbarImg: top?.backgroundImage.slice(0, 48),
    padTop: top?.paddingTop,
    sat: root.style.getPropertyValue('--lmr-sat'),
    satCs: getComputedStyle(root).getPropertyValue('--lmr-sat'),
    want: light ? 1 : 0,
    why,
    lastLight: lastLight === null ? -1 : Number(lastLight),
    modalShow: dialog.classList.contains('show') ? 1 : 0,
    modalTop: dialog.style.top,
    key: 'after-ok',
    see: '登录后状态栏变成浅色',
  });
}

/**
 * Needs the dialog's elements in the page already. It attaches listeners that are not removed
 * again, so a second call would make each tap act twice.
 */
function createLoginModal(): LoginModal {
  const dialog = element('loginModal')!;
  const box = dialog.querySelector<HTMLElement>('.login-box')!;
  const isOpen = () => window.LmrLayers!.isOpen(LAYER);
  const veil = createLoginVeil();
  const layout = createLoginLayout(dialog, box, isOpen);
  const agreement = createAgreement(box, veil);
  const logoutConfirm = createLogoutConfirm();
  // `done` and `handleLogin` are function declarations and can be handed over before their place
  // in the code; `layout` is a constant and has to exist by now.
  const forms = createLoginForms({ veil, isOpen, changed: layout.apply, done });
  // Doesn't ask for the agreement: whoever calls it must have settled that.
  const submitLogin = () => void forms.submit('login');
  const autofill = watchAutofill(forms.clearMessages, submitFilled, handleLogin);

  // Without an argument the address decides: "#register" gives 'register', an unlisted or empty
  // hash gives 'login'.
  function show(mode = HASHES[location.hash] ?? 'login'): void {
    if (isNativeApp()) document.documentElement.classList.add('lmr-native-app');
    veil.preload();
    // Opened before the form is chosen, because `setMode` ends in `layout.apply`, which measures
    // only while `isOpen` says yes.
    window.LmrLayers!.open({
      key: LAYER,
      kind: 'dialog',
      element: dialog,
      show: () => dialog.classList.add('show'),
      hide: onHide,
    });
    emitPageEvent('lmr-login-modal-open');
    forms.clearMessages();
    // For 'login' this leaves the way as it is, which after a closing is SMS again.
    forms.setMode(mode);
    if (window.__lmrLoginPrefill) {
      element<HTMLInputElement>('loginUsername')!.value = window.__lmrLoginPrefill;
      // Used once; the next opening must not fill in the same name again.
      window.__lmrLoginPrefill = '';
    }
    setTimeout(() => {
      // The dialog may have been closed during the wait.
      if (!isOpen()) return;
      forms.focusFirst();
      layout.apply();
    }, FOCUS_MS);
  }

  /** Every signed-in paint of the profile calls it, also while the dialog is closed. */
  const hide = () => void window.LmrLayers!.close(LAYER);

  // Runs from the layer, so the same clean-up follows whether `hide` or something else closes it.
  function onHide(how: Leaving): void {
    dialog.classList.remove('show');
    veil.hide();
    autofill.cancel();
    agreement.hide();
    layout.forget();
    // Also releases sign-ins under way, whose late answers then count as unwanted.
    forms.reset();
    window.LmrStatusBar?.restoreOverlay();
    emitPageEvent('lmr-login-modal-close');
    // It may give way to the binding of a WeChat user.
    if (how === 'closed') void window.LmrNativeAccounts!.cancelAddDeviceAccount();
  }

  function done(answer: SignInAnswer): void {
    hide();
    // Not waited for: the event below goes out before this report.
    void painted().then(() => reportStatusBar(dialog));
    // Gone before the event, so that its listeners no longer find the guest's key.
    removeStored(GUEST_PLAYER_KEY, 'session');
    // `id` comes after the spread and so wins over an `id` in the answer itself.
    const detail = { ...answer, id: userIdOf(answer.data?.user_id) };
    emitPageEvent('lumora-login-success', detail);
  }

  function handleLogin(event?: Event): void {
    event?.preventDefault();
    agreement.require(submitLogin);
  }

  // Unlike `handleLogin`, it only looks whether the agreement is given and never asks for it.
  function submitFilled(): void {
    if (isOpen() && forms.way() !== 'sms' && agreement.given()) submitLogin();
  }

  // The order matters: `setMode` may set the way itself, so a wanted way comes after it, and the
  // focus comes last because a hidden field can't take it.
  function change(mode: Mode, way?: Way): void {
    forms.clearMessages();
    forms.setMode(mode);
    if (way) forms.setWay(way);
    forms.focusFirst();
  }

  for (const mode of MODES) {
    element(FORMS[mode].form)?.addEventListener('submit', event => {
      event.preventDefault();
      const submit = () => void forms.submit(mode);
      // A new password is no new consent.
      if (mode === 'reset') submit();
      else agreement.require(submit);
    });
    onTap(`${mode}SendSmsBtn`, () => void forms.sendCode(mode));
    element(`${mode}Phone`)?.addEventListener('input', () => {
      element(`${mode}PhoneHint`)!.textContent = '';
    });
  }
  // One listener serves all tabs. `closest` finds the tab from whatever inside it was hit; a click
  // between the tabs finds none and does nothing.
  element('loginTabs')?.addEventListener('click', event => {
    const way = (event.target as Element).closest<HTMLElement>('[data-login-way]')?.dataset['loginWay'];
    if (way) change('login', way as Way);
  });
  // Only some pages have these, in place of the tabs.
  if (document.getElementById('loginGoSms')) onTap('loginGoSms', () => change('login', 'sms'));
  if (document.getElementById('loginGoPassword')) onTap('loginGoPassword', () => change('login', 'password'));
  onTap('loginGoQuick', () => change('quick'));
  onTap('loginGoRegister', () => change('register'));
  onTap('loginGoReset', () => change('reset'));
  onTap('registerGoLogin', () => change('login', 'password'));
  onTap('quickGoLogin', () => change('login', 'password'));
  onTap('registerCheckUsernameBtn', () => void forms.checkUsername());
  onTap('quickInvitePasteBtn', () => void forms.pasteInvite('quick'));
  onTap('registerInvitePasteBtn', () => void forms.pasteInvite('register'));
  // A paste by button clears the error too, since `pasteInvite` sends an input event.
  element('registerInviteCode')?.addEventListener('input', () => {
    element('registerError')!.textContent = '';
  });
  onTap('loginCloseBtn', hide);
  onTap('loginOverlayClick', hide);

  oncePageParsed(() => {
    const mode = HASHES[location.hash];
    if (!mode) return;
    // Takes the hash out of the address, so that a reload doesn't open the dialog again. The mode
    // is read before and handed on, as `show` could no longer find it.
    history.replaceState(history.state, '', location.pathname + location.search);
    show(mode);
  });

  return {
    // Wrapped so that an argument from a caller, such as an event, isn't taken for a mode.
    show: () => show(),
    hide,
    handleLogin,
    showLogoutConfirm: logoutConfirm.show,
    hideLogoutConfirm: logoutConfirm.hide,
    confirmLogout: logoutConfirm.confirm,
    requireAgree: agreement.require,
    showPass: veil.show,
    hidePass: veil.hide,
  };
}

/**
 * Replaces the facade of the same name. Calls waiting there look the name up again after loading
 * and so reach this object.
 */
export function installLoginDialog(): void {
  window.LumoraLoginModal = createLoginModal();
}
