/** "切换账号": the accounts that have signed in on this phone. */

import { accountId, isMember, viewer, watchAccount } from '../kernel/account';
import { element } from '../kernel/element';
import { html, paint } from '../kernel/html';
import { onAccountChange } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { toast } from '../kernel/toast';
import type { DeviceAccount } from '../native/account/device-accounts';
import { onTap } from '../native/account/form-parts';
import { bindBackButton, closeOverlay, isOverlayOpen, showOverlay } from '../native/layers/profile-pages';

const PAGE = 'profile-switch-account';

const accounts = () => window.LmrNativeAccounts!;
/**
 * Drops the characters <, > and &. A name made up of nothing else, such as '<>', becomes 用户.
 */
const nameOf = ({ username }: DeviceAccount) => username.replace(/[<>&]/g, '') || '用户';

/**
 * The name is left on window before the dialog is shown, so that it is there when the dialog
 * opens.
 */
function signInAs(name: string): void {
  window.__lmrLoginPrefill = name;
  window.LumoraLoginModal?.show();
}

/**
 * Reads the stored accounts afresh each time. An account without a session stays in the list,
 * marked as needing a new sign-in.
 */
function paintList(): void {
  const list = element('switch-account-list')!;
  const rows = accounts().readDeviceAccounts();
  const current = accountId();
  if (!rows.length) {
    paint(list, html`<p class="lmr-settings-empty">这台机还没有保存过账号。登录过的账号会出现在这里。</p>`);
    return;
  }
  const row = (account: DeviceAccount) => html`
    <button class="lmr-switch-account-row lmr-settings-row" type="button" data-user-id="${account.id}">
      <span class="lmr-switch-account-name">${nameOf(account)}${account.session ? '' : ' · 需重新登录'}</span>
      ${account.id === current && html`<span class="lmr-switch-account-mark">当前</span>`}
    </button>`;
  paint(list, html`${rows.map(row)}`);
  probe('account.switch', { reason: 'list', key: `list-${rows.length}`, n: rows.length, cur: current });
}

/**
 * An id that is no longer stored, or that is already current, does nothing. Failures are handled
 * here and don't reach the caller.
 */
async function switchTo(id: number): Promise<void> {
  const account = accounts()
    .readDeviceAccounts()
    .find(row => row.id === id);
  const cur = accountId();
  if (!account || id === cur) return;
  probe('account.switch', { reason: 'switch-tap', key: String(id), uid: id, cur });
  // Both watches start before the wait: the switch is wanted while this visit to the page lasts
  // and the account is still the one it began with.
  const sameAccount = watchAccount();
  const isSameVisit = window.LmrLayers!.watch(PAGE);
  const isWanted = () => isSameVisit() && sameAccount();
  try {
    await accounts().switchDeviceAccount(id, isWanted);
    closeOverlay(PAGE);
    closeOverlay('profile-settings');
    toast('已切换');
  } catch (error) {
    const { message } = error as Error;
    probe('account.switch', { reason: message || 'fail', key: String(id), uid: id, cur });
    // The failure has been reported by now, but someone who has left the page is not troubled with
    // a message or a dialog.
    if (!isWanted()) return;
    // A stored session that no longer serves leads to the login dialog with the name filled in;
    // other failures show their message.
    if (message === 'need-login') signInAs(nameOf(account));
    else toast(message);
  }
}

/**
 * The current member is remembered before the list is painted, so that their own account appears
 * in it.
 */
export function openSwitchAccounts(): void {
  if (isMember()) accounts().rememberDeviceAccount(viewer());
  paintList();
  showOverlay(PAGE);
}

export function bindSwitchAccount(): void {
  // Shared by switching and adding, so neither can begin while the other is still running.
  let isBusy = false;
  /** On a slow network it takes seconds, and a second tap must not begin it again. */
  async function alone(run: () => Promise<void>): Promise<void> {
    if (isBusy) return;
    isBusy = true;
    // Released on failure too, or one error would block the list until the page is loaded again.
    await run().finally(() => {
      isBusy = false;
    });
  }

  onTap('btn-switch-account', () => {
    probe('account.switch', { reason: 'open', key: 'open' });
    openSwitchAccounts();
  });
  bindBackButton(PAGE);
  // One listener on the list serves all rows, which paintList replaces.
  element('switch-account-list')?.addEventListener('click', event => {
    const row = (event.target as Element).closest<HTMLElement>('[data-user-id]');
    if (!row) return;
    void alone(async () => {
      row.setAttribute('aria-busy', 'true');
      await switchTo(Number(row.dataset['userId']));
      row.removeAttribute('aria-busy');
    });
  });
  onTap('btn-switch-account-add', () => {
    void alone(async () => {
      // The watch must begin before the wait. If the user leaves the page meanwhile, the addition
      // is cancelled instead of opening a dialog over something else.
      const isSameVisit = window.LmrLayers!.watch(PAGE);
      await accounts().beginAddDeviceAccount();
      if (isSameVisit()) window.LumoraLoginModal?.show();
      else await accounts().cancelAddDeviceAccount();
    });
  });
  // A closed page needs no repainting, as opening it paints the list anyway.
  onAccountChange(() => {
    if (isOverlayOpen(PAGE)) paintList();
  });
}
