/** Runs once the whole document is there, at once when it already is. */
export function oncePageParsed(run: () => void): void {
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', run, { once: true });
  else run();
}
