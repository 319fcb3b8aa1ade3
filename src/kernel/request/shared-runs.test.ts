/*
 * Counts the calls of `ask` to show when `createSharedRuns` joins equal keys and when it starts
 * anew.
 */
import { expect, test, vi } from 'vitest';
import { createSharedRuns } from './shared-runs';

test('equal jobs join while one runs, and a failed one can be started again', async () => {
  const share = createSharedRuns<string>();
  const ask = vi.fn(async () => 'answer').mockRejectedValueOnce(new Error('no network'));
  const both = await Promise.allSettled([share('a', ask), share('a', ask)]);
  expect(both.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect(ask).toHaveBeenCalledTimes(1);
  expect(await Promise.all([share('a', ask), share('b', ask)])).toEqual(['answer', 'answer']);
  // One failed run served both first calls; then "a" and "b" ran once each.
  expect(ask).toHaveBeenCalledTimes(3);
});
