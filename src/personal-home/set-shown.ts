/** Layers and panes are hidden by a class, which styles read, and by the attribute, which everybody else does. */
export function setShown(element: HTMLElement | null, shown: boolean): void {
  if (!element) return;
  element.classList.toggle('hidden', !shown);
  element.hidden = !shown;
}
