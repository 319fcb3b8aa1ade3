/*
 * Puts a factory on window that wraps a player core in a few queue calls; the wrapper keeps no
 * list of its own and passes everything on to the core.
 */
import { sameWork, type WorkId, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from './player-core';
import type { PlayerState } from './player-types';

/** A list of works to play from, without the rest of the player. */
export interface QueueManager {
  setItems(items: WorkTrack[] | null, startIndex?: number): void;
  playIndex(index: number): Promise<boolean>;
  /** False when the list doesn't hold the work. */
  playWorkInList(items: WorkTrack[], workId: WorkId): Promise<boolean>;
  getState(): PlayerState;
}

declare global {
  interface Window {
    LmrQueueManager?: { create(core: PlayerCore): QueueManager };
  }
}

function create(core: PlayerCore): QueueManager {
  return {
    setItems: (items, startIndex) => core.submitQueue(items, startIndex ?? 0, 'play'),
    playIndex: index => core.playAt(index),
    async playWorkInList(items, workId) {
      const index = items.findIndex(row => sameWork(row, { id: workId }));
      // Looked up before the queue is touched, so a work that isn't in the list leaves the old
      // queue as it was. Submitting comes before playAt because the index counts in the new items.
      if (index < 0) return false;
      core.submitQueue(items, index, 'play');
      return core.playAt(index);
    },
    getState: () => core.getState(),
  };
}

export function installQueueManager(): void {
  window.LmrQueueManager = { create };
}
