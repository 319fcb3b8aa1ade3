/** The one holder of divine mode's state. The page mode adds its own methods to the class. */
import {
  checkAndTriggerEarlyFadeOut,
  getActiveLyricLines,
  getActiveLyricLinesSelector,
} from './active-lines';
import {
  cleanupDivineChars,
  createCharSpan,
  prepareLineForWrapping,
  wrapPinyinElement,
  wrapSingleLine,
} from './char-wrap';
import { DivineModeUtils } from './colours';
import { DIVINE_MODE } from './constants';
import { createFloatingLightPoints, generateSingleLight, removeFloatingLightPoints } from './floating-lights';
import { putMainSheet } from './main-sheet';
import { isDivine, isLandscapeNormal } from './page-marks';
import { DivineModePluginManager } from './plugin-manager';

/** What the player asks of the page mode's rotation, where there is one. */
export interface ScreenRotation {
  updateButtonVisibility(): void;
  handlePlaybackStateChange(playing: boolean): void;
  destroy(): void;
}

const { COLOR, ELEMENT_ID } = DIVINE_MODE;
const ELEMENTS_KEPT_MS = 30_000;
const STYLES_KEPT_MS = 1000;

/**
 * Helpers from the other modules hang on the instance as fields, so that plugins and the page mode
 * reach them through the manager. State that those modules need, such as the light layer, its
 * colour and the timers, lives here and is written by them directly.
 */
export class DivineModeManager {
  readonly DIVINE_MODE = DIVINE_MODE;
  readonly Utils = DivineModeUtils;

  divineBackgroundLayer: HTMLElement | null = null;
  divineLightPointsContainer: HTMLElement | null = null;
  divineBaseColor = '';
  divineModeStyle: HTMLStyleElement | null = null;
  /** Timeouts and intervals by name. */
  readonly timers: Record<string, number | number[] | null> = { lightPositionIntervals: [] };
  /** While the page mode starts, lines are wrapped once only. */
  _isActivating = false;
  /**
   * Counts only together with _isActivating: it blocks further wrapping once a start has found at
   * least one line. The page mode resets both flags together when the start is over.
   */
  _hasInitialWrapped = false;
  /**
   * True from the request until the frame has run, which is how a burst of calls ends in one pass.
   */
  _isWrapping = false;
  _screenRotationManager: ScreenRotation | null = null;

  private _pluginManagerInstance: DivineModePluginManager | null = null;
  /**
   * Misses are stored as null, but a null has no isConnected, so an element that wasn't there is
   * looked up again on the next call.
   */
  private _cache = new Map<string, HTMLElement | null>();
  private _lastCacheTime = 0;
  /**
   * Weak keys let elements that have left the page be collected along with their values.
   */
  private _styleCache = new WeakMap<Element, { at: number; values: Map<string, string> }>();

  readonly getActiveLyricLinesSelector = getActiveLyricLinesSelector;
  readonly getActiveLyricLines = getActiveLyricLines;
  readonly checkAndTriggerEarlyFadeOut = checkAndTriggerEarlyFadeOut;
  readonly cleanupDivineChars = cleanupDivineChars;
  readonly prepareLineForWrapping = prepareLineForWrapping;
  readonly createCharSpan = createCharSpan;
  readonly wrapPinyinElement = wrapPinyinElement;
  readonly wrapSingleLine = wrapSingleLine;
  readonly isLandscapeNormalMode = isLandscapeNormal;
  readonly mixColor = DivineModeUtils.mixColor;
  readonly lightenColor = DivineModeUtils.lightenColor;
  readonly darkenColor = DivineModeUtils.darkenColor;
  readonly getLuminance = DivineModeUtils.getLuminance;
  readonly getContrastRatio = DivineModeUtils.getContrastRatio;

  /**
   * Made on first use. The instance is stored before init() starts, so code that asks for
   * PluginManager during init gets the same one. Nobody waits for init here, so a caller may hold
   * the manager before its start-up has finished.
   */
  get PluginManager(): DivineModePluginManager {
    if (!this._pluginManagerInstance) {
      this._pluginManagerInstance = new DivineModePluginManager(this);
      void this._pluginManagerInstance.init();
    }
    return this._pluginManagerInstance;
  }

  /** Wraps the lines that are active in the next frame that somebody can see. Calls until then are dropped. */
  wrapCharactersForWave(): void {
    if (this._isWrapping || (this._isActivating && this._hasInitialWrapped)) return;
    this._isWrapping = true;
    const wrap = () => {
      this._isWrapping = false;
      // Lines are looked up inside the frame, not at the call, so a line that became active in
      // between is the one that gets wrapped.
      const lines = getActiveLyricLines({ excludeModeSwitching: true });
      // With no line found the flag stays false, so a later call during the same start can still
      // do the first wrapping.
      this._hasInitialWrapped = this._isActivating && lines.length > 0;
      lines.forEach(wrapSingleLine);
    };
    const inNextFrame = () => void requestAnimationFrame(wrap);
    // Frames don't run on a hidden page, so the request waits for the page to come back.
    // _isWrapping stays true meanwhile, which keeps further calls from adding more listeners.
    if (document.hidden) document.addEventListener('visibilitychange', inNextFrame, { once: true });
    else inNextFrame();
  }

