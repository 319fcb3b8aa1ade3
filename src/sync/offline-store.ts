/** The phone's own database of the library: what outlives a week without network. */

import { probe } from '../kernel/probe';
import { messageOf } from '../kernel/request/message-of';
import { within } from '../kernel/request/within';
import { readText, removeStored, writeText } from '../kernel/storage/storage';
import type { WorkId, WorkTrack } from '../kernel/work';
import type { AudioCacheMeta } from '../player-shell/core/address/offline-audio';
import { type OutboxOp, storedCursors, storedOutbox } from './outbox';
import { type PlayProgressEntry, readMap } from './play-progress';
import type { Playlist, PlaylistLists } from './playlists';

/**
 * A playlist with its works as one row, so that the page can be drawn from a single read.
 */
interface PlaylistCopy {
  playlist_id: string;
  playlist: Playlist | null;
  items: WorkTrack[];
}

/** The catalogue's groups and counts, as the server sends them. */
interface CategoryCopy {
  groups: unknown[] | null;
  counts: object | null;
  synced_at: number;
}

/**
 * Taken from the factory, so a method added there is known on `window` too.
 */
type OfflineStore = ReturnType<typeof createOfflineStore>;

declare global {
  interface Window {
    LumoraOfflineStore?: OfflineStore;
  }
}

const NAME = 'lumora_offline_v1';
/**
 * Has to rise whenever `KEY_PATHS` gains a store, because only a higher version runs the upgrade.
 * A phone at 1 with `audio_meta` alone gets the seven others.
 */
const VERSION = 2;
/**
 * Each object store with the field that is its key. The upgrade skips stores that exist, so a
 * changed key path here wouldn't reach them.
 */
const KEY_PATHS = {
  playlists_list: 'id',
  playlist_detail: 'playlist_id',
  play_progress: 'work_id',
  sync_cursors: 'key',
  outbox: 'id',
  audio_meta: 'work_id',
  audio_blob: 'work_id',
  categories: 'id',
};
/** Lists of which there is only one row. */
const ONLY = 'main';
const MIGRATED_KEY = 'lumora_idb_migrated_v1';
/** Set until the data of a user who has left are gone. */
const CLEARING_KEY = 'lumora_idb_clearing_v1';
const ERROR_LENGTH = 80;
/** Some phones' databases never answer. The page then does without its copies. */
const ANSWER_MS = 3000;

type StoreName = keyof typeof KEY_PATHS;
/**
 * Gives a store within the running transaction; a name that the transaction wasn't opened for
 * throws.
 */
type Stores = (name: StoreName) => IDBObjectStore;

/** What belongs to a user; copies of works and the catalogue stay. */
const OF_USER: StoreName[] = ['playlists_list', 'playlist_detail', 'play_progress', 'sync_cursors', 'outbox'];

function clearUser(stores: Stores): void {
  for (const name of OF_USER) stores(name).clear();
}

/** The page before may have ended too early. Whatever is asked from now on comes after it. */
function finishClearing(database: IDBDatabase): IDBDatabase {
  if (!readText(CLEARING_KEY)) return database;
  // Begun before anyone else gets the connection. Transactions that overlap with a writing one run
  // in the order they were made, so later reads find the stores empty.
  const transaction = database.transaction(OF_USER, 'readwrite');
  clearUser(name => transaction.objectStore(name));
  // Only a completed clearing takes the mark away; if this page ends too early as well, the next
  // one tries again.
  transaction.oncomplete = () => removeStored(CLEARING_KEY);
  return database;
}

function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open(NAME, VERSION);
    opening.onupgradeneeded = () => {
      const database = opening.result;
      for (const [name, keyPath] of Object.entries(KEY_PATHS)) {
        if (database.objectStoreNames.contains(name)) continue;
        const isOutbox = name === 'outbox';
        // Only outbox rows may come without a key and are then numbered. In the other stores a row
        // without its key field makes `put` throw.
        const store = database.createObjectStore(name, { keyPath, autoIncrement: isOutbox });
        if (isOutbox) store.createIndex('created_at', 'created_at');
      }
    };
    opening.onsuccess = () => resolve(opening.result);
    opening.onerror = () => reject(opening.error ?? new Error('idb open failed'));
  });
}

interface Connection {
  /** However long that takes. */
  opened: Promise<IDBDatabase>;
  /** The same, for whoever would rather do without. */
  inTime: Promise<IDBDatabase>;
}

function connect(): Connection {
  const opened = openDatabase().then(finishClearing);
  const connection = { opened, inTime: within(ANSWER_MS, opened) };
  // One that opens late serves from then on.
  const serve = () => void (connection.inTime = opened);
  // After a timeout this waits for the real opening and then swaps the promise, so later calls
  // succeed. The empty handler only quiets this chain; callers still see the failure through
  // `opened` and `inTime`.
  connection.inTime.catch(() => opened).then(serve, () => {});
  return connection;
}

