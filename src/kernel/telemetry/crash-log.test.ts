/*
 * Runs the installed crash log against a fake server on a faked clock and follows rows from a
 * report through the stored outbox to the upload. The log is installed once for the whole file, so
 * its failure count, sent rows and server switch live on between tests, and beforeEach has to
 * bring them to rest. `waiting()` shows what is stored, `uploads(sent)` the rows of each POST.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type Answer, fakeServer, noNetwork } from '../../../test/fake-server';
import type { CrashItem } from './crash-item';
import { installCrashLog } from './crash-log';

const GATE = 'view=obs_gate';
const UPLOAD = 'api/crash-log.php';
const OUTBOX = 'lmr_crash_outbox_v1';

const waiting = (): CrashItem[] => JSON.parse(localStorage.getItem(OUTBOX) ?? '[]');
const messages = (rows: CrashItem[]) => rows.map(row => row.message);
const uploads = (sent: { method: string; body: unknown }[]) =>
  sent.filter(({ method }) => method === 'POST').map(({ body }) => (body as { items: CrashItem[] }).items);
const report = (message: string) => window.LumoraCrashLog!.persist({ message });

const flush = () => window.LumoraCrashLog!.flush();

/** Lets the log's clock run. Answers of the server take the browser a moment longer. */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/** The rows that the shell kept, given after a while. */
function shellKeeps(items: object[], afterMs = 0): void {
  const drainPending = async () => {
    if (afterMs) await new Promise(done => setTimeout(done, afterMs));
    return { items };
  };
  window.LumoraBridge = { isNative: () => true, plugins: { LumoraCrashLog: { drainPending } } };
}

let tellEngineError: (event: object) => void;

beforeAll(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The clock must be faked before this call, because it already schedules the first flush.
  installCrashLog();
  // The shell lists its engine a little later than the log begins.
  const addListener = (_: string, listener: typeof tellEngineError) => {
    tellEngineError = listener;
  };
  window.LumoraBridge = { isNative: () => true, plugins: { LumoraPlayback: { addListener } } };
  await pass(400);
});

beforeEach(async () => {
  delete window.LumoraBridge;
  fakeServer({ [GATE]: {}, [UPLOAD]: {} });
  // An upload without rows ends before it is sent and leaves the failure count as it was. This row
  // makes sure that one succeeds and sets the count back to 0.
  report('left by the test before');
  // `flush()` gives undefined, so `??` goes on to `waiting()`: each poll tries an upload and then
  // looks at the storage.
  await expect.poll(() => flush() ?? waiting()).toEqual([]);
  await pass(61_000);
});

test('rows wait while the server is away and go up once it is back', async () => {
  const routes: Record<string, () => Answer | Promise<Answer>> = { [GATE]: noNetwork, [UPLOAD]: noNetwork };
  const sent = fakeServer(routes);
  report('first');
  await pass(1200);
  expect(uploads(sent)).toHaveLength(1);
  // A gate that can't be reached leaves the log on but may add a probe of its own, so other rows
  // can stand beside this one.
  expect(messages(waiting())).toContain('first');

  routes[GATE] = () => ({ success: true, enabled: true });
  // This row arrives while the request is open. After a success the outbox reads the storage again
  // and drops just the rows it sent, so this one has to remain.
  routes[UPLOAD] = () => {
    report('during the upload');
    return { success: true };
  };
  window.dispatchEvent(new Event('online'));
  await pass(1200);
  await expect.poll(() => messages(waiting())).toEqual(['during the upload']);
  expect(messages(uploads(sent)[1]!)).toContain('first');
});

