import { expect, test, vi } from 'vitest';
import { idOf } from '../kernel/work';
import { setUpPlayer, works } from '../player-shell/core/player-fixture';
import { installQueueActivation } from '../player-shell/core/queue-activation';
import { installPlaySlots, slots } from './play-slots';

test('a work whose list had not come when random listening began is still followed by others', async () => {
  const { core } = setUpPlayer();
  window.LMR_CONTENT_CONFIG = { contentApiBase: '/content' } as typeof window.LMR_CONTENT_CONFIG;
  window.LmrContentCache = { fetchJson: async () => ({ items: works(1, 2, 3) }) as never, bust() {} };
  window.__lmrUserQueueTab = '';
  installQueueActivation();
  installPlaySlots();
  core.submitQueue([{ id: 1, cid: 4 }], 0, 'play');
  slots().commit(core);
  core.submitQueue(works(7, 8), 0, 'random');
  slots().resumePlaySlot();
  await vi.waitFor(() => expect(core.queue.map(idOf)).toEqual(['1', '2', '3']), 4000);
  delete window.LmrPlaySlots;
});
