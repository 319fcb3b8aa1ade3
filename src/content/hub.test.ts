/*
 * Tests parts of the hub one at a time, each built on a partial Hub that has just the members its
 * calls read. The phone app, the audio cache and the crash log are stubbed on window, while
 * storage and page timing are spied on. Several tests count calls cumulatively, so their steps
 * build on one another and can't be reordered. Spies and clocks are put back before each test, and
 * a global made with `stubGlobal` is removed by the test that made it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { mountMarkup } from '../../test/page';
import { QUIET_APP } from '../../test/quiet-app';
import { toast } from '../kernel/toast';
import { guestRules } from './guest-rules';
import { followAccount } from './hub-bindings';
import { type Hub, startingState } from './hub-box';
import { offlineDownload } from './offline-download';
import { absMaybe, isPlaceholderAva, pageOpeners } from './page-openers';
import { profileHeader } from './profile-header';
import { playProgress } from './progress-glue';
import { bindToasts } from './toast-listener';

const KEY = 'lumora_play_progress_v1';
/**
 * Reads an empty map when nothing has been written yet.
 */
const stored = () => JSON.parse(localStorage.getItem(KEY) ?? '{}');

beforeEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('a position is kept every three seconds, at a jump and for another work', async () => {
  // Only Date is faked, and nothing moves it on. All steps fall into one instant, so they differ
  // in work and position alone, and the awaits below still settle.
  vi.useFakeTimers({ toFake: ['Date'] });
  const { saveProgress, loadProgress } = playProgress();
  const saves = vi.spyOn(Storage.prototype, 'setItem');
  // The last number is the total of writes so far. 12.9 is 2.9 s past the kept 10, so the total
  // stays 1; 13 is exactly 3 s past it and writes. 5 is a jump back, and 5.5 is near it but
  // belongs to another work.
  const steps: [id: number, seconds: number, saved: number][] = [
    [7, 10, 1],
    [7, 12.9, 1],
    [7, 13, 2],
    [7, 5, 3],
    [8, 5.5, 4],
  ];
  for (const [id, seconds, saved] of steps) {
    saveProgress(id, seconds);
    expect(saves).toHaveBeenCalledTimes(saved);
  }
  // Work 7 has its last jump and not its furthest place; work 9 was never saved and gives 0.
  expect([await loadProgress(7), await loadProgress(8), await loadProgress(9)]).toEqual([5, 5.5, 0]);
});

test('an unreadable map of positions is begun anew', () => {
  localStorage.setItem(KEY, '{broken');
  playProgress().saveProgress(7, 10);
  expect(stored()[7].t).toBe(10);
});

test.each([
  ['a guest and a work', false, { id: 1 }, true],
  ["a guest and a member's reading", false, { id: 1, share_id: 3 }, false],
  ['a member and a work', true, { id: 1 }, false],
])('%s', (_name, logged_in, work, mustLogin) => {
  window.LumoraNativeApp = {
    ...QUIET_APP,
    // A guest gets the id 0 and a member the id 1.
    currentUser: () => ({ logged_in, id: Number(logged_in) }),
  } as unknown as Window['LumoraNativeApp'];
  expect(guestRules({} as Hub).guestMustLogin(work)).toBe(mustLogin);
});

test('a sign-out that the server confirms late leaves alone who has signed in since', () => {
  let logged_in = true;
  window.LumoraNativeApp = {
    ...QUIET_APP,
    // Reads the variable at each call, so changing `logged_in` is enough to change the user.
    currentUser: () => ({ logged_in, id: Number(logged_in) }),
  } as unknown as Window['LumoraNativeApp'];
  const paintLoggedOutProfile = vi.fn();
  followAccount({ paintLoggedOutProfile } as Partial<Hub> as Hub);
  for (const isIn of [true, false]) {
    // The account changes before the event is sent, because a plain Event carries no word of who
    // is signed in.
    logged_in = isIn;
    document.dispatchEvent(new Event('lumora-auth-changed'));
    expect(paintLoggedOutProfile).toHaveBeenCalledTimes(isIn ? 0 : 1);
  }
});

test('the sign-in closes once a guest has become a member, not while a member signs in as another', () => {
  const closeLogin = vi.fn();
  const { applyProfileView } = profileHeader({ closeLogin, state: startingState() } as Partial<Hub> as Hub);
  // One instance takes all five steps, as it has to know what the previous one was. The repeated
  // true stands for one member following another and adds no closing.
  const closings = [false, true, true, false, true].map(isMember => {
    applyProfileView(isMember);
    return closeLogin.mock.calls.length;
  });
  expect(closings).toEqual([0, 1, 1, 1, 2]);
});

