/** A dialog over the whole page, with an entry on the back stack and the focus. */
export interface DialogLayer {
  isOpen(): boolean;
  show(): void;
  /** False when it was closed already. */
  hide(): boolean;
}

/** `key` names it on the back stack, whose closer is `close`. */
export function createDialogLayer(dialog: HTMLElement, key: string, close: () => void): DialogLayer {
  // A dialog that the markup hides is hidden for everyone who asks its attribute, too.
  const hides = dialog.hidden;

  function mark(open: boolean): void {
    dialog.classList.toggle('show', open);
    if (hides) dialog.hidden = !open;
    dialog.setAttribute('aria-hidden', String(!open));
    window.syncLumoraModalLayerInert?.();
  }

  const isOpen = () => dialog.classList.contains('show');

  return {
    isOpen,
    show() {
      mark(true);
      window.LmrOverlayStack!.push(key, close, dialog);
    },
    hide() {
      if (!isOpen()) return false;
      if (dialog.contains(document.activeElement)) (document.activeElement as HTMLElement).blur();
      mark(false);
      // Closed by Back, it has left the stack before.
      if (window.LmrOverlayStack!.contains(key)) window.LmrOverlayStack!.discard(key);
      return true;
    },
  };
}
