import { whenIdle } from './when-idle';

const GAP_MS = 50;

/** Held for the life of the page: the browser forgets a picture that nobody shows. */
const warm = new Map<string, HTMLImageElement>();

/**
 * Every icon is a small picture that costs the first page to show it some milliseconds. A page that
 * has to open at once gets them ready beforehand, one by one, while nothing else happens.
 */
export async function warmIcons(page: Element): Promise<void> {
  for (const icon of page.querySelectorAll('.lmr-i')) {
    await whenIdle(GAP_MS * 10, GAP_MS);
    const source = /^url\("(.*)"\)$/s.exec(getComputedStyle(icon).getPropertyValue('--i').trim())?.[1];
    if (!source || warm.has(source)) continue;
    const picture = new Image();
    picture.src = source;
    warm.set(source, picture);
  }
}
