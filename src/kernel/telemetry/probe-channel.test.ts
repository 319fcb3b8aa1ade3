/*
 * Checks which outcomes of a probe become rows and what is added to them, with a spy standing
 * where the outbox would take the rows. Parts, facts and channel are shared, so a part registered
 * in one test is still there in the next, while beforeEach resets the spy and the mark on window.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeServer, noNetwork } from '../../../test/fake-server';
import { createPartRegistry } from '../part-registry';
import { createCrashFacts } from './crash-facts';
import { type CrashReport, enrich } from './crash-item';
import { createCrashServer } from './crash-server';
import { createProbeChannel } from './probe-channel';

const parts = createPartRegistry();
const facts = createCrashFacts(parts);
const persist = vi.fn<(report: CrashReport) => void>();
const probes = createProbeChannel(
  parts,
  facts,
  createCrashServer(parts, 'https://a.example'),
  report => enrich(report, facts),
  persist,
);
const stored = () => persist.mock.calls.map(([report]) => report.message);

beforeEach(() => {
  vi.useFakeTimers();
  persist.mockClear();
  // Without this, an '[active]' row of one case could hold back that of the next, as they come
  // once a minute.
  window.__lmrActivePing = 0;
  return () => void vi.useRealTimers();
});

// ' OK ' passes despite its blanks and capitals, yet 'Guest-Login' is a failure where
// 'guest-login' is not. An empty outcome is written as 'fail', but a single blank is kept.
test.each([
  ['Fail', ['[accept] home.boot Fail']],
  ['空', ['[accept] home.boot 空']],
  [' ', ['[accept] home.boot  ']],
  ['', ['[accept] home.boot fail']],
  [' OK ', ['[active]']],
  ['tick', ['[active]']],
  ['guest-login', []],
  ['Guest-Login', ['[accept] home.boot Guest-Login']],
])('the outcome "%s" is stored as %j', (reason, rows) => {
  probes.accept('home.boot', { reason });
  expect(stored()).toEqual(rows);
});

test('expected outcomes show once a minute that the app is in use', () => {
  // The steps add up to 0, 30 and 61 seconds, so the second outcome falls within the minute and
  // the third after it.
  for (const ms of [0, 30_000, 31_000]) {
    vi.advanceTimersByTime(ms);
    probes.accept('home.boot', { reason: 'ok' });
  }
  expect(stored()).toEqual(['[active]', '[active]']);
});

test('a failure carries the versions of the app', () => {
  parts.register('ota.revision', 'r7');
  parts.register('native.pageBootRev', '0');
  // '0' counts as no version. The caller's own `boot` gives way to the registered one even though
  // that is missing, and the object passed in is itself changed.
  const extra = { reason: 'http', trackId: 42, apk: '0', boot: 'mine' };
  probes.accept(' cut.land ', extra);
  expect(stored()).toEqual(['[accept] cut.land http track=42']);
  expect(extra).toMatchObject({ apk: '', apkMiss: 1, ota: 'r7', otaMiss: 0, boot: '', bootMiss: 1 });
});

test('failures of reciting along have an endpoint of their own, the log is their second way', async () => {
  const routes = { 'api/follow-read/probe.php': noNetwork as () => Promise<number> };
  const sent = fakeServer(routes);
  probes.accept('follow-read.save', { reason: 'no-mic', session: 'secret' });
  await vi.waitFor(() => expect(stored()).toEqual(['[accept] follow-read.save no-mic']));
  expect(sent[0]!.body).toMatchObject({
    probe: 'follow-read.save',
    extra: { reason: 'no-mic', session: '***' },
    page_url: location.href,
    native_engine: false,
  });

  // An answer of 500 still means that the server was reached, so the log isn't used as the second
  // way; just a failed request leads there.
  routes['api/follow-read/probe.php'] = async () => 500;
  probes.accept('follow-read.save', { reason: 'disk' });
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  // Leaves time for a row that must not come.
  await vi.advanceTimersByTimeAsync(10);
  expect(stored()).toHaveLength(1);
});

// `bodyUsed` turns true once the body is read; an unread answer can keep its connection busy.
test('no request of a failed recital stays open', async () => {
  const answer = new Response('{}');
  vi.spyOn(window, 'fetch').mockResolvedValueOnce(answer);
  probes.accept('follow-read.save', { reason: 'disk' });
  await vi.waitFor(() => expect(answer.bodyUsed).toBe(true));
  vi.restoreAllMocks();
});

test('a sampled outcome is let through once in six hours', () => {
  // A stored list is of no use as a record of samples and must not keep the first outcome from
  // passing.
  localStorage.setItem('lmr_accept_sample_v1', '[1]');
  const skip = () => probes.acceptSampleSkip('mini-bar.loading', 'ok');
  // False lets the outcome through. 'slow' passes although 'ok' of the same probe is being held
  // back.
  expect([skip(), skip(), probes.acceptSampleSkip('mini-bar.loading', 'slow')]).toEqual([false, true, false]);
  vi.advanceTimersByTime(6 * 3_600_000);
  expect([skip(), skip()]).toEqual([false, true]);
});
