import { vi } from 'vitest';
import { type Answer, fakeServer, type SentRequest } from '../../test/fake-server';
import { QUIET_APP } from '../../test/quiet-app';
import { installServerSession } from '../native/account/server-session';
import { fetchJson } from '../native/account/user-bootstrap';
import { installNativeConfig } from '../native/native-config';
import { installLibrary } from './library';
import { installOfflineStore } from './offline-store';
import { installSyncEngine } from './sync-engine';
import { installUserWorks } from './user-works';
import { installWorkListPaging } from './work-list-paging';

/** Who uses the phone from now on; 0 for a guest. */
export function signIn(id: number): void {
  const user = { logged_in: id > 0, id };
  window.LumoraNativeApp = {
    ...QUIET_APP,
    currentUser: () => user,
    isNative: () => false,
    apiBase: () => '/lumora',
    syncApiBase: () => '/lumora/sync/api',
    fetchJson,
  } as never;
}

/** A phone with the library of member 1 and nothing in it. */
export function setUpLibrary(routes: Record<string, (sent: SentRequest) => Answer | Promise<Answer>>) {
  localStorage.clear();
  installNativeConfig();
  installServerSession();
  installOfflineStore();
  installSyncEngine();
  installUserWorks();
  installWorkListPaging();
  installLibrary();
  signIn(1);
  return fakeServer(routes);
}

/** Timers that wait for the test instead of the clock. */
export function holdTimers(): { ms: number; run(): void }[] {
  const held: { ms: number; run(): void }[] = [];
  vi.spyOn(window, 'setTimeout').mockImplementation(((run: () => void, ms = 0) =>
    held.push({ ms, run })) as never);
  return held;
}
