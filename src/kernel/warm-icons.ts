import { watchScroll } from './watch-scroll';
import { whenIdle } from './when-idle';

const GAP_MS = 50;

/** Held for the life of the page: the browser forgets a picture that nobody shows. */
const warm: HTMLImageElement[] = [];

/**
 * A page that has to open at once gets its pictures beforehand, one by one, while nothing else happens:
 * those that it shows, and those that its buttons change to.
 */
export async function warmIcons(page: Element, changes: readonly string[]): Promise<void> {
  const scrollRests = watchScroll();
  const rest = async () => {
    await whenIdle(GAP_MS * 10, GAP_MS);
    await scrollRests();
  };
  await rest();
  // These have let the first screen go first.
  for (const picture of page.querySelectorAll('img')) picture.loading = 'eager';
  for (const name of changes) {
    await rest();
    const source = window.LMR_CONTENT_IMAGES?.[name];
    if (!source) continue;
    const picture = new Image();
    picture.src = source;
    warm.push(picture);
  }
}
