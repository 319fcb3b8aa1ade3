import { writeJson } from '../kernel/storage/storage';
import { PROGRESS_KEY } from '../kernel/storage/stored-keys';
import type { WorkId } from '../kernel/work';
import type { ListeningList } from '../player-shell/entries/play-entries';
import { readMap } from '../sync/play-progress';

export interface PlayProgress {
  /** False: it tells nothing new. `isChosen`: the user has moved the work there. */
  saveProgress(id: WorkId, seconds: number, isChosen?: boolean): boolean;
  /** Where the user stopped last time, in seconds; 0 for nowhere. */
  loadProgress(id: WorkId): Promise<number>;
  /** Remembers the listening list that plays; nothing for an ordinary queue. */
  setTingdanCtx(list: ListeningList | null): void;
}

declare global {
  interface Window {
    __LMR_TINGDAN__?: Required<ListeningList> | null;
  }
}

const STEP_S = 3;
const STEP_MS = 12_000;

export function playProgress(): PlayProgress {
  let last = { id: '' as WorkId, t: 0, at: 0 };

  return {
    saveProgress(id, seconds, isChosen) {
      const at = Date.now();
      const isClose = last.id === id && at - last.at < STEP_MS && Math.abs(seconds - last.t) < STEP_S;
      // A pause is no news, however long it lasts.
      if (!id || isClose || (last.id === id && seconds === last.t)) return false;
      last = { id, t: seconds, at };
      if (window.LumoraSync) window.LumoraSync.saveProgress(id, seconds, isChosen);
      else writeJson(PROGRESS_KEY, { ...readMap(), [id]: { t: seconds, at } });
      return true;
    },
    async loadProgress(id) {
      return (await window.LumoraSync?.loadProgress(id)) ?? readMap()[id]?.t ?? 0;
    },
    setTingdanCtx(list) {
      const { id = 0, name = '当前听单', items = [] } = list ?? {};
      window.__LMR_TINGDAN__ = items.length ? { id, name: name || '当前听单', items } : null;
    },
  };
}
