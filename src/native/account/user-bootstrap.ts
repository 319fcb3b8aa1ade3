/** Asks the server who is signed in, and carries every other question that expects JSON. */

import { watchAccount } from '../../kernel/account';
import { emitPageEvent } from '../../kernel/page-events';
import { isOwnServer, SESSION_HEADER } from '../../kernel/request/own-servers';
import { NO_NETWORK } from '../../kernel/request/request';
import { within } from '../../kernel/request/within';
import { writeText } from '../../kernel/storage/storage';
import { SESSION_KEY } from '../../kernel/storage/stored-keys';
import type { UserBootstrap } from '../../kernel/user';
import { reloadPage } from './account-change';
import { nativeRequestHeaders } from './server-session';
import * as records from './user-record';

export interface JsonRequest {
  method?: string;
  headers?: Record<string, string>;
  body?: BodyInit;
  /** Goes on when the page is left. */
  keepalive?: boolean;
  /** Asks in the name of another session than the page's own. */
  session?: string;
}

export interface AppState extends UserBootstrap {
  native_session?: string;
}

export interface NativeBootstrap {
  /** A path on the server or a full address; null for an empty answer. Rejects with a text that can be shown. */
  fetchJson<T = unknown>(path: string, request?: JsonRequest): Promise<T | null>;
  /** Who the user is: as remembered where that is allowed, with `force` always as the server says. Never rejects. */
  bootstrap(force?: boolean): Promise<UserBootstrap | null>;
  readBootstrap(): UserBootstrap | null;
  changeUser(change: records.OwnChange): void;
}

declare global {
  interface Window {
    LmrNativeBootstrap?: NativeBootstrap;
  }
}

const ANSWER_MS = 12_000;

export async function fetchJson<T = unknown>(path: string, request: JsonRequest = {}): Promise<T | null> {
  const { method = 'GET', headers = {}, body, keepalive, session } = request;
  const config = window.LmrNativeConfig!;
  const url = config.absApi(path);
  const own = session
    ? nativeRequestHeaders({ ...headers, [SESSION_HEADER]: session }, { skipSessionCookie: true })
    : nativeRequestHeaders(headers);
  const asked = {
    method,
    body,
    keepalive,
    credentials: 'include',
    headers: isOwnServer(url) ? own : headers,
  } as const;
  const response = await window.fetch(url, asked).catch(error => {
    throw error instanceof TypeError ? new Error(NO_NETWORK) : error;
  });
  return config.parseJsonResponse<T>(response);
}

export function askAppState(session?: string): Promise<AppState | null> {
  return within(ANSWER_MS, fetchJson<AppState>('api/app-state.php', { session }));
}

/** Says yes while a sign-out is on its way and nobody has signed in since. */
let isSigningOut = () => false;

/** Until the server has heard of a sign-out it would name the user who has left. */
export async function whileSigningOut<T>(signOut: () => Promise<T>): Promise<T> {
  const mine = watchAccount();
  isSigningOut = mine;
  try {
    return await signOut();
  } finally {
    if (isSigningOut === mine) isSigningOut = () => false;
  }
}

/** `isJustSignedIn`: the server has said yes a moment ago, so an answer that names a guest is behind. */
export async function fetchBootstrapFromServer(isJustSignedIn = false): Promise<UserBootstrap | null> {
  if (isSigningOut()) return window.LMR_BOOTSTRAP!;
  const sameAccount = watchAccount();
  const sameUser = records.watchOwnChanges();
  let answer: AppState | null;
  try {
    answer = await askAppState();
  } catch {
    if (!sameAccount()) return window.LMR_BOOTSTRAP!;
    const remembered = window.LmrNativeConfig!.isNative() ? records.loadBootstrapCache() : null;
    return records.publishBootstrap(remembered ?? records.unknownRecord());
  }
  if (!sameAccount()) return window.LMR_BOOTSTRAP!;
  if (!sameUser()) return fetchBootstrapFromServer(isJustSignedIn);
  if (!answer?.success) return answer;
  const isMember = answer.user?.logged_in;
  if (isJustSignedIn && !isMember) return answer;
  if (isMember && answer.native_session) writeText(SESSION_KEY, answer.native_session);
  if (isMember) window.LmrNativeAccounts!.rememberDeviceAccount(answer.user, answer.native_session);
  records.publishBootstrap(answer);
  emitPageEvent('lmr-user-confirmed');
  return answer;
}

async function bootstrap(force = false): Promise<UserBootstrap | null> {
  if (force) return fetchBootstrapFromServer();
  if (!window.LmrNativeConfig!.isNative()) {
    if (!records.takePageUser()) {
      records.publishBootstrap(records.guestRecord());
      await window.LmrNativeAccounts!.resumeLeftAccount();
    }
    return records.takePageUser() ? fetchBootstrapFromServer() : window.LMR_BOOTSTRAP!;
  }
  if (!records.loadBootstrapCache()) await window.LmrNativeAccounts!.resumeLeftAccount();
  const remembered = records.loadBootstrapCache();
  if (!remembered) return fetchBootstrapFromServer();
  records.publishBootstrap(remembered);
  void fetchBootstrapFromServer();
  return remembered;
}

/** Tabs share the session: this one would go on showing one user and asking in the name of another. */
export function followOtherTabs(): void {
  window.addEventListener('storage', onStored);
}

function onStored({ key, storageArea }: StorageEvent): void {
  if (storageArea !== localStorage || (key !== SESSION_KEY && key !== null)) return;
  records.abandonPage();
  // Without a network the browser's error page would take the app's place.
  if (navigator.onLine) follow();
  else window.addEventListener('online', follow, { once: true });
}

function follow(): void {
  // Of an unsaved take the page has the only copy.
  if (window.LmrFullPlayerView?.active?.holdsTake()) void fetchBootstrapFromServer();
  else reloadPage();
}

export function installUserBootstrap(): void {
  const { readBootstrap, changeUser } = records;
  window.LmrNativeBootstrap = { fetchJson, bootstrap, readBootstrap, changeUser };
  window.LmrNativeConfig!.nativePartRegister('native.bootstrap', window.LmrNativeBootstrap);
}
