/*
 * Tests the bridge between the page and the phone's screen: when it attaches, what it does without
 * a screen, and what becomes of calls made too early. The screen's script, the shell's version and
 * the server's minimum are stubbed globals, set before the calls that depend on them. Timers are
 * faked where the bridge has to wait, and everything is restored after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { installPlayerBridge } from './player-bridge';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const asks = (min_shell_code: unknown) => async () => ({ min_shell_code });

// One case refuses the screen: a known code of 23 against a minimum that reads as 24. Where either
// number is unknown, or the server fails or stays silent, the screen is attached all the same.
test.each([
  ['a new enough shell', 24, asks('24'), true],
  ['an older shell', 23, asks('24 or later'), false],
  ['a shell that tells no code', 0, asks(24), true],
  ['a minimum that is rubbish', 23, asks('soon'), true],
  ['a server that fails', 23, () => Promise.reject(new Error('HTTP 500')), true],
  ['a server that never answers', 23, () => new Promise(() => {}), true],
])('%s: the screen is attached or not', async (_, installed, fetchJson, isAttached) => {
  vi.useFakeTimers();
  // Without an idle callback the waiting has to go through timers, which the test can run.
  vi.stubGlobal('requestIdleCallback', undefined);
  const api = { enterNativeSurface: async () => true, setNativeActionChrome: vi.fn() };
  const offerOrAutoApk = vi.fn();
  vi.stubGlobal('LmrNativeConfig', { isNative: () => true });
  vi.stubGlobal('LmrNativeBootstrap', { fetchJson });
  vi.stubGlobal('LmrNativeApk', { getInstalledVersionCode: async () => installed, offerOrAutoApk });
  vi.stubGlobal('LumoraNativePlayer', { attach: () => api });
  installPlayerBridge();
  const bridge = window.LmrNativePlayerBridge!;
  bridge.bindAfterShell();
  // Called before there is a screen, so the value must be kept. The last line checks that it is
  // handed over once after attaching, and not at all when the shell is refused.
  bridge.setNativeActionChrome({ favorited: true });
  expect(await bridge.enterNativeSurface('color')).toBe(false);

  // Lets every wait run out, which also settles the case whose server never answers.
  await vi.runAllTimersAsync();
  expect(await bridge.enterNativeSurface('color')).toBe(isAttached);
  expect(offerOrAutoApk).toHaveBeenCalledTimes(isAttached ? 0 : 1);
  expect(api.setNativeActionChrome.mock.calls).toEqual(isAttached ? [[{ favorited: true }]] : []);
});

function withoutScreen() {
  vi.stubGlobal('LmrNativeConfig', { isNative: () => true });
  installPlayerBridge();
  return window.LmrNativePlayerBridge!;
}

test("without a screen a sheet opens all the same, and the web player hears that a work's text is whole", () => {
  const bridge = withoutScreen();
  const open = vi.fn();
  const track = { id: 1, _lmrLyricsLoaded: true };
  bridge.openNativeWebSheet(open);
  bridge.updateNativePlayerUi(track);
  expect(open).toHaveBeenCalledOnce();
  expect(track).toMatchObject({ lyricSourcesReady: 1 });
});

test.each([true, false])(
  'a script that comes late opens the screen only for an open player: %s',
  async isOpen => {
    const bridge = withoutScreen();
    // Left unawaited on purpose: the request is still pending when the script appears below, and
    // the player's state at that moment decides its result.
    const entering = bridge.enterNativeSurface('color');
    vi.stubGlobal('LmrFullPlayerView', { active: { isOpen: () => isOpen } });
    vi.stubGlobal('LumoraNativePlayer', {
      attach: () => ({
        enterNativeSurface: async () => true,
        setNativeActionChrome() {},
        prepareNativePlayerOpen() {},
      }),
    });
    bridge.prepareNativePlayerOpen();
    expect(await entering).toBe(isOpen);
  },
);
