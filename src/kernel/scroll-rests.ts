import { pause } from './pause';

/** So long after the last scroll event the finger is taken to rest. */
const STILL_MS = 300;

let scrolledAt = 0;

function note(): void {
  scrolledAt = performance.now();
}

/** For work that nobody waits for: the gaps between the frames of a scroll count as idle, and are too short. */
export async function scrollRests(): Promise<void> {
  if (!scrolledAt) {
    note();
    addEventListener('scroll', note, { capture: true, passive: true });
  }
  while (performance.now() - scrolledAt < STILL_MS) await pause(STILL_MS);
}
