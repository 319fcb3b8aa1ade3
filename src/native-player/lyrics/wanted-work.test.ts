/*
 * Covers two rules for the native screen's lyrics: which record they follow while a work is
 * wanted, and how often the old ones are cleared. Each test gets a fresh player with two queued
 * works, one without text and one with it, and a mocked push in place of the app.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PlayerCore } from '../../player-shell/core/player-core';
import { setUpPlayer } from '../../player-shell/core/player-fixture';
import { clearSlot, wantedTrack } from './wanted-work';

const BARE = { id: 1, title: '江雪', artist: '柳宗元', cover_url: '/covers/1.jpg' };
const FULL = { id: 2, title: '春晓', yuanwen: '春眠不觉晓' };

let core: PlayerCore;
const push = vi.fn();

beforeEach(() => {
  ({ core } = setUpPlayer());
  core.queue = [BARE, FULL];
  push.mockReset();
  window.LumoraNativeApp = { updateNativePlayerUi: push } as never;
});

test.each([
  ['nothing', '', BARE],
  ['a work of the list', '2', FULL],
  ['a work that has no row yet', '3', { id: '3' }],
])('lyrics follow what is wanted: %s', (_, want, expected) => {
  core._loadWantId = want;
  expect(wantedTrack(core, BARE)).toEqual(expected);
});

test("the phone's own page drops the former lyrics once for each switch, whether it answers or not", async () => {
  // The first push fails, yet the second round with id 1 must not push again: the switch is marked
  // before the answer is known.
  push.mockRejectedValueOnce(new Error('closed'));
  for (const id of ['1', '1', '2']) {
    core._loadWantId = id;
    await clearSlot(core, id);
  }
  // The work without text is sent an explicitly empty pack; the one with text goes without a pack.
  const none = expect.objectContaining({ cues: [] });
  expect(push.mock.calls).toEqual([
    [BARE, { forceRepush: true, lyricsPack: none }],
    [FULL, { forceRepush: true }],
  ]);
});
