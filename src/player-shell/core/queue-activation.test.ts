/*
 * Checks how the list around a work picked on the home page reaches the player's queue: directly,
 * not at all after a newer pick, or later when a switch is running. Each test fills the lists that
 * the faked content cache answers with, queues one work, calls fromHomePlay and reads the ids back
 * from the core.
 */
import { beforeEach, expect, test } from 'vitest';
import { idOf, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from './player-core';
import { setUpPlayer, works } from './player-fixture';
import { installQueueActivation } from './queue-activation';

let core: PlayerCore;
let lists: Record<string, WorkTrack[]>;
const activate = () => window.LmrQueueActivate!;
const queued = () => core.queue.map(idOf);

beforeEach(() => {
  ({ core } = setUpPlayer());
  lists = {};
  window.LMR_CONTENT_CONFIG = { contentApiBase: '/content' } as typeof window.LMR_CONTENT_CONFIG;
  window.LmrContentCache = {
    // Only the first query parameter picks the list: an address ending in ?gid=5&n=1 looks up
    // gid=5, and a kind without a list gets no items.
    fetchJson: async (url: string) => ({ items: lists[url.replace(/.*\?|&.*/g, '')] ?? [] }) as never,
    bust() {},
  };
  window.__lmrPendingActivate = null;
  window.__lmrUserQueueTab = '';
  installQueueActivation();
});

test('after a home card the works of its kind follow, the first kind that has any', async () => {
  lists = { 'gid=5': works(2, 1, 3), 'zid=6': works(9) };
  const card: WorkTrack = { id: 1, yuanwen: '床前明月光', cid: 4, gid: 5, zid: 6 };
  core.submitQueue([card], 0);
  core.track = card;
  expect(await activate().fromHomePlay(card, core)).toBe(true);
  expect([queued(), core.index, window.__lmrUserQueueTab]).toEqual([['2', '1', '3'], 1, 'book']);
  expect(core.queue[1], 'the sounding track stays itself').toBe(card);
});

test.for([0, 7])('a list that comes after the next pick changes nothing (pick %i)', async activateTok => {
  lists = { 'cid=4': works(1, 2, 3) };
  const [card] = works(1);
  core.submitQueue([card!], 0);
  // The core's token is one ahead of the caller's, so this pick is already outdated. A token of 0
  // must count as one too.
  core._homeActivateTok = activateTok + 1;
  await activate().fromHomePlay({ ...card!, cid: 4 }, core, { activateTok });
  expect(queued()).toEqual(['1']);
});

test('during a switch the list waits', async () => {
  lists = { 'cid=4': works(5, 6) };
  core.submitQueue(works(1), 0);
  core._cutPending = 1;
  await activate().fromHomePlay({ id: 1, cid: 4 }, core);
  expect(queued()).toEqual(['1']);
  core._cutPending = 0;
  expect(activate().flushPending(core)).toBe(true);
  expect(queued()).toEqual(['1', '5', '6']);
  expect(activate().flushPending(core)).toBe(false);
});