test.each([
  ['the page loads anew', 'reload', false, '已退出'],
  ['the user comes back to it later', 'back_forward', false, ''],
  ['the user comes back to it as it was, and loads it anew later', 'reload', true, ''],
])('what was being said is heard again when %s: %s', (_when, type, persisted, heard) => {
  vi.spyOn(performance, 'getEntriesByType').mockReturnValue([{ type } as PerformanceNavigationTiming]);
  // Stands for a page start: a fresh, empty toast line, so any text in it was put there by
  // `bindToasts`.
  const load = () => {
    document.body.innerHTML = '<div id="toast" hidden></div>';
    bindToasts();
    return document.getElementById('toast')!.textContent;
  };
  load();
  toast('已退出');
  // `persisted` means that the browser keeps the page as it is for a return, so it isn't being
  // loaded anew.
  window.dispatchEvent(new PageTransitionEvent('pagehide', { persisted }));
  // The second load must be silent in every case: a sentence is repeated once at most.
  expect([load(), load()]).toEqual([heard, '']);
  vi.restoreAllMocks();
});

test('pictures named "0" are none', () => {
  const none = ['', '0', './0.jpg', '/0.PNG', '0.webp?x=1', 'https://a.example/0.jpeg'];
  // What is left over is what was wrongly taken for a picture, so a failure names the paths.
  expect(none.filter(path => !isPlaceholderAva(path))).toEqual([]);
  // "0a.jpg" begins with a 0 but isn't named just that, so it counts as a picture.
  expect(['./img/a.jpg', 'img/a.jpg', '/avatar/0a.jpg', 'https://a.example/b.jpg'].map(absMaybe)).toEqual([
    `${location.origin}/img/a.jpg`,
    `${location.origin}/img/a.jpg`,
    `${location.origin}/avatar/0a.jpg`,
    'https://a.example/b.jpg',
  ]);
});

test('a genre or an author without an id opens nothing', () => {
  const accept = vi.fn();
  vi.stubGlobal('LumoraCrashLog', { accept });
  const openers = pageOpeners({} as Hub);
  // An id of 0 counts as missing even though the genre has a name.
  openers.openCategoryList({ id: 0, name: '诗' });
  openers.openAuthorList(null);
  expect(accept.mock.calls.map(([, { reason }]) => reason)).toEqual(['no-id', 'no-id']);
  vi.unstubAllGlobals();
});

test('a download that ends takes no other row from under the finger', async () => {
  const host = await mountMarkup('profile/playback.html');
  // The stub hands out this very array, so adding to it below changes what the next refresh lists.
  const kept = [{ work_id: '7', title: '春晓' }];
  const removeTrack = vi.fn(async () => {});
  vi.stubGlobal('LumoraAudioCache', { listCached: async () => kept, getWifiOnly: () => false, removeTrack });
  const { refreshOfflinePanel } = offlineDownload({ player: {} } as Hub);
  await refreshOfflinePanel();
  const pressed = host.querySelector<HTMLElement>('.offline-cache-item button')!;
  // The new work goes in front and has the same title, so the rows can be told apart by id alone.
  kept.unshift({ work_id: '3', title: '春晓' });
  await refreshOfflinePanel();
  expect(host.querySelectorAll('.offline-cache-item')).toHaveLength(2);
  expect(pressed.isConnected).toBe(true);
  pressed.click();
  // Once, and with the old id: the kept row still has its own listener, and just one.
  expect(removeTrack).toHaveBeenCalledExactlyOnceWith('7');
  vi.unstubAllGlobals();
});

test('two taps on download make one transfer', async () => {
  // `isCached` goes on answering false, so a second run of its own would reach `downloadTrack`
  // too.
  const downloadTrack = vi.fn(async () => {});
  vi.stubGlobal('LumoraAudioCache', { isCached: async () => false, downloadTrack });
  const { downloadCurrentTrack } = offlineDownload({ player: { track: { id: 7 } } } as Hub);
  await Promise.all([downloadCurrentTrack(), downloadCurrentTrack()]);
  expect(downloadTrack).toHaveBeenCalledOnce();
  vi.unstubAllGlobals();
});
