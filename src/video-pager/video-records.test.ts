/*
 * Tables of inputs and expected results pin down how titles are split, how finger movements are
 * read and which video comes next.
 */
import { expect, test } from 'vitest';
import { swipeOf } from './pager-gestures';
import { neighbourOf } from './pager-state';
import { parseArtist, parsePiece } from './video-records';

test.each([
  ['[唐] 李白《静夜思》', '静夜思', '唐李白'],
  ['《静夜思》', '静夜思', '佚名'],
  ['诗经·国风·周南·关雎', '关雎', '诗经'],
  ['诗经·', '诗经·', '诗经'],
  ['诗经集传', '诗经集传', '佚名'],
])('%s is %s by %s', (title, piece, artist) => {
  expect([parsePiece(title), parseArtist(title)]).toEqual([piece, artist]);
});

test.each([
  [0, -48, 'tap'],
  [0, -49, 'up'],
  [60, 60, 'tap'],
  [37, 10, 'right'],
])('a finger that moves by %i, %i is a %s', (dx, dy, meaning) => {
  expect(swipeOf(dx, dy)).toBe(meaning);
});

// Both calls share a next_id of 2. Past a feed that ends at 1 it names a new video; at index 1 it
// is the video shown itself.
test('a video that failed at the end of the feed is not its own neighbour', () => {
  const state = { open: true, land: false, phase: 'showing' as const, lastMeta: { id: '1', next_id: 2 } };
  expect(neighbourOf({ ...state, feed: [{ id: 1 }], index: 0 }, 1)?.id).toBe(2);
  expect(neighbourOf({ ...state, feed: [{ id: 1 }, { id: 2 }], index: 1 }, 1)).toBeUndefined();
});
