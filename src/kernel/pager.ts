/** Pages side by side under their tabs, turned by a swipe or by a tap on a tab. */
import { clamp } from './clamp';
import { tabStrip } from './tab-strip';

export interface PagerElements {
  /** Holds one tab for each page. */
  tabs: HTMLElement;
  /** Shows one page of the track at a time. */
  pager: HTMLElement;
  track: HTMLElement;
}

export interface Pager {
  show(index: number, animate?: boolean): void;
}

/** So far a finger may wander before it is clear which way it goes. */
const UNDECIDED_PX = 10;
/** How much a page gives way where there is no further one. */
const RESISTANCE = 0.32;

/** How far a page has to be drawn until the next one stays. */
const turnDistance = (width: number) => clamp(width * 0.18, 36, 56);

interface Drag {
  x: number;
  y: number;
  way?: 'across' | 'along';
}

/** `onTurn` hears of the turns that a finger makes. */
export function createPager(
  { tabs, pager, track }: PagerElements,
  onTurn?: (index: number, by: 'tab' | 'swipe') => void,
): Pager {
  let index = 0;
  let drag: Drag | null = null;
  const exists = (page: number) => page >= 0 && page < track.childElementCount;

  function place(dx: number, animate: boolean): void {
    track.classList.toggle('is-animating', animate);
    track.style.transform = `translate3d(calc(${-100 * index}% + ${dx}px), 0, 0)`;
  }

  /** The focus stays out of the pages that nobody sees. */
  function markPages(): void {
    for (const [at, page] of [...track.children].entries()) page.toggleAttribute('inert', at !== index);
  }

  function show(page: number, animate = false): void {
    index = Math.max(0, Math.min(page, track.childElementCount - 1));
    markPages();
    place(0, animate);
    tabStrip.paint(tabs, index);
  }

  function turnTo(page: number, by: 'tab' | 'swipe'): void {
    show(page, true);
    onTurn?.(index, by);
  }

  function move(event: TouchEvent): void {
    const { clientX, clientY } = event.changedTouches[0]!;
    if (!drag) return;
    const dx = clientX - drag.x;
    const dy = clientY - drag.y;
    if (!drag.way && Math.abs(dx) < UNDECIDED_PX && Math.abs(dy) < UNDECIDED_PX) return;
    drag.way ??= Math.abs(dx) > Math.abs(dy) ? 'across' : 'along';
    if (drag.way === 'along') return;
    if (event.cancelable) event.preventDefault();
    place(exists(index - Math.sign(dx)) ? dx : dx * RESISTANCE, false);
  }

  function end(event: TouchEvent): void {
    const { x, way } = drag ?? {};
    drag = null;
    if (way !== 'across') return;
    const dx = event.changedTouches[0]!.clientX - x!;
    const page = index - Math.sign(dx);
    if (Math.abs(dx) >= turnDistance(pager.clientWidth) && exists(page)) turnTo(page, 'swipe');
    else place(0, true);
  }

  pager.addEventListener(
    'touchstart',
    ({ changedTouches }) => {
      const { clientX: x, clientY: y } = changedTouches[0]!;
      drag = { x, y };
    },
    { passive: true },
  );
  pager.addEventListener('touchmove', move, { passive: false });
  pager.addEventListener('touchend', end);
  pager.addEventListener('touchcancel', end);
  tabs.addEventListener('click', ({ target }) => {
    const tab = (target as Element).closest('.mini-queue-tab, [data-extras-tab]');
    if (tab) turnTo([...tabs.children].indexOf(tab), 'tab');
  });
  // The focus in a page that still slides in scrolls the pager towards it.
  pager.addEventListener('scroll', () => pager.scrollTo(0, 0));
  markPages();
  // An island draws pages of its own, and may leave again.
  new MutationObserver(markPages).observe(track, { childList: true });

  return { show };
}
