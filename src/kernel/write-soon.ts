/** Writes once for all changes of a turn, and at the latest when the page is left. */
export function writeSoon(write: () => void): () => void {
  let timer = 0;

  function flush(): void {
    if (!timer) return;
    clearTimeout(timer);
    timer = 0;
    write();
  }

  addEventListener('pagehide', flush);
  document.addEventListener('visibilitychange', () => document.hidden && flush());
  return () => {
    timer ||= window.setTimeout(flush);
  };
}
