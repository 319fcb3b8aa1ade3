/** Asks the phone and the server about WeChat, and says what becomes of it. */

import { nativePlugin } from '../kernel/native-bridge';
import { mendAnswer } from '../kernel/request/mend-answer';
import { messageOf } from '../kernel/request/message-of';
import { encodeFields, type Fields } from '../kernel/request/request';
import { toast } from '../kernel/toast';
import type { Tell } from '../native/account/form-parts';
import type { SignInAnswer } from '../native/account/user-record';
import { post } from './profile-data';

export type Purpose = 'login' | 'bind' | 'rebind';

/** What the phone tells, as a heading and its second line. */
const NOTICES: [part: string, title: string, text: string][] = [
  ['正在绑定', '微信授权成功', '正在绑定账号…'],
  ['正在换绑', '微信授权成功', '正在换绑账号…'],
  ['登录成功', '微信登录成功', '正在同步账号信息…'],
  ['绑定手机号', '微信授权成功', '请绑定手机号后继续'],
];
const REFUSALS: Record<string, string> = {
  wx_bind_conflict: '该微信已绑定其他账号',
  wx_login_upstream: '微信服务暂时不可用，请稍后重试',
  wx_login_wechat_error: '微信授权已失效，请重新授权',
  wx_login_not_ready: '微信登录暂未开放',
  wx_bind_expired: '绑定已过期，请重新授权微信',
  wx_bind_ticket_mismatch: '绑定已过期，请重新授权微信',
};
const START_FAILURES: [mark: string, text: string][] = [
  ['wx_not_installed', '未检测到微信，请先安装微信'],
  ['wx_state_failed', '微信登录初始化失败，请重试'],
  ['', '微信登录启动失败，请重试'],
];

export function sayNotice(notice: string): void {
  const [, title, text] = NOTICES.find(([part]) => notice.includes(part)) ?? [];
  if (!title || !window.View?.lmrNotify?.(title, text!, 'ok')) toast(notice.trim());
}

/** Opens WeChat. What the user does there arrives later, as an answer of the phone. */
export async function startWxLogin(purpose: Purpose = 'login'): Promise<void> {
  const giveUp = (text: string) => {
    if (purpose === 'login') window.LumoraLoginModal?.hidePass();
    toast(text);
  };
  if (!window.LmrWxBind!.isAvailable()) return giveUp('当前环境不支持微信登录');
  const plugin = nativePlugin('LmrWxLogin', 'startLogin');
  if (!plugin) return giveUp('当前版本暂不支持微信登录');
  try {
    await plugin.startLogin({ mode: purpose });
  } catch (error) {
    const message = messageOf(error);
    giveUp(START_FAILURES.find(([mark]) => message.includes(mark))![1]);
  }
}

export interface BindAnswer extends SignInAnswer {
  ok?: boolean;
  error?: string;
  /** The phone has several accounts: the user must choose. */
  need_candidates?: boolean;
  candidates?: { candidate_id: number | string; username?: string; phone_last4?: string }[];
  unbound?: boolean;
}

/** An answer that can't be read counts as an empty one; without a network it is null, and `tell` has said so. */
export async function ask(path: string, fields: Fields, tell: Tell): Promise<BindAnswer | null> {
  try {
    const response = await post(path, encodeFields(fields));
    return mendAnswer(await response.json().catch(() => null)) ?? {};
  } catch {
    tell('网络异常');
    return null;
  }
}

/** Why the server refuses, as a sentence. */
export function reasonOf({ message, error }: BindAnswer, otherwise: string): string {
  const reason = String(message || error || '');
  return REFUSALS[reason] ?? (reason && !reason.startsWith('wx_') ? reason : otherwise);
}

export const isWholePhone = (text: string): boolean => /^\d{11}$/.test(text);

export async function sendCode(phone: string, tell: Tell): Promise<void> {
  if (!isWholePhone(phone)) return tell('请输入11位手机号');
  tell('正在发送…', 'plain');
  const answer = await ask('api/send-sms.php', { phone, purpose: 'login' }, tell);
  if (answer?.success) tell('验证码已发送', 'plain');
  else if (answer) tell(answer.message || '发送失败');
}
