/**
 * Runs right after the list that starts the app, before a finger can reach what it has bound. A page that is
 * parsed without that list waits no longer.
 */
export function onceAppStarted(run: () => void): void {
  const waiting = new AbortController();
  const look = () => {
    if (!window.LmrContentApp && document.readyState === 'loading') return;
    waiting.abort();
    run();
  };
  // Each script tells of its end at once.
  document.addEventListener('load', look, { capture: true, signal: waiting.signal });
  document.addEventListener('DOMContentLoaded', look, { signal: waiting.signal });
}
