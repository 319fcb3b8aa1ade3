/*
 * Feeds sample records to `mendAnswer` in two tables: the first pairs what goes in with what comes
 * out, the second lists what must pass unchanged.
 */
import { expect, test } from 'vitest';
import { mendAnswer } from './mend-answer';

test.each([
  [
    { artist: null, book_name: null, yiwen: 7 },
    { artist: '', book_name: '', yiwen: '7' },
  ],
  [
    { id: '311', fav_count: '5', is_mine: '0' },
    { id: 311, fav_count: 5, is_mine: 0 },
  ],
  [
    { items: [null, { title: null }], replies: null },
    { items: [{ title: '' }], replies: [] },
  ],
  [{ user: { nickname: 7 } }, { user: { nickname: '7' } }],
  [
    { playback_url: [], artist: false, title: {}, sync_api_base: 7 },
    { playback_url: '', artist: '', title: '', sync_api_base: '7' },
  ],
])('mends %j', (sent, mended) => expect(mendAnswer<object>(sent)).toEqual(mended));

// Each row goes in as a clone, because `mendAnswer` writes into its argument: without it the
// result would be compared with itself.
test.each([
  { work: null, ids: null },
  { yuanwen: [{ id: 5 }] },
  { id: '007', client_id: '12345678901234567890', code: '123456', username: '123' },
  { next_cursors: { last_id: '5', name: null } },
])('leaves %j', sent => expect(mendAnswer(structuredClone(sent))).toEqual(sent));
