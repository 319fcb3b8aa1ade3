/** The record of the page's user. Whoever wants to know who is signed in asks `kernel/account.ts`. */

import { isPlainObject } from '../../kernel/is-plain-object';
import { emitPageEvent } from '../../kernel/page-events';
import { readAnswer, removeStored, writeJson } from '../../kernel/storage/storage';
import { textOf } from '../../kernel/text/ragged';
import { type UserBootstrap, type UserRecord, userIdOf } from '../../kernel/user';
import { publishViewer } from './viewer-context';

const BOOTSTRAP_KEY = 'lumora_native_bootstrap_v1';

export type OwnChange = Pick<UserRecord, 'nickname' | 'avatar_url'>;

export const guestRecord = (): UserBootstrap => ({ success: true, user: { logged_in: false } });

/** The server could not say who the user is, and that changes nothing: the page's member stays. */
export function unknownRecord(): UserBootstrap {
  const known = inForce();
  return { ...(isSignedIn(known) ? known : guestRecord()), success: false, unknown: true };
}

/** What the phone remembers, whatever it holds. */
export function readBootstrap(): UserBootstrap | null {
  return readAnswer<UserBootstrap | null>(BOOTSTRAP_KEY, null, isPlainObject);
}

export function isSignedIn(record: UserBootstrap | null | undefined): record is UserBootstrap {
  return record?.user?.logged_in === true && userIdOf(record.user.id) > 0;
}

/** The remembered record of a signed-in user, or null. */
export function loadBootstrapCache(): UserBootstrap | null {
  const record = readBootstrap();
  return isSignedIn(record) ? record : null;
}

/** The user that the server made the page for, with what the phone remembers of the very same; null for a guest. */
function pageUser(): UserBootstrap | null {
  const page = window.LMR_SERVER_BOOT;
  if (!page?.isLoggedIn) return null;
  const remembered = loadBootstrapCache();
  if (remembered && userIdOf(remembered.user.id) === page.userId) return remembered;
  const { userId: id = 0, username = '', nickname, level, is_promoter, promoter_title } = page;
  const user = {
    logged_in: true,
    id,
    username,
    nickname: nickname || username || '用户',
    level: level || '会员',
  };
  return { success: true, user: { ...user, ...(is_promoter && { is_promoter, promoter_title }) } };
}

/** A browser's page was made for its user; whom the browser remembers may be gone since. */
const inForce = (): UserBootstrap | null =>
  window.LMR_BOOTSTRAP ?? pageUser() ?? (window.LmrNativeConfig!.isNative() ? readBootstrap() : null);

export function currentUser(): UserRecord {
  const user = inForce()?.user;
  return isPlainObject(user) ? safeUser(user) : { logged_in: false };
}

const TEXTS = [
  'username',
  'nickname',
  'level',
  'user_level',
  'avatar',
  'avatar_url',
  'promoter_title',
] as const;

/** Every screen reads the record, and it is there again at each start. */
function safeUser(user: UserRecord): UserRecord {
  for (const field of TEXTS) if (field in user) user[field] = textOf(user[field]);
  return user;
}

const idOf = (record: UserBootstrap | null): number => (isSignedIn(record) ? userIdOf(record.user.id) : 0);

/** Every change of account comes by here, and is told here. */
function putInForce(record: UserBootstrap, isRemembered: boolean): UserBootstrap {
  // At a browser's start the page may be another user's than what lies on the phone. What it has asked is its own.
  const before = window.LMR_BOOTSTRAP;
  const from = idOf(before ?? loadBootstrapCache() ?? inForce());
  const to = idOf(record);
  window.LMR_BOOTSTRAP = record;
  window.LmrNativeConfig!.nativePartRegister('native.bootstrapData', record);
  publishViewer(currentUser());
  // The session that may come with the record has a place of its own; here it would only lie open.
  if (isRemembered && to) writeJson(BOOTSTRAP_KEY, { ...record, native_session: undefined });
  else if (isRemembered) removeStored(BOOTSTRAP_KEY);
  if (from === to) return record;
  if (before && from) nextGeneration();
  emitPageEvent('lmr-account-changed', { from, to });
  return record;
}

/** Answers that are under way belong to the account before. */
export function nextGeneration(): void {
  window.__lmrLogoutGen = (window.__lmrLogoutGen ?? 0) + 1;
  window.LmrNativeConfig!.nativePartRegister('native.logoutGen', window.__lmrLogoutGen);
}

/** The record holds from now on. One that knows nothing leaves what the phone remembers as it is. */
export const publishBootstrap = (record: UserBootstrap): UserBootstrap => putInForce(record, !record.unknown);

/** Rises with all that the user changes: an answer to an older question doesn't know it. */
let ownChanges = 0;

export function watchOwnChanges(): () => boolean {
  const before = ownChanges;
  return () => ownChanges === before;
}

/** The server has taken the user's new name or picture. */
export function changeUser(change: OwnChange): void {
  ownChanges++;
  const record = inForce();
  if (isSignedIn(record)) publishBootstrap({ ...record, user: { ...record.user, ...change } });
}

/** The page is nobody's from now on. What is stored belongs to another tab, and stays. */
export function abandonPage(): void {
  nextGeneration();
  putInForce(guestRecord(), false);
}

/** Null, and no change, when the page is a guest's. */
export function takePageUser(): UserBootstrap | null {
  const record = window.LMR_BOOTSTRAP ?? pageUser();
  return isSignedIn(record) ? putInForce(record, false) : null;
}

/** What the server answers to every sign-in. */
export interface SignInAnswer {
  success?: boolean;
  message?: string;
  native_session?: string;
  data?: { user_id?: number | string; username?: string; user_level?: string };
}

/** The record to go on with until the server tells more. Only the same user keeps what was known before. */
export function buildLoggedInBootstrap(
  answer: SignInAnswer,
  before: UserBootstrap | null = readBootstrap(),
): UserBootstrap {
  const { user_id, username = '', user_level = '' } = answer.data ?? {};
  const id = userIdOf(user_id);
  const known = id && id === userIdOf(before?.user?.id) ? before!.user : {};
  const user = { ...known, logged_in: true, id, username, nickname: username, level: user_level };
  return { ...before, success: true, user };
}
