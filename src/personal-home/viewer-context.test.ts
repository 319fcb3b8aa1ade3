/*
 * Checks who counts as the viewer when the page's boot data and the server's record disagree. The
 * page names a signed-in owner in both rows, so the record alone decides the outcome.
 */
import { beforeEach, expect, test } from 'vitest';
import { installViewerContext } from './viewer-context';

const page = { isLoggedIn: true, userId: 5, nickname: '听雨', level: '站长' };

beforeEach(() => {
  // Without the app's own user, the id can come from the page only.
  window.LMR_SERVER_BOOT = page;
  delete window.LumoraNativeApp;
});

test.each([
  ['a guest, whatever the page was made for', { success: true, user: { logged_in: false } }, 0, false],
  [
    'the user of the page, while the server is silent',
    { unknown: true, user: { logged_in: false } },
    5,
    true,
  ],
])('%s', (_name, record, id, isOwner) => {
  window.LMR_BOOTSTRAP = record as Window['LMR_BOOTSTRAP'];
  installViewerContext();
  expect(window.UserHeader!.getUserId()).toBe(id);
  expect(window.ViewerInfo).toMatchObject({ id, isOwner, isLoggedIn: id > 0 });
  expect(document.documentElement.classList.contains('lmr-logged-in')).toBe(id > 0);
});
