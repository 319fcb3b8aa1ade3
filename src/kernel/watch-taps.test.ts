/*
 * Measures in real time how long `watchTaps` holds work back before, just after and well after a
 * touch.
 */
import { expect, test } from 'vitest';
import { watchTaps } from './watch-taps';

const waited = async (run: () => Promise<void>) => {
  const from = performance.now();
  await run();
  return performance.now() - from;
};

test('what would hold up the answer to a tap waits for it, but no longer under a finger that stays', async () => {
  const tapAnswered = watchTaps();
  expect(await waited(tapAnswered)).toBeLessThan(100);
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  // The wait is 300 ms; the lower bound leaves room for timers.
  expect(await waited(tapAnswered)).toBeGreaterThan(250);
  expect(await waited(tapAnswered)).toBeLessThan(100);
});
