/** Focuses what has opened a layer, or the row that an island has drawn in its place meanwhile. */
export function focusOpener(opener: Element | null | undefined): void {
  if (!(opener instanceof HTMLElement)) return;
  const standIn = opener.id && document.querySelector<HTMLElement>(`[data-row="${CSS.escape(opener.id)}"]`);
  (standIn || opener).focus({ preventScroll: true });
}

/** Moves the focus into a sheet that has opened. The answer gives it back, unless it has gone elsewhere. */
export function takeFocus(sheet: HTMLElement): () => void {
  const before = document.activeElement;
  sheet.tabIndex = -1;
  sheet.style.outline = 'none';
  sheet.focus({ preventScroll: true });
  return () => {
    const now = document.activeElement;
    if (now === document.body || sheet.contains(now)) focusOpener(before);
  };
}
