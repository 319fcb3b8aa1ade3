/** The user's lists as the phone keeps them. Each account has its own, but for the plays. */
import { readJson, readText, writeJson } from '../kernel/storage';
import { userIdOf } from '../kernel/user';
import { type HistorySnapshot, type ListRow, type MyReadRow, rowId } from './user-lists';

export interface StoredList<Row extends ListRow> {
  read(): Row[];
  write(rows: Row[]): void;
  /** False until the list was first written for this account. */
  exists(): boolean;
}

/** What the user has deleted here, until the cloud has heard of it. */
export interface Tombs {
  read(): Set<number>;
  mark(id: number, deleted: boolean): void;
}

export function accountId(): string {
  const user = window.LumoraNativeApp?.currentUser?.();
  return String(window.LMR_SERVER_BOOT?.userId || userIdOf(user?.id || user?.user_id));
}

function storedList<Row extends ListRow>(key: string): StoredList<Row> {
  return {
    read: () => readJson<Row[]>(key, [], Array.isArray),
    write: rows => void writeJson(key, rows),
    exists: () => readText(key) !== '',
  };
}

function storedTombs(key: string): Tombs {
  const read = () => new Set(readJson<unknown[]>(key, [], Array.isArray).map(rowId).filter(Boolean));
  return {
    read,
    mark(id, deleted) {
      const ids = read();
      if (deleted) ids.add(id);
      else ids.delete(id);
      const sorted = [...ids].sort((a, b) => a - b);
      writeJson(key, sorted);
    },
  };
}

// Each stays with the account it was asked for, however long the cloud takes to answer.
export const plays = () => storedList<HistorySnapshot>('lumora_play_history_v1');
export const favourites = () => storedList<ListRow>(`lumora_favorites_v1:${accountId()}`);
export const recordings = () => storedList<MyReadRow>(`lumora_my_reads_v1:${accountId()}`);
export const favouriteTombs = () => storedTombs(`lumora_fav_tomb_v1:${accountId()}`);
export const recordingTombs = () => storedTombs(`lumora_read_tomb_v1:${accountId()}`);
