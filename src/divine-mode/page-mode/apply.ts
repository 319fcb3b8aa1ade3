/** Switches the page into divine mode: the black ground at once, then font, plugins and observers. */
import { oncePageParsed } from '../../kernel/once-page-parsed';
import { probe } from '../../kernel/probe';
import { readText, writeJson, writeText } from '../../kernel/storage/storage';
import { DIVINE_MODE } from '../constants';
import { bodyHas, isDivine } from '../page-marks';
import { putStyle } from '../style-element';
import { dressModeToggle, paintBlack, STORED_MODE, startsDivine } from './early-look';
import { all, force, later, type PageManager, unset } from './page-manager';
import { FIRST_SELECTION, presentMode, SELECTIONS_KEY, startContext } from './plugin-start';

const { COLOR, DELAY, MODE_NAME } = DIVINE_MODE;
const FONTS = ['/fonts/zhuokai.ttf', '/fonts/dakai.ttf'];
const RANGES = 'U+0000-00FF, U+2000-206F, U+3000-303F, U+3400-4DBF, U+4E00-9FFF, U+F900-FAFF, U+FF00-FFEF';
/** The page may still be finding out the poem's form. */
const FORM_WAIT_MS = 500;
const ACTIVATION_MS = 200;
const OBSERVER_WAIT_MS = 150;
const FADE_POLL_MS = 100;

const first = (selector: string) => document.querySelector<HTMLElement>(selector);
/**
 * The long portrait layout's own button goes first; the one with the id serves when that layout
 * isn't showing.
 */
const miniPlay = () => first('.portrait-long-mode.long-mode .mini-play-btn') ?? first('#mini-play-btn');

function pickFont(manager: PageManager): void {
  // Both fonts are equally likely, and the choice is made again each time the mode is applied.
  manager.randomFont = window.resolveZanferAsset!(FONTS[Math.floor(Math.random() * FONTS.length)]);
  manager.fontStyle = putStyle(
    'divine-font-style',
    `@font-face { font-family: RandomFont; font-display: swap; unicode-range: ${RANGES};
      src: url(${JSON.stringify(manager.randomFont)}) format("truetype") }`,
  );
}

/**
 * Clears away what the other looks left before it whitens. The observer is cut off first, so that
 * it doesn't react to the changes made below.
 */
function whitenChrome(manager: PageManager): void {
  manager.backgroundProtectionObserver?.disconnect();
  manager.imageModeStyle?.remove();
  manager.colorModeUiStyle?.remove();
  manager.imageModeStyle = manager.colorModeUiStyle = null;
  for (const text of all('.progress-time, .title-container')) text.style.color = 'white';
  first('.title-container')?.style.setProperty('-webkit-text-stroke', '0.5px black');
  unset(first('.header'), 'background-color');
  for (const sign of all(
    ':is(.jiaohu-container, .controls, #play-btn, #mini-play-btn, .mini-play-btn) img, .favorite-btn',
  )) {
    unset(sign, 'filter');
  }
  miniPlay()?.style.setProperty('background', COLOR.MINI_PLAY_BG);
  const links = document.querySelectorAll<HTMLImageElement & { originalSrc?: string }>(
    ':is(#home-link, a[href="profile.php"]) img',
  );
  // Pictures without a remembered source keep the one they have.
  for (const picture of links) if (picture.originalSrc) picture.src = picture.originalSrc;
  dressModeToggle();
}

/** The page calls its updater many times for each line, so only lines that still need it are wrapped. */
function hookLyricUpdates(manager: PageManager): void {
  const update = window.updateCurrentLyrics;
  // The flag sits on the window, so the updater is wrapped once however often the mode is applied.
  // If the page has no updater yet, the flag stays unset and a later application can still hook
  // it.
  if (!update || window.__updateCurrentLyricsHooked) return;
  window.__updateCurrentLyricsHooked = true;
  window.updateCurrentLyrics = function (this: unknown, ...given) {
    // The page's update runs first, so the restyling below works on the line it has just marked.
    // Receiver, arguments and result are passed through, so callers notice no difference.
    const result = update.apply(this, given);
    // During the start this is skipped; the processModeChanges() call at the end of activation
    // catches up.
    if (isDivine() && !manager._isActivating) {
      if (bodyHas('fullscreen-mode')) manager.ensureFullscreenModeStyles();
      manager.restoreNormalModeStyles();
    }
    return result;
  };
}

