import { accountId } from '../src/kernel/account';
import { emitPageEvent } from '../src/kernel/page-events';
import type { UserRecord } from '../src/kernel/user';
import type { NativeApp } from '../src/native/native-app';
import { QUIET_APP } from './quiet-app';

/** The page's user, as if it had never been anybody else's; nobody for id 0. */
export function setUser(id: number, more: Partial<UserRecord> = {}): void {
  const user = { ...more, logged_in: id > 0, id };
  const app = { ...QUIET_APP, ...window.LumoraNativeApp, currentUser: () => user };
  window.LumoraNativeApp = app as unknown as NativeApp;
}

/** The account changes, and all rooms hear of it. */
export function becomeUser(id: number, more?: Partial<UserRecord>): void {
  const from = accountId();
  setUser(id, more);
  if (from === id) return;
  window.__lmrLogoutGen = (window.__lmrLogoutGen ?? 0) + 1;
  emitPageEvent('lmr-account-changed', { from, to: id });
}
