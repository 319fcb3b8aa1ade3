const WAIT_MS = 300;

/** The last moment in which a page surely still runs. */
export function onLeaving(run: () => void): void {
  addEventListener('pagehide', run);
  document.addEventListener('visibilitychange', () => document.hidden && run());
}

/** Runs once for all calls of a moment, after what the user waits for; at the latest when the page is left. */
export function runSoon(run: () => void): () => void {
  let timer = 0;

  function runNow(): void {
    if (!timer) return;
    clearTimeout(timer);
    timer = 0;
    run();
  }

  onLeaving(runNow);
  return () => {
    timer ||= window.setTimeout(runNow, WAIT_MS);
  };
}
