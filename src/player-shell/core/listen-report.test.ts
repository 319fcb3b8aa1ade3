/*
 * Checks how heard seconds are counted, batched and credited to a work. The tests move the mocked
 * `now` forward and tick the report, or emit the player's own events, and then read what
 * `LmrAbortFetch` was given in `reports`. Setting `status` to 500 makes the server refuse, which
 * shows whether seconds are kept for a later report.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installPageConfig } from '../../kernel/page-config';
import { emitPageEvent } from '../../kernel/page-events';
import { createListenReport } from './listen-report';
import type { PlayerCore } from './player-core';
import { setUpPlayer, works } from './player-fixture';

let core: PlayerCore;
let status: number;
let reports: { seconds: number; work_id: number; media: string }[];
/** Of the clock that only goes forward: the phone's own may be put back. */
let now: number;

beforeEach(() => {
  ({ core } = setUpPlayer());
  installPageConfig();
  status = 200;
  reports = [];
  window.LmrAbortFetch = {
    run: async (_url: string, { body } = {}) => {
      reports.push(JSON.parse(String(body)));
      return { success: status === 200, _httpStatus: status } as never;
    },
  };
  // Only the interval is faked, so the 30-second flush can't add reports while promises settle as
  // usual.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  // Not 0, because a `tickedAt` of 0 means that no slice is running.
  now = 1;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function listen(tick: () => void, seconds: number): void {
  for (let at = 0; at < seconds * 2; at++) {
    now += 500;
    tick();
  }
}

test('seconds go out in batches, for the work in which they were heard', async () => {
  core.track = works(4)[0]!;
  const report = createListenReport();
  report.bindReporter(core.audio);
  const tick = report.tickListenDelta;
  // The first tick only opens the slice and counts nothing.
  tick();
  listen(tick, 16);
  expect(reports).toEqual([{ seconds: 15, work_id: 4, media: 'audio' }]);

  // A gap of 5 seconds or more counts as 0. The second left over from the first batch and the 6
  // that follow make 7, sent for work 4 before work 5 is adopted.
  now += 8000;
  tick();
  listen(tick, 6);
  core.track = works(5)[0]!;
  core.emit('trackchange', core.track);
  expect(reports[1]).toEqual({ seconds: 7, work_id: 4, media: 'audio' });
});

test('what the phone has sounded in the dark counts as it tells, however long nobody heard of it', async () => {
  core.track = works(4)[0]!;
  const report = createListenReport();
  report.bindReporterCore(core);
  now += 600_000;
  core.emit('listened', 540.5);
  expect(reports).toEqual([{ seconds: 540, work_id: 4, media: 'audio' }]);
  report.bindReporter(core.audio);
  // The element is followed now, so these 20 seconds aren't counted. The half second left over is
  // too little for a report.
  core.emit('listened', 20);
  now += 10_000;
  await report.flushReport();
  expect(reports).toHaveLength(1);
});

test('refused seconds go out with a later report', async () => {
  core.track = works(4)[0]!;
  status = 500;
  const report = createListenReport();
  report.tickListenDelta();
  listen(report.tickListenDelta, 4);
  await report.flushReport();
  status = 200;
  listen(report.tickListenDelta, 6);
  await report.flushReport();
  // The refused 4 went back to the pending seconds, and 6 more make 10.
  expect(reports.map(({ seconds }) => seconds)).toEqual([4, 10]);
});

test('a video counts for itself, and the player is followed again after it', async () => {
  core.track = works(4)[0]!;
  const report = createListenReport();
  report.bindReporter(core.audio);
  report.setReportWorkId(77, 'video');
  report.bindReporter(document.createElement('video'));
  report.tickListenDelta();
  listen(report.tickListenDelta, 3);
  await report.flushReport();
  expect(reports).toEqual([{ seconds: 3, work_id: 77, media: 'video' }]);

  report.setReportWorkId(0, 'audio');
  vi.spyOn(core.audio, 'paused', 'get').mockReturnValue(false);
  // The first of 32 events only opens the slice, so 15.5 seconds count, enough for a batch.
  listen(() => core.audio.dispatchEvent(new Event('timeupdate')), 16);
  expect(reports[1]).toMatchObject({ work_id: 4, media: 'audio' });
});

test('what one account has listened to is never reported for the next', async () => {
  core.track = works(4)[0]!;
  status = 500;
  const report = createListenReport();
  report.tickListenDelta();
  listen(report.tickListenDelta, 4);
  // Not awaited yet, so the account changes while the report is under way and its 4 refused
  // seconds aren't put back.
  const refusing = report.flushReport();
  window.__lmrLogoutGen = (window.__lmrLogoutGen ?? 0) + 1;
  emitPageEvent('lmr-account-changed', { from: 1, to: 2 });
  await refusing;
  status = 200;
  listen(report.tickListenDelta, 6);
  await report.flushReport();
  expect(reports.map(({ seconds }) => seconds)).toEqual([4, 6]);
});
