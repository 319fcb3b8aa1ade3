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

const isSame = (one: HistorySnapshot, other: HistorySnapshot) =>
  one.id === other.id && one.played_at === other.played_at;

/** The play is marked as pending until the cloud has answered, or has missed it once more in a sync. */
function settle(play: HistorySnapshot): void {
  const list = plays();
  list.write(list.read().map(row => (isSame(row, play) ? { ...row, pending: undefined } : row)));
}

/** In the order in which they were heard. Never rejects: what the cloud misses now, the next sync sends. */
export async function recordPlay(...works: WorkTrack[]): Promise<void> {
  const sameAccount = watchAccount();
  const heard = works.filter(work => work?.id);
  const rows = heard.map(work => {
    const { playback_url = '' } = work;
    return { ...snapshotOf(work), playback_url, played_at: Date.now(), pending: 1 };
  });
  const list = ownPlays();
  list.write(rows.reduce((all, play) => putFirst(all, play, RECORDED_MAX), list.read()));
  for (const play of rows) {
    if (!sameAccount()) return;
    const answer = await record(play.id!).catch(() => null);
    if (answer && answer.success !== false) settle(play);
  }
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
  const before = list.read();
  const waiting = new Set(before.flatMap(row => (row.pending ? rowId(row) : [])));
  const isNew = (row: HistorySnapshot) => row.played_at >= asked && !before.some(old => isSame(old, row));
  /** From the newest down to the last that the cloud hadn't heard of when it counted. */
  const newest = () => {
    const rows = list.read();
    const isUncounted = rows.map(row => isNew(row) || waiting.has(rowId(row)));
    return rows.slice(0, isUncounted.lastIndexOf(true) + 1);
  };
  let isBehind = false;
  const backUp = async (id: number) => {
    if (newest().some(row => rowId(row) === id)) return;
    isBehind = true;
    await record(id);
  };
  const rows = await syncList({ list, url, cap: LIST_MAX, isShown, newest, backUp });
  // The cloud puts each at the head of its list, so the newest go up last.
  const late = newest();
  if (!isBehind && !late.some(row => row.pending)) return rows;
  for (const play of late.reverse()) {
    if (!sameAccount()) break;
    await record(play.id!).catch(() => {});
    settle(play);
  }
  return rows;
}
