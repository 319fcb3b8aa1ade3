/*
 * Checks that the copies of the user on window follow the published record, not the page. The boot
 * data names user 5 throughout: a guest record has to overwrite that with 0, while an unknown
 * record has to leave it standing.
 */
import { beforeEach, expect, test } from 'vitest';
import type { NativeApp } from '../native-app';
import { installNativeConfig } from '../native-config';
import { currentUser, guestRecord, publishBootstrap, unknownRecord } from './user-record';
import { installViewerContext } from './viewer-context';

beforeEach(() => {
  localStorage.clear();
  window.LMR_BOOTSTRAP = undefined;
  window.LMR_SERVER_BOOT = { isLoggedIn: true, userId: 5, nickname: '听雨', level: '站长' };
  window.LumoraNativeApp = { currentUser } as NativeApp;
  installNativeConfig();
});

test.each([
  ['a guest, whatever the page was made for', guestRecord, 0, false],
  ['the user of the page, while the server is silent', unknownRecord, 5, true],
])('%s', (_name, record, id, isOwner) => {
  installViewerContext();
  publishBootstrap(record());
  // Older pages read the copies without asking first.
  expect([window.userId, window.LMR_SERVER_BOOT!.userId]).toEqual([id, id]);
  expect(window.ViewerInfo).toMatchObject({ id, isOwner, isLoggedIn: id > 0 });
  expect(document.documentElement.classList.contains('lmr-logged-in')).toBe(id > 0);
  // Asked last, since getUserId publishes anew and would hide a stale userId from the checks
  // above.
  expect(window.UserHeader!.getUserId()).toBe(id);
});
