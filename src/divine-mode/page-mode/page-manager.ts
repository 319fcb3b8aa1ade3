/**
 * The page mode serves a page of the site that holds `#lyric-content` and `#lyrics-container` and
 * switches divine mode on by itself. The app never loads it. These are the manager's additions for it.
 */
import type { DivineModeManager } from '../manager';
import type { DivinePluginContext } from '../plugin';
import type { DivineModePluginManager } from '../plugin-manager';
import type { PluginSelectorUI } from './plugin-selector';
import type { Selections, SelectorMethods } from './plugin-start';

interface PageFields {
  PluginSelectorUI: PluginSelectorUI;
  _isActivated?: boolean;
  _previousMode?: string;
  randomFont?: string;
  fontStyle?: HTMLStyleElement | null;
  unifiedModeObserver?: MutationObserver | null;
  unifiedLyricObserver?: MutationObserver | null;
  _containerReplacementObserver?: MutationObserver;
  _lmrPlaybackBound?: boolean;
  _useNewScreenRotationManager?: boolean;
  earlyFadeOutTimeupdateHandler?: (() => void) | null;
  /** What the page's other looks may leave here. */
  backgroundProtectionObserver?: MutationObserver;
  imageModeStyle?: Element | null;
  colorModeUiStyle?: Element | null;
}

export interface PageMethods {
  init(): void;
  applyDivineMode(): void;
  applyDivineModeBaseStyles(): void;
  applyDivineModeFull(): void;
  enableHighlightMode(): void;
  applyDivineSubtitleStyles(): void;
  setupEarlyFadeOutByTimecode(): void;
  setupContainerCleanup(): void;

  setupUnifiedModeObserver(): void;
  processModeChanges(): void;
  setupUnifiedLyricObserver(): void;
  processLyricChanges(): void;
  cleanupModeObserverTimers(): void;
  cleanupLyricObserverTimers(): void;
  setupTrackChangeListener(): void;
  handleTrackChange(): void;
  initScreenRotationManager(): Promise<void>;

  isFullscreenMode(): boolean;
  ensureLandscapeNormalModeStyles(): void;
  restorePortraitModeStyles(): void;
  ensureFullscreenModeStyles(): void;
  restoreNormalModeStyles(): void;
  updateLyricContainerStylesForOrientation(toLandscape: boolean, isLong: boolean): void;

  activatePluginWithRetry(
    plugins: DivineModePluginManager,
    id: string,
    context?: DivinePluginContext,
    onFailure?: () => void,
  ): void;
  activatePluginsWithRetry(
    plugins: DivineModePluginManager,
    context: DivinePluginContext,
    selections: Selections,
    hasUserSelection: boolean,
  ): void;
  switchBackgroundPlugin(id: string, context?: DivinePluginContext): Promise<boolean>;
  switchTextPlugin(id: string, context?: DivinePluginContext): Promise<boolean>;
}

export interface PageManager extends DivineModeManager, PageFields, PageMethods, SelectorMethods {}

declare global {
  /** What a hosting page may define. */
  interface Window {
    updateCurrentLyrics?(time: number): unknown;
    __updateCurrentLyricsHooked?: boolean;
    applyLyricDisplayMode?(): void;
    lyricDisplayMode?: string;
    _originalLyricDisplayMode?: string;
    detectedPoetryForm?: unknown;
    audioManager?: EventTarget & { audio?: HTMLAudioElement };
    ImageVersions?: Record<string, string>;
    isDev?: boolean;
  }
}

/** Every wait has a name, so that switching divine mode off ends them all. */
export function later(manager: DivineModeManager, name: string, ms: number, run: () => void): void {
  manager.setTimer(name, window.setTimeout(run, ms));
}

export function dominantColor(manager: DivineModeManager): string {
  const painted = manager.getCachedComputedStyle(document.documentElement, '--dominant-color');
  return manager.getEnhancedDominantColor(painted || manager.DIVINE_MODE.COLOR.DEFAULT_DOMINANT);
}

export const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];

export function force(element: HTMLElement | null | undefined, styles: Record<string, string>): void {
  for (const [name, value] of Object.entries(styles)) element?.style.setProperty(name, value, 'important');
}

/** Hands the properties, named with blanks between them, back to the style sheets. */
export function unset(element: HTMLElement | null | undefined, names: string): void {
  for (const name of names.split(' ')) element?.style.removeProperty(name);
}
