import { pause } from './pause';

/** So long after the last scroll event the finger is taken to rest. */
const STILL_MS = 300;

/**
 * Gives a function that settles when the finger rests. It is for work that nobody waits for: the gaps
 * between the frames of a scroll count as idle, but are short.
 */
export function watchScroll(): () => Promise<void> {
  let scrolledAt = -STILL_MS;
  const note = () => {
    scrolledAt = performance.now();
  };
  addEventListener('scroll', note, { capture: true, passive: true });
  return async () => {
    while (performance.now() - scrolledAt < STILL_MS) await pause(STILL_MS);
  };
}