test('a server that refuses all rows is sent them ever less often, however many come', async () => {
  const sent = fakeServer({ [GATE]: {}, [UPLOAD]: 500 });
  // The wait starts at 1.2 s and doubles with each failed upload: 2.4, 4.8, 9.6 and so on, held at
  // 300 s from the eighth failure. New rows don't shorten a wait that is running, so 120 reports
  // in an hour lead to fewer than 25 uploads.
  for (let second = 0; second < 3600; second += 30) {
    report(`at ${second}`);
    await pass(30_000);
  }
  expect(uploads(sent).length).toBeGreaterThan(10);
  expect(uploads(sent).length).toBeLessThan(25);
  window.dispatchEvent(new Event('online'));
  const before = uploads(sent).length;
  await pass(1200);
  expect(uploads(sent)).toHaveLength(before + 1);
});

test.each<[string, Answer]>([
  ['too many requests', 429],
  ['a refusal', { success: false }],
  ['null', Response.json(null)],
])('rows stay after %s', async (_, answer) => {
  const sent = fakeServer({ [GATE]: {}, [UPLOAD]: answer });
  report('kept');
  // A flush does nothing while another is running, so a second upload proves that the first answer
  // was dealt with and its row kept.
  await expect.poll(() => flush() ?? uploads(sent).length).toBeGreaterThan(1);
  expect(messages(waiting())).toEqual(['kept']);
});

// Text that can't be parsed is taken as an empty object, which has no `success: false`; the status
// alone decides then.
test('an answer that is no JSON counts as delivered', async () => {
  fakeServer({ [GATE]: {}, [UPLOAD]: new Response('<html>') });
  report('gone');
  flush();
  await expect.poll(waiting).toEqual([]);
});

test('rows of the shell go up with those of the page, each once', async () => {
  const sent = fakeServer({ [GATE]: {}, [UPLOAD]: {} });
  report('in both');
  // The shell gives back the very row that the page has stored. Source, message, stack and the
  // start of extra are equal, so the copy is dropped.
  shellKeeps([...waiting(), { source: 'boot', message: 'before the page' }]);
  await pass(1200);
  expect(messages(uploads(sent)[0]!)).toEqual(['in both', 'before the page']);
});

test('a row that is stored while the shell gives its own goes up once', async () => {
  const sent = fakeServer({ [GATE]: {}, [UPLOAD]: {} });
  shellKeeps([], 100);
  flush();
  report('meanwhile');
  // The copy is taken before the upload empties the storage. When the shell gives it again later,
  // it is recognised among the rows of the last upload.
  const kept = waiting();
  await pass(100);
  await expect.poll(waiting).toEqual([]);
  shellKeeps(kept);
  report('later');
  await pass(1200);
  expect(uploads(sent).map(messages)).toEqual([['meanwhile'], ['later']]);
});

test('rows that the shell gives too late come with the next upload', async () => {
  const sent = fakeServer({ [GATE]: {}, [UPLOAD]: {} });
  // The outbox waits 2000 ms for the shell. At 2500 ms this upload has already ended without rows,
  // so the late one is stored instead.
  shellKeeps([{ message: 'late' }], 2500);
  flush();
  await pass(2500);
  expect(uploads(sent)).toEqual([]);
  // The shell now has nothing more to give, so the row can come only from the storage.
  shellKeeps([]);
  flush();
  await pass(0);
  expect(uploads(sent).map(messages)).toEqual([['late']]);
});

// While the storage refuses, the rows are held in memory, and the second report has to add to
// them, not replace them.
test('a full storage costs no row and throws nothing', async () => {
  const sent = fakeServer({ [GATE]: {}, [UPLOAD]: {} });
  const refusing = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  report('one');
  report('two');
  await pass(1200);
  refusing.mockRestore();
  expect(uploads(sent).map(messages)).toEqual([['one', 'two']]);
});

