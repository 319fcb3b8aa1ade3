/*
 * Tries out how a list of works of the same kind comes to follow a single played work. Each test
 * puts answers into `lists` under their query field, such as `cid=4`, gives the player a queue and
 * a track, lets `fromHomePlay` fetch, and then compares the ids in the queue. Several change the
 * queue, the token or `_cutPending` between pick and arrival, since these decide whether a list is
 * applied, parked or dropped.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { idOf, type WorkTrack } from '../../kernel/work';
import { installHomeWarm } from '../../random/home-warm';
import { installFollowingWorks } from './following-works';
import type { PlayerCore } from './player-core';
import { setUpPlayer, works } from './player-fixture';

let core: PlayerCore;
let lists: Record<string, WorkTrack[]>;
const activate = () => window.LmrQueueActivate!;
const queued = () => core.queue.map(idOf);

beforeEach(() => {
  ({ core } = setUpPlayer());
  lists = {};
  window.LMR_CONTENT_CONFIG = { contentApiBase: '/content' } as typeof window.LMR_CONTENT_CONFIG;
  window.LmrContentCache = {
    // Cuts `/content/works.php?cid=4&per_page=100` down to `cid=4`. A key that `lists` lacks
    // answers with no items, which sends the search on to the next kind.
    fetchJson: async (url: string) => ({ items: lists[url.replace(/.*\?|&.*/g, '')] ?? [] }) as never,
    bust() {},
  };
  window.__lmrPendingActivate = null;
  window.__lmrUserQueueTab = '';
  installFollowingWorks();
});

test('after a home card the works of its kind follow, the first kind that has any', async () => {
  // The genre `cid=4` has no entry, so the book is taken and the author isn't asked for. Work 1 is
  // second in that list, hence index 1.
  lists = { 'gid=5': works(2, 1, 3), 'zid=6': works(9) };
  const card: WorkTrack = { id: 1, yuanwen: '床前明月光', cid: 4, gid: 5, zid: 6 };
  core.submitQueue([card], 0);
  core.track = card;
  expect(await activate().fromHomePlay(card, core)).toBe(true);
  expect([queued(), core.index, window.__lmrUserQueueTab]).toEqual([['2', '1', '3'], 1, 'book']);
  expect(core.queue[1], 'the sounding track stays itself').toBe(card);
});

test('a list that comes after the next pick changes nothing', async () => {
  lists = { 'cid=4': works(1, 2, 3) };
  const [card] = works(1);
  core.submitQueue([card!], 0);
  core._homeActivateTok = 8;
  await activate().fromHomePlay({ ...card!, cid: 4 }, core, { activateTok: 7 });
  expect(queued()).toEqual(['1']);
});

test('a list that became the queue since the pick stays the queue', async () => {
  lists = { 'cid=4': works(1, 2, 3) };
  core.submitQueue(works(1), 0);
  // With the newest token the token check would pass, so only the comparison of queues can refuse
  // the parked list.
  const activateTok = core._homeActivateTok;
  core._cutPending = 1;
  await activate().fromHomePlay({ id: 1, cid: 4 }, core, { activateTok });
  core.submitQueue(works(8, 9), 0, 'play');
  core._cutPending = 0;
  activate().flushPending(core);
  expect(queued()).toEqual(['8', '9']);
});

/** A member begins on the home page, with a work heard last. */
async function meetMember([heard]: WorkTrack[]): Promise<boolean> {
  const fresh = Promise.resolve({ success: true, items: [{ ...heard, cid: 4 }] });
  vi.stubGlobal('LumoraNativeApp', { currentUser: () => ({ logged_in: true, id: 1 }) });
  vi.stubGlobal('LmrNativeConfig', { absApi: String });
  vi.stubGlobal('LmrPageDirectFetch', { startAbort() {}, liveN: () => 0 });
  vi.stubGlobal('LmrFetchLane', { run: () => ({ fresh }) });
  onTestFinished(() => void vi.unstubAllGlobals());
  const activating = vi.spyOn(activate(), 'fromHomePlay');
  installHomeWarm();
  await window.LmrHomeWarm!.bar();
  // The spy's first result is the promise of `fromHomePlay`, so a caller waits until the list was
  // applied or refused.
  return activating.mock.results[0]!.value;
}

test('the work that waits in the mini player brings no list over one that was started since', async () => {
  const [waiting] = works(1);
  // The newer queue also plays work 1, so comparing ids alone would let the late list through.
  window.LmrContentCache!.fetchJson = async () => {
    core.stampClick(waiting!);
    core.submitQueue(works(1, 311), 0, 'play');
    return { items: works(1, 37, 54) } as never;
  };
  expect(await meetMember(works(1))).toBe(true);
  expect(queued()).toEqual(['1', '311']);
});

test('it is followed by works of its kind, though the member before has left a queue', async () => {
  lists = { 'cid=4': works(1, 37) };
  core.submitQueue(works(8, 9), 0);
  await core.load(null);
  await meetMember(works(1));
  expect(queued()).toEqual(['1', '37']);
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
  // The first flush emptied the slot, so nothing is applied twice.
  expect(activate().flushPending(core)).toBe(false);
});
