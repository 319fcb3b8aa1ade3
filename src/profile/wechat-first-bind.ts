/** Ties a WeChat user who has no account here yet to a phone number, or to an account that exists. */

import { accountId } from '../kernel/account';
import { element } from '../kernel/element';
import { html, paint } from '../kernel/html';
import { emitPageEvent } from '../kernel/page-events';
import { readText, removeStored } from '../kernel/storage/storage';
import { isCode } from '../native/account/code-button';
import { empty, field, messageLine, onTap, typedIn } from '../native/account/form-parts';
import { bindBackButton, closeOverlay, showOverlay } from '../native/layers/profile-pages';
import { ask, type BindAnswer, isWholePhone, reasonOf, sendCode, startWxLogin } from './wechat-services';

/** Names the authorisation that waits on the server for its account. */
export const TICKET_KEY = 'lmr_wx_bind_ticket';
const PAGE = 'wx-bind';

const tell = messageLine('wx-bind-msg');
/** The attempt under way. The page that is closed gives it up. */
let attempt: object | null = null;

function showStep(step: 'phone' | 'account' | 'candidates'): void {
  for (const id of ['wx-bind-phone-step', 'wxBindSubmit', 'wxBindShowAccount']) {
    element(id)!.hidden = step === 'account';
  }
  element('wx-bind-account-entry')!.hidden = step !== 'account';
  element('wx-bind-candidates')!.hidden = step !== 'candidates';
}

function forget(): void {
  empty('wxBindPhone', 'wxBindSmsCode', 'wxBindUsername', 'wxBindPassword', 'wxBindCandidateId');
  element('wx-bind-candidates')!.replaceChildren();
}

function leave(): void {
  attempt = null;
  forget();
  removeStored(TICKET_KEY);
  void window.LmrNativeAccounts!.cancelAddDeviceAccount();
}

export function openBindFlow(): void {
  window.LmrLayers!.close('login', 'replaced');
  showOverlay(PAGE, leave);
  forget();
  showStep('phone');
  tell('');
}

/** The server has signed the user in: everybody hears of it once the page knows who it is. */
async function enter(answer: BindAnswer, isWanted: () => boolean): Promise<boolean> {
  if (!(await window.LmrNativeAuth!.handleLoginResult(answer, isWanted))) return false;
  closeOverlay(PAGE);
  const detail = { source: 'wx-bind', id: accountId() };
  emitPageEvent('lumora-login-success', detail);
  return true;
}

async function chooseAccount(): Promise<void> {
  const answer = await ask('api/wx-bind-candidates.php', { ticket: readText(TICKET_KEY) }, tell);
  if (!answer) return;
  const { success, candidates = [], message } = answer;
  if (!success || !candidates.length) return tell(message || '无可选账号');
  const rows = candidates.map(
    ({ candidate_id, username, phone_last4 }) => html`
      <button class="lmr-settings-row lmr-wx-candidate" type="button" data-candidate="${candidate_id}">
        ${username || `账号 ${candidate_id}`}<span class="lmr-settings-row-value">尾号 ${phone_last4 || '****'}</span>
      </button>`,
  );
  paint(element('wx-bind-candidates')!, html`${rows}`);
  showStep('candidates');
  tell('请选择要绑定的账号', 'plain');
}

/** A second tap would find the ticket used, while the first is being signed in. */
async function alone(run: (isWanted: () => boolean) => Promise<void>): Promise<void> {
  if (attempt) return;
  const mine = {};
  attempt = mine;
  const isWanted = () => attempt === mine;
  await run(isWanted).finally(() => {
    if (isWanted()) attempt = null;
  });
}

async function bindPhone(isWanted: () => boolean): Promise<void> {
  const phone = typedIn('wxBindPhone');
  const sms_code = typedIn('wxBindSmsCode');
  if (!isWholePhone(phone)) return tell('请输入11位手机号');
  if (!isCode(sms_code)) return tell('请输入6位验证码');
  tell('绑定中…', 'plain');
  const ticket = readText(TICKET_KEY);
  const candidate_id = field('wxBindCandidateId').value;
  const fields = { action: 'bind_phone', ticket, phone, sms_code, candidate_id };
  const answer = await ask('api/wx-bind.php', fields, tell);
  if (!answer) return;
  if (answer.need_candidates) return chooseAccount();
  if (!answer.success) return tell(reasonOf(answer, '绑定失败'));
  await enter(answer, isWanted);
}

/** Signs in by account, and then ties the WeChat user to it with a second authorisation. */
async function bindAccount(isWanted: () => boolean): Promise<void> {
  const username = typedIn('wxBindUsername');
  const password = field('wxBindPassword').value;
  if (!username || !password) return tell('请输入账号和密码');
  tell('登录中…', 'plain');
  const answer = await ask('api/login.php', { username, password }, tell);
  if (!answer) return;
  if (!answer.success) return tell(answer.message || '登录失败');
  if (await enter(answer, isWanted)) await startWxLogin('bind');
}

export function bindFirstBinding(): void {
  bindBackButton(PAGE);
  onTap('wxBindSendSms', () => void sendCode(typedIn('wxBindPhone'), tell));
  onTap('wxBindSubmit', () => void alone(bindPhone));
  onTap('wxBindShowAccount', () => {
    showStep('account');
    tell('');
  });
  onTap('wxBindAccountLogin', () => void alone(bindAccount));
  element('wx-bind-candidates')?.addEventListener('click', event => {
    const row = (event.target as Element).closest<HTMLElement>('[data-candidate]');
    if (!row) return;
    for (const other of row.parentElement!.children) other.classList.toggle('is-selected', other === row);
    field('wxBindCandidateId').value = row.dataset['candidate']!;
    void alone(bindPhone);
  });
}
