/** Every road through WeChat: the phone brings the user back here, whatever was asked for. */

import { accountId } from '../kernel/account';
import { emitPageEvent } from '../kernel/page-events';
import { NO_NETWORK } from '../kernel/request/request';
import { writeText } from '../kernel/storage/storage';
import { toast } from '../kernel/toast';
import { onTap } from '../native/account/form-parts';
import { bindFirstBinding, openBindFlow, TICKET_KEY } from './wechat-first-bind';
import { bindWechatManagement, finishBinding } from './wechat-manage';
import { sayNotice, startWxLogin } from './wechat-services';

/** What the phone tells after a visit to WeChat. */
interface WxLoginResult {
  /** The session is signed in. */
  ok?: boolean;
  session?: string;
  /** Names a WeChat user without an account here. */
  ticket?: string;
  needBind?: boolean;
  notice?: string;
  error?: string;
  mode?: string;
  code?: string;
}

const ERRORS: Record<string, string> = {
  wx_login_state_mismatch: '微信登录验证失败，请重试',
  wx_login_wechat_error: '微信授权失败，请重试',
  wx_bind_conflict: '该微信已绑定其他账号',
};

async function enter(session = ''): Promise<void> {
  const isOpen = () => window.LmrLayers!.isOpen('login');
  // The app may have been ended meanwhile: then no dialog was open, and none has been closed.
  const isWanted = isOpen() ? isOpen : () => true;
  if (!(await window.LmrNativeAuth!.enterSession(session, isWanted))) {
    window.LumoraLoginModal?.hidePass();
    return isWanted() ? toast(NO_NETWORK) : undefined;
  }
  window.LumoraLoginModal?.hide();
  const detail = { source: 'wx', id: accountId() };
  emitPageEvent('lumora-login-success', detail);
}

/** The pending binding has a session of its own, which must not become that of a signed-in user. */
async function beginBinding({ session, ticket }: WxLoginResult): Promise<void> {
  if (ticket) writeText(TICKET_KEY, ticket);
  if (session) {
    await window.LmrNativeAccounts!.beginAddDeviceAccount();
    writeText(window.LmrNativeSession!.SESSION_KEY, session);
    void window.LmrNativeSession!.syncNativeSessionCookie(session);
  }
  openBindFlow();
}

/** After a visit to WeChat. */
export async function onNativeResult(result: WxLoginResult = {}): Promise<void> {
  const { ok, notice, error, mode, code, needBind } = result;
  if (!ok) {
    window.LumoraLoginModal?.hidePass();
    if (notice?.trim()) sayNotice(notice);
  }
  if (error) {
    if (!notice) toast(ERRORS[error] ?? '操作失败，请重试');
  } else if (mode === 'bind' || mode === 'rebind') await finishBinding(mode, code);
  else if (ok) await enter(result.session);
  else if (needBind) await beginBinding(result);
}

export function bindWechat(): void {
  bindFirstBinding();
  bindWechatManagement();
  onTap('loginWxBtn', () => {
    window.LumoraLoginModal!.requireAgree(() => {
      window.LumoraLoginModal!.showPass();
      void startWxLogin('login');
    });
  });
}
