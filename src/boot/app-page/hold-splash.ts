import { isNativeApp, nativePlugin } from '../../kernel/native-bridge';
import { leaveBrokenCopy } from '../../updates/failed-start';
import { watchStart } from './watch-start';

declare global {
  interface Window {
    /** 1: the system splash is up, so nobody shows it a second time. */
    __lmrSplashHeld?: 1;
    /** 1: the page's first script found it up. */
    __lmrSplashInline?: 1;
    /** 1: this page shows no splash of its own. */
    __lmrSplashSkipShow?: 1;
    /** 1: the splash of this page is gone. */
    __lmrSplashClosed?: 1;
  }
}

const RETRY_MS = 50;
const RETRIES = 40;
/** From the page's first script on, so beyond the patience of `splash-scheduler.ts`, which also reports. */
const LAST_LIMIT_MS = 15_000;

/** The splash that was up before the page stays up: showing it again would uncover the page for a moment. */
function holdOnce(): boolean {
  if (!isNativeApp() || !nativePlugin('Splash', 'show')) return false;
  if (window.__lmrSplashClosed || window.__lmrSplashInline) return true;
  window.__lmrSplashHeld = 1;
  window.__lmrSplashInline = 1;
  window.__lmrSplashSkipShow = 1;
  return true;
}

/** Whatever goes wrong on the page, even a script that doesn't load: the user gets to see it. */
function uncover(): void {
  if (!window.LumoraNativeApp && leaveBrokenCopy()) return;
  if (!isNativeApp() || window.__lmrSplashClosed) return;
  if (window.LmrNativeSplash?.hideNativeSplash) window.LmrNativeSplash.hideNativeSplash('timeout');
  else void nativePlugin('Splash', 'hide')?.hide({ fadeMs: 400 });
}

function hold(tries: number): void {
  if (!holdOnce() && tries < RETRIES) setTimeout(hold, RETRY_MS, tries + 1);
}

export function holdSplash(): void {
  hold(0);
  setTimeout(uncover, LAST_LIMIT_MS);
  watchStart();
}
