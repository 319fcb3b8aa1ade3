/*
 * Puts the splash on window and registers it with the native config: the shell's own when
 * window.LmrInShell exists, otherwise one that can only hide it. The config must be there first,
 * or the registration throws.
 */
import { nativePlugin } from '../../kernel/native-bridge';
import type { NativeSplash } from './splash';

declare global {
  interface Window {
    LmrNativeSplash?: NativeSplash;
  }
}

const nothing = () => {};

/** A browser has none. Should the shell's script be missing, the splash still goes. */
const WITHOUT_SPLASH: NativeSplash = {
  scheduleHideSplashWhenHomeReady: nothing,
  revealHomeAfterPaint: nothing,
  pingHomeReady: nothing,
  hideNativeSplash: () => void nativePlugin('Splash', 'hide')?.hide({ fadeMs: 400 }),
  scheduleProfileRefreshEnter: nothing,
};

export function installNativeSplash(): void {
  window.LmrNativeSplash = window.LmrInShell?.createNativeSplash() ?? WITHOUT_SPLASH;
  window.LmrNativeConfig!.nativePartRegister('native.splash', window.LmrNativeSplash);
}
