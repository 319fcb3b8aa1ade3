import { EMPTY_PICTURE } from '../empty-picture';

const EMPTY = `url("${EMPTY_PICTURE}")`;

/** A background that didn't come tells nobody. Taken off and put back, it is asked for anew. */
function showBackgroundAgain(element: HTMLElement): void {
  const { style } = element;
  for (const name of [...style]) {
    const value = style.getPropertyValue(name);
    if (!value.includes('url(')) continue;
    style.removeProperty(name);
    for (const part of [null, '::before']) void getComputedStyle(element, part).backgroundImage;
    style.setProperty(name, value);
  }
}

/** Where a picture doesn't come, its place stays plain, and is filled when the network is back. */
export function installBrokenPictures(): void {
  const show =
    (content: string) =>
    ({ target }: Event) => {
      if (target instanceof HTMLImageElement && target.style.content !== content)
        target.style.content = content;
    };
  // Neither event bubbles.
  document.addEventListener('error', show(EMPTY), true);
  document.addEventListener('load', show(''), true);
  window.addEventListener('online', () => {
    for (const image of document.images) if (image.style.content) image.setAttribute('src', image.src);
    document.querySelectorAll<HTMLElement>('[style*="url("]').forEach(showBackgroundAgain);
  });
}
