import { pause } from './pause';

/** So long after a finger has touched the page or left it, what its tap has changed is on the screen. */
const ANSWERED_MS = 300;

/**
 * Gives a function that settles when no tap waits for its answer. It is for work that would hold the answer
 * up, and that is wanted all the same: it never waits longer than that.
 */
export function watchTaps(): () => Promise<void> {
  let touchedAt = -ANSWERED_MS;
  const note = () => {
    touchedAt = performance.now();
  };
  for (const type of ['pointerdown', 'click']) addEventListener(type, note, { capture: true, passive: true });
  return async () => {
    const left = touchedAt + ANSWERED_MS - performance.now();
    if (left > 0) await pause(left);
  };
}