  createFloatingLightPoints(baseColor: string): void {
    createFloatingLightPoints(this, baseColor);
  }

  generateSingleLight(baseColor: string): void {
    generateSingleLight(this, baseColor);
  }

  /** Layer, lights and timer. */
  removeFloatingLightPoints(): void {
    removeFloatingLightPoints(this);
  }

  injectStylesFallback(): void {
    this.divineModeStyle = putMainSheet();
  }

  removeOldDivineStyles(): void {
    this.divineModeStyle?.remove();
    this.divineModeStyle = null;
  }

  getEnhancedDominantColor(color?: string | null): string {
    if (!color) return COLOR.DEFAULT_DOMINANT;
    return isDivine() ? DivineModeUtils.saturateColor(color) : color;
  }

  getScreenRotationManager(): ScreenRotation | null {
    return this._screenRotationManager;
  }

  handlePlaybackStateChange(playing: boolean): void {
    this._screenRotationManager?.handlePlaybackStateChange(playing);
    // A pause sends no further time updates, so the fade-out is checked once more here.
    if (!playing) checkAndTriggerEarlyFadeOut();
  }

  /** Cancels what the name held. */
  setTimer(name: string, id: number | number[]): void {
    this.clearTimer(name);
    this.timers[name] = id;
  }

  /**
   * Resets the name as well as cancelling, since callers such as the floating lights take a held
   * id to mean that the timer is still running.
   */
  clearTimer(name: string): void {
    const held = this.timers[name];
    if (!held) return;
    // Timeouts and intervals share one pool of ids, so clearTimeout ends both kinds. Flattening
    // lets a single id and a list go through the same loop.
    for (const id of [held].flat()) clearTimeout(id);
    // A name that held a list gets an empty list back, so code that expects an array there never
    // meets null.
    this.timers[name] = Array.isArray(held) ? [] : null;
  }

  clearAllTimers(): void {
    for (const name of Object.keys(this.timers)) this.clearTimer(name);
  }

  getLyricContent(): HTMLElement | null {
    return this.cached(ELEMENT_ID.LYRIC_CONTENT);
  }

  getLyricsContainer(): HTMLElement | null {
    return this.cached(ELEMENT_ID.LYRICS_CONTAINER);
  }

  getLongLyricsContainer(): HTMLElement | null {
    return this.cached(ELEMENT_ID.LONG_LYRICS_CONTAINER);
  }

  getBackgroundModeToggle(): HTMLElement | null {
    return this.cached(ELEMENT_ID.BACKGROUND_MODE_TOGGLE);
  }

  invalidateCache(): void {
    this._cache.clear();
  }

  clearElementCache(): void {
    this.invalidateCache();
  }

  /** Reading a computed value makes the page work out its styles, so values are kept a moment. */
  getCachedComputedStyle(element: Element, property: string): string;
  getCachedComputedStyle(element: Element | null): CSSStyleDeclaration | null;
  getCachedComputedStyle(element: Element | null, property?: string): string | CSSStyleDeclaration | null {
    if (!element) return null;
    // Without a property the browser's live declaration is returned, and nothing is cached.
    if (!property) return getComputedStyle(element);
    let kept = this._styleCache.get(element);
    // The age belongs to the element, not to each property. A colour read at 0 ms and a font size
    // read at 900 ms are both dropped at 1000 ms.
    if (!kept || Date.now() - kept.at >= STYLES_KEPT_MS) {
      kept = { at: Date.now(), values: new Map() };
      this._styleCache.set(element, kept);
    }
    // An empty result is kept too, because ?? passes over only null and undefined; a property
    // without a value is therefore not computed on each call.
    const value = kept.values.get(property) ?? getComputedStyle(element).getPropertyValue(property).trim();
    kept.values.set(property, value);
    return value;
  }

  /**
   * Call this after changing an element's style if the new value is needed at once; otherwise a
   * value up to a second old may come back. Without an element, everything is forgotten.
   */
  clearStyleCache(element?: Element): void {
    if (element) this._styleCache.delete(element);
    else this._styleCache = new WeakMap();
  }

  private cached(id: string): HTMLElement | null {
    // One time stamp serves all ids and moves on with each fresh lookup. Once 30 seconds pass
    // without one, the whole map is emptied, even where the elements are still in the page.
    if (Date.now() - this._lastCacheTime > ELEMENTS_KEPT_MS) this._cache.clear();
    // An element that the page has replaced is no longer connected, so its id is looked up anew
    // instead of handing out the dead one.
    if (!this._cache.get(id)?.isConnected) {
      this._cache.set(id, document.getElementById(id));
      this._lastCacheTime = Date.now();
    }
    return this._cache.get(id)!;
  }
}
