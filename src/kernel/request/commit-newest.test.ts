/*
 * Drives `createCommits` with sends that are settled by hand or fail, to pin down which taps of a
 * burst reach the server and which caller hears the outcome.
 */
import { expect, test } from 'vitest';
import { createCommits, superseded } from './commit-newest';

test('of quick taps the first and the last are sent, and only the last hears of it', async () => {
  const sent: [boolean, (answer: string) => void][] = [];
  const commit = createCommits(
    (_key, on: boolean) => new Promise<string>(resolve => sent.push([on, resolve])),
  );
  const taps = [commit('7', true)];
  // Lets the first commit get past its `await job.sending` and call `send`; without this tick it
  // would find three newer taps and be superseded unsent.
  await Promise.resolve();
  taps.push(...[false, true, false].map(on => commit('7', on)));
  sent[0]![1]('first');
  expect(await Promise.all(taps.slice(0, 3))).toEqual([superseded, superseded, superseded]);
  expect(sent.map(([on]) => on)).toEqual([true, false]);
  sent[1]![1]('last');
  expect(await taps[3]).toBe('last');
});

test('a failure reaches whoever tapped last, and the next tap starts afresh', async () => {
  const commit = createCommits(async (_key, on: boolean) => {
    if (on) throw new Error('offline');
    return 'off';
  });
  await expect(commit('7', true)).rejects.toThrow('offline');
  expect(await commit('7', false)).toBe('off');
});
