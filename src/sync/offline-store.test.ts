/*
 * Checks the phone's database through the store's own methods: the move from older versions, a
 * connection that dies, clearing that was cut short, partial updates of the catalogue and a
 * database that answers late. A second call of `createOfflineStore` stands for the next page,
 * since it shares only the database and `localStorage` with the first.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createOfflineStore } from './offline-store';
import type { OutboxOp } from './outbox';

const NAME = 'lumora_offline_v1';

/**
 * Turns a bare request into a promise, for the steps that go round the store.
 */
function ask<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** The database as the first version of the app made it. */
async function makeFirstDatabase(): Promise<void> {
  // Version 1 with a single object store, so that opening at the store's higher version has to add
  // the others and keep the row.
  const opening = indexedDB.open(NAME, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore('audio_meta', { keyPath: 'work_id' });
  const database = await ask(opening);
  await ask(database.transaction('audio_meta', 'readwrite').objectStore('audio_meta').put({ work_id: '7' }));
  // A connection left open would block the upgrade to the next version.
  database.close();
}

beforeEach(() => {
  localStorage.clear();
  window.LumoraCrashLog = undefined;
});

test('what earlier versions kept is there after an update, once', async () => {
  await makeFirstDatabase();
  const op = { client_op_id: 'prog_7_1', local_id: '7' };
  localStorage['lumora_play_progress_v1'] = '{"7":{"t":12,"at":5}}';
  // Cursors that can't be parsed must not keep the progress and the outbox from moving.
  localStorage['lumora_sync_cursors_v1'] = '{broken';
  localStorage['lumora_sync_outbox_v1'] = JSON.stringify([op, { ...op, client_op_id: 'prog_7_2' }]);
  const store = createOfflineStore();
  // Two starts at once may both migrate. They write the same keys, so the outbox still has two
  // rows.
  await Promise.all([store.init(), store.init()]);
  expect(await store.listAudioMeta()).toEqual([{ work_id: '7' }]);
  expect(await store.getAllProgressMap()).toEqual({ 7: { t: 12, at: 5 } });
  expect((await store.getOutbox()).map(({ client_op_id }) => client_op_id)).toEqual(['prog_7_1', 'prog_7_2']);

  await store.clearUserData();
  // `localStorage` still has the old outbox, but the migration is marked as done and doesn't bring
  // it back.
  await store.init();
  expect(await store.getOutbox()).toEqual([]);
  expect(await store.listAudioMeta()).toHaveLength(1);
});

test('a connection that the browser closed is opened anew', async () => {
  const accept = vi.fn();
  window.LumoraCrashLog = { accept } as never;
  const store = createOfflineStore();
  await store.setProgress(7, 30);
  // Fails once only: the first try drops the connection and the second opens another, so the read
  // succeeds and one report is left.
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementationOnce(() => {
    throw new DOMException('The database connection is closing.', 'InvalidStateError');
  });
  expect(await store.getProgressMeta('7')).toMatchObject({ t: 30 });
  expect(accept.mock.calls).toMatchObject([['offline.idb', { reason: 'tx-closed', store: 'play_progress' }]]);
});

test('what a page could not clear before it ended is gone for the next', async () => {
  const store = createOfflineStore();
  await store.appendOutbox({ client_op_id: 'prog_7_1', local_id: '7' } as OutboxOp);
  // Every try fails now, so the clearing rejects and its mark stays behind for the next page.
  const ended = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('The database connection is closing.', 'InvalidStateError');
  });
  await expect(store.clearUserData()).rejects.toThrow();
  ended.mockRestore();
  const next = createOfflineStore();
  expect(await next.getOutbox()).toEqual([]);
  await next.setProgress(7, 30);
  // A third page still finds the position, which proves that the mark went away with the clearing
  // and nothing is cleared twice.
  expect(await createOfflineStore().getProgressMeta(7)).toMatchObject({ t: 30 });
});

test('the catalogue keeps what a new copy leaves out', async () => {
  const store = createOfflineStore();
  expect(await store.getCategories()).toBeNull();
  await store.setCategories({ groups: ['诗'] });
  await store.setCategories({ counts: { 1: 5 } });
  expect(await store.getCategories()).toMatchObject({ groups: ['诗'], counts: { 1: 5 } });
});

test('without an answer of the database the page goes on, and what is to be done at the start waits for it', async () => {
  // Creates and migrates the database first, so that the plain `open` below gets a finished one.
  await createOfflineStore().init();
  const database = await ask(indexedDB.open(NAME));
  // A request that stays silent until the test itself calls `onsuccess`.
  const opening = { result: database } as IDBOpenDBRequest;
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  vi.spyOn(indexedDB, 'open').mockReturnValueOnce(opening);
  const store = createOfflineStore();
  const started = store.init();
  // The expectation is attached before the timers run, or the rejection would come with nobody
  // listening.
  const reading = expect(store.getPlaylistsList()).rejects.toThrow();
  await vi.runAllTimersAsync();
  await reading;
  // The late answer lets `init` finish, and from then on reads work on the same store.
  opening.onsuccess!(new Event('success'));
  await started;
  expect(await store.getPlaylistsList()).toEqual({ created: [], favorited: [] });
});
