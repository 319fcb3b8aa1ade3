/** The user's lists as the phone keeps them. Each account has its own; the plays are the phone's owner's. */

import { accountId, ownKey } from '../kernel/account';
import { readAnswer, readJson, readText, writeJson, writeText } from '../kernel/storage/storage';
import { PLAYS_KEY } from '../kernel/storage/stored-keys';
import { rowsOf } from '../kernel/text/ragged';
import { type HistorySnapshot, type ListRow, type MyReadRow, rowId } from './user-lists';

export interface StoredList<Row extends ListRow> {
  read(): Row[];
  write(rows: Row[]): void;
  /** False until the list was first written for this account. */
  exists(): boolean;
}

/** Ids of what the user has deleted or added here, until the cloud has heard of it. */
export interface Marks {
  read(): Set<number>;
  mark(id: number, marked: boolean): void;
}

function storedList<Row extends ListRow>(key: string): StoredList<Row> {
  return {
    read: () => rowsOf(readAnswer<Row[]>(key, [], Array.isArray)),
    write(rows) {
      const text = JSON.stringify(rows);
      // There may be thousands, and each start brings the same.
      if (text !== readText(key)) writeText(key, text);
    },
    exists: () => readText(key) !== '',
  };
}

function storedMarks(key: string, otherwise: unknown[] = []): Marks {
  const read = () => new Set(readJson(key, otherwise, Array.isArray).map(rowId).filter(Boolean));
  return {
    read,
    mark(id, marked) {
      const ids = read();
      if (marked) ids.add(id);
      else ids.delete(id);
      const sorted = [...ids].sort((a, b) => a - b);
      writeJson(key, sorted);
    },
  };
}

// Each stays with the account it was asked for, however long the cloud takes to answer.
export const plays = () => storedList<HistorySnapshot>(PLAYS_KEY);
export const favourites = () => storedList<ListRow>(ownKey('lumora_favorites_v1'));
export const recordings = (owner = accountId()) => storedList<MyReadRow>(ownKey('lumora_my_reads_v1', owner));
export const favouriteTombs = () => storedMarks(ownKey('lumora_fav_tomb_v1'));
export const recordingTombs = (owner = accountId()) => storedMarks(ownKey('lumora_read_tomb_v1', owner));

/** A phone from before these marks can't tell which of its hearts have arrived, so none counts as sent. */
export function unsentFavourites(): Marks {
  const key = ownKey('lumora_fav_unsent_v1');
  if (readText(key)) return storedMarks(key);
  const all = favourites().read().map(rowId);
  writeJson(key, all);
  return storedMarks(key, all);
}
