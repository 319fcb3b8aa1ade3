/** The page under the screen: it neither shows nor takes taps, and comes back as it was left. */
import { isScreenOpen } from '../../kernel/player-phase';
import { flag, probe } from '../../kernel/probe';
import { toast } from '../../kernel/toast';
import { moveWeb } from './gl-background';
import { armFogChecks, markFakeLandscape, syncNativeImmersiveOrient } from './immersive-chrome';
import { fullPlayerApi, offers, panelHas, playerPanel, rootHas, tell } from './screen-reads';
import { env } from './screen-state';
import { nativeWebSheetKind } from './sheet-kinds';

export function markPage(name: string, on: boolean): void {
  for (const { classList } of [document.documentElement, document.body]) classList.toggle(name, on);
}

export function setNativePlayerUiHostClass(on: boolean): void {
  markPage('lmr-native-player-ui', on);
  armFogChecks();
  if (on) window.LmrStatusBar?.sync();
}

/** The class stays while the web player has a use for it. */
export function setFullPlayerOpenClass(on: boolean): void {
  const hold = window.LmrScrollHold;
  if (on) {
    if (!rootHas('lmr-full-player-open')) hold?.stash();
    return markPage('lmr-full-player-open', true);
  }
  const isMoving = !playerPanel()?.hidden && (panelHas('is-expanded') || panelHas('is-collapsing'));
  if (isMoving || fullPlayerApi()?.isOpen() || !rootHas('lmr-full-player-open')) return;
  hold?.pin();
  markPage('lmr-full-player-open', false);
  hold?.restore();
}

/** While the screen slides down, the app shows behind it. */
export function markSheetOut(on: boolean): void {
  if (on) window.LmrScrollHold?.pin();
  document.documentElement.classList.toggle('lmr-native-sheet-out', on);
  playerPanel()?.classList.toggle('is-collapsing', on);
}

export function clearSheetMarks(): void {
  playerPanel()?.classList.remove('lmr-native-sheet-host');
  document.documentElement.classList.remove('lmr-native-sheet-open', 'lmr-native-search-open');
}

export function hidePanel(): void {
  const panel = playerPanel();
  if (!panel || panelHas('lmr-native-sheet-host')) return;
  panel.hidden = true;
  panel.classList.remove('is-expanded');
}

export function concealWebPlayerPage(): void {
  if (!isScreenOpen()) return;
  hidePanel();
  setNativePlayerUiHostClass(true);
  setFullPlayerOpenClass(true);
  env.checks?.settleNativeOpenPadAccept();
}

export function revealWebPlayerAfterNative(): void {
  setNativePlayerUiHostClass(false);
  markSheetOut(false);
  clearSheetMarks();
  // The user may have left the player meanwhile.
  if (!fullPlayerApi()?.isOpen()) return;
  setFullPlayerOpenClass(true);
  window.LmrStateWrite!.reveal(playerPanel());
  playerPanel()?.classList.add('is-expanded');
}

export function prepareNativeBgHost(): void {
  playerPanel()?.classList.add('lmr-native-bg-host');
  document.body.classList.add('lmr-native-immersive-bg');
  void syncNativeImmersiveOrient();
}

export function teardownNativeBgHost({ keepPlugins = false } = {}): void {
  document.body.classList.remove('lmr-native-immersive-bg');
  playerPanel()?.classList.remove('lmr-native-bg-host');
  markFakeLandscape(false);
  if (!fullPlayerApi()?.isOpen()) hidePanel();
  if (!keepPlugins)
    fullPlayerApi()
      ?.parkImmersive()
      .catch(() => {});
}

/** The page lies over the screen for as long as one of its layers holds a key. */
export function setNativePlayerUiSuspended(on: boolean, key = 'login'): void {
  if (!isScreenOpen()) return;
  const keys = env.nativeSuspendKeys;
  if (on) keys.add(key);
  else keys.delete(key);
  void tell('setSuspended', { on: keys.size > 0 }).then(taken => {
    if (!taken) return;
    if (key === 'login') probe('native-login.suspend', { on: flag(on), key: on ? 'on' : 'off' });
    window.LmrStatusBar?.reset();
    window.LmrStatusBar?.syncNow();
  });
}

export const isSheetRaised = () => rootHas('lmr-native-sheet-open') && nativeWebSheetKind() !== '';

/** Puts the screen back on top. A sheet that was raised meanwhile stays: its own end does this. */
export async function pinNativeOverlayAboveWeb(): Promise<void> {
  if (!isScreenOpen() || isSheetRaised()) return;
  setNativePlayerUiSuspended(false, 'sheet');
  await moveWeb('concealWeb');
}

export function nativeToast(message: string, duration?: number): void {
  if (isScreenOpen() && offers('toast')) void tell('toast', { message, duration });
  else toast(message);
}
