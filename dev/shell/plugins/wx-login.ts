import type { MakePlugin } from '../context';

const AWAY_MS = 900;

interface WxResult {
  ok: boolean;
  mode: string;
  notice: string;
  code?: string;
  ticket?: string;
  needBind?: boolean;
}

/** The user of this WeChat has no account yet: a first sign-in leads to the binding of a phone number. */
function answer(mode: string): WxResult {
  const mark = `stand-in-${Date.now().toString(36)}`;
  if (mode === 'login') {
    return { ok: false, mode, needBind: true, ticket: mark, notice: '微信授权成功，请绑定手机号后继续' };
  }
  const notice = mode === 'rebind' ? '微信授权成功，正在换绑账号…' : '微信授权成功，正在绑定账号…';
  return { ok: true, mode, code: mark, notice };
}

export const wxLogin: MakePlugin<'LmrWxLogin'> = ({ phone, natives }) => ({
  async startLogin({ mode }) {
    phone.leave('微信：授权登录 Lumora');
    natives.setTimeout(() => {
      phone.comeBack();
      const page = window as { LmrWxBind?: { onNativeResult?(result: WxResult): void } };
      page.LmrWxBind?.onNativeResult?.(answer(mode));
    }, AWAY_MS);
  },
});
