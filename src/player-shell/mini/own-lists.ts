import type { AccountChange } from '../../kernel/page-events';
import { chooseList } from '../core/next-track';
import type { PlayerCore } from '../core/player-core';
import { isShelf } from './playlist-tabs';

/** The next account doesn't go on with the lists of the last one, and has no right to its recordings. */
export function leaveOwnLists(core: PlayerCore, { from }: AccountChange): void {
  const tab = window.__lmrUserQueueTab ?? '';
  // The catalogue is everybody's.
  if (tab !== 'tingdan' && !isShelf(tab)) chooseList(tab, []);
  // A guest's is one that everybody may hear.
  if (from) {
    window.__LMR_TINGDAN__ = null;
    if (tab === 'tingdan') chooseList('', []);
  }
  if (core.playbackSource === 'myRead') void core.pause();
  if (core.playbackSource === 'myRead' || core._queueFromMyRead) core.stateSource('work');
}
