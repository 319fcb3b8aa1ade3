/*
 * Checks what callers of the two request helpers get to see: answers with their status, and
 * failures told apart by message, name and code. A fake server and a fake clock stand in for the
 * network and the waiting, so deadlines can be tested to the millisecond. Both helpers are
 * installed anew before each test, as one test removes the first from `window`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeServer, silence } from '../../../test/fake-server';
import { type FetchTally, installAbortFetch } from './abort-fetch';
import { installPlayAuthFetch } from './play-auth-fetch';

/**
 * Turns a rejection into a plain object that can be compared, and a success into null. Handling it
 * at once also keeps a rejection from being reported as unhandled while the clock advances.
 */
const failureOf = (request: Promise<unknown>) =>
  request.then(
    () => null,
    ({ message, name, code }) => ({ message, name, code }),
  );

beforeEach(() => {
  vi.useFakeTimers();
  installAbortFetch();
  installPlayAuthFetch();
  return () => void vi.useRealTimers();
});

test('an error status is an answer with a message', async () => {
  fakeServer({ 'bare.php': Response.json({ items: [] }, { status: 500 }), 'number.php': Response.json(7) });
  const { run } = window.LmrAbortFetch!;
  expect(await run('/bare.php')).toEqual({ items: [], _httpStatus: 500, message: 'HTTP 500' });
  // 7 is valid JSON but no object that could carry a status, so an empty object takes its place.
  expect(await run('/number.php')).toEqual({ _httpStatus: 200 });
});

test('a body that is no JSON', async () => {
  fakeServer({ 'page.php': new Response('<html>') });
  const tally: FetchTally = {};
  expect(await failureOf(window.LmrAbortFetch!.run('/page.php', {}, tally))).toMatchObject({
    message: 'HTTP 200',
    code: 'BAD_JSON',
  });
  // The status is noted before the body is read, so it survives the failed parsing.
  expect(tally).toEqual({ http: 200, abort: 0 });
});

test.each([
  [
    'a list with a deadline of its own',
    { timeoutMs: 3000, timeoutMsg: '太慢了' },
    3000,
    '太慢了',
    'LIST_TIMEOUT',
  ],
  ['any other', {}, 12_000, '无法获取音频', 'AUTH_TIMEOUT'],
])('a server that says nothing: %s', async (_, options, ms, message, code) => {
  fakeServer({ '/': silence });
  const tally: FetchTally = {};
  const settled = vi.fn();
  const failure = failureOf(window.LmrAbortFetch!.run('/slow.php', options, tally));
  void failure.then(settled);
  // One millisecond short of the deadline nothing may have settled yet.
  await vi.advanceTimersByTimeAsync(ms - 1);
  expect(settled).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  // The deadline rejects before it aborts the fetch. The other way round is no matter of taste:
  // the first rejection wins, and this one carries the message and code.
  expect(await failure).toEqual({ message, name: 'AbortError', code });
  expect(tally.abort).toBe(1);
});

test("the caller's signal ends a request, also one that was aborted before", async () => {
  fakeServer({ '/': silence });
  const controller = new AbortController();
  const running = failureOf(window.LmrAbortFetch!.run('/a.php', { signal: controller.signal }));
  controller.abort();
  // The signal has already fired and won't do so again, so a listener alone would miss it;
  // `followerOf` looks at `aborted` first.
  const late = failureOf(window.LmrAbortFetch!.run('/b.php', { signal: controller.signal }));
  const aborted = { message: 'abort', name: 'AbortError', code: undefined };
  expect(await Promise.all([running, late])).toEqual([aborted, aborted]);
});

test('a play address that stalls is told from one that was given up', async () => {
  fakeServer({ '/': silence });
  const { run } = window.LmrPlayAuthFetch!;
  const tally: FetchTally = {};
  const stalled = failureOf(run('/play.php', {}, tally));
  await vi.advanceTimersByTimeAsync(12_000);
  expect(await stalled).toEqual({ message: '无法获取音频', name: 'AbortError', code: 'AUTH_TIMEOUT' });
  expect(tally).toMatchObject({ abort: 1, http: 0, fetchMs: 12_000 });

  const lane = new AbortController();
  const givenUp = failureOf(run('/play.php', { signal: lane.signal }, tally));
  lane.abort();
  // Both failures are an `AbortError`; a caller tells them apart by the code, which only the
  // deadline sets.
  expect(await givenUp).toEqual({ message: 'abort', name: 'AbortError', code: undefined });
});

test('a play address is asked for as soon as the request helper is there, for two seconds', async () => {
  const sent = fakeServer({ 'play.php': { url: '/a.mp3' } });
  // Takes away what `beforeEach` installed, so that the play request has to wait for it.
  delete window.LmrAbortFetch;
  const tally: FetchTally = {};
  const answer = window.LmrPlayAuthFetch!.run('/play.php', {}, tally);
  await vi.advanceTimersByTimeAsync(480);
  installAbortFetch();
  await vi.advanceTimersByTimeAsync(16);
  expect(await answer).toMatchObject({ url: '/a.mp3' });
  // The waiting repeats, the request doesn't.
  expect(sent).toHaveLength(1);

  delete window.LmrAbortFetch;
  const never: FetchTally = {};
  const failure = failureOf(window.LmrPlayAuthFetch!.run('/play.php', {}, never));
  await vi.advanceTimersByTimeAsync(2000);
  expect(await failure).toEqual({ message: '无法获取音频', name: 'Error', code: undefined });
  // No request began, so the tally has neither a status nor a duration, and the failure is a plain
  // `Error` without a code.
  expect(never).toEqual({ http: 0, abort: 0 });
});
