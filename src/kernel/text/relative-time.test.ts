/*
 * Checks both sides of the limits at which the wording of an age changes, against a clock that
 * stands still.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { dashedDate, relativeTime } from './relative-time';

// Months count from 0, so this is noon on 12 January, local time as in the rows below.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 0, 12, 12) }));
afterEach(() => void vi.useRealTimers());

test.each([
  ['2026-01-12 13:00:00', '刚刚'],
  ['2026-01-12 11:59:01', '刚刚'],
  ['2026-01-12 11:59:00', '1分钟前'],
  ['2026-01-11 12:00:01', '23小时前'],
  ['2026-01-05 12:00:01', '6天前'],
  ['2026-01-05 12:00:00', '2026/1/5'],
  ['soon', ''],
  [null, ''],
])('%s reads %s', (time, text) => {
  expect(relativeTime(time)).toBe(text);
});

test('an old date can be written with dashes', () => {
  expect(relativeTime(new Date(2026, 0, 5).getTime(), dashedDate)).toBe('2026-01-05');
});
