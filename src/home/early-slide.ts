/**
 * Shows the top of the home page while the scripts are still on their way: the first slide, and the
 * places of the rows below it. It runs in the page's head; the home page takes over what it finds.
 */
import { isAccountUnknown, isMember } from '../kernel/account';
import { installCoverLocal } from '../kernel/assets/cover-local';
import { isNativeApp } from '../kernel/native-bridge';
import { onceAppStarted } from '../kernel/once-app-started';
import { installPageConfig } from '../kernel/page-config';
import { mendAnswer } from '../kernel/request/mend-answer';
import { rowsOf } from '../kernel/text/ragged';
import { PLACES } from './first-screen';
import { isWork, type Slide, startingFeed } from './home-state';
import {
  type FirstPage,
  feedQuery,
  keepFirstPage,
  lastFirstPage,
  openRun,
  pageSize,
  sentFirstPage,
} from './recommend-run';
import { slideElement } from './slide';

const hasStarted = () => window.LmrHomeShellState !== undefined;

/** In the shell the scripts lie on the phone, and are there before any answer. */
async function askFirstPage(): Promise<FirstPage | null> {
  if (isNativeApp()) return null;
  installPageConfig();
  const feed = { ...startingFeed(), perPage: pageSize(1) };
  openRun(feed);
  const response = await fetch(
    `${window.LMR_CONTENT_CONFIG!.contentApiBase}/works.php?${feedQuery(feed, 1)}`,
  );
  const reply: Partial<FirstPage> = mendAnswer(await response.json());
  const page = { items: rowsOf(reply.items), slideshow: rowsOf(reply.slideshow) };
  if (hasStarted() || !page.items.length) return null;
  keepFirstPage({ ...feed, items: page.items }, page.slideshow);
  return page;
}

/** The tapped work is named at once, and sounds when the scripts have run. A guest will be asked to sign in. */
function announce(slide: Slide): void {
  const bar = document.getElementById('mini-player');
  if (!bar || !isWork(slide) || !(isMember() || isAccountUnknown())) return;
  document.getElementById('mini-title')!.textContent = slide.title ?? '';
  bar.hidden = false;
}

function show(slide: Slide): void {
  if (hasStarted()) return;
  const blocks = PLACES.map(([, id]) => document.getElementById(id));
  if (blocks.includes(null)) return void requestAnimationFrame(() => show(slide));
  installCoverLocal();
  const shown = slideElement(slide);
  shown.classList.add('is-active');
  const tapEarly = () => {
    if (hasStarted()) return;
    announce(slide);
    // When the scripts have run, the tap is made again, and the player itself shows what it holds.
    onceAppStarted(() => {
      document.getElementById('mini-player')!.hidden = true;
      if (hasStarted()) shown.click();
    });
  };
  shown.addEventListener('click', tapEarly, { once: true });
  document.getElementById('home-slideshow-slides')!.append(shown);
  for (const block of blocks) block!.hidden = false;
}

async function showFirstSlide(): Promise<void> {
  const page = sentFirstPage() ?? lastFirstPage() ?? (await askFirstPage());
  const slide = page?.slideshow[0];
  if (slide) requestAnimationFrame(() => show(slide));
}

export function showEarlySlide(): void {
  if (document.documentElement.matches('.lmr-web-tab-hold, .lmr-home-cat-hold')) return;
  showFirstSlide().catch(() => {
    // The home page asks again, and tells of a failure.
  });
}
