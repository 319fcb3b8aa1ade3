/** The accounts that have signed in on this phone, and the ways from one to the other. */

import { watchAccount } from '../../kernel/account';
import { isPlainObject } from '../../kernel/is-plain-object';
import { emitPageEvent } from '../../kernel/page-events';
import { probe } from '../../kernel/probe';
import { NO_NETWORK } from '../../kernel/request/request';
import {
  type Area,
  readAnswer,
  readJson,
  readText,
  removeStored,
  writeJson,
} from '../../kernel/storage/storage';
import { SESSION_KEY } from '../../kernel/storage/stored-keys';
import { rowsOf, textOf } from '../../kernel/text/ragged';
import { type UserBootstrap, type UserRecord, userIdOf } from '../../kernel/user';
import { becomeGuest, becomeSignedIn, dropSessionCookie, flushSync } from './account-change';
import { openProtectedStore } from './protected-store';
import { readNativeSession } from './server-session';
import { removeDataOf } from './stored-data';
import { askAppState } from './user-bootstrap';
import { currentUser, guestRecord, isSignedIn } from './user-record';

export interface DeviceAccount {
  id: number;
  username: string;
  avatar: string;
  /** Empty when the account must sign in again. */
  session: string;
}

export interface NativeAccounts {
  /** Newest first. */
  readDeviceAccounts(): DeviceAccount[];
  rememberDeviceAccount(user: UserRecord, session?: string): void;
  /** The account stays in the list and must sign in again. */
  clearDeviceAccountSession(userId: unknown): void;
  /** The account is no more: neither is what the phone keeps for it. */
  forgetDeviceAccount(userId: number): void;
  /**
   * Rejects with "need-login" when the account must sign in again; the old one then stays. It also
   * stays when nobody wants the other any longer as the server answers, or someone else has come.
   */
  switchDeviceAccount(userId: number | string, isWanted?: () => boolean): Promise<UserBootstrap>;
  /** Makes room for another account to sign in. The current one is left, and not signed out. */
  beginAddDeviceAccount(): Promise<void>;
  /** Nobody has signed in after all: the page is again whose it was, a member's or nobody's. */
  cancelAddDeviceAccount(): Promise<void>;
  /** The same as the app starts, if it was ended in the middle. */
  resumeLeftAccount(): Promise<void>;
}

declare global {
  interface Window {
    LmrNativeAccounts?: NativeAccounts;
  }
}

const ACCOUNTS_KEY = 'lmr_device_accounts_v1';
const ACCOUNTS_MAX = 12;
/** Whose page it was before another account was to be added. It lasts until somebody has signed in. */
const LEFT_KEY = 'lmr_account_left_v1';
/** A browser's other tabs must not go back while one signs in: there it lies in the tab's own storage. */
const leftArea = (): Area => (window.LmrNativeConfig!.isNative() ? 'local' : 'session');
const hasLeft = () => Boolean(readText(LEFT_KEY, '', leftArea()));

type Row = Omit<DeviceAccount, 'session'>;

const readRows = (): Row[] =>
  rowsOf(readJson<Row[]>(ACCOUNTS_KEY, []))
    .map(({ id, username, avatar }) => ({
      id: userIdOf(id),
      username: textOf(username),
      avatar: textOf(avatar),
    }))
    .filter(({ id }) => id);

function announce(user: UserRecord): void {
  emitPageEvent('lumora-login-success', user);
}