/**
 * Keeps one connection for all its methods, opened at the first call. Reads and writes go through
 * `transact`, which gets its transaction from `begin`; `init` alone waits for the opening without
 * a time limit.
 */
export function createOfflineStore() {
  let connection: Connection | null = null;

  function open(): Connection {
    if (!window.indexedDB) throw new Error('indexedDB unavailable');
    connection ??= connect();
    return connection;
  }

  async function begin(names: StoreName[], mode: IDBTransactionMode): Promise<IDBTransaction> {
    // Remembered, because by the time of an error another call may already have put a new
    // connection in place, which must not be dropped.
    const used = open();
    const database = await used.inTime;
    try {
      return database.transaction(names, mode);
    } catch (error) {
      // The browser has closed the connection; the next call opens another.
      if (connection === used) connection = null;
      const key = names[0]!;
      const err = (messageOf(error) || 'tx').slice(0, ERROR_LENGTH);
      probe('offline.idb', { reason: 'tx-closed', store: key, mode, err, key });
      throw error;
    }
  }

  /** Gives what `work` gave, once all of it is on the phone, or rejects when nothing is. */
  async function transact<Outcome>(
    names: StoreName[],
    mode: IDBTransactionMode,
    work: (stores: Stores) => Outcome,
  ): Promise<Outcome> {
    // The second try gets a new connection if the first found its own closed. After a timeout it
    // meets the same rejected promise and fails without another wait.
    const transaction = await begin(names, mode).catch(() => begin(names, mode));
    return new Promise((resolve, reject) => {
      // `work` has to make its first requests before it returns, as a transaction with none
      // pending commits by itself. Awaiting anything else in between would end it.
      const outcome = work(name => transaction.objectStore(name));
      // By now each request has finished, which is why `read` and `readAll` may take `result`
      // straight away.
      transaction.oncomplete = () => resolve(outcome);
      transaction.onabort = () => reject(transaction.error ?? new Error('idb failed'));
    });
  }

  async function read<Row>(name: StoreName, key: WorkId): Promise<Row | undefined> {
    // To the database 7 and '7' are different keys. Ids are written as text, so they are looked up
    // as text.
    const request = await transact([name], 'readonly', stores => stores(name).get(String(key)));
    return request.result;
  }
  async function readAll<Row>(name: StoreName): Promise<Row[]> {
    const request = await transact([name], 'readonly', stores => stores(name).getAll());
    return request.result;
  }
  const change = (names: StoreName[], work: (stores: Stores) => void) => transact(names, 'readwrite', work);
  // Replaces the whole row under its key; fields missing from `row` are lost.
  const write = (name: StoreName, row: object) => change([name], stores => void stores(name).put(row));

  /** Earlier versions kept the library among the page's stored values. */
  async function migrate(): Promise<void> {
    if (readText(MIGRATED_KEY) === '1') return;
    const now = Date.now();
    try {
      // One transaction for all three, so a failure leaves none of them half moved.
      await change(['play_progress', 'sync_cursors', 'outbox'], stores => {
        for (const [work_id, entry] of Object.entries(readMap())) {
          stores('play_progress').put({ work_id, t: entry.t || 0, at: entry.at || now });
        }
        for (const [key, value] of Object.entries(storedCursors())) {
          stores('sync_cursors').put({ key, value });
        }
        // Fixed ids keep the order and make a repeat harmless: two operations become rows 1 and 2,
        // and a second run writes over them. The next one appended gets 3.
        storedOutbox().forEach((op, index) => {
          stores('outbox').put({ id: index + 1, created_at: now, op });
        });
      });
      // Set after the transaction has completed, never before, or a failed move would count as
      // done.
      writeText(MIGRATED_KEY, '1');
    } catch {
      // The next start tries again, and writes the same rows.
    }
  }

  return {
    // Waits for the database however long it takes. A failed migration doesn't reject here, a
    // failed opening does.
    async init(): Promise<void> {
      await open().opened;
      await migrate();
    },

    // Two empty lists when nothing was stored, so callers needn't tell a missing row from an empty
    // one.
    async getPlaylistsList(): Promise<Required<PlaylistLists>> {
      const { created = [], favorited = [] } = (await read<PlaylistLists>('playlists_list', ONLY)) ?? {};
      return { created, favorited };
    },
    setPlaylistsList: ({ created = [], favorited = [] }: PlaylistLists) =>
      write('playlists_list', { id: ONLY, created, favorited, synced_at: Date.now() }),
    getPlaylistDetail: (id: WorkId) => read<PlaylistCopy>('playlist_detail', id),
    setPlaylistDetail(id: WorkId, { playlist, items }: { playlist?: Playlist | null; items?: WorkTrack[] }) {
      const copy: PlaylistCopy = { playlist_id: String(id), playlist: playlist ?? null, items: items ?? [] };
      return write('playlist_detail', { ...copy, synced_at: Date.now() });
    },

    async getCategories(): Promise<CategoryCopy | null> {
      const row = await read<Partial<CategoryCopy>>('categories', ONLY);
      // An empty array of groups still counts as a copy; only a missing row or missing groups give
      // null.
      if (!row?.groups) return null;
      return { groups: row.groups, counts: row.counts ?? null, synced_at: row.synced_at ?? 0 };
    },
    /** What is left out keeps its value. */
    async setCategories({ groups, counts }: Partial<CategoryCopy>): Promise<void> {
      // Read and written in two transactions, so two calls at once may both start from the same
      // old row, and the later write wins.
      const known = await read<CategoryCopy>('categories', ONLY);
      await write('categories', {
        id: ONLY,
        groups: groups ?? known?.groups ?? [],
        counts: counts ?? known?.counts ?? null,
        synced_at: Date.now(),
      });
    },

    async getProgressMeta(workId: WorkId): Promise<PlayProgressEntry> {
      const row = await read<PlayProgressEntry>('play_progress', workId);
      // A work without a row gives zeros instead of undefined.
      return { t: row?.t || 0, at: row?.at || 0 };
    },
    setProgress: (workId: WorkId, t: number) =>
      write('play_progress', { work_id: String(workId), t, at: Date.now() }),
    async getAllProgressMap(): Promise<Record<string, PlayProgressEntry>> {
      const rows = await readAll<PlayProgressEntry & { work_id: string }>('play_progress');
      return Object.fromEntries(rows.map(({ work_id, t, at }) => [work_id, { t, at }]));
    },

    async getCursorsMap(): Promise<Record<string, unknown>> {
      const rows = await readAll<{ key: string; value: unknown }>('sync_cursors');
      return Object.fromEntries(rows.map(({ key, value }) => [key, value]));
    },
    // Writes only the cursors it is given; a key that is left out keeps its stored value.
    setCursorsMap: (cursors: Record<string, unknown>) =>
      change(['sync_cursors'], stores => {
        for (const [key, value] of Object.entries(cursors)) stores('sync_cursors').put({ key, value });
      }),

    async getOutbox(): Promise<OutboxOp[]> {
      return (await readAll<{ op: OutboxOp }>('outbox')).map(({ op }) => op);
    },
    // Without an id the row gets the next number, and `getAll` sorts by it, so `getOutbox` gives
    // the operations in the order they were added.
    appendOutbox: (op: OutboxOp) => write('outbox', { created_at: Date.now(), op }),
    // Goes by the operation's own id, as callers never see the row's number. What was appended
    // while the others were being sent stays.
    removeFromOutbox: (sent: ReadonlySet<string>) =>
      change(['outbox'], stores => {
        const outbox = stores('outbox');
        const all: IDBRequest<{ id: number; op: OutboxOp }[]> = outbox.getAll();
        // Deleting from inside the handler keeps the transaction open, so the promise resolves
        // only after the rows are gone.
        all.onsuccess = () => {
          for (const { id, op } of all.result) if (sent.has(op.client_op_id)) outbox.delete(id);
        };
      }),

    setAudioMeta: (copy: AudioCacheMeta) =>
      write('audio_meta', { ...copy, work_id: String(copy.work_id), synced_at: Date.now() }),
    getAudioMeta: (workId: WorkId) => read<AudioCacheMeta>('audio_meta', workId),
    listAudioMeta: () => readAll<AudioCacheMeta>('audio_meta'),
    /** Without the texts that lie beside the sounds. */
    async listAudioIds(): Promise<string[]> {
      // Asks for the keys alone, which spares loading every row.
      const request = await transact(['audio_meta'], 'readonly', stores => stores('audio_meta').getAllKeys());
      return request.result.map(String);
    },
    // Both stores in one transaction, so that neither a sound nor its description is left without
    // the other.
    removeAudio: (workId: WorkId) =>
      change(['audio_meta', 'audio_blob'], stores => {
        stores('audio_meta').delete(String(workId));
        stores('audio_blob').delete(String(workId));
      }),
    setAudioBlob: (workId: WorkId, blob: Blob) => write('audio_blob', { work_id: String(workId), blob }),
    async getAudioBlob(workId: WorkId): Promise<Blob | null> {
      return (await read<{ blob: Blob }>('audio_blob', workId))?.blob ?? null;
    },

    async clearUserData(): Promise<void> {
      // The mark goes first and leaves last. If the clearing fails or the page ends in between,
      // the next connection finds it and clears before it serves anyone.
      writeText(CLEARING_KEY, '1');
      await change(OF_USER, clearUser);
      removeStored(CLEARING_KEY);
    },
  };
}

/**
 * Opens nothing yet; that happens at the first call of a method.
 */
export function installOfflineStore(): void {
  window.LumoraOfflineStore = createOfflineStore();
}
