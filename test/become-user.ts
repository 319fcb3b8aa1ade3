import { accountId } from '../src/kernel/account';
import { emitPageEvent } from '../src/kernel/page-events';
import type { UserRecord } from '../src/kernel/user';
import type { NativeApp } from '../src/native/native-app';
import { QUIET_APP } from './quiet-app';

/** The page's user from now on, and all rooms hear of a change; nobody for id 0. */
export function becomeUser(id: number, more: Partial<UserRecord> = {}): void {
  const from = accountId();
  const user = { ...more, logged_in: id > 0, id };
  const app = { ...QUIET_APP, ...window.LumoraNativeApp, currentUser: () => user };
  window.LumoraNativeApp = app as unknown as NativeApp;
  if (from !== id) emitPageEvent('lmr-account-changed', { from, to: id });
}
