/*
 * Checks that seconds round down, hours count as minutes, and unusable input gives 0:00.
 */
import { expect, test } from 'vitest';
import { formatTime } from './format-time';

test('clocks have minutes and seconds only', () => {
  expect([59.9, 187, 3725, -3, Number.NaN, undefined].map(formatTime)).toEqual([
    '0:59',
    '3:07',
    '62:05',
    '0:00',
    '0:00',
    '0:00',
  ]);
});
