/*
 * Checks on a fake clock that timers rest with a hidden page, that a key never gets a second
 * timer, and that stopped or unknown keys start nothing. Visibility is switched by a helper, and
 * time is advanced by hand to just before and onto a period's end.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { setPageHidden } from '../../test/visibility';
import { createPeriodTable, type PeriodKey } from './period-table';

beforeEach(() => {
  vi.useFakeTimers();
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => void vi.useRealTimers();
});

test('jobs rest while the page is hidden and start a full period after it shows', () => {
  const table = createPeriodTable();
  const job = vi.fn();
  table.every('presence.poll', job);
  vi.advanceTimersByTime(9000);
  setPageHidden(true);
  vi.advanceTimersByTime(60_000);
  expect(job).not.toHaveBeenCalled();
  expect(table.armed('presence.poll')).toBe(0);
  // Refused a timer for now, yet remembered: that is why this key is armed below once the page
  // shows.
  expect(table.every('behavior.play', job)).toBe(0);

  setPageHidden(false);
  vi.advanceTimersByTime(9999);
  expect(job).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  // Both keys share the mock, but `behavior.play` needs 15 seconds, so this call is from
  // `presence.poll`.
  expect(job).toHaveBeenCalledTimes(1);
  expect(table.armed('behavior.play')).toBe(1);
});

test('a key has one timer, which runs the newest job', () => {
  const table = createPeriodTable();
  const [first, second] = [vi.fn(), vi.fn()];
  const timer = table.every('presence.poll', first);
  vi.advanceTimersByTime(6000);
  expect(table.every('presence.poll', second)).toBe(timer);
  vi.advanceTimersByTime(4000);
  expect(first).not.toHaveBeenCalled();
  // 6000 and 4000 ms make one period: handing in a new job didn't restart it.
  expect(second).toHaveBeenCalledTimes(1);
});

test('a stopped job stays silent when the page comes back', () => {
  const table = createPeriodTable();
  const job = vi.fn();
  table.every('ota.poll', job);
  table.stop('ota.poll');
  setPageHidden(true);
  setPageHidden(false);
  vi.advanceTimersByTime(600_000);
  expect(job).not.toHaveBeenCalled();
});

test('an unknown key is refused', () => {
  const table = createPeriodTable();
  expect(() => table.every('nightly' as PeriodKey, () => {})).toThrow('周期表没有 key：nightly');
  expect(table.periodOf('nightly')).toBe(0);
});
