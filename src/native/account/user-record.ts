/** The record of the page's user, kept alike in every place where other modules look for it. */

import type { ServerBoot } from '../../boot/app-page/server-boot';
import { emitPageEvent } from '../../kernel/page-events';
import { readJson, removeStored, writeJson } from '../../kernel/storage';
import { type UserBootstrap, type UserRecord, userIdOf } from '../../kernel/user';

const BOOTSTRAP_KEY = 'lumora_native_bootstrap_v1';

export const guestRecord = (): UserBootstrap => ({ success: true, user: { logged_in: false } });
export const unknownRecord = (): UserBootstrap => ({
  success: false,
  unknown: true,
  user: { logged_in: false },
});

/** What the phone remembers, whatever it holds. */
export function readBootstrap(): UserBootstrap | null {
  return readJson<UserBootstrap | null>(BOOTSTRAP_KEY, null);
}

export function isSignedIn(record: UserBootstrap | null | undefined): record is UserBootstrap {
  return record?.user?.logged_in === true && userIdOf(record.user.id) > 0;
}

/** The remembered record of a signed-in user, or null. */
export function loadBootstrapCache(): UserBootstrap | null {
  const record = readBootstrap();
  return isSignedIn(record) ? record : null;
}

export function currentUser(): UserRecord {
  const record = window.LMR_BOOTSTRAP ?? readBootstrap();
  return record?.user ?? { logged_in: false };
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
