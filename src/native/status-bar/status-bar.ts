/** The system's bars: the page is drawn under them, makes room for them and colours their icons. */
import { isNativeBridge, nativePlugin, onNative } from '../../kernel/native-bridge';
import type { Insets } from '../../kernel/native-plugins';
import { oncePageParsed } from '../../kernel/once-page-parsed';
import { pause } from '../../kernel/pause';
import { probe } from '../../kernel/probe';
import { reportFailure } from '../../kernel/report-failure';
import {
  chromeKind,
  chromeMode,
  type IconDecision,
  isLightChrome,
  isLightLayer,
  isVisible,
  liveMode,
  overlayLightIcons,
  topLayer,
  wantDecision,
} from './status-bar-icons';
import { showTopInset, storedTopInset, storeTopInset } from './top-inset';

export interface StatusBar {
  /** What lies under the status bar has changed: the icons follow with the next frame. */
  sync(): void;
  syncNow(): void;
  /** Forgets which icons were set last, so that the next look sets them again. */
  reset(): void;
  /** Somebody else has just set the icons as they are wanted. */
  adoptWant(): void;
  wantDecision(): IconDecision;
  /** Whether the background of the player on the page is light. */
  isLight(): boolean;
  /** True for light icons; null while none were set. */
  lastLightIcons(): boolean | null;
  /** The height of the keyboard in CSS px. */
  imePx(): number;
  overlayLightIcons(): boolean;
  /** Draws the page under the status bar once more, after the system took that back. */
  restoreOverlay(): void;
  /** Waits for the first insets, but not for long. */
  whenInsetsReady(): Promise<unknown>;
  satPx(): number;
}

declare global {
  interface Window {
    LmrStatusBar?: StatusBar;
  }
}

const LOOKUPS = 20;
const LOOKUP_MS = 50;
const INSETS_LIMIT_MS = 1500;
const DEBOUNCE_MS = 60;

const root = document.documentElement;
const plugin = () => nativePlugin('LumoraStatusBar', 'overlay');
const rootBackground = () => getComputedStyle(root).backgroundColor;
const toPx = (value: unknown) => Math.max(0, Number(value) || 0);
const isGiven = (value: unknown) => value !== undefined && value !== null && value !== '';

/** The player holds the layout that it opened with. */
const insetsRest = () =>
  document.body.classList.contains('divine-screen-rotated') ||
  root.classList.contains('lmr-full-player-open');

function reportOverlay(reason: 'no-plug' | 'restore', key: 'start' | 'restore'): void {
  probe('statusbar.overlay', {
    reason,
    key,
    htmlBg: rootBackground(),
    hasPlug: reason === 'restore' ? 1 : 0,
  });
}

function reportTop(reason: 'boot' | 'held' | 'zero', top: number, prev: number): void {
  probe('statusbar.sat', {
    reason,
    key: reason,
    topCss: String(top),
    prev,
    ...(reason === 'boot' && { cache: 1 }),
  });
}

/** White icons over a light page can't be read. */
function reportPaleIcons(): void {
  const reason = 'light-bg-white-icons';
  const layer = topLayer();
  if (layer && isLightLayer(layer)) {
    const id = layer.id || layer.className;
    probe('statusbar.layer', { reason, key: id, id, wantLight: 1 });
  }
  if (!document.body.classList.contains('lmr-full-player-open') || !isLightChrome()) return;
  const mode = chromeMode();
  const liveId = liveMode();
  probe('statusbar.chrome', {
    reason,
    key: mode,
    mode,
    liveId,
    specChrome: chromeKind(liveId || mode),
    immersiveClass: document.body.classList.contains('lmr-native-immersive-bg') ? 1 : 0,
    wantLight: 1,
  });
}

