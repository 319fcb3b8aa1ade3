/** A page or dialog takes the focus when it opens, and gives it back when it closes. */

const openers = new WeakMap<HTMLElement, Element | null>();

export function revealLayer(layer: HTMLElement): void {
  if (!layer.hidden) return;
  openers.set(layer, document.activeElement);
  layer.hidden = false;
  layer.querySelector<HTMLElement>('button:enabled, input:enabled')?.focus({ preventScroll: true });
}

export function concealLayer(layer: HTMLElement): void {
  const opener = openers.get(layer);
  openers.delete(layer);
  layer.hidden = true;
  if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
}
