/** A page or dialog takes the focus when it opens, and gives it back when it closes. */
import { focusOpener } from '../kernel/take-focus';

/** Kept on the element: one script list may close what another has opened. */
type Layer = HTMLElement & { _lmrOpener?: Element | null };

export function revealLayer(layer: Layer): void {
  if (!layer.hidden) return;
  layer._lmrOpener = document.activeElement;
  layer.hidden = false;
  layer.querySelector<HTMLElement>('button:enabled, input:enabled')?.focus({ preventScroll: true });
}

export function concealLayer(layer: Layer): void {
  const opener = layer._lmrOpener;
  layer._lmrOpener = null;
  layer.hidden = true;
  focusOpener(opener);
}
