const isOpen = (key: string) => window.LmrLayers!.isOpen(key);

/** Nothing that the first paint left showing stays over the profile. What the user has opened meanwhile does. */
export function hideClosedPages(): void {
  for (const page of document.querySelectorAll<HTMLElement>('.profile-overlay')) {
    page.hidden = ![page.id, page.id.replace(/-overlay$/, ''), `profile-modal:${page.id}`].some(isOpen);
  }
}
