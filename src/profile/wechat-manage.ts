/** "微信绑定管理": a signed-in user binds WeChat, changes it or ends it. */

import { element } from '../kernel/element';
import { onAccountChange } from '../kernel/page-events';
import type { Fields } from '../kernel/request/request';
import { toast } from '../kernel/toast';
import { isCode } from '../native/account/code-button';
import { empty, messageLine, onTap, typedIn, write } from '../native/account/form-parts';
import { bindBackButton, showOverlay } from '../native/layers/profile-pages';
import { NOT_LOADED, withOwn } from './profile-data';
import { ask, type BindAnswer, isWholePhone, reasonOf, sendCode, startWxLogin } from './wechat-services';

const PAGE = 'wx-bind-manage';
/**
 * Asked both to paint the page and, in `change`, to find out whether a request without an answer
 * took effect.
 */
const STATE = 'api/wx-bind-state.php';

interface BindState {
  bound?: boolean;
  masked_wx?: string;
  rebind_available?: boolean;
}

const tell = messageLine('wx-bind-manage-msg');

/** What the server wants to see beside the new authorisation; it waits for that in WeChat's time. */
let proof: { phone: string; sms_code: string } | null = null;

/** Without a state no button shows, and the page says `unknown`. */
function paintState(state: BindState | null, unknown = NOT_LOADED): void {
  const { bound = false, masked_wx = '', rebind_available = false } = state ?? {};
  write('account-wx-mask', !state ? unknown : bound ? masked_wx || '已绑定' : '未绑定');
  write('wxBindManageStatus', !state ? unknown : bound ? `已绑定微信（${masked_wx}）` : '未绑定微信');
  // A missing state falls back to `bound = false`, so `!state` must be tested as well, or an
  // unknown account would be offered the bind button.
  element('wxBindManageBind')!.hidden = !state || bound;
  element('wxBindManageRebind')!.hidden = !(bound && rebind_available);
  element('wxBindManageUnbind')!.hidden = !bound;
}

export const paintBinding = () => withOwn<BindState>(STATE, paintState);

function forgetRebind(): void {
  proof = null;
  showRebind(false);
}

/**
 * Both inputs and the message are cleared on showing and on hiding, so whoever needs what was
 * typed must read it before the call.
 */
function showRebind(shown: boolean): void {
  element('wx-bind-rebind-form')!.hidden = !shown;
  empty('wxRebindPhone', 'wxRebindSmsCode');
  tell('');
}

export function openManage(): void {
  showOverlay(PAGE, forgetRebind);
  showRebind(false);
  void paintBinding();
}

/** Without an answer the state tells whether it has changed. */
async function change(fields: Fields, isDone: (state: BindState) => boolean): Promise<BindAnswer | null> {
  // The network message is held back here, because the state asked for next may show that the
  // change went through after all.
  let failure = '';
  const answer = await ask('api/wx-bind.php', fields, text => {
    failure = text;
  });
  if (answer) return answer;
  // Stays false when the state can't be read either, and then the failure is told.
  let hasChanged = false;
  await withOwn<BindState>(STATE, state => {
    hasChanged = state !== null && isDone(state);
  });
  // Stands in for the lost answer and serves both callers: `finishBinding` reads `success`,
  // `unbind` reads `unbound`.
  if (hasChanged) return { success: true, unbound: true };
  toast(failure);
  return null;
}

/** The authorisation has arrived: the server ties it to the account. */
export async function finishBinding(purpose: 'bind' | 'rebind', code?: string): Promise<void> {
  const rebind = purpose === 'rebind';
  // Spreading a null `proof` adds nothing, so a rebinding without one sends just the action and
  // the code.
  const fields = rebind ? { action: 'rebind', code, ...proof } : { action: 'bind_loggedin', code };
  // The proof serves one attempt. `fields` already has its own copy of the two values.
  proof = null;
  // One was bound before a rebinding too.
  const answer = await change(fields, ({ bound = false }) => bound && !rebind);
  const name = rebind ? '微信换绑' : '微信绑定';
  if (answer) {
    toast(answer.success || answer.ok ? `${name}成功` : reasonOf(answer, `${name}失败，请重试`));
  }
  // Repaints after a failure too, so the page shows what the server holds.
  void paintBinding();
}

async function unbind(): Promise<void> {
  // A state without `bound` counts as unbound, as it does in `paintState`.
  const answer = await change({ action: 'unbind' }, ({ bound }) => !bound);
  if (answer) toast(answer.unbound ? '已解绑微信' : '解绑失败，请重试');
  void paintBinding();
}

function rebind(): void {
  const phone = typedIn('wxRebindPhone');
  const sms_code = typedIn('wxRebindSmsCode');
  if (!isWholePhone(phone) || !isCode(sms_code)) return tell('请输入手机号与验证码');
  proof = { phone, sms_code };
  // Not `forgetRebind`, which would drop the proof that `finishBinding` sends later. The form can
  // be emptied because both values were read above.
  showRebind(false);
  void startWxLogin('rebind');
}

export function bindWechatManagement(): void {
  bindBackButton(PAGE);
  // The typed phone and code belong to the account that is leaving. The empty text blanks both
  // lines until the next `paintBinding`.
  onAccountChange(() => {
    forgetRebind();
    paintState(null, '');
  });
  onTap('btn-wx-bind', openManage);
  onTap('wxBindManageBind', () => void startWxLogin('bind'));
  onTap('wxBindManageRebind', () => showRebind(true));
  onTap('wxBindManageUnbind', () => void unbind());
  onTap('wxRebindSendSms', () => void sendCode(typedIn('wxRebindPhone'), tell));
  onTap('wxRebindConfirm', rebind);
}
