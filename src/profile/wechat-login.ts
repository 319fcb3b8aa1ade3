/** Every road through WeChat: the phone brings the user back here, whatever was asked for. */

import { accountId } from '../kernel/account';
import { element } from '../kernel/element';
import { emitPageEvent, onPageEvent } from '../kernel/page-events';
import { NO_NETWORK } from '../kernel/request/request';
import { writeText } from '../kernel/storage/storage';
import { toast } from '../kernel/toast';
import { onTap } from '../native/account/form-parts';
import { bindFirstBinding, openBindFlow, TICKET_KEY } from './wechat-first-bind';
import { bindWechatManagement, finishBinding, openManage } from './wechat-manage';
import { isAvailable, type Purpose, sayNotice, startWxLogin } from './wechat-services';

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

interface WxBind {
  startWxLogin(purpose?: Purpose): Promise<void>;
  /** The phone calls it when the app is back from WeChat. */
  onNativeResult(result?: WxLoginResult): Promise<void>;
  openBindFlow(): void;
  openManage(): void;
  refreshLoginButton(): void;
  isAvailable(): boolean;
}

declare global {
  interface Window {
    LmrWxBind?: WxBind;
  }
}

const ERRORS: Record<string, string> = {
  wx_login_state_mismatch: '微信登录验证失败，请重试',
  wx_login_wechat_error: '微信授权失败，请重试',
  wx_bind_conflict: '该微信已绑定其他账号',
};
/** The shell may list the plugin only after the first scripts have run. */
const CHECKS = 8;
const CHECK_MS = 300;

let checks = 0;

function refreshLoginButton(): void {
  const entry = element('loginTabWx');
  if (!entry) return;
  entry.hidden = !isAvailable();
  if (!entry.hidden) checks = 0;
  else if (checks < CHECKS) setTimeout(refreshLoginButton, CHECK_MS * ++checks);
}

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

async function onNativeResult(result: WxLoginResult = {}): Promise<void> {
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

export function installWechatLogin(): void {
  window.LmrWxBind = {
    startWxLogin,
    onNativeResult,
    openBindFlow,
    openManage,
    refreshLoginButton,
    isAvailable,
  };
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
  onPageEvent('lmr-login-modal-open', refreshLoginButton);
  refreshLoginButton();
}
