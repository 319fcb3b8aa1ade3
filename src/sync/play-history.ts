/** The works that were played on this phone, newest first. A guest's join those of its last member. */

import type { WorkId, WorkTrack } from '../kernel/work';
import { ask } from './ask';
import { claimLibrary } from './library-owner';
import { plays } from './list-storage';
import { syncList } from './list-sync';
import { type HistorySnapshot, LIST_MAX, putFirst, snapshotOf } from './user-lists';

export interface History {
  rows: HistorySnapshot[];
  /** The cloud could not be asked. */
  failed: boolean;
}

const url = 'api/library/history.php';
const RECORDED_MAX = 50;

/** Those of another member are put aside first. */
export function ownPlays() {
  claimLibrary();
  return plays();
}

const record = (work_id: WorkId) => ask(url, { action: 'record', work_id });

/** Never rejects: what the cloud misses now, the next sync sends. */
export async function recordPlay(work: WorkTrack): Promise<void> {
  if (!work?.id) return;
  const { playback_url = '' } = work;
  const play = { ...snapshotOf(work), playback_url, played_at: Date.now() };
  const list = ownPlays();
  list.write(putFirst(list.read(), play, RECORDED_MAX));
  await record(work.id).catch(() => {});
}

/** Never rejects. A page also shows those that the phone doesn't keep. */
export async function loadHistory(loggedIn: boolean, isShown = false): Promise<History> {
  const list = ownPlays();
  if (!loggedIn) return { rows: list.read(), failed: false };
  try {
    return { rows: await syncList({ list, url, cap: LIST_MAX, isShown, backUp: record }), failed: false };
  } catch {
    return { rows: list.read(), failed: true };
  }
}
