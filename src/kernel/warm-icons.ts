import { watchScroll } from './watch-scroll';
import { whenIdle } from './when-idle';

const GAP_MS = 50;

/** Held for the life of the page: the browser forgets a picture that nobody shows. */
const warm = new Map<string, HTMLImageElement>();

/**
 * Every icon is a small picture that costs the first page to show it some milliseconds. A page that
 * has to open at once gets them ready beforehand, one by one, while nothing else happens: those that
 * it shows, and those that its buttons change to.
 */
export async function warmIcons(page: Element, changes: readonly string[]): Promise<void> {
  const scrollRests = watchScroll();
  const rest = async () => {
    await whenIdle(GAP_MS * 10, GAP_MS);
    await scrollRests();
  };
  const keepWarm = async (source: string | undefined) => {
    await rest();
    if (!source || warm.has(source)) return;
    const picture = new Image();
    picture.src = source;
    warm.set(source, picture);
  };
  await rest();
  // These have let the first screen go first.
  for (const picture of page.querySelectorAll('img')) picture.loading = 'eager';
  for (const icon of page.querySelectorAll('.lmr-i')) {
    await keepWarm(/^url\("(.*)"\)$/s.exec(getComputedStyle(icon).getPropertyValue('--i').trim())?.[1]);
  }
  for (const name of changes) await keepWarm(window.LMR_CONTENT_IMAGES?.[name]);
}