export function createStatusBar(): StatusBar {
  const insets: Insets = { top: storedTopInset(), bottom: 0, ime: 0 };
  /** What the phone has told while the layout was held. */
  let held: Partial<Insets> | undefined;
  let lastLight: boolean | null = null;
  let frame = 0;
  let debounce = 0;
  let markReady = () => {};
  const ready = new Promise<void>(done => {
    markReady = done;
  });

  // Icons

  function applyIcons({ light, why }: IconDecision): void {
    if (light === lastLight) return;
    lastLight = light;
    nativePlugin('LumoraStatusBar', 'setLightIcons')
      ?.setLightIcons({ light })
      .catch(error => reportFailure('statusbar.icons', error));
    probe('statusbar.icons', {
      reason: 'apply',
      key: light ? 'light' : 'dark',
      light: light ? 1 : 0,
      why,
      sat: insets.top,
      htmlBg: rootBackground(),
      topVis: isVisible(document.querySelector('.topbar')) ? 1 : 0,
      msgOpen: document.body.classList.contains('lmr-message-open') ? 1 : 0,
    });
  }

  function syncNow(): void {
    cancelAnimationFrame(frame);
    frame = 0;
    root.classList.toggle('lmr-chrome-light', isLightChrome());
    applyIcons(wantDecision());
    if (held) takeInsets(held);
    if (isNativeBridge() && lastLight) reportPaleIcons();
  }

  function sync(): void {
    frame ||= requestAnimationFrame(syncNow);
  }

  /** Changes come in bursts. */
  function syncSoon(): void {
    clearTimeout(debounce);
    debounce = window.setTimeout(sync, DEBOUNCE_MS);
  }

  // Insets

  function takeTop(top: number): void {
    const prev = insets.top;
    // While bars come and go the system tells of none for a moment.
    if (top === 0 && prev > 0) {
      reportTop('held', top, prev);
      return;
    }
    insets.top = top;
    showTopInset(top);
    if (top > 0) storeTopInset(top);
    else if (isNativeBridge()) reportTop('zero', top, prev);
  }

  function takeInsets(news: Partial<Insets> | undefined): void {
    if (typeof news?.top !== 'number') return;
    const told = { ...held, ...news };
    held = insetsRest() ? told : undefined;
    if (held) return;
    takeTop(toPx(told.top));
    if (isGiven(told.bottom)) {
      insets.bottom = toPx(told.bottom);
      root.style.setProperty('--lmr-sab', `${insets.bottom}px`);
    }
    if (!isGiven(told.ime)) return;
    insets.ime = toPx(told.ime);
    window.__lmrApplyComposerLift?.('ime');
    window.LmrMomentsDoor!.part<() => void>('moments.composer')?.();
  }

  /** Draws the page under the bars, and looks at the icons anew, since the system may have changed them. */
  async function enterOverlay(): Promise<void> {
    takeInsets(await plugin()?.overlay());
    lastLight = null;
    syncNow();
  }

  function restoreOverlay(): void {
    if (!plugin()) {
      reportOverlay('no-plug', 'restore');
      return;
    }
    enterOverlay().then(
      () => reportOverlay('restore', 'restore'),
      () => {},
    );
  }

  function watch(): void {
    onNative('LumoraStatusBar', 'insets', told => {
      takeInsets(told);
      syncSoon();
    });
    new MutationObserver(syncSoon).observe(document.body, {
      attributeFilter: ['class', 'data-background-mode'],
    });
    window.addEventListener('resize', syncSoon);
    window.addEventListener('themechange', syncSoon);
    window.addEventListener('pageshow', restoreOverlay);
    document.addEventListener('visibilitychange', () => {
      if (!document.hidden) restoreOverlay();
    });
    document.addEventListener(
      'load',
      ({ target }) => {
        if (target instanceof Element && target.matches('.full-player-bg-img')) syncSoon();
      },
      true,
    );
  }

  async function findPlugin(): Promise<boolean> {
    if (plugin()) return true;
    reportOverlay('no-plug', 'start');
    for (let tries = 1; tries < LOOKUPS; tries++) {
      await pause(LOOKUP_MS);
      if (plugin()) return true;
    }
    return false;
  }

  async function start(): Promise<void> {
    if (insets.top > 0) {
      markReady();
      reportTop('boot', insets.top, insets.top);
    }
    if (await findPlugin()) {
      watch();
      await enterOverlay().catch(syncNow);
    }
    markReady();
  }

  if (insets.top > 0) showTopInset(insets.top);
  if (isNativeBridge()) oncePageParsed(start);
  else markReady();

  return {
    sync,
    syncNow,
    reset() {
      lastLight = null;
    },
    adoptWant() {
      lastLight = wantDecision().light;
    },
    wantDecision,
    isLight: isLightChrome,
    lastLightIcons: () => lastLight,
    imePx: () => insets.ime,
    overlayLightIcons,
    restoreOverlay,
    whenInsetsReady: () => Promise.race([ready, pause(INSETS_LIMIT_MS)]),
    satPx: () => insets.top,
  };
}

export function installStatusBar(): void {
  window.LmrStatusBar = createStatusBar();
  window.LmrShellDoor!.register('shell.statusBar', window.LmrStatusBar);
}
