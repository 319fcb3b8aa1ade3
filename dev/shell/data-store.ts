/** The files of the data directory, by path. A database, because it moves a folder at one stroke, as a phone does. */

/** Null is a folder that was made on purpose; others exist through what lies in them. */
export type Entry = Blob | null;

let opening: Promise<IDBDatabase> | null = null;

export function answerOf<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

async function open(): Promise<IDBDatabase> {
  const request = indexedDB.open('lumora-phone-data');
  request.onupgradeneeded = () => request.result.createObjectStore('files');
  const database = await answerOf(request);
  const forget = () => {
    database.close();
    opening = null;
  };
  database.onversionchange = forget;
  database.onclose = forget;
  return database;
}

/** All that `work` writes happens, or none of it. */
export async function inStore<T>(
  mode: IDBTransactionMode,
  work: (files: IDBObjectStore) => Promise<T>,
): Promise<T> {
  const transaction = (await (opening ??= open())).transaction('files', mode, { durability: 'relaxed' });
  const ended = new Promise((resolve, reject) => {
    transaction.oncomplete = resolve;
    transaction.onabort = () => reject(transaction.error);
  });
  return (await Promise.all([work(transaction.objectStore('files')), ended]))[0];
}

export const readEntry = (path: string) =>
  inStore<Entry | undefined>('readonly', files => answerOf(files.get(path)));

export const below = (path: string) => IDBKeyRange.bound(path && `${path}/`, `${path && `${path}/`}\uffff`);

export async function entriesIn(files: IDBObjectStore, range: IDBKeyRange): Promise<[string, Entry][]> {
  const [paths, entries] = await Promise.all([
    answerOf(files.getAllKeys(range)),
    answerOf(files.getAll(range)),
  ]);
  return paths.map((path, at) => [String(path), entries[at]]);
}
