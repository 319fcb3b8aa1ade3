/*
 * Runs fillLyrics against a player whose merge emits a track change, which starts the fill again,
 * as in the app. The helper app builds the track, the faked server answer and that listener; the
 * tests then count requests and merges. Covered are sharing, memory, first lines, retries and the
 * check for the wanted work.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { WorkTrack } from '../../kernel/work';
import type { PlayerCore } from '../../player-shell/core/player-core';
import { setUpPlayer } from '../../player-shell/core/player-fixture';
import { fillLyrics, type LyricFillEnv, type WorkAnswer } from './lyric-fill';

let core: PlayerCore;
/**
 * The fill remembers works in its module across tests, so each test takes a new id to start
 * without a kept answer.
 */
let nextId = 100;
let merged: number;

beforeEach(() => {
  ({ core } = setUpPlayer());
  merged = 0;
  nextId++;
});

/** As the app does it: a merge tells a track change, and every track change runs the fill. */
function app(work: Partial<WorkTrack> | null, row: Partial<WorkTrack> = {}) {
  const track: WorkTrack = { id: nextId, title: '静夜思', ...row };
  const fetchJson = vi.fn(async (): Promise<WorkAnswer> => {
    if (!work) throw new Error('HTTP 500');
    return { success: true, work: { id: track.id, ...work } };
  });
  const env: LyricFillEnv = {
    track,
    player: core,
    api: '/content',
    fetchJson,
    mergeWorkDetail(stub, full) {
      merged++;
      // Ends a circle of merges and track changes, which would arise if the fill did not mark the
      // track as loaded before merging.
      if (merged > 5) throw new Error('It merges for ever');
      Object.assign(stub, full);
      core.emit('trackchange', stub);
    },
  };
  core.track = track;
  core.on('trackchange', changed => void fillLyrics({ ...env, track: changed! }));
  return { track, env, fetchJson };
}

test('the texts arrive once, though their arrival is a track change itself', async () => {
  const { track, env, fetchJson } = app({ yuanwen: '床前明月光' });
  // Both fills start before the answer is there, so they share one request, and the second finds
  // the track already loaded.
  await Promise.all([fillLyrics(env), fillLyrics(env)]);
  expect(track).toMatchObject({ yuanwen: '床前明月光', lyricFetchOk: 1 });
  // A bare object with the same id gets its text from memory: a second merge, but no second
  // request.
  const again: WorkTrack = { id: track.id };
  await fillLyrics({ ...env, track: again });
  expect(again.yuanwen).toBe('床前明月光');
  expect([fetchJson.mock.calls.length, merged]).toEqual([1, 2]);
});

test('a work without any text is asked for once', async () => {
  const { env, fetchJson } = app({ title: '无题' });
  await fillLyrics(env);
  // The remembered work has no text either, so the fill takes the track as done instead of asking
  // again.
  core.emit('trackchange', core.track);
  expect([fetchJson.mock.calls.length, merged]).toEqual([1, 1]);
});

test('the first lines show while the rest is on its way', async () => {
  const { track, env } = app(
    { yuanwen: '床前明月光，疑是地上霜。' },
    { srt_head: ' 床前明月光 ', yuanwen_head: '床前' },
  );
  const filling = fillLyrics(env);
  // Checked before the wait, because the first lines are put in before the request is awaited.
  expect(track).toMatchObject({ srt: '床前明月光', yuanwen: '床前', _lmrLyricsHead: 1 });
  await filling;
  expect(track).toMatchObject({ yuanwen: '床前明月光，疑是地上霜。', _lmrLyricsHead: 0 });
});

test('a failed request is made again with the next track change', async () => {
  const { env, fetchJson } = app(null);
  await fillLyrics(env);
  await fillLyrics(env);
  expect(fetchJson).toHaveBeenCalledTimes(2);
});

test('a work that plays on gets its words when the server is back', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { track, env, fetchJson } = app({ yuanwen: '床前明月光' });
  // Only the first two requests fail; later ones get the normal answer.
  fetchJson.mockRejectedValueOnce(new Error('HTTP 500')).mockRejectedValueOnce(new Error('HTTP 500'));
  await fillLyrics(env);
  // The first retry comes after 2 seconds and fails as well.
  await vi.advanceTimersByTimeAsync(2000);
  expect(track.yuanwen).toBeUndefined();
  // The next wait is 5 seconds, so the third request succeeds within this minute. The count of 3
  // also shows that no retry follows a success.
  await vi.advanceTimersByTimeAsync(60_000);
  expect([track.yuanwen, fetchJson.mock.calls.length]).toEqual(['床前明月光', 3]);
});

test('only the wanted work is filled', async () => {
  const { env, fetchJson } = app({ yuanwen: '床前明月光' });
  // The ids here start above 100, so the player wants another work.
  core._loadWantId = '1';
  await fillLyrics(env);
  expect(fetchJson).not.toHaveBeenCalled();
});
