/*
 * Drives a new lane for each test with requests that the test itself answers or fails, and reads
 * the order of starts to see what the lane let in, held back or cancelled. Requests go through
 * `ask`, which hands the lane a `start` function that notes the address when it is called. An
 * address missing from `started` is therefore still waiting or was dropped before its turn.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createFetchLane, type FetchLane } from './fetch-lane';
import { workOf } from './lane-policies';
import { createPageDirect } from './page-direct';

/**
 * A task of its own runs after all pending promise callbacks, so the lane has settled the answered
 * job and let the next one in.
 */
const soon = () => new Promise(resolve => setTimeout(resolve));

/** Requests that the test answers itself; `started` lists their addresses in order. */
function server() {
  const started: string[] = [];
  const open = new Map<string, { resolve(value: unknown): void; reject(error: unknown): void }>();
  const start = (url: string) => () => {
    // These requests ignore the abort signal, so a rejection after a cancel comes from the lane
    // and not from here.
    started.push(url);
    return new Promise((resolve, reject) => open.set(url, { resolve, reject }));
  };
  return { started, start, answer: (url: string) => open.get(url)!.resolve(url), fail: open };
}

let lane: FetchLane;
let net: ReturnType<typeof server>;
const ask = (url: string, pri: number, scope: string) => lane.run(url, pri, net.start(url), scope).fresh;

beforeEach(() => {
  // Without it `run` wraps its promise in a plain `PageAnswer`.
  delete window.LmrPageLast;
  delete window.LumoraCrashLog;
  lane = createFetchLane();
  window.LmrFetchLane = lane;
  // The lane adds this object's live requests to its own when it counts places, so each test needs
  // a new one.
  window.LmrPageDirectFetch = createPageDirect();
  net = server();
});

test('three ordinary requests run, the fourth place is kept for what was just asked for', async () => {
  for (const url of ['a', 'b', 'c', 'd']) void ask(url, 1, url);
  expect(net.started).toEqual(['a', 'b', 'c']);
  void ask('now', 2, 'sheet');
  expect(net.started).toEqual(['a', 'b', 'c', 'now']);
  net.answer('a');
  await soon();
  // With b, c and now running, the one free place is the kept one; d gets in only when two are
  // free.
  expect(net.started).not.toContain('d');
  net.answer('b');
  await soon();
  expect(net.started.at(-1)).toBe('d');
});

test('a full lane drops one prefetch for an urgent request', async () => {
  const dropped = ask('x?id=5', 0, 'prefetch');
  void ask('lists', 1, 'a');
  void ask('more', 1, 'b');
  void ask('open', 2, 'c');
  void ask('urgent', 2, 'd');
  await expect(dropped).rejects.toThrow('abort');
  // The cancelled job gives up its place when its rejection is handled, and only then does the
  // urgent one start.
  await soon();
  expect(net.started.at(-1)).toBe('urgent');
});

test('the page in view never waits, and its requests count', () => {
  lane.setFocus('home');
  for (const url of ['a', 'b', 'c', 'd', 'e']) void ask(url, 0, 'home');
  // Five requests of the page in view already exceed the four places, so even priority 2 has to
  // wait here.
  void ask('other', 2, 'moments');
  expect(net.started).toEqual(['a', 'b', 'c', 'd', 'e']);
});

test('equal requests are asked once and answered to all', async () => {
  const both = [ask('a', 0, 'x'), ask('a', 2, 'y')];
  net.answer('a');
  expect(await Promise.all(both)).toEqual(['a', 'a']);
  expect(net.started).toEqual(['a']);
});

test('a tap on another work cancels what was prefetched for the last', async () => {
  const old = ask('/get_audio?id=1', 0, 'prefetch');
  for (const n of ['2', '3', '4']) void ask(`/page${n}`, 1, n);
  void ask('/api/random/pool.php?n=3', 0, 'random');
  void ask('/get_audio?id=2', 0, 'prefetch');
  await expect(old).rejects.toThrow('abort');
  expect(lane.inflight('pool.php')).toBe(1);
  // `inflight` counts waiting jobs too: the rest were left alone, whether started or not.
  expect(['/page2', '/page3', '/page4', 'id=2'].map(lane.inflight)).toEqual([1, 1, 1, 1]);
});

test.each(['home', 'other'])('the next account joins no request of the last, in the scope %s', scope => {
  lane.setFocus('home');
  void ask('mine', 2, scope);
  // A changed account makes `run` forget the jobs it knows, so the same address is asked again.
  window.__lmrLogoutGen = (window.__lmrLogoutGen ?? 0) + 1;
  void ask('mine', 2, scope);
  expect(net.started).toEqual(['mine', 'mine']);
});

// Only the plain failure gets its second try; an `AUTH_TIMEOUT` code or "abort" in the message, in
// either case, ends it at once.
test.each([
  ['timeout', undefined, 2],
  ['slow', 'AUTH_TIMEOUT', 1],
  ['ABORTED by hand', undefined, 1],
])('a request that fails with "%s" (%s) is started %i time(s)', async (message, code, times) => {
  const start = vi.fn(() => Promise.reject(Object.assign(new Error(message), { code })));
  await expect(lane.run('a', 1, start, 'x').fresh).rejects.toThrow(message);
  expect(start).toHaveBeenCalledTimes(times);
});

test('leaving a page cancels its requests, the random pool excepted', async () => {
  // Three of these run and d waits, so the release has to cancel both kinds.
  const page = [ask('a', 1, 'random'), ask('b', 1, 'random'), ask('c', 1, 'random'), ask('d', 1, 'random')];
  const pool = ask('/api/random/pool.php', 2, 'random');
  lane.release('random');
  const ends = await Promise.allSettled(page);
  expect(ends.map(({ status }) => status)).toEqual(Array(4).fill('rejected'));
  net.answer('/api/random/pool.php');
  expect(await pool).toBe('/api/random/pool.php');
});

test('a time-out of the page in view stays a time-out, a cancel becomes "abort"', async () => {
  lane.setFocus('home');
  // Named like a cancel on purpose: the code has to win over the name.
  const timeout = Object.assign(new Error('详情超时'), { name: 'AbortError', code: 'LIST_TIMEOUT' });
  await expect(lane.run('a', 1, () => Promise.reject(timeout), 'home').fresh).rejects.toBe(timeout);
  const cancelled = ask('b', 1, 'home');
  window.LmrPageDirectFetch!.abortScope('home');
  net.fail.get('b')!.reject(new Error('whatever'));
  await expect(cancelled).rejects.toThrow(/^abort$/);
});

// `id` goes before `ypf_id` unless it is empty, longer names that end in `id` don't count, and a
// broken escape stays as written.
test.each([
  ['/x?id=12&index=0', '12'],
  ['/x?ypf_id=9', '9'],
  ['/x?id=&ypf_id=3', '3'],
  ['/x?user_id=4&cid=2', ''],
  ['id=5', '5'],
  ['/x?id=%E0%A4', '%E0%A4'],
])('%s names the work "%s"', (key, work) => {
  expect(workOf(key)).toBe(work);
});

test('other pages take a request for the promise of its answer', async () => {
  // Here the `PageAnswer` itself is awaited, not its `fresh` promise.
  const asked = lane.run('a', 1, net.start('a'), 'sheet');
  net.fail.get('a')!.resolve('answer');
  expect(await asked).toBe('answer');
});
