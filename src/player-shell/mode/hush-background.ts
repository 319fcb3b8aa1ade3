/** Turns off the switch of the moving background's loop. The user may turn it on again. */
export function hushBackground(): void {
  window.__lmrActiveBgPlugin?.audioToggleManager?.setEnabled(false);
}
