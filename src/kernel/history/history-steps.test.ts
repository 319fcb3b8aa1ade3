/*
 * Runs the queue of steps against the browser's real history. Before each test an entry marked
 * `page` goes on top, so that earlier tests' entries don't matter. The checks compare where the
 * history ends with the pops that an ordinary listener heard, which leave out the app's own steps.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { installHistorySteps, onceHistoryRests, pressBack, pushEntry, stepBack } from './history-steps';

/**
 * Takes its turn in the queue, so it resolves after whatever was asked for before it.
 */
const rest = () => new Promise<void>(done => onceHistoryRests(done));
const pops: unknown[] = [];
const listen = (event: PopStateEvent) => pops.push(event.state?.at);

async function userGoesBack(): Promise<void> {
  const popped = new Promise(done => window.addEventListener('popstate', done, { once: true }));
  history.back();
  await popped;
}

beforeEach(() => {
  installHistorySteps();
  pops.length = 0;
  history.pushState({ at: 'page' }, '');
  window.addEventListener('popstate', listen);
});
afterEach(() => window.removeEventListener('popstate', listen));

test('closing one layer and opening the next in one task keeps an entry for each', async () => {
  pushEntry({ at: 'a' });
  pushEntry({ at: 'b' });
  stepBack();
  pushEntry({ at: 'c' });
  await rest();
  expect(history.state.at).toBe('c');
  await userGoesBack();
  expect(history.state.at).toBe('a');
  await userGoesBack();
  expect(pops).toEqual(['a', 'page']);
});

test('any mixture of steps ends where their order says', async () => {
  // From d one step leads to c and two more to a; e and f follow a, and the last step leaves e.
  for (const at of ['a', 'b', 'c', 'd']) pushEntry({ at });
  stepBack();
  stepBack(2);
  pushEntry({ at: 'e' });
  pushEntry({ at: 'f' });
  stepBack();
  await rest();
  expect(history.state.at).toBe('e');
  stepBack(2);
  await rest();
  expect(history.state.at).toBe('page');
  expect(pops).toEqual([]);
});

test('a pressed Back is heard, and what the page does meanwhile waits for it', async () => {
  for (const at of ['a', 'b']) pushEntry({ at });
  pressBack();
  pressBack();
  pushEntry({ at: 'c' });
  // The queue adds c during the second pop, before `listen` runs, but the event still carries the
  // state of `page`.
  await expect.poll(() => pops).toEqual(['a', 'page']);
  expect(history.state.at).toBe('c');
});

test('a step beyond the first entry holds nothing up for ever', async () => {
  stepBack(history.length + 5);
  pushEntry({ at: 'later' });
  expect(history.state.at).toBe('page');
  await rest();
  expect(history.state.at).toBe('later');
});
