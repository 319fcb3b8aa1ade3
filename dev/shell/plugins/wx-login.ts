/*
 * Acts out a WeChat login: the phone leaves, the server is asked, and after 900 ms or more the
 * phone comes back and the page gets the result through `LmrWxBind`. The call itself resolves
 * without waiting for any of this.
 */
import type { MakePlugin } from '../context';

const AWAY_MS = 900;
const SERVER = '/lumora/dev/wechat';
const NOTICES: Record<string, string> = {
  bind: '微信授权成功，正在绑定账号…',
  rebind: '微信授权成功，正在换绑账号…',
  known: '微信登录成功',
  new: '微信授权成功，请绑定手机号后继续',
};

interface WxResult {
  ok: boolean;
  needBind?: boolean;
  [field: string]: unknown;
}

/** The phone's user agrees to everything. Only WeChat's server knows whether they have an account here. */
export const wxLogin: MakePlugin<'LmrWxLogin'> = ({ phone, natives }) => ({
  async startLogin({ mode }) {
    phone.leave('微信：授权登录 Lumora');
    // The request runs while the phone is away, and a failure becomes a result with an error, so
    // the phone comes back in that case too.
    const agreed = natives
      .fetch(SERVER, { method: 'POST', body: new URLSearchParams({ mode }) })
      .then(response => response.json() as Promise<WxResult>)
      .catch((): WxResult => ({ ok: false, error: 'wx_login_wechat_error' }));
    natives.setTimeout(async () => {
      const result = await agreed;
      const notice = result['error'] ? '' : NOTICES[mode === 'login' ? (result.ok ? 'known' : 'new') : mode];
      phone.comeBack();
      const page = window as { LmrWxBind?: { onNativeResult?(result: WxResult): void } };
      // The server's fields come last and win over `mode` and `notice`.
      page.LmrWxBind?.onNativeResult?.({ mode, notice, ...result });
    }, AWAY_MS);
  },
});
