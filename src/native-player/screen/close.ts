/** The end of the screen, whether the page closes it or the user does. */
import { isScreenOpen, playerPhases } from '../../kernel/player-phase';
import { settleHomeTopChromeAccept, showHomeBars } from '../accept/home-repair';
import { moveWeb, setNativeGlBg } from './gl-background';
import { fullPlayerApi, playerPanel, tell } from './screen-reads';
import { env, setScreenPhase } from './screen-state';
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

/** The screen's word that it has gone, after a close of the page's own. It may cross the next opening on the bridge. */
let isWordDue = false;
let lastClose = Promise.resolve(false);
const isLeftToPage = () => playerPhases().screen === 'refused';

function forgetScreen(next: 'closed' | 'leaving' | 'refused'): void {
  clearTimeout(env.nativeFxPushTimer);
  setScreenPhase(next);
  env.nativeSuspendKeys.clear();
  env.nativeFakeLandscape = false;
  env.lastNativeUiPushKey = '';
  clearSheetMarks();
}

/** A slow shell might carry it out after the next opening, which therefore waits for `closeSettled`. */
export function sendClose(sheet: boolean): Promise<boolean> {
  isWordDue = true;
  lastClose = tell('close', { sheet });
  return lastClose;
}

export const closeSettled = () => lastClose;

/** A screen that won't go is put under the page. The next opening brings it back. */
async function dismiss(sheet: boolean): Promise<void> {
  if ((await sendClose(sheet)) || isScreenOpen()) return;
  void tell('setSuspended', { on: true });
  void moveWeb('revealWeb');
}

export async function closeNativePlayerUi({
  keepWeb = false,
  deferChrome = false,
}: CloseOptions = {}): Promise<void> {
  if (!isScreenOpen()) return keepWeb ? revealWebPlayerAfterNative() : undefined;
  void stopNativeAmbient();
  if (!keepWeb) markSheetOut(true);
  forgetScreen(keepWeb ? 'refused' : 'leaving');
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
  if (!env.nativePerfOpenAt || isScreenOpen()) return;
  void setNativeGlBg(false, 'off');
  for (const element of [document.body, playerPanel()]) element?.style.removeProperty('--lmr-divine-base');
  takeChromeDown(isLeftToPage());
  showHomeBars();
  env.checks?.settleNativeCloseFlashAccept();
  void settleHomeTopChromeAccept('close');
}

export function onClosed(): void {
  const { page, screen } = playerPhases();
  // The page may still wait for its look before it asks for the screen again.
  const isOfEarlier = isWordDue && (screen === 'rising' || (screen === 'leaving' && page === 'rising'));
  isWordDue = false;
  if (isOfEarlier || isLeftToPage()) return;
  forgetScreen('closed');
  hidePanel();
  takeChromeDown(false);
  const view = fullPlayerApi();
  void leaveRandomPage(view).catch(() => {});
  view?.close(true);
  void settleHomeTopChromeAccept('close');
}

async function leaveRandomPage(view: ReturnType<typeof fullPlayerApi>): Promise<void> {
  await window.LmrRandomPage!.leave(view);
  await window.LmrAudioStandby!.paintLeaveMode(view);
}
