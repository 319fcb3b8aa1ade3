/** Signing in by the server's answer, signing out, and what a user may do. */
import { watchAccount } from '../../kernel/account';
import { emitPageEvent } from '../../kernel/page-events';
import { encodeFields } from '../../kernel/request/request';
import { writeText } from '../../kernel/storage/storage';
import { SESSION_KEY } from '../../kernel/storage/stored-keys';
import type { UserBootstrap, UserRecord } from '../../kernel/user';
import {
  becomeGuest,
  becomeSignedIn,
  dropSessionCookie,
  reloadPage,
  setSessionCookie,
} from './account-change';
import { readNativeSession } from './server-session';
import { askAppState, fetchBootstrapFromServer, whileSigningOut } from './user-bootstrap';
import {
  buildLoggedInBootstrap,
  currentUser,
  isSignedIn,
  publishBootstrap,
  type SignInAnswer,
} from './user-record';

export interface NativeAuth {
  /** Rejects with a text that can be shown. A plain browser loads the page anew. */
  login(username: string, password: string): Promise<UserBootstrap>;
  /**
   * Takes any answer that signs a user in; false when it doesn't. One that nobody wants any longer
   * signs nobody in, and its session ends.
   */
  handleLoginResult(answer: SignInAnswer | null, isWanted?: () => boolean): Promise<boolean>;
  /** For an answer that tells no more than a session: false also while the server doesn't say whose it is. */
  enterSession(session: string, isWanted?: () => boolean): Promise<boolean>;
  /** The phone forgets the user at once; settles like the server's answer. */
  logout(): Promise<unknown>;
  currentUser(): UserRecord;
  canExportDoc(user?: UserRecord): boolean;
  canDownloadAudio(user?: UserRecord): boolean;
  canCacheAudio(user?: UserRecord): boolean;
}

declare global {
  interface Window {
    LmrNativeAuth?: NativeAuth;
  }
}

const isNative = () => window.LmrNativeConfig!.isNative();
const isMember = (user: UserRecord = currentUser()) => user.logged_in === true;

/** Without a network the browser's error page would take the app's place; of an unsaved take the page has the only copy. */
const mayReload = () => !isNative() && navigator.onLine && !window.LmrFullPlayerView?.active?.holdsTake();

/** Tells, when asked later, whether the user has pressed anything since. */
function watchHands(): () => boolean {
  let hasPressed = false;
  const note = () => {
    hasPressed = true;
  };
  for (const type of ['pointerdown', 'keydown']) {
    window.addEventListener(type, note, { capture: true, passive: true, once: true });
  }
  return () => hasPressed;
}

/** False when nobody wants it any longer: its session ends. */
async function admit(record: UserBootstrap, session = '', isWanted?: () => boolean): Promise<boolean> {
  if (await becomeSignedIn(record, session, isWanted)) return true;
  // Without a session to name, a member's request would end their own.
  const canEnd = session || !isMember();
  const path = 'api/logout.php';
  if (canEnd) await window.LmrNativeBootstrap!.fetchJson(path, { method: 'POST', session }).catch(() => {});
  // The answer may have put its cookie in the place of the page's own.
  await setSessionCookie();
  return false;
}

/** Signs in with what the answer tells and asks the server for the rest. */
async function enter(answer: SignInAnswer, isWanted?: () => boolean): Promise<UserBootstrap | null> {
  const record = buildLoggedInBootstrap(answer);
  if (!(await admit(record, answer.native_session, isWanted))) return null;
  const sameAccount = watchAccount();
  const fresh = await fetchBootstrapFromServer(true);
  if ((fresh?.user?.logged_in && !fresh.unknown) || !sameAccount()) return window.LMR_BOOTSTRAP!;
  // The server has said yes: no failure afterwards takes that back.
  return publishBootstrap(record);
}

async function handleLoginResult(answer: SignInAnswer | null, isWanted?: () => boolean): Promise<boolean> {
  return Boolean(answer?.success && (await enter(answer, isWanted)));
}

async function login(username: string, password: string): Promise<UserBootstrap> {
  const { nativeRequestHeaders } = window.LmrNativeSession!;
  const config = window.LmrNativeConfig!;
  const response = await window.fetch(config.absApi('api/login.php'), {
    method: 'POST',
    credentials: 'include',
    headers: nativeRequestHeaders({}, { skipSessionCookie: true }),
    body: encodeFields({ username, password }),
  });
  const answer = await config.parseJsonResponse<SignInAnswer>(response);
  if (!answer?.success) throw new Error(answer?.message || '登录失败');
  const record = (await enter(answer))!;
  if (mayReload()) reloadPage();
  return record;
}

async function enterSession(session: string, isWanted = () => true): Promise<boolean> {
  const answer = await askAppState(session).catch(() => null);
  if (isSignedIn(answer)) return admit(answer, session, isWanted);
  // Unheard, it is kept for the next question to the server, unless someone else is signed in.
  if (!answer && isWanted() && !currentUser().logged_in) writeText(SESSION_KEY, session);
  return false;
}

async function logout(): Promise<unknown> {
  const session = readNativeSession();
  window.LmrNativeAccounts!.clearDeviceAccountSession(currentUser().id);
  // The request names the session in a header. Without one, only the cookie tells the server who leaves.
  if (session) void dropSessionCookie();
  becomeGuest();
  const stillGuest = watchAccount();
  const hasGoneOn = watchHands();
  try {
    return await whileSigningOut(() => {
      emitPageEvent('lumora-auth-guest');
      return window.LmrNativeBootstrap!.fetchJson('api/logout.php', { method: 'POST', session });
    });
  } finally {
    if (stillGuest()) {
      await dropSessionCookie();
      // The page is a guest's already: what they have begun on it stays.
      if (mayReload() && !hasGoneOn()) reloadPage();
    }
  }
}

export function installSignIn(): void {
  window.LmrNativeAuth = {
    login,
    handleLoginResult,
    enterSession,
    logout,
    currentUser,
    canExportDoc: isMember,
    canDownloadAudio: isMember,
    canCacheAudio: isMember,
  };
  window.LmrNativeConfig!.nativePartRegister('native.auth', window.LmrNativeAuth);
}
