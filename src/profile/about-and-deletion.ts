/** "关于Lumora" with its legal documents, and "注销账号". */

import { accountId } from '../kernel/account';
import { buildSettings } from '../kernel/build-settings';
import { element } from '../kernel/element';
import { html, paint } from '../kernel/html';
import { roomOnDemand } from '../kernel/late-room';
import { isNativeApp } from '../kernel/native-bridge';
import { declareIsland, openIsland } from '../kernel/open-island';
import { onAccountChange } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { askServer } from '../kernel/request/ask-server';
import { toast } from '../kernel/toast';
import type { UserBootstrap } from '../kernel/user';
import { isCode, isPhone, requestCode } from '../native/account/code-button';
import { button, empty, messageLine, onTap, typedIn, write } from '../native/account/form-parts';
import { openLegalPage } from '../native/account/legal-page';
import { bindOverlay, closeOverlay, tellWhenAnswered } from '../native/layers/profile-pages';
import { openAboutVersions } from '../updates/settings/update-rows';
import {
  changeOnce,
  digitsOf,
  maskPhone,
  NO_PHONE,
  NOT_LOADED,
  type ProfileRow,
  postParts,
  withProfile,
} from './profile-data';

/**
 * Keyed by the id of the row that opens the document; the binding below walks through these
 * entries.
 */
const DOCUMENTS: Record<string, [title: string, file: string]> = {
  'btn-legal-privacy': ['隐私政策', 'privacy.php'],
  'btn-legal-terms': ['用户协议', 'terms.php'],
  'btn-legal-collect': ['收集清单', 'collect.php'],
};

function paintOperator(): void {
  const { operatorName, operatorHost, siteFiling, appFiling, filingRegister, packageName } = buildSettings;
  const filing = (label: string, number: string) =>
    html`<p><a href="${filingRegister}" target="_blank" rel="noopener">${label} ${number}</a></p>`;
  paint(
    element('about-operator')!,
    html`
      <p>运营方 ${operatorName}</p>
      <p>网络服务 ${operatorHost}</p>
      ${filing('网站备案', siteFiling)}
      ${filing('App 备案', appFiling)}
      <p>包名 ${packageName}</p>`,
  );
}

/** The server knows nobody by the session any longer, which may also have ended elsewhere, nor by the id. */
async function isDeleted(id: number): Promise<boolean> {
  const { fetchJson } = window.LmrNativeBootstrap!;
  const state = await fetchJson<Partial<UserBootstrap>>('api/app-state.php');
  // Compared strictly with false, so an empty or incomplete answer is no proof. The same holds for
  // `ok` below: a session that is gone while the member is still found means signed out, not
  // deleted.
  if (state?.success !== true || state.user?.logged_in !== false) return false;
  const member = await fetchJson<{ ok?: boolean }>(`api/get-target-user-info.php?uid=${id}`);
  return member?.ok === false;
}

/**
 * Keeps the phone number and the reason for lacking one between the page's steps. Opening the page
 * resets both and then asks for the profile; until that arrives, a tap for a code is answered with
 * NOT_LOADED.
 */
function bindDeletion(): void {
  const tell = messageLine('delete-account-msg');
  let phone = '';
  /** Why no code can be sent. */
  let lack = NOT_LOADED;

  // Runs on each opening and on a change of account, so that neither the code nor the phone number
  // of one user is left for the next.
  function reset(): void {
    empty('delete-account-sms');
    tell('');
    [phone, lack] = ['', NOT_LOADED];
    write('delete-account-phone-hint', '验证手机号');
  }

  function show(profile: ProfileRow | null): void {
    if (!profile) return tell(NOT_LOADED);
    // Once the profile is there, a missing number means something else: none is bound, rather than
    // none known yet. "138 0000 0001" loses its spaces here and has the 11 digits that the hint
    // asks for.
    [phone, lack] = [digitsOf(profile.phone), NO_PHONE];
    write('delete-account-phone-hint', phone.length === 11 ? `验证码将发到 ${maskPhone(phone)}` : NO_PHONE);
  }

  function sendCode(): void {
    if (!isPhone(phone)) return tell(lack);
    void requestCode(button('delete-account-sms-btn'), {
      // The code goes to the number from the profile; the page offers no field for another one.
      ask: () => postParts('api/send-sms.php', { phone, purpose: 'delete_account' }),
      tell,
      report: reason => probe('delete-account.send', { reason, key: 'sms' }),
    });
  }

  async function remove(): Promise<void> {
    const sms_code = typedIn('delete-account-sms');
    if (!isCode(sms_code)) return tell('请输入6位短信验证码');
    // Remembered before the request. By the time the answer comes somebody else may be signed in,
    // and it must be this account that the device forgets.
    const id = accountId();
    const ask = async () => {
      // If the answer is lost, isDeleted() asks the server how things stand, and a deletion that
      // took place still counts as a success.
      const answer = await changeOnce(
        ['deletion'],
        () => postParts('api/delete-account.php', { sms_code }),
        () => isDeleted(id),
      );
      // Done inside the request, so the device forgets the account even if the steps after
      // askServer() are not reached, as after a switch of accounts.
      if (answer.success) window.LmrNativeAccounts!.forgetDeviceAccount(id);
      return answer;
    };
    const removed = await askServer({
      button: button('delete-account-submit'),
      ask,
      tell: tellWhenAnswered('profile-delete-account', tell),
      refused: '注销失败',
      // Only the reason goes to the log, not the code or the id.
      report: reason => probe('delete-account.save', { reason, key: 'save' }),
    });
    if (!removed) return;
    // The session has ended with the account.
    closeOverlay('profile-delete-account');
    closeOverlay('profile-settings');
    // Started but not yet awaited: the account is forgotten a second time and the notice shown
    // while the sign-out is still running.
    const leaving = window.LmrNativeAuth!.logout();
    // The rooms have put aside what was open.
    window.LmrNativeAccounts!.forgetDeviceAccount(id);
    // In place of the notice of the sign-out.
    toast('账号已注销');
    // The account is gone already, so a failing sign-out is not reported to the user.
    await leaving.catch(() => {});
  }

  bindOverlay('btn-delete-account', 'profile-delete-account', () => {
    reset();
    // reset() has to come first, or it would wipe the hint that show() writes.
    void withProfile(show);
  });
  onAccountChange(reset);
  onTap('delete-account-sms-btn', sendCode);
  onTap('delete-account-submit', () => void remove());
}

const ABOUT_ISLAND = { key: 'lmr-view-about', script: 'about-host', host: 'LmrViewAboutHost' };

export function bindAboutAndDeletion(): void {
  paintOperator();
  declareIsland({ key: ABOUT_ISLAND.key, label: '关于页', file: 'about-island', defaultOn: false });
  // On the phone it is there from the start.
  const loadVersions = isNativeApp() ? async () => {} : roomOnDemand('in-shell');
  bindOverlay('btn-about-app', 'profile-about', () => {
    // Without them the page still has its documents.
    void loadVersions()
      .catch(() => {})
      .then(openAboutVersions);
    // The island is opened only where the markup has a host element for it.
    if (document.getElementById('about-view-host')) void openIsland(ABOUT_ISLAND);
  });
  for (const [row, [title, file]] of Object.entries(DOCUMENTS)) {
    onTap(row, () => openLegalPage(title, file));
  }
  bindDeletion();
}
