/** The veil over the app while a sign-in runs. */
import { onReturn } from '../../kernel/on-return';
import { declareIsland } from '../../kernel/open-island';
import { onPageEvent } from '../../kernel/page-events';
import { createIsland } from '../island-frame';

declare global {
  interface Window {
    LmrLoginPass?: { show(): Promise<boolean>; hide(): void };
  }
}

const HOST = 'login-pass-view-host';
/** A little longer than the style sheet takes to fade it. */
const FADE_MS = 460;
/** Whoever comes back from WeChat without answering there brings no result that would lift it. */
const AFTER_RETURN_MS = 3000;

const state = window.View!.record({ fading: false });
let removal = 0;

const island = createIsland({
  id: 'login-pass',
  place: () =>
    document.getElementById(HOST) ??
    document.body.appendChild(Object.assign(document.createElement('div'), { id: HOST })),
  draw: () => (
    <div class={`lmr-login-pass${state.fading ? ' is-fading' : ''}`} role="status" aria-label="登录中">
      <img src="images/icon.svg" width="84" height="84" alt="" />
    </div>
  ),
});

function hide(): void {
  state.fading = true;
  clearTimeout(removal);
  removal = window.setTimeout(island.close, FADE_MS);
}

window.LmrLoginPass = {
  show() {
    clearTimeout(removal);
    state.fading = false;
    return island.open();
  },
  hide,
};
onPageEvent('lumora-login-success', hide);
onReturn(() => {
  if (!island.active() || state.fading) return;
  clearTimeout(removal);
  removal = window.setTimeout(hide, AFTER_RETURN_MS);
});
declareIsland({ key: 'lmr-view-login-pass', label: '登录过场', file: 'login-pass-island', defaultOn: true });
