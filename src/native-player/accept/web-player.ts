/** Logs a player of the page that doesn't show what it should: in browsers, in shells without a screen, and where the screen failed. */
import { isNativeApp } from '../../kernel/native-bridge';
import {
  bodyHas,
  currentFullModeId,
  find,
  fullPlayerApi,
  nativeModeSpec,
  offers,
  panelHas,
  playerPanel,
  styleOf,
} from '../screen/screen-reads';
import { each } from './check-frame';

declare global {
  interface Window {
    /** Comes with the last script list. */
    LmrWebPlayerCheck?: { settle(): void };
  }
}

function judgeHandOver(isCovered: boolean): void {
  const id = currentFullModeId();
  const { nativeUi } = nativeModeSpec();
  const openMs = window.__lmrOpenQueueAt ? Date.now() - window.__lmrOpenQueueAt : -1;
  const pageBg = styleOf('body', 'background-color').slice(0, 40);
  const missing = offers('open') ? 'overlay-missing' : 'no-plugin';
  each('native-ui.handoff', [
    [isCovered && !nativeUi, 'overlay-open', 'handoff', { ui: 'overlay' }],
    [!isCovered && nativeUi, missing, 'handoff', { id, openMs, pageBg }],
  ]);
  each('native-orient.bg', [[bodyHas('divine-screen-rotated'), 'body-rotated', 'orient']]);
}

export function judgeWebPlayer(): void {
  const isCovered = Boolean(window.LumoraNativeApp?.isNativePlayerUiOpen());
  // A browser has no screen to hand over to.
  if (isNativeApp()) judgeHandOver(isCovered);
  if (isCovered || playerPanel()?.hidden) return;
  const isImmersive = bodyHas('lmr-immersive-active') || panelHas('is-bg-divine');
  const shellVis = styleOf('#panel-player .full-player-shell', 'visibility');
  const shell = { host: 0, shellVis, appVis: styleOf('#app', 'visibility') };
  each('native-ui.shell', [[isImmersive && shellVis === 'hidden', 'shell-hidden', 'shell', shell]]);
  const wantsRecord = !isImmersive && !panelHas('is-long-lyrics') && !fullPlayerApi()?.isImmersiveMode();
  each('native-ui.vinyl', [[wantsRecord && find('#full-vinyl-stage')?.hidden, 'stage-blocked', 'vinyl']]);
}

export function installWebPlayerCheck(): void {
  window.LmrWebPlayerCheck = { settle: () => void requestAnimationFrame(judgeWebPlayer) };
}
