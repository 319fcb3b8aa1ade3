/**
 * The server's session id as the phone keeps it, and the headers that carry it. The session cookie
 * follows the stored id, for requests that the page doesn't write itself, such as those of pictures.
 */

import { buildSettings } from '../../kernel/build-settings';
import { nativePlugin } from '../../kernel/native-bridge';
import { isStandalone } from '../../kernel/page-config';
import { APP_HEADER, SESSION_HEADER } from '../../kernel/request/own-servers';
import { withinOrNull } from '../../kernel/request/within';
import { readText, removeStored } from '../../kernel/storage/storage';
import { REVISION_KEY, SESSION_KEY } from '../../kernel/storage/stored-keys';

export interface NativeSession {
  SESSION_KEY: string;
  /** The app's own headers; `extra` adds to them. */
  nativeRequestHeaders(
    extra?: Record<string, string>,
    options?: { skipSessionCookie?: boolean },
  ): Record<string, string>;
  readNativeSession(): string;
  /** In the native shell the cookie takes the id; a plain browser keeps the one it has. */
  syncNativeSessionCookie(session?: string): Promise<void>;
}

declare global {
  interface Window {
    LmrNativeSession?: NativeSession;
  }
}

const COOKIE = 'PHPSESSID';
/** The session travels in a header too, so nobody waits longer for the phone's cookie store. */
const STORE_MS = 2000;

const isNative = () => window.LmrNativeConfig!.isNative();

/** A value that no header can carry would fail every request, so it is dropped. */
function storedHeader(key: string): string {
  const value = readText(key);
  if (/^[ -~]*$/.test(value)) return value;
  removeStored(key);
  return '';
}

export function readNativeSession(): string {
  return storedHeader(SESSION_KEY);
}

function shellHeaders(): Record<string, string> {
  const { localCode = 0, localName = '' } = window.LmrNativeApk?.apkGate ?? {};
  if (!(localCode > 0)) return {};
  const code = String(localCode);
  const name = localName.replace(/^v/i, '');
  // A name without the build number belongs to another build.
  return { 'X-Lumora-Apk-Code': code, ...(name.includes(code) && { 'X-Lumora-Apk': name }) };
}

export const nativeRequestHeaders: NativeSession['nativeRequestHeaders'] = (extra, options) => {
  const revision = window.__LMR_OTA_REVISION__ || storedHeader(REVISION_KEY);
  const session = options?.skipSessionCookie ? '' : readNativeSession();
  return {
    [APP_HEADER]: isNative() ? '1' : '0',
    'X-Requested-With': 'XMLHttpRequest',
    ...extra,
    ...shellHeaders(),
    ...(revision && revision !== '0' && { 'X-Lumora-Ota': revision }),
    ...(session && { [SESSION_HEADER]: session }),
  };
};

/** The app's own site serves it at the root, every other host below a folder. */
function sessionCookiePath(): string {
  return isStandalone(location.origin, buildSettings) ? '/' : '/lumora/';
}

/** Writes the page's own cookie. Only the native shell's page lies on another origin than the server. */
export function writePageCookie(session: string): void {
  const across = isNative() ? '; secure; samesite=none' : '';
  // biome-ignore lint/suspicious/noDocumentCookie: the asynchronous store is missing in older web views.
  document.cookie = `${COOKIE}=${encodeURIComponent(session)}; path=${sessionCookiePath()}${across}`;
}

export function expirePageCookie(): void {
  // biome-ignore lint/suspicious/noDocumentCookie: see above.
  document.cookie = `${COOKIE}=; path=${sessionCookiePath()}; expires=Thu, 01 Jan 1970 00:00:00 GMT`;
}

export async function syncNativeSessionCookie(session?: string): Promise<void> {
  const value = session || readNativeSession();
  if (!value || !isNative()) return;
  const store = nativePlugin('Cookies', 'set');
  if (!store) return writePageCookie(value);
  const url = window.LmrNativeConfig!.cookieOriginUrl();
  const setting = store.set({ url, key: COOKIE, value, path: sessionCookiePath() });
  await withinOrNull(STORE_MS, setting);
}

export async function clearNativeSessionCookie(): Promise<void> {
  if (!isNative()) return;
  const store = nativePlugin('Cookies', 'remove');
  if (!store) return expirePageCookie();
  const url = window.LmrNativeConfig!.cookieOriginUrl();
  const removing = store.remove({ url, key: COOKIE, path: sessionCookiePath() });
  await withinOrNull(STORE_MS, removing);
}

export function installServerSession(): void {
  window.LmrNativeSession = {
    SESSION_KEY,
    nativeRequestHeaders,
    readNativeSession,
    syncNativeSessionCookie,
  };
  window.LmrNativeConfig!.nativePartRegister('native.session', window.LmrNativeSession);
}
