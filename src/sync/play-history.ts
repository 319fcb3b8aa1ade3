/** The works that were played on this phone, newest first. A guest's join those of its last member. */

import { watchAccount } from '../kernel/account';
import type { WorkId, WorkTrack } from '../kernel/work';
import { ask } from './ask';
import { claimLibrary } from './library-owner';
import { plays, type StoredList } from './list-storage';
import { syncList } from './list-sync';
import { type HistorySnapshot, LIST_MAX, putFirst, rowId, snapshotOf } from './user-lists';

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

/** Until the cloud has heard of it the play is marked as pending. */
async function tell({ id, played_at }: HistorySnapshot): Promise<void> {
  const { success } = await record(id!);
  if (success === false) return;
  const list = plays();
  const isTold = (row: HistorySnapshot) => row.id === id && row.played_at === played_at;
  list.write(list.read().map(row => (isTold(row) ? { ...row, pending: undefined } : row)));
}

/** Never rejects: what the cloud misses now, the next sync sends. */
export async function recordPlay(work: WorkTrack): Promise<void> {
  if (!work?.id) return;
  const { playback_url = '' } = work;
  const play = { ...snapshotOf(work), playback_url, played_at: Date.now(), pending: 1 };
  const list = ownPlays();
  list.write(putFirst(list.read(), play, RECORDED_MAX));
  await tell(play).catch(() => {});
}

/** Never rejects. A page also shows those that the phone doesn't keep. */
export async function loadHistory(loggedIn: boolean, isShown = false): Promise<History> {
  const list = ownPlays();
  if (!loggedIn) return { rows: list.read(), failed: false };
  try {
    return { rows: await syncPlays(list, isShown), failed: false };
  } catch {
    return { rows: list.read(), failed: true };
  }
}

async function syncPlays(list: StoredList<HistorySnapshot>, isShown: boolean): Promise<HistorySnapshot[]> {
  const sameAccount = watchAccount();
  const asked = Date.now();
  const waiting = new Set(list.read().flatMap(row => (row.pending ? rowId(row) : [])));
  const isNewer = (row: HistorySnapshot) => row.played_at >= asked || waiting.has(rowId(row));
  const newest = () => list.read().filter(isNewer);
  let isBehind = false;
  const backUp = async (id: number) => {
    if (newest().some(row => rowId(row) === id)) return;
    isBehind = true;
    await record(id);
  };
  const rows = await syncList({ list, url, cap: LIST_MAX, isShown, isNewer, backUp });
  // The cloud puts each at the head of its list, so the newest go up last.
  const late = newest();
  if (!isBehind && !late.some(row => row.pending)) return rows;
  for (const play of late.reverse()) if (sameAccount()) await tell(play).catch(() => {});
  return rows;
}
