/** Silences the moving background's loop. The user may turn it on again, and it comes back with the next opening. */
export function hushBackground(): void {
  window.__lmrActiveBgPlugin?.audioToggleManager?.hush();
}
