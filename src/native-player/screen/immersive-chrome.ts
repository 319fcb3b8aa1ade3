/** The three layouts of the immersive modes: short, long, and turned on its side. */

import type { ScreenLayout } from '../../kernel/native-bridge';
import { isScreenOpen } from '../../kernel/player-phase';
import {
  afterFrame,
  find,
  fullPlayerApi,
  nativeUsesFog,
  playerPanel,
  tell,
  usesNativeImmersiveChrome,
} from './screen-reads';
import { env } from './screen-state';

const FOG_SCENE_MS = 600;
const FOG_JANK_MS = 4200;

/** A wide window gets the long layout: only the screen's own key turns it. */
export function nativeCloudChromeId(): ScreenLayout {
  if (env.nativeFakeLandscape) return 'land';
  return (fullPlayerApi()?.getLyricLayout() ?? 'short') === 'short' ? 'short' : 'long';
}

export function syncNativeCloudChrome(): void {
  if (!isScreenOpen() || !usesNativeImmersiveChrome()) return;
  const layout = nativeCloudChromeId();
  void tell('setChromeLayout', { layout }).then(
    taken => taken && env.checks?.settleNativeChromeSplitAccept(layout),
  );
}

let fogTimers: number[] = [];

/** Several steps of one entry ask for them; the last one counts. */
export function armFogChecks(): void {
  if (!isScreenOpen() || !nativeUsesFog()) return;
  fogTimers.forEach(clearTimeout);
  fogTimers = [
    window.setTimeout(() => env.checks?.settleNativeCloudSceneAccept(), FOG_SCENE_MS),
    window.setTimeout(() => env.checks?.settleNativeFogJankAccept(), FOG_JANK_MS),
  ];
}

export function markFakeLandscape(on: boolean): void {
  for (const element of [playerPanel(), document.documentElement, document.body]) {
    element?.classList.toggle('lmr-native-fake-landscape', on);
  }
}

function notifyNativeImmersiveStage(): void {
  if (window.LmrImmersiveChrome) return window.LmrImmersiveChrome.syncStage();
  const host = find('#full-immersive-host');
  const size = { width: host?.clientWidth || innerWidth, height: host?.clientHeight || innerHeight };
  const detail = { isRotated: env.nativeFakeLandscape, ...size };
  window.dispatchEvent(new CustomEvent('divine-screen-rotated', { detail }));
}

/** The page under the screen turns with it. */
export async function syncNativeImmersiveOrient(): Promise<void> {
  const isTurned = isScreenOpen() && env.nativeFakeLandscape && usesNativeImmersiveChrome();
  markFakeLandscape(isTurned);
  if (!isTurned) return;
  await afterFrame(env);
  notifyNativeImmersiveStage();
  await afterFrame(env);
  notifyNativeImmersiveStage();
  env.checks?.settleNativeOrientBgAccept();
}
