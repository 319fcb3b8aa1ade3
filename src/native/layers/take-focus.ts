/** The one way in which a sheet, dialog or covering page takes the focus and gives it back. */

/**
 * Moves the focus into a layer that has opened: to what `first` selects, or to the layer. The answer
 * gives it back to `before`, unless it has gone elsewhere.
 */
export function takeFocus(layer: HTMLElement, before = document.activeElement, first = ''): () => void {
  layer.tabIndex = -1;
  layer.style.outline = 'none';
  const wanted = (first && layer.querySelector<HTMLElement>(first)) || layer;
  if (!layer.contains(document.activeElement)) wanted.focus({ preventScroll: true });
  return () => {
    const now = document.activeElement;
    // A hidden element keeps the focus until the next frame.
    if (now === document.body || layer.contains(now) || now?.closest('[hidden]')) focusOpener(before);
  };
}

/** Focuses what has opened a layer, or the row that an island has drawn in its place meanwhile. */
function focusOpener(opener: Element | null): void {
  if (!(opener instanceof HTMLElement)) return;
  const standIn = opener.id && document.querySelector<HTMLElement>(`[data-row="${CSS.escape(opener.id)}"]`);
  (standIn || opener).focus({ preventScroll: true });
}
