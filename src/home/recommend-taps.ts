/** What is pressed is what plays, also when the list has changed under the finger meanwhile. */
import { probe } from '../kernel/probe';

export interface Target {
  /** Names the thing that was touched: a work, a moment. */
  key: string;
  press?(): void;
  tap(): void;
}

const MOST_MOVED = 12;
const LONGEST_PRESS_MS = 1500;

/** Presses and taps on things in a list. `find` tells what an element belongs to. */
export function bindTaps(list: HTMLElement, find: (touched: Element) => Target | null): void {
  let pressed: { target: Target; x: number; y: number; at: number } | null = null;

  list.addEventListener('pointerdown', ({ target, clientX: x, clientY: y }) => {
    const touched = find(target as Element);
    pressed = touched && { target: touched, x, y, at: Date.now() };
    touched?.press?.();
  });
  list.addEventListener('pointermove', ({ clientX, clientY }) => {
    if (!pressed) return;
    const moved = Math.max(Math.abs(clientX - pressed.x), Math.abs(clientY - pressed.y));
    if (moved > MOST_MOVED) pressed = null;
  });
  list.addEventListener('pointercancel', () => {
    pressed = null;
  });
  list.addEventListener('click', event => {
    const hit = find(event.target as Element);
    const owner = pressed && Date.now() - pressed.at <= LONGEST_PRESS_MS ? pressed.target : null;
    pressed = null;
    if (owner && owner.key !== hit?.key) {
      probe('home.rec.click-owner', { reason: 'press-owner', want: owner.key, hit: hit?.key ?? '' });
    }
    const tapped = owner ?? hit;
    if (!tapped) return;
    event.preventDefault();
    event.stopPropagation();
    tapped.tap();
  });
}
