/** Moves the focus into a sheet that has opened. The answer gives it back, unless it has gone elsewhere. */
export function takeFocus(sheet: HTMLElement): () => void {
  const before = document.activeElement as HTMLElement | null;
  sheet.tabIndex = -1;
  sheet.style.outline = 'none';
  sheet.focus({ preventScroll: true });
  return () => {
    const now = document.activeElement;
    if (now === document.body || sheet.contains(now)) before?.focus({ preventScroll: true });
  };
}
