/*
 * Lets random listening borrow the player and hand it back, and checks that the user's own queue
 * returns as it should. Each test submits a queue as 'play', calls commit() to park it, submits
 * another as 'random' and then calls resumePlaySlot().
 */
import { afterEach, expect, test, vi } from 'vitest';
import { idOf } from '../kernel/work';
import { installFollowingWorks } from '../player-shell/core/following-works';
import { heard, setUpPlayer, works } from '../player-shell/core/player-fixture';
import { installPlaySlots, slots } from './play-slots';

afterEach(() => void delete window.LmrPlaySlots);

test('a work whose list had not come when random listening began is still followed by others', async () => {
  const { core } = setUpPlayer();
  window.LMR_CONTENT_CONFIG = { contentApiBase: '/content' } as typeof window.LMR_CONTENT_CONFIG;
  window.LmrContentCache = { fetchJson: async () => ({ items: works(1, 2, 3) }) as never, bust() {} };
  window.__lmrUserQueueTab = '';
  installFollowingWorks();
  installPlaySlots();
  // A single work is what makes restorePlay() ask for the works that follow it.
  core.submitQueue([{ id: 1, cid: 4 }], 0, 'play');
  slots().commit(core);
  core.submitQueue(works(7, 8), 0, 'random');
  slots().resumePlaySlot();
  await vi.waitFor(() => expect(core.queue.map(idOf)).toEqual(['1', '2', '3']), 4000);
});

test('a work that random listening found still loading comes back at its place', async () => {
  let answer = () => {};
  const held = new Promise<void>(resolve => (answer = resolve));
  const { core } = setUpPlayer(({ id }) => (id === 1 ? held : undefined), 20);
  installPlaySlots();
  core.submitQueue(works(1, 2), 0, 'play');
  // Not awaited: work 1 can't finish loading before answer() is called. commit() therefore finds
  // the position in dueStart, 12, and not in the player's current time.
  void core.playAt(0, { from: 12 });
  slots().commit(core);
  core.submitQueue(works(7, 8), 0, 'random');
  await core.playAt(0);
  await heard(core, 7);
  slots().resumePlaySlot();
  answer();
  await heard(core, 1);
  // At least 12, since the work may have played on a little by now.
  expect(core.getState().currentTime).toBeGreaterThanOrEqual(12);
});
