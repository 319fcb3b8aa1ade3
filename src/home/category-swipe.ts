/** A sideways drag that turns the home page's category pages, unless a strip under the finger can still scroll. */
import { probe } from '../kernel/probe';

export interface SwipeTarget {
  mayStart(): boolean;
  width(): number;
  /** The finger is so many pixels to the right of where it began. */
  drag(distance: number): void;
  /** Turns to the page before or after, or springs back. */
  release(step: -1 | 0 | 1): void;
  /** The finger has moved up, for what is further down. */
  scrolledDown(): void;
}

/** The bottom of the window belongs to the phone's own gestures. */
const BOTTOM_ZONE = 70;
const TURNING_SHARE = 0.1;
const STRIP = '.lmr-strip__scroller';

function canScroll(strip: Element | null, distance: number): boolean {
  if (!strip) return false;
  if (distance > 0) return strip.scrollLeft > 1;
  return distance < 0 && strip.scrollLeft < strip.scrollWidth - strip.clientWidth - 1;
}

export function bindCategorySwipe(area: HTMLElement, pager: SwipeTarget): void {
  let startX = 0;
  let startY = 0;
  let strip: Element | null = null;
  let way: 'none' | 'open' | 'sideways' | 'upright' = 'none';

  const tell = (reason: string) => probe('home.rec-swipe', { reason, n: 1, hid: 0, key: reason });

  function chooseWay(x: number, y: number): void {
    if (!x && !y) return;
    if (Math.abs(y) >= Math.abs(x)) {
      way = 'upright';
      if (strip) tell('vert');
    } else if (canScroll(strip, x)) {
      way = 'none';
      tell('h-rec');
    } else {
      way = 'sideways';
      if (strip) tell('edge-tab');
    }
  }

  const passive = { passive: true };
  area.addEventListener(
    'touchstart',
    ({ touches, target }) => {
      const touch = touches[0]!;
      way =
        touches.length === 1 && touch.clientY <= innerHeight - BOTTOM_ZONE && pager.mayStart()
          ? 'open'
          : 'none';
      startX = touch.clientX;
      startY = touch.clientY;
      strip = (target as Element).closest(STRIP);
    },
    passive,
  );
  area.addEventListener(
    'touchmove',
    event => {
      const touch = event.touches[0]!;
      const distance = touch.clientX - startX;
      if (way === 'open') chooseWay(distance, touch.clientY - startY);
      if (way !== 'sideways') return;
      if (event.cancelable) event.preventDefault();
      pager.drag(distance);
    },
    { passive: false },
  );
  area.addEventListener(
    'touchcancel',
    () => {
      if (way === 'sideways') pager.release(0);
      way = 'none';
    },
    passive,
  );
  area.addEventListener(
    'touchend',
    ({ changedTouches }) => {
      const { clientX, clientY } = changedTouches[0]!;
      const distance = clientX - startX;
      const ended = way;
      way = 'none';
      if (ended === 'upright' && clientY < startY) pager.scrolledDown();
      if (ended !== 'sideways') return;
      const turns = Math.abs(distance) > pager.width() * TURNING_SHARE;
      pager.release(turns ? (distance > 0 ? -1 : 1) : 0);
    },
    passive,
  );
}
