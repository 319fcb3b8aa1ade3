/**
 * The splash of a start in the shell. It stays until the page's frame is laid out, so the first
 * thing that the user sees of the app is the app, and never waits for the feed.
 */
import { isNativeApp, nativePlugin } from '../../kernel/native-bridge';
import { painted } from '../../kernel/painted';
import { pause } from '../../kernel/pause';
import { scheduleProfileRefreshEnter } from './profile-refresh-enter';
import { playAnimation, stopAnimation } from './splash-animation';
import { scheduleAnimationDownload } from './splash-disk';
import { bootPlugin, createSplashFacts, type HideOrigin, homeReady } from './splash-facts';
import { reportReveal, reportSettled } from './splash-reports';
import { watchUntilHomeShows } from './splash-scheduler';

export interface NativeSplash {
  scheduleHideSplashWhenHomeReady(): void;
  /** Hides the splash after the next paint, if the home page's frame is laid out. */
  revealHomeAfterPaint(): void;
  /** A part of the first screen has settled. */
  pingHomeReady(): void;
  hideNativeSplash(origin?: HideOrigin): void;
  scheduleProfileRefreshEnter(): void;
}

declare global {
  interface Window {
    /** How often this page showed the system splash. */
    __lmrSplashPluginN?: number;
  }
}

const PAINT_MS = 100;
const FADE_MS = 400;
const SETTLE_MS = 80;

function measureTopBar(): void {
  const height = document.querySelector<HTMLElement>('.topbar')?.offsetHeight;
  if (height) document.documentElement.style.setProperty('--lmr-topbar-height', `${height}px`);
}

/** The home page loads ahead while the splash still covers it. */
function prefetchFeed(): void {
  try {
    window.LmrHomeShell?.prefetchMore?.();
  } catch {
    // It hasn't started yet.
  }
}

export function createNativeSplash(): NativeSplash {
  const facts = createSplashFacts();
  let scheduled = false;
  let revealing = false;

  function show(): void {
    if (facts.hidden) return;
    facts.showN++;
    facts.shownAt ||= Date.now();
    if (window.__lmrSplashHeld) facts.skipN++;
    else {
      window.__lmrSplashHeld = 1;
      window.__lmrSplashPluginN = (window.__lmrSplashPluginN ?? 0) + 1;
      nativePlugin('Splash', 'show')
        ?.show({ autoHide: false, fadeMs: 0 })
        .catch(() => {});
    }
    void playAnimation(facts);
  }

  async function fadeOut(): Promise<void> {
    await nativePlugin('Splash', 'hide')
      ?.hide({ fadeMs: FADE_MS })
      .catch(() => {});
    // The system splash puts the status bar back into its own place.
    window.LmrStatusBar?.restoreOverlay();
  }

  function hideNativeSplash(origin: HideOrigin = 'hide'): void {
    if (facts.hidden) return;
    facts.hidden = true;
    facts.hideFrom ||= origin;
    window.__lmrSplashClosed = 1;
    void fadeOut();
    bootPlugin('hideSplashGif')
      ?.hideSplashGif()
      .catch(() => {});
    void reportReveal(facts);
    scheduleAnimationDownload();
  }

  async function reveal(): Promise<void> {
    revealing = true;
    await Promise.all([pause(PAINT_MS), window.LmrStatusBar?.whenInsetsReady()]);
    measureTopBar();
    await painted();
    if (facts.hidden) return;
    hideNativeSplash('reveal');
    await window.LmrNativeApk?.getInstalledAppInfo();
    await pause(SETTLE_MS);
    await reportSettled(facts);
  }

  function revealHomeAfterPaint(): void {
    if (facts.hidden || !isNativeApp() || !homeReady()) return;
    prefetchFeed();
    void stopAnimation(facts);
    if (!revealing) void reveal();
  }

  window.addEventListener('pageshow', () => facts.pageShowN++);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) facts.visHidN++;
  });

  return {
    scheduleHideSplashWhenHomeReady() {
      if (scheduled || !isNativeApp()) return;
      scheduled = true;
      watchUntilHomeShows(facts, { show, reveal: revealHomeAfterPaint, hide: hideNativeSplash });
    },
    revealHomeAfterPaint,
    pingHomeReady: revealHomeAfterPaint,
    hideNativeSplash,
    scheduleProfileRefreshEnter,
  };
}
