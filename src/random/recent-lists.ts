/** What a member has heard lately in random listening, so that it doesn't come again soon. */
import { ownKey } from '../kernel/account';
import { readJson, writeJson } from '../kernel/storage/storage';
import { textOf } from '../kernel/text/ragged';

export const textsOf = (list: unknown[]) => list.map(textOf).filter(Boolean);

/** A list of texts for each account. Where the storage is full it lasts as long as the page. */
export function storedList(name: string) {
  const unsaved = new Map<string, string[]>();
  const key = () => ownKey(name);
  return {
    read: () => unsaved.get(key()) ?? textsOf(readJson<unknown[]>(key(), [], Array.isArray)),
    write(list: string[]): void {
      if (writeJson(key(), list)) unsaved.delete(key());
      else unsaved.set(key(), list);
    },
  };
}

/** The oldest first. */
function recentList(name: string, most: number) {
  const stored = storedList(name);
  const read = () => stored.read().slice(-most);
  return {
    most,
    read,
    remember(value: unknown): void {
      const id = textOf(value);
      const list = read();
      if (!id || id === '0' || list[list.length - 1] === id) return;
      stored.write([...list.filter(other => other !== id), id].slice(-most));
    },
  };
}

export const heardWorks = recentList('lmr_random_win_v1', 100);
export const heardAuthors = recentList('lmr_random_author_win_v1', 10);
