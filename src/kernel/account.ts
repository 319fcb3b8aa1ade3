/**
 * Whose is it? What is asked for an account is of no use to the next:
 *
 *   const sameAccount = watchAccount();
 *   const answer = await ask();
 *   if (!sameAccount()) return;
 *
 * What was kept or painted is emptied in `onAccountChange` of ./page-events.
 */
import { readText } from './storage/storage';
import { SESSION_KEY } from './storage/stored-keys';
import { userIdOf } from './user';

declare global {
  interface Window {
    /** Rises with every change of account. */
    __lmrLogoutGen?: number;
  }
}

/** The signed-in user's id, for the keys of what is stored or joined; 0 for a guest. */
export function accountId(): number {
  const user = window.LumoraNativeApp?.currentUser?.();
  return user?.logged_in ? userIdOf(user.id) : 0;
}

/** A session may go with the requests and the page doesn't know whose: their answers must not be kept. */
export function isAccountUnknown(): boolean {
  return !accountId() && Boolean(window.LMR_BOOTSTRAP?.unknown || readText(SESSION_KEY));
}

/** Tells, when asked later, whether the page still has the same account, or still none. */
export function watchAccount(): () => boolean {
  const generation = window.__lmrLogoutGen;
  return () => generation === window.__lmrLogoutGen;
}
