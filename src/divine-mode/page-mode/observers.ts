/** Keeps divine mode in step with a page that changes under it: its layout, its line, its work. */
import { DIVINE_MODE } from '../constants';
import { bodyHas, isDivine } from '../page-marks';
import { playerCore } from '../player-core';
import { dominantColor, later, type PageManager } from './page-manager';
import { ScreenRotationManager } from './screen-rotation';

const { ATTRIBUTE, DELAY } = DIVINE_MODE;
const MODE_QUIET_MS = 100;
const LYRIC_QUIET_MS = 50;
const NEW_TRACK_MS = 300;
const RETRY_MS = 100;

const isSounding = (node: Node) =>
  node instanceof Element &&
  node.matches(':is(.lyric-line, .short-lyric-line):is(.active, .active-translation)');
const isList = (node: Node) => node instanceof Element && node.matches('#lyric-content, #lyrics-container');

/** A line has become active, or an active one has come. The wrapping itself causes neither. */
function bringsLine({ type, target, oldValue, addedNodes }: MutationRecord): boolean {
  if (type === 'childList') return [...addedNodes].some(isSounding);
  return isSounding(target) && !/(^|\s)active(-translation)?(\s|$)/.test(oldValue ?? '');
}

/** Lights start from another place beside long lyrics than beside short ones. */
function relight(manager: PageManager): void {
  const light = manager.divineLightPointsContainer?.querySelector<HTMLElement>('.divine-light-point');
  const mode = window.isLongMode || bodyHas('long-mode') ? 'long' : 'short';
  if (!light || light.dataset['initialMode'] === mode) return;
  later(manager, 'relight', DELAY.BACKGROUND, () => {
    if (!manager.divineLightPointsContainer) return;
    manager.removeFloatingLightPoints();
    manager.createFloatingLightPoints(dominantColor(manager));
  });
}

function bindPlayback(manager: PageManager): void {
  const [core, older] = [playerCore(), window.audioManager];
  if (!core && !older) return later(manager, 'playbackRetry', RETRY_MS, () => bindPlayback(manager));
  manager._lmrPlaybackBound = true;
  core?.on('playstate', playing => manager.handlePlaybackStateChange(Boolean(playing)));
  core?.on('trackchange', () => manager.handleTrackChange());
  older?.addEventListener('trackchange', () => manager.handleTrackChange());
  for (const source of [older, older?.audio]) {
    source?.addEventListener('play', () => manager.handlePlaybackStateChange(true));
    source?.addEventListener('pause', () => manager.handlePlaybackStateChange(false));
  }
  if (older?.audio?.paused === false) manager.handlePlaybackStateChange(true);
}

export const observerMethods = {
  setupUnifiedModeObserver(this: PageManager): void {
    this.unifiedModeObserver?.disconnect();
    this.cleanupModeObserverTimers();
    this.unifiedModeObserver = new MutationObserver(() => {
      if (!isDivine() || this._isActivating) return;
      // Two frames, so that what the page has toggled with it is laid out.
      const process = () => requestAnimationFrame(() => this.processModeChanges());
      later(this, 'modeObserver', MODE_QUIET_MS, () => requestAnimationFrame(process));
    });
    this.unifiedModeObserver.observe(document.body, { attributeFilter: ['class', ATTRIBUTE] });
    this.processModeChanges();
  },

  processModeChanges(this: PageManager): void {
    if (!isDivine()) return;
    this.clearStyleCache();
    if (this.isLandscapeNormalMode()) this.ensureLandscapeNormalModeStyles();
    else this.restorePortraitModeStyles();
    if (this.isFullscreenMode()) this.ensureFullscreenModeStyles();
    else this.restoreNormalModeStyles();
    this.createPluginSelectorButton();
    void this.initScreenRotationManager();
    this._screenRotationManager?.updateButtonVisibility();
    relight(this);
  },

  setupUnifiedLyricObserver(this: PageManager): void {
    this.unifiedLyricObserver?.disconnect();
    this.cleanupLyricObserverTimers();
    this.invalidateCache();
    this.unifiedLyricObserver = new MutationObserver(records => {
      if (!isDivine() || this._isActivating || !records.some(bringsLine)) return;
      later(this, 'lyricObserver', LYRIC_QUIET_MS, () => this.processLyricChanges());
    });
    const watched = { subtree: true, childList: true, attributeFilter: ['class'], attributeOldValue: true };
    for (const list of [this.getLyricContent(), this.getLyricsContainer()]) {
      if (list) this.unifiedLyricObserver.observe(list, watched);
    }
  },

  processLyricChanges(this: PageManager): void {
    later(this, 'wrapCharTimer', DELAY.APPLY_STYLES, () => this.wrapCharactersForWave());
  },

  cleanupModeObserverTimers(this: PageManager): void {
    this.clearTimer('modeObserver');
  },

  cleanupLyricObserverTimers(this: PageManager): void {
    this.clearTimer('lyricObserver');
  },

  /** These listeners stay for the page's life. Outside divine mode they do nothing. */
  setupTrackChangeListener(this: PageManager): void {
    if (!this._lmrPlaybackBound) bindPlayback(this);
    if (this._containerReplacementObserver) return;
    window.addEventListener('trackchange', () => this.handleTrackChange());
    this._containerReplacementObserver = new MutationObserver(records => {
      if (!isDivine() || !records.some(({ addedNodes }) => [...addedNodes].some(isList))) return;
      later(this, 'listReplaced', RETRY_MS, () => this.handleTrackChange());
    });
    this._containerReplacementObserver.observe(document.body, { subtree: true, childList: true });
  },

  handleTrackChange(this: PageManager): void {
    if (!isDivine() || this._isActivating) return;
    this.setupUnifiedLyricObserver();
    later(this, 'trackChangeWrapTimer', NEW_TRACK_MS, () => {
      const plain = this.getActiveLyricLines({ excludeModeSwitching: true, excludeWrapped: true });
      if (plain.length) this.wrapCharactersForWave();
    });
  },

  async initScreenRotationManager(this: PageManager): Promise<void> {
    if (this._screenRotationManager || this._useNewScreenRotationManager === false) return;
    try {
      const rotation = new ScreenRotationManager({ divineModeManager: this, enableLockButton: true });
      rotation.init();
      this._screenRotationManager = rotation;
    } catch (error) {
      console.error('[DivineModeManager] 初始化 ScreenRotationManager 失败:', error);
      this._useNewScreenRotationManager = false;
    }
  },
};
