/** What the modules of the splash share, and what the reports tell of it. */
import { nativePlugin, type PluginWith, type SplashAnimation } from '../../kernel/native-bridge';
import type { BootPlugin } from '../../kernel/native-plugins';

/** What ended the splash, or kept it from showing at all. */
export type HideOrigin = 'reveal' | 'timeout' | 'home' | 'ota-refresh' | 'inapp-refresh' | 'hide';

export interface SplashFacts {
  hidden: boolean;
  hideFrom: HideOrigin | '';
  /** Times the splash was asked for, and found up already. */
  showN: number;
  skipN: number;
  shownAt: number;
  /** Times the page itself came back or went away meanwhile. */
  pageShowN: number;
  visHidN: number;
  /** What the shell tells of its animation. */
  animation: SplashAnimation;
  animationPlayN: 0 | 1;
  uncoverN: 0 | 1;
}

export const NO_ANIMATION: SplashAnimation = { splashGifN: 0, splashGifDone: 1, splashGifAsset: '' };
/** No answer yet. */
export const AWAITED_ANIMATION: SplashAnimation = { splashGifN: -1, splashGifDone: 0, splashGifAsset: '' };

export function createSplashFacts(): SplashFacts {
  return {
    hidden: false,
    hideFrom: '',
    showN: 0,
    skipN: 0,
    shownAt: 0,
    pageShowN: 0,
    visHidN: 0,
    animation: AWAITED_ANIMATION,
    animationPlayN: 0,
    uncoverN: 0,
  };
}

/** The boot plugin, if this shell's has the call. */
export function bootPlugin<Call extends keyof BootPlugin>(call: Call): PluginWith<'LumoraBoot', Call> | null {
  return nativePlugin('LumoraBoot', call);
}

export const homeReady = (): boolean => window.LmrHomeChromeReady?.shellReady() === true;