function createDeviceAccounts(): NativeAccounts {
  const sessions = openProtectedStore(readRows().map(row => row.id));
  /** By this page, and not before the app was ended. */
  let hasBegun = false;

  const readDeviceAccounts = () => readRows().map(row => ({ ...row, session: sessions.get(row.id) }));

  function rememberDeviceAccount(user: UserRecord, given = ''): void {
    const id = userIdOf(user.id || user.user_id);
    if (!id) return;
    // Every sign-in comes by here. After one there is no going back without credentials.
    removeStored(LEFT_KEY, leftArea());
    const username = textOf(user.username || user.nickname).trim();
    const row = { id, username, avatar: user.avatar || user.avatar_url || '' };
    const rows = [row, ...readRows().filter(other => other.id !== id)];
    for (const { id: forgotten } of rows.splice(ACCOUNTS_MAX)) sessions.remove(forgotten);
    writeJson(ACCOUNTS_KEY, rows);

    const session = (given || readNativeSession() || sessions.get(id)).trim();
    if (session) sessions.set(id, session);
    const reason = session ? 'remember' : 'remember-empty';
    probe('account.switch', { reason, key: `mem-${id}`, sidLen: session.length, uid: id });
  }

  function clearDeviceAccountSession(userId: unknown): void {
    const id = userIdOf(userId);
    if (id) sessions.remove(id);
  }

  function forgetDeviceAccount(userId: number): void {
    clearDeviceAccountSession(userId);
    writeJson(
      ACCOUNTS_KEY,
      readRows().filter(({ id }) => id !== userId),
    );
    removeDataOf(userId);
  }

  async function switchDeviceAccount(userId: number | string, isWanted = () => true): Promise<UserBootstrap> {
    const uid = userIdOf(userId);
    const row = readDeviceAccounts().find(({ id }) => id === uid);
    if (!row) throw new Error('没有这台机上的账号');
    if (!row.session) {
      probe('account.switch', { reason: 'need-login', key: uid, sidLen: 0, uid });
      throw new Error('need-login');
    }
    // The page stays with its old account until the server has confirmed the new one.
    const sameAccount = watchAccount();
    const answer = await askAppState(row.session).catch(() => null);
    if (!answer?.success) throw new Error(NO_NETWORK);
    if (!isSignedIn(answer) || userIdOf(answer.user.id) !== uid) {
      clearDeviceAccountSession(uid);
      throw new Error('need-login');
    }
    const isIn = await becomeSignedIn(answer, row.session, () => sameAccount() && isWanted());
    if (!isIn) throw new Error('given-up');
    announce(answer.user);
    const { level = '', can_view_site_stats } = answer.user;
    const stats = can_view_site_stats ? 1 : 0;
    probe('account.switch', { reason: level ? 'ok' : 'level-empty', key: uid, uid, level, stats });
    return answer;
  }

  async function beginAddDeviceAccount(): Promise<void> {
    hasBegun = true;
    if (!currentUser().logged_in) {
      // A WeChat user's binding may go on from 添加账号.
      if (!hasLeft()) writeJson(LEFT_KEY, guestRecord(), leftArea());
      return;
    }
    await flushSync();
    await dropSessionCookie();
    const user = currentUser();
    rememberDeviceAccount(user);
    // The session has a place of its own.
    const known = { ...window.LMR_BOOTSTRAP, unknown: undefined, native_session: undefined };
    becomeGuest();
    // Last, for a confirmation of the account takes it away, and a full phone has room for it now.
    writeJson(LEFT_KEY, { ...known, success: true, user }, leftArea());
  }

  /** The member to whom the page has gone back. */
  async function goBack(): Promise<UserRecord | null> {
    const left = readAnswer<UserBootstrap | null>(LEFT_KEY, null, isPlainObject, leftArea());
    if (!left || currentUser().logged_in) return null;
    await sessions.ready;
    // Somebody may have been quicker.
    if (!hasLeft()) return null;
    const session = isSignedIn(left) && sessions.get(userIdOf(left.user.id));
    // Without its session, which the phone may hand over another time, a member's way back stays.
    if (session || !isSignedIn(left)) removeStored(LEFT_KEY, leftArea());
    if (session) {
      await becomeSignedIn(left, session);
      return left.user;
    }
    if (!readNativeSession()) return null;
    // What a binding has left behind is nobody's session.
    removeStored(SESSION_KEY);
    await dropSessionCookie();
    return null;
  }

  async function cancelAddDeviceAccount(): Promise<void> {
    const user = await goBack();
    if (user) emitPageEvent('lumora-login-success', { ...user, isReturn: true });
  }

  async function resumeLeftAccount(): Promise<void> {
    if (!hasBegun) await goBack();
  }

  return {
    readDeviceAccounts,
    rememberDeviceAccount,
    clearDeviceAccountSession,
    forgetDeviceAccount,
    switchDeviceAccount,
    beginAddDeviceAccount,
    cancelAddDeviceAccount,
    resumeLeftAccount,
  };
}

export function installDeviceAccounts(): void {
  window.LmrNativeAccounts = createDeviceAccounts();
  window.LmrNativeConfig!.nativePartRegister('native.accounts', window.LmrNativeAccounts);
}