test('the server can switch the log off and on again', async () => {
  let enabled: unknown = 'off';
  const sent = fakeServer({ [GATE]: () => ({ success: true, enabled }), [UPLOAD]: {} });
  const gate = () => flush() ?? localStorage.getItem('lmr_obs_gate_v1');
  await expect.poll(gate).toBe('0');
  // Written directly, since `persist` drops reports while the log is off. Rows from before are
  // neither sent nor deleted in that time.
  localStorage.setItem(OUTBOX, JSON.stringify([{ message: 'from before' }]));
  report('unwanted');
  await pass(5000);
  expect(messages(waiting())).toEqual(['from before']);
  expect(uploads(sent)).toEqual([]);

  enabled = true;
  await expect.poll(gate).toBe('1');
  // The switch answers with what it knew before asking, so the flush that brought '1' may itself
  // have been held back.
  flush();
  await expect.poll(() => uploads(sent).map(messages)[0]).toEqual(['from before']);
});

test('a storm of console errors stores a few', async () => {
  fakeServer({ [GATE]: {}, [UPLOAD]: noNetwork });
  for (let i = 0; i < 20; i++) console.error('storm', i, new Error('wind'), { speed: i });
  expect(messages(waiting())).toEqual([...Array(8).keys()].map(i => `storm ${i} wind {"speed":${i}}`));
  await pass(60_001);
  console.error('after the storm');
  expect(messages(waiting()).at(-1)).toBe('after the storm');
});

test('script errors: one that repeats is stored once, noise of the browser never', async () => {
  fakeServer({ [GATE]: {}, [UPLOAD]: noNetwork });
  const fail = (message: string) => {
    // The test runner writes each of them into the console as well.
    const runner = vi.spyOn(console, 'error').mockImplementation(() => {});
    window.dispatchEvent(new ErrorEvent('error', { message, filename: 'js/a.js', lineno: 3 }));
    runner.mockRestore();
  };
  fail('x is not a function');
  fail('x is not a function');
  fail('ResizeObserver loop limit exceeded');
  expect(messages(waiting())).toEqual(['x is not a function']);
  // An ErrorEvent without a column has 0 there, which is stored as an empty text.
  expect(JSON.parse(waiting()[0]!.extra)).toMatchObject({ reason: 'js', file: 'js/a.js', line: 3, col: '' });
});

test('what fails to load is told, except for pictures without a source', async () => {
  fakeServer({ [GATE]: {}, [UPLOAD]: noNetwork });
  const host = document.createElement('div');
  document.body.append(host);
  for (const src of ['/gone.png', '/app/index.html?x=1', '/favicon.ico']) {
    const image = document.createElement('img');
    host.append(image);
    // Overriding `src` on the element keeps the browser from loading anything and leaves the
    // address as written, not resolved against the page.
    Object.defineProperty(image, 'src', { value: src });
    image.dispatchEvent(new Event('error'));
  }
  host.remove();
  expect(messages(waiting())).toEqual(['Failed to load IMG /gone.png']);
});

test("errors of the phone's own player, those of a track that was left are warnings", async () => {
  fakeServer({ [GATE]: {}, [UPLOAD]: noNetwork });
  tellEngineError({ message: 'Source error', errorCode: 2001, http: '403', device: 'PEAM00' });
  tellEngineError({ stale: 'true' });
  const [failed, stale] = waiting();
  expect(failed).toMatchObject({
    source: 'exoplayer',
    level: 'error',
    device: 'PEAM00',
    native_engine: true,
  });
  expect(JSON.parse(failed!.extra)).toMatchObject({ error_code: 2001, http: 403, stale: false });
  expect(stale).toMatchObject({ level: 'warn', message: '播放失败' });
});

test('probes that fill the outbox leave an older error in it', async () => {
  fakeServer({ [GATE]: noNetwork, [UPLOAD]: noNetwork });
  report('the error');
  // With the error these are 121 rows, 21 over the limit. The 21 oldest probes go; keeping simply
  // the newest 100 would lose the error.
  for (let n = 0; n < 120; n++) window.LumoraCrashLog!.persist({ source: 'accept', message: `probe ${n}` });
  await pass(1200);
  await expect.poll(() => messages(waiting())).toContain('probe 119');
  expect([waiting().length, messages(waiting())[0]]).toEqual([100, 'the error']);
});
