import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SplashAnimation } from '../../kernel/native-plugins';
import { createHomeChrome } from './home-chrome-ready';
import { createNativeSplash } from './splash';

const calls: string[] = [];
const reports: [string, Record<string, unknown>][] = [];
const reasons = (name: string) => reports.filter(([probe]) => probe === name).map(([, { reason }]) => reason);
/**
 * Set only once playSplashGif has been called, so a test must schedule the splash before it
 * answers.
 */
let answerPlay: (animation: SplashAnimation) => void;

function layOutHome(): void {
  document.body.innerHTML = `
    <div id="app"></div><div id="panel-home"></div><div id="home-work-grid"></div><nav id="bottom-nav"></nav>`;
}

beforeEach(() => {
  vi.useFakeTimers();
  calls.length = reports.length = 0;
  const call = (name: string) => async () => void calls.push(name);
  const Splash = {
    show: call('show'),
    hide: async (how: { fadeMs: number }) => void calls.push(`hide ${how.fadeMs}`),
  };
  const LumoraBoot = {
    playSplashGif: () => new Promise<SplashAnimation>(answer => (answerPlay = answer)),
    hideSplashGif: call('stop'),
  };
  window.LumoraBridge = { isNative: () => true, plugins: { Splash, LumoraBoot } };
  window.LumoraCrashLog = {
    accept: (name: string, fields: object) => reports.push([name, { ...fields }]),
  } as never;
  document.body.replaceChildren();
  window.LmrHomeChromeReady = createHomeChrome();
});
afterEach(() => {
  vi.useRealTimers();
  sessionStorage.clear();
  // A Held flag left behind would make the next splash count a skip instead of calling show.
  for (const flag of ['Held', 'SkipShow', 'Closed'] as const) delete window[`__lmrSplash${flag}`];
});

test('the splash stays until the home page is laid out, and goes once', async () => {
  const splash = createNativeSplash();
  splash.scheduleHideSplashWhenHomeReady();
  await vi.advanceTimersByTimeAsync(3000);
  expect(calls).toEqual(['show']);
  layOutHome();
  // Both calls ask for the reveal while the first is still waiting for its paint; only one hide
  // may come of them.
  splash.revealHomeAfterPaint();
  splash.pingHomeReady();
  await vi.advanceTimersByTimeAsync(500);
  expect(calls.filter(name => name.startsWith('hide'))).toEqual(['hide 400']);
  expect(reasons('ota.boot.reveal')).toEqual(['reveal']);

  // The animation answers after the splash has gone, so it must be stopped and not uncovered.
  answerPlay({ splashGifN: 1, splashGifDone: 0, splashGifOn: 1, splashGifAsset: 'a.gif' });
  await vi.advanceTimersByTimeAsync(0);
  expect(calls[calls.length - 1]).toBe('stop');
  expect(reasons('splash.gif')).toEqual(['abort-home']);
});

test('an animation that has begun is uncovered', async () => {
  createNativeSplash().scheduleHideSplashWhenHomeReady();
  answerPlay({ splashGifN: 1, splashGifDone: 0, splashGifOn: 1, splashGifAsset: 'a.gif' });
  await vi.advanceTimersByTimeAsync(0);
  // The system splash goes without a fade to uncover the animation, which is not yet the end of
  // the splash.
  expect(calls).toEqual(['show', 'hide 0']);
});

test.each([
  ['', ['show'], 'timeout'],
  ['lmr_ota_skip_splash', [], 'skip-refresh'],
])('a home page that never comes is shown all the same (%s)', async (mark, shown, reason) => {
  if (mark) sessionStorage.setItem(mark, '1');
  // The page's first script sets it on every start.
  window.__lmrSplashSkipShow = 1;
  createNativeSplash().scheduleHideSplashWhenHomeReady();
  // The first look comes at 0 ms and the 120th, which gives up, at 11,900 ms. So nothing is hidden
  // yet at 11,800, and the next 200 ms bring the timeout.
  await vi.advanceTimersByTimeAsync(11_800);
  expect(calls).toEqual(shown);
  await vi.advanceTimersByTimeAsync(200);
  expect(calls).toContain('hide 400');
  expect(reasons('native-ui.splash')).toEqual([reason]);
  // The mark is used up by one start, so it can't suppress the splash of the next.
  expect(sessionStorage.getItem('lmr_ota_skip_splash')).toBeNull();
});
