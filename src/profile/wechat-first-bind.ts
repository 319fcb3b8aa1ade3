/** Ties a WeChat user who has no account here yet to a phone number, or to an account that exists. */

import { accountId } from '../kernel/account';
import { element } from '../kernel/element';
import { html, paint } from '../kernel/html';
import { emitPageEvent } from '../kernel/page-events';
import { readText, removeStored } from '../kernel/storage/storage';
import { isCode } from '../native/account/code-button';
import { empty, field, messageLine, onTap, type Tell, typedIn } from '../native/account/form-parts';
import { letIn } from '../native/account/let-in';
import { bindBackButton, closeOverlay, showOverlay } from '../native/layers/profile-pages';
import { ask, type BindAnswer, isWholePhone, reasonOf, sendCode, startWxLogin } from './wechat-services';

/** Names the authorisation that waits on the server for its account. */
export const TICKET_KEY = 'lmr_wx_bind_ticket';
const PAGE = 'wx-bind';

/** What a form asks the server. Its answer speaks only to whoever is still at that form. */
interface Question {
  isWanted(): boolean;
  tell: Tell;
}

const say = messageLine('wx-bind-msg');
/** The form in view. Who leaves it gives up what it has asked for. */
let form = { isBusy: false };

function newForm(): void {
  form = { isBusy: false };
  say('');
}

function question(): Question {
  const mine = form;
  const isWanted = () => form === mine;
  return { isWanted, tell: (...said) => void (isWanted() && say(...said)) };
}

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
  newForm();
  forget();
  removeStored(TICKET_KEY);
  void window.LmrNativeAccounts!.cancelAddDeviceAccount();
}

export function openBindFlow(): void {
  window.LmrLayers!.close('login', 'replaced');
  showOverlay(PAGE, leave);
  forget();
  newForm();
  showStep('phone');
}

/** The server has signed the user in: everybody hears of it once the page knows who it is. */
async function enter(answer: BindAnswer, { isWanted }: Question): Promise<boolean> {
  if (!(await window.LmrNativeAuth!.handleLoginResult(answer, isWanted))) return false;
  closeOverlay(PAGE);
  const detail = { source: 'wx-bind', id: accountId() };
  emitPageEvent('lumora-login-success', detail);
  return true;
}

async function chooseAccount({ isWanted, tell }: Question): Promise<void> {
  const answer = await ask('api/wx-bind-candidates.php', { ticket: readText(TICKET_KEY) }, tell);
  if (!answer || !isWanted()) return;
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
async function alone(run: (asked: Question) => Promise<void>): Promise<void> {
  const mine = form;
  if (mine.isBusy) return;
  mine.isBusy = true;
  await run(question()).finally(() => {
    mine.isBusy = false;
  });
}

async function bindPhone(asked: Question): Promise<void> {
  const { tell } = asked;
  const phone = typedIn('wxBindPhone');
  const sms_code = typedIn('wxBindSmsCode');
  if (!isWholePhone(phone)) return tell('请输入11位手机号');
  if (!isCode(sms_code)) return tell('请输入6位验证码');
  tell('绑定中…', 'plain');
  const ticket = readText(TICKET_KEY);
  const candidate_id = field('wxBindCandidateId').value;
  const fields = { action: 'bind_phone', ticket, phone, sms_code, candidate_id };
  const answer = await ask('api/wx-bind.php', fields, tell);
  if (!answer) {
    // The phone may have its account all the same, and the ticket no second use.
    const came = await letIn({ phone }).catch(() => null);
    if (came) await enter(came, asked);
    return;
  }
  if (answer.need_candidates) return chooseAccount(asked);
  if (!answer.success) return tell(reasonOf(answer, '绑定失败'));
  await enter(answer, asked);
}

/** Signs in by account, and then ties the WeChat user to it with a second authorisation. */
async function bindAccount(asked: Question): Promise<void> {
  const { tell } = asked;
  const username = typedIn('wxBindUsername');
  const password = field('wxBindPassword').value;
  if (!username || !password) return tell('请输入账号和密码');
  tell('登录中…', 'plain');
  const answer = await ask('api/login.php', { username, password }, tell);
  if (!answer) return;
  if (!answer.success) return tell(answer.message || '登录失败');
  if (await enter(answer, asked)) await startWxLogin('bind');
}

export function bindFirstBinding(): void {
  bindBackButton(PAGE);
  onTap('wxBindSendSms', () => void sendCode(typedIn('wxBindPhone'), question().tell));
  onTap('wxBindSubmit', () => void alone(bindPhone));
  onTap('wxBindShowAccount', () => {
    newForm();
    showStep('account');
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
