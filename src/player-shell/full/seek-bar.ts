import type { PlayerState } from '../core/player-types';

type Position = Pick<PlayerState, 'currentTime' | 'duration' | 'buffered'>;

const STEPS = 1000;

const isKnown = (seconds: number) => Number.isFinite(seconds) && seconds > 0;

/** Shows how far the work is heard and loaded. A thumb that is held stays under the finger. */
export function paintSeekBar(
  bar: HTMLInputElement,
  { currentTime, duration, buffered }: Position,
  held: boolean,
): void {
  if (!held && isKnown(duration)) bar.value = String(Math.round((currentTime / duration) * STEPS));
  const loaded = isKnown(duration) && isKnown(buffered) ? Math.min(100, (buffered / duration) * 100) : 0;
  bar.style.setProperty('--lmr-buf-pct', `${loaded}%`);
}

export const seekRatioOf = (bar: HTMLInputElement) => Number(bar.value) / STEPS;