export function applyDivineModeFull(manager?: PageManager): void {
  if (!manager) return probe('divine.apply', { reason: 'no-ctx' });
  paintBlack();
  window.addDivineModeEarlyStyles!();
  pickFont(manager);
  whitenChrome(manager);
  // Asked before the first selection is written, since afterwards the key would be filled in
  // either case and a real choice couldn't be told from the default.
  const hasChosen = readText(SELECTIONS_KEY) !== '';
  if (!hasChosen) writeJson(SELECTIONS_KEY, FIRST_SELECTION);
  manager.activatePluginsWithRetry(
    manager.PluginManager,
    startContext(manager),
    manager.loadPluginSelections(),
    hasChosen,
  );
  hookLyricUpdates(manager);
  manager.applyDivineSubtitleStyles();
  manager.wrapCharactersForWave();
  // The wait is shorter than ACTIVATION_MS, so the observer is set up at about 150 ms, while
  // _isActivating still holds until about 200 ms.
  later(manager, 'lyricObserverStart', OBSERVER_WAIT_MS, () => manager.setupUnifiedLyricObserver());
  manager.setupUnifiedModeObserver();
  manager.setupEarlyFadeOutByTimecode();
  manager.setupContainerCleanup();
  manager.setupTrackChangeListener();
}

export const applyMethods = {
  init(this: PageManager): void {
    // A page can switch the automatic start off; then not even the track listener is set up here.
    if (window.LmrPlayerWebDoor!.part('web.autoInitOff') === true) return;
    oncePageParsed(() => {
      this.setupTrackChangeListener();
      if (startsDivine()) later(this, 'activation', DELAY.WRAP_CHAR, () => this.applyDivineMode());
    });
  },

  applyDivineMode(this: PageManager): void {
    // A second call during the start is dropped. With the poem's form known the start lasts about
    // 200 ms; without it, 500 ms of waiting come first, so about 700 ms.
    if (this._isActivating) return;
    // Read before the stored mode and the body's mark are overwritten below; later it would only
    // find divine mode itself.
    this._previousMode = presentMode();
    this._isActivating = true;
    writeText(STORED_MODE, MODE_NAME);
    this.applyDivineModeBaseStyles();
    const applyAll = () => {
      later(this, 'activation', ACTIVATION_MS, () => {
        // Both flags fall before processModeChanges() runs, because wrapping and the lyric hook
        // hold back while they are set.
        this._isActivating = this._hasInitialWrapped = false;
        this._isActivated = true;
        // The observers have held back meanwhile: a line or a layout that came since is seen to now.
        this.processModeChanges();
      });
      this.applyDivineModeFull();
    };
    if (window.detectedPoetryForm) applyAll();
    else later(this, 'activation', FORM_WAIT_MS, applyAll);
  },

  // Comes ahead of the wait for the poem's form, so the page is black during that time. The old
  // lyric observer is stopped here and set up again by the full application.
  applyDivineModeBaseStyles(this: PageManager): void {
    this.unifiedLyricObserver?.disconnect();
    this.cleanupLyricObserverTimers();
    paintBlack();
    miniPlay()?.style.setProperty('background', COLOR.MINI_PLAY_BG);
  },

  applyDivineModeFull(this: PageManager): void {
    applyDivineModeFull(this);
  },

  /** Divine mode needs the page to mark one line at a time. */
  enableHighlightMode(this: PageManager): void {
    if (!window.applyLyricDisplayMode) return;
    // Only the first value is kept. On a second activation the current mode is already
    // "highlight", and storing that would lose the page's own setting.
    window._originalLyricDisplayMode ??= window.lyricDisplayMode ?? 'scroll';
    window.lyricDisplayMode = 'highlight';
    later(this, 'highlightMode', DELAY.APPLY_STYLES, () => {
      // Read before the page applies its display mode, so the choice below goes by the layout that
      // stood before that call.
      const isLong = window.isLongMode;
      window.applyLyricDisplayMode?.();
      if (isLong) return;
      for (const list of [this.getLyricContent(), this.getLongLyricsContainer()])
        force(list, { display: 'none' });
    });
  },

  // The old sheet is removed before the plugin is asked for. The callback puts in the fixed sheet,
  // and injectStylesFallback() keeps it in divineModeStyle, where the next removal finds it.
  applyDivineSubtitleStyles(this: PageManager): void {
    this.enableHighlightMode();
    this.removeOldDivineStyles();
    this.activatePluginWithRetry(this.PluginManager, 'char-animation-style', {}, () =>
      this.injectStylesFallback(),
    );
  },

  setupEarlyFadeOutByTimecode(this: PageManager): void {
    const audio = document.querySelector('audio');
    // The handler is made once and kept, because removeEventListener only finds the very same
    // function. Clearing the interval and the listener first means repeated calls never leave two
    // checks running.
    const check = (this.earlyFadeOutTimeupdateHandler ??= () => this.checkAndTriggerEarlyFadeOut());
    this.clearTimer('earlyFadeOutInterval');
    audio?.removeEventListener('timeupdate', check);
    // Without an audio element, or with the app's native engine playing, time updates can't be
    // relied on here, so the check is polled every 100 ms instead.
    if (audio && !window.LumoraNativeApp?.isNativeEngineFlagOn?.())
      audio.addEventListener('timeupdate', check);
    else this.setTimer('earlyFadeOutInterval', window.setInterval(check, FADE_POLL_MS));
  },
};
