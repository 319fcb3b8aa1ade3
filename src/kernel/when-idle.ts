/** Waits until the page has nothing else to do, or for a fixed time where the browser can't tell. */
export function whenIdle(limitMs: number, otherwiseMs: number): Promise<void> {
  return new Promise(resolve => {
    if (window.requestIdleCallback) window.requestIdleCallback(() => resolve(), { timeout: limitMs });
    else setTimeout(resolve, otherwiseMs);
  });
}
