/** The profile once had switches for the engine and the player screen. None may show. */
import { isNativeApp } from '../../kernel/native-bridge';
import { flag, probe } from '../../kernel/probe';

const ENGINE_SWITCH = '.lmr-engine-flag-btn, .lmr-engine-flag-hint';
const SCREEN_SWITCH = '.lmr-player-ui-flag-btn, .lmr-player-ui-flag-hint';

/**
 * A page without the panel gives undefined, not false, and so counts as closed.
 */
const isProfileOpen = () => isNativeApp() && document.getElementById('panel-profile')?.hidden === false;
const report = (reason: string, fields = {}) =>
  probe('profile.native-switch', { reason, key: reason, ...fields });

/**
 * Looks once more for a player screen switch after the removal, and reports one that the user
 * could really see, with its measures and its parent. It removes nothing itself.
 */
function settleNativeSwitchAccept(card: HTMLElement): void {
  const left = card.querySelector<HTMLElement>(SCREEN_SWITCH);
  if (!left || !isProfileOpen()) return;
  const { display, visibility: vis, opacity: op } = getComputedStyle(left);
  const { offsetWidth: w, offsetHeight: h, parentElement } = left;
  // An element with display none has no size, so the first two tests cover that case too.
  if (!w || !h || vis === 'hidden' || Number(op) <= 0.01) return;
  const parent = (parentElement!.id || parentElement!.className).slice(0, 80);
  const ready = flag(left.classList.contains('is-ready'));
  report('leftover-btn', { badge: 0, btn: 1, ready, display, vis, op, w, h, parent });
}

export function removeOldSwitches(): void {
  const old = `${ENGINE_SWITCH}, ${SCREEN_SWITCH}, #profile-guest .lmr-app-build-info`;
  for (const control of document.querySelectorAll(old)) control.remove();
  if (!isProfileOpen()) return;
  const card = document.getElementById('profile-user');
  // Waits for the next frame, so that a switch put back right after the removal is still noticed.
  if (card) requestAnimationFrame(() => settleNativeSwitchAccept(card));
  else report('no-user');
}
