/** Large pictures side by side, one at a time; after the last comes the first. */
import { html, type Markup, paint } from '../../kernel/html';

export interface Carousel {
  show(slides: Markup[], index: number): void;
  index(): number;
}

/** A finger that moves less has only tapped. */
const DRAG_PX = 8;
/** The share of the width after which the next picture follows. */
const TURN_SHARE = 0.18;

interface Drag {
  pointer: number;
  from: number;
  dx: number;
  hasMoved: boolean;
}

export function createCarousel(viewport: HTMLElement, rail: HTMLElement, onTurn: () => void): Carousel {
  let count = 0;
  let current = 0;
  let drag: Drag | null = null;

  /** A copy of the last picture stands before the first. */
  const placeOf = (index: number) => (count > 1 ? index + 1 : 0);

  function moveTo(place: number, { dx = 0, glide = false } = {}): void {
    rail.classList.toggle('is-gliding', glide);
    rail.style.transform = `translate3d(calc(${-100 * place}% + ${dx}px), 0, 0)`;
  }

  function turn(step: -1 | 1): void {
    const place = placeOf(current + step);
    current = (current + step + count) % count;
    moveTo(place, { glide: true });
    onTurn();
  }

  viewport.addEventListener('pointerdown', ({ pointerId, clientX }) => {
    if (count < 2) return;
    viewport.setPointerCapture(pointerId);
    moveTo(placeOf(current));
    drag = { pointer: pointerId, from: clientX, dx: 0, hasMoved: false };
  });
  viewport.addEventListener('pointermove', ({ pointerId, clientX }) => {
    if (drag?.pointer !== pointerId) return;
    drag.dx = clientX - drag.from;
    drag.hasMoved ||= Math.abs(drag.dx) > DRAG_PX;
    if (drag.hasMoved) moveTo(placeOf(current), { dx: drag.dx });
  });
  for (const end of ['pointerup', 'pointercancel'] as const) {
    viewport.addEventListener(end, ({ pointerId }) => {
      if (drag?.pointer !== pointerId) return;
      const { dx, hasMoved } = drag;
      drag = null;
      if (hasMoved && Math.abs(dx) > viewport.clientWidth * TURN_SHARE) turn(dx > 0 ? -1 : 1);
      else moveTo(placeOf(current), { glide: true });
    });
  }
  // From the copy at the end to the picture itself.
  rail.addEventListener('transitionend', () => moveTo(placeOf(current)));

  return {
    index: () => current,
    show(slides, index) {
      count = slides.length;
      current = index;
      drag = null;
      paint(rail, count > 1 ? html`${slides.at(-1)}${slides}${slides[0]}` : html`${slides}`);
      moveTo(placeOf(current));
    },
  };
}
