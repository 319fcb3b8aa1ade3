/**
 * Becoming signed in and becoming a guest. Every road into an account and out of one ends in these
 * two steps, so that session, cookie, record and remembered account always speak of the same person.
 */
import { probe } from '../../kernel/probe';
import { within } from '../../kernel/request/within';
import { removeStored, writeText } from '../../kernel/storage/storage';
import { RELOADED_KEY, SESSION_KEY } from '../../kernel/storage/stored-keys';
import { type UserBootstrap, userIdOf } from '../../kernel/user';
import {
  clearNativeSessionCookie,
  expirePageCookie,
  readNativeSession,
  syncNativeSessionCookie,
  writePageCookie,
} from './server-session';
import { guestRecord, nextGeneration, publishBootstrap } from './user-record';

const FLUSH_MS = 3000;

/** Sends what the signed-in user's library has yet to send, while requests still go out in their name. */
export async function flushSync(): Promise<void> {
  const sending = window.LumoraSync?.flushOutbox();
  if (sending) await within(FLUSH_MS, sending).catch(() => probe('account.switch', { reason: 'flush-late' }));
}

/** The browser's own requests carry the session in a cookie. */
export async function setSessionCookie(session = readNativeSession()): Promise<void> {
  if (!session) await dropSessionCookie();
  else if (window.LmrNativeConfig!.isNative()) await syncNativeSessionCookie(session);
  else writePageCookie(session);
}

/**
 * Settles once requests carry the session in their cookies too. False, and no change, when nobody
 * wants it any longer.
 */
export async function becomeSignedIn(
  record: UserBootstrap,
  session = '',
  isWanted = () => true,
): Promise<boolean> {
  // The next user must find nothing of the one before, whom the list of accounts names first.
  const last = window.LmrNativeAccounts!.readDeviceAccounts()[0]?.id;
  const isAnother = Boolean(last) && last !== userIdOf(record.user.id);
  if (isAnother) await flushSync();
  if (!isWanted()) return false;
  if (isAnother) window.LumoraSync?.clearOnLogout();
  nextGeneration();
  if (session) writeText(SESSION_KEY, session);
  window.LmrNativeAccounts!.rememberDeviceAccount(record.user, session);
  const settingCookie = setSessionCookie(session || readNativeSession());
  // Whoever hears of it asks the server at once, and in the new user's name.
  publishBootstrap(record);
  await settingCookie;
  return true;
}

export function becomeGuest(): void {
  nextGeneration();
  removeStored(SESSION_KEY);
  publishBootstrap(guestRecord());
}

/** A browser's page comes back as the server makes it for the new user. */
export function reloadPage(): void {
  writeText(RELOADED_KEY, '1', 'session');
  location.reload();
}

export function dropSessionCookie(): Promise<void> {
  expirePageCookie();
  return clearNativeSessionCookie();
}
