import { onPageEvent } from './page-events';

/** For what waits behind the login dialog, which is open: who closes it has let go of that. */
export function onceSignedIn(run: () => void): void {
  const settled = new AbortController();
  const once = { once: true, signal: settled.signal };
  onPageEvent('lumora-login-success', run, once);
  // The dialog closes just before it tells of the new user.
  onPageEvent('lmr-login-modal-close', () => setTimeout(() => settled.abort()), once);
}
