import { isOwnServer } from '../../kernel/request/own-servers';

/**
 * Every request of the page passes here: "/api/…" reaches the app's server wherever the page itself
 * lies, and the app's own servers, and no others, learn of the app and its session.
 */
export interface SocialCore {
  apiBase(): string;
  /** Where a request for the address is sent to. */
  rewriteApiUrl(url: string): string;
  /** The headers with those of the app that they lack. */
  mergeHeaders(headers?: HeadersInit): Headers;
}

declare global {
  interface Window {
    LmrSocialCore?: SocialCore;
    /** The social pages run as layers of this page. */
    LmrSocialSpa?: boolean;
    __lmrFetchPatched?: boolean;
  }
}

const apiBase = () => window.LmrNativeConfig!.apiBase();

function rewriteApiUrl(url: string): string {
  if (url.startsWith('/api/')) return apiBase() + url;
  if (!/^https?:\/\//i.test(url)) return url;
  try {
    const { pathname, search, hash } = new URL(url);
    const isApi = pathname.startsWith('/api/') && !pathname.includes('/lumora/');
    return isApi ? apiBase() + pathname + search + hash : url;
  } catch {
    return url;
  }
}

function mergeHeaders(given?: HeadersInit): Headers {
  const headers = new Headers(given);
  const own = window.LumoraNativeApp?.nativeRequestHeaders({}) ?? {};
  for (const [name, value] of Object.entries(own)) {
    if (!headers.has(name)) headers.set(name, value);
  }
  return headers;
}

function rebuild(request: Request, url: string): Request {
  try {
    return new Request(url, request);
  } catch {
    return request;
  }
}

function wrap(send: typeof fetch): typeof fetch {
  return (resource, given) => {
    const options: RequestInit = { credentials: 'include', ...given };
    const request = resource instanceof Request ? resource : null;
    const asked = request?.url ?? String(resource);
    const url = rewriteApiUrl(asked);
    if (isOwnServer(url)) options.headers = mergeHeaders(given?.headers ?? request?.headers);
    return send(request ? (url === asked ? request : rebuild(request, url)) : url, options);
  };
}

export function installSocialCore(): void {
  window.LmrSocialSpa = true;
  window.LmrSocialCore = { apiBase, rewriteApiUrl, mergeHeaders };
  if (window.__lmrFetchPatched) return;
  window.__lmrFetchPatched = true;
  window.fetch = wrap(window.fetch.bind(window));
}
