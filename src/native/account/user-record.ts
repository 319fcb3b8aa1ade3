/** The record of the page's user, kept alike in every place where other modules look for it. */

import type { ServerBoot } from '../../boot/app-page/server-boot';
import { isPlainObject } from '../../kernel/is-plain-object';
import { emitPageEvent } from '../../kernel/page-events';
import { readAnswer, removeStored, writeJson } from '../../kernel/storage/storage';
import { textOf } from '../../kernel/text/ragged';
import { type UserBootstrap, type UserRecord, userIdOf } from '../../kernel/user';

const BOOTSTRAP_KEY = 'lumora_native_bootstrap_v1';

export const guestRecord = (): UserBootstrap => ({ success: true, user: { logged_in: false } });

/** The server could not say who the user is, and that changes nothing: the page's member stays. */
export function unknownRecord(): UserBootstrap {
  const known = isSignedIn(window.LMR_BOOTSTRAP) ? window.LMR_BOOTSTRAP : guestRecord();
  return { ...known, success: false, unknown: true };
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

/** A browser's page was made for its user; whom the browser remembers may be gone since. */
function recordAtStart(): UserBootstrap | null {
  const record = readBootstrap();
  if (window.LmrNativeConfig!.isNative()) return record;
  return userIdOf(record?.user?.id) === window.LMR_SERVER_BOOT?.userId ? record : null;
}

export function currentUser(): UserRecord {
  const user = (window.LMR_BOOTSTRAP ?? recordAtStart())?.user;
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

function bootRecordOf({ logged_in, id, username = '', nickname, level = '' }: UserRecord): ServerBoot {
  if (!logged_in) return { isLoggedIn: false, userId: 0, username: '', nickname: '', level: '' };
  return { isLoggedIn: true, userId: userIdOf(id), username, nickname: nickname || username, level };
}

function putInForce(record: UserBootstrap): UserBootstrap {
  window.LMR_BOOTSTRAP = record;
  window.LmrNativeConfig!.nativePartRegister('native.bootstrapData', record);
  return record;
}

/** Answers that are under way belong to the account before. */
export function nextGeneration(): void {
  window.__lmrLogoutGen = (window.__lmrLogoutGen ?? 0) + 1;
  window.LmrNativeConfig!.nativePartRegister('native.logoutGen', window.__lmrLogoutGen);
}

/** The record holds from now on. One that knows nothing leaves what the phone remembers as it is. */
export function publishBootstrap(record: UserBootstrap): UserBootstrap {
  const before = userIdOf(window.LMR_BOOTSTRAP?.user?.id);
  putInForce(record);
  if (record.unknown) return record;
  window.LMR_SERVER_BOOT = bootRecordOf(currentUser());
  // The session that may come with the record has a place of its own; here it would only lie open.
  if (isSignedIn(record)) writeJson(BOOTSTRAP_KEY, { ...record, native_session: undefined });
  else removeStored(BOOTSTRAP_KEY);
  if (before && before !== userIdOf(currentUser().id)) {
    nextGeneration();
    emitPageEvent('lmr-account-left');
  }
  return record;
}

/** The page is nobody's from now on. What is stored belongs to another tab, and stays. */
export function abandonPage(): void {
  window.LMR_SERVER_BOOT = bootRecordOf(putInForce(guestRecord()).user);
  nextGeneration();
  emitPageEvent('lmr-account-left');
}

/** The user that the server made the page for, with what the phone remembers of the very same; null for a guest. */
export function takePageUser(): UserBootstrap | null {
  const page = window.LMR_SERVER_BOOT;
  if (!page?.isLoggedIn) return null;
  const remembered = loadBootstrapCache();
  if (remembered && userIdOf(remembered.user.id) === page.userId) return publishBootstrap(remembered);
  const { userId = 0, username = '', nickname, level } = page;
  const name = nickname || username || '用户';
  const user = { logged_in: true, id: userId, username, nickname: name, level: level || '会员' };
  return putInForce({ success: true, user });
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
