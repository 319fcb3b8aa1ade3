export interface HubCore {
  /** A short sentence for the user. */
  toast(message: unknown): void;
  /** A JSON answer. Rejects with a sentence that can be shown. */
  fetchJson<T = Record<string, unknown>>(url: string): Promise<T>;
}

const TOAST_MS = 2600;
const BAD_NEWS = /失败|异常|不支持|未完成|取消|不可用|重试|错误/;

async function fetchJson<T>(url: string): Promise<T> {
  const response = await window.fetch(url, { credentials: 'include' });
  const status = `HTTP ${response.status}`;
  let body: { success?: boolean; message?: string } | null;
  try {
    body = await response.json();
  } catch {
    throw new Error(response.ok ? '响应不是 JSON' : status);
  }
  // An error page of the server's own may still carry a good answer.
  if (response.ok || body?.success === true) return body as T;
  throw new Error(body?.message || status);
}

export function hubCore(): HubCore {
  let timer = 0;

  function toast(message: unknown): void {
    const text = String(message ?? '');
    // What the browser says of an address that it can't play helps nobody.
    if (/no supported source/i.test(text)) return;
    if (window.View?.lmrNotify?.(text, '', BAD_NEWS.test(text) ? 'warn' : 'ok')) return;
    const line = document.getElementById('toast');
    if (!line) return;
    line.textContent = text;
    line.hidden = false;
    clearTimeout(timer);
    timer = window.setTimeout(() => {
      line.hidden = true;
    }, TOAST_MS);
  }

  return { toast, fetchJson };
}
