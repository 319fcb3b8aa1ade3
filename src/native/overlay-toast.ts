import { nativePlugin } from '../kernel/native-bridge';

/** A toast where the user looks: on the native player screen while nothing of the page covers it, else on the page. */
export function overlayToast(message: string): void {
  const onNativeScreen =
    window.LmrNativePlayerBridge?.isNativePlayerUiOpen() &&
    !document.documentElement.classList.contains('lmr-native-sheet-open');
  const screen = onNativeScreen ? nativePlugin('LumoraPlayerUi', 'toast') : null;
  if (!screen) {
    window.LmrNativeConfig!.nativeToast(message);
    return;
  }
  screen.toast({ message }).catch(() => window.LmrNativeConfig!.nativeToast(message));
}
