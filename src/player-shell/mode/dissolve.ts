const FADE_MS = 300;

/** Changes what lies behind the page: the layer's former sight fades away over the new one. */
export function dissolve(layer: HTMLElement, change: () => void): void {
  const former = layer.cloneNode() as HTMLElement;
  former.removeAttribute('id');
  layer.after(former);
  change();
  former.animate({ opacity: 0 }, FADE_MS).onfinish = () => former.remove();
}
