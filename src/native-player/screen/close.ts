/** The end of the screen, whether the page closes it or the user does. */
import { settleHomeTopChromeAccept, showHomeBars } from '../accept/home-repair';
import { moveWeb, setNativeGlBg } from './gl-background';
import { fullPlayerApi, playerPanel, tell } from './screen-reads';
import { env } from './screen-state';
import { stopNativeAmbient } from './visual-effects';
import {
  clearSheetMarks,
  hidePanel,
  markSheetOut,
  revealWebPlayerAfterNative,
  setFullPlayerOpenClass,
  setNativePlayerUiHostClass,
  teardownNativeBgHost,
} from './web-host';

export interface CloseOptions {
  /** The web player takes over. */
  keepWeb?: boolean;
  /** The caller ends the page's own chrome, when the screen has slid away. */
  deferChrome?: boolean;
}

function forgetScreen(): void {
  clearTimeout(env.nativeFxPushTimer);
  env.opening.abort();
  env.nativeSuspendKeys.clear();
  env.nativePlayerUiOpen = false;
  env.nativeOverlayReady = false;
  env.nativeOpenWait = null;
  env.nativeFakeLandscape = false;
  env.lastNativeUiPushKey = '';
  clearSheetMarks();
}

/** A screen that won't go is put under the page. The next opening brings it back. */
async function dismiss(sheet: boolean): Promise<void> {
  if ((await tell('close', { sheet })) || env.nativePlayerUiOpen) return;
  void tell('setSuspended', { on: true });
  void moveWeb('revealWeb');
}

export async function closeNativePlayerUi({
  keepWeb = false,
  deferChrome = false,
}: CloseOptions = {}): Promise<void> {
  if (!env.nativePlayerUiOpen) return keepWeb ? revealWebPlayerAfterNative() : undefined;
  void stopNativeAmbient();
  env.nativeCloseKeepWeb = keepWeb;
  env.closeOwed = true;
  if (!keepWeb) markSheetOut(true);
  forgetScreen();
  hidePanel();
  const closing = dismiss(!keepWeb);
  if (!deferChrome) endNativePlayerSheetChrome();
  if (keepWeb) revealWebPlayerAfterNative();
  await closing;
}

export const leaveNativeSurface = (): Promise<void> => closeNativePlayerUi({ keepWeb: true });

function takeChromeDown(keepWeb: boolean): void {
  setNativePlayerUiHostClass(false);
  markSheetOut(false);
  if (!keepWeb) setFullPlayerOpenClass(false);
  teardownNativeBgHost({ keepPlugins: keepWeb });
  window.LmrStatusBar?.sync();
}

export function endNativePlayerSheetChrome(): void {
  // A web player that never had the screen over it looks after itself.
  if (!env.nativePerfOpenAt || env.nativePlayerUiOpen) return;
  void setNativeGlBg(false, 'off');
  for (const element of [document.body, playerPanel()]) element?.style.removeProperty('--lmr-divine-base');
  takeChromeDown(env.nativeCloseKeepWeb);
  showHomeBars();
  env.checks?.settleNativeCloseFlashAccept();
  void settleHomeTopChromeAccept(env, 'close');
}

export function onClosed(): void {
  const wasOwed = env.closeOwed;
  env.closeOwed = false;
  // The word of an earlier close may cross a new opening on the bridge.
  if (wasOwed && env.nativePlayerUiOpen) return;
  // The web player has taken over already.
  if (env.nativeCloseKeepWeb) return;
  forgetScreen();
  hidePanel();
  takeChromeDown(false);
  const view = fullPlayerApi();
  void leaveRandomPage(view).catch(() => {});
  view?.close(true);
  void settleHomeTopChromeAccept(env, 'close');
}

async function leaveRandomPage(view: ReturnType<typeof fullPlayerApi>): Promise<void> {
  await window.LmrRandomPage!.leave(view);
  await window.LmrAudioStandby!.paintLeaveMode(view);
}
