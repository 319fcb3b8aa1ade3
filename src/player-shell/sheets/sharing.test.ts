/*
 * Sends shares and an audio export through a faked `fetch` and checks what leaves the page or
 * reaches the user. The app, the login and the crash log are plain objects put on `window`. In the
 * sharing test toasts and the login go to the same mock, so their order is checked as well as
 * their content.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { setUser } from '../../../test/become-user';
import { QUIET_APP } from '../../../test/quiet-app';
import type { PageState } from '../full/page-state';
import { exportAudio } from './audio-export';
import { shareToMoments } from './share-to-moments';

const LumoraNativeApp = { ...QUIET_APP, nativeRequestHeaders: () => ({ 'X-Lumora-App': '1' }) };

// This gives back the real `fetch`. What `Object.assign` put on `window` stays, so each test sets
// the globals it needs.
afterEach(() => {
  vi.restoreAllMocks();
});

// The two rows with 500 differ only in their JSON, and one counts as success: the status doesn't
// decide. The 401 leads to the login by the word 登录 in its error.
test.each([
  [401, '{"error":"请先登录"}', 'login', 'guest'],
  [429, '{"error":"发得太快了"}', '发得太快了', 'fail'],
  [500, '{"success":true}', '已发到动态', 'ok'],
  [500, '{"error":"SQLSTATE[HY000]"}', '发布失败', 'fail'],
  [502, '<html>', '发布失败', 'bad-json'],
])('publishing answered with %i %s shows %s', async (status, body, shown, reason) => {
  const show = vi.fn();
  const accept = vi.fn();
  const UserHeader = { showLoginModal: () => show('login') };
  Object.assign(window, { LumoraNativeApp, UserHeader, lmrAbsApi: String, LumoraCrashLog: { accept } });
  // Without a user `shareToMoments` would stop at the login and never send.
  setUser(1);
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response(body, { status }));
  await shareToMoments(7, show);
  expect(show.mock.calls).toEqual([['正在发到动态…'], [shown]]);
  expect(accept).toHaveBeenCalledExactlyOnceWith('share.square', expect.objectContaining({ reason }));
});

test('a host of others gets a plain request for the audio', async () => {
  const url = 'https://sounds.example/7.mp3';
  Object.assign(window, { LumoraNativeApp, LumoraAudioAccess: { resolveTrackUrl: async () => url } });
  const asked = vi.spyOn(window, 'fetch').mockResolvedValue(new Response('', { status: 404 }));
  const core = { getPlaybackSource: () => 'work' };
  await exportAudio({ core, onToast() {} } as unknown as PageState, { id: 7 }, 'save');
  // With `omit` no cookies go to the other host.
  expect(asked).toHaveBeenCalledExactlyOnceWith(url, { credentials: 'omit' });
});
