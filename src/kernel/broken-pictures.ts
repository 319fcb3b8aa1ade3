import { EMPTY_PICTURE } from './empty-picture';

const EMPTY = `url("${EMPTY_PICTURE}")`;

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
  });
}
