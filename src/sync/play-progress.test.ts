/*
 * Checks that a listening position survives sign-outs, a missing or silent database, an early page
 * end and news from other phones. Positions go in through saveLocal, mergeMany or straight into
 * one of the two places that hold them, the page's stored map and the database, and loadOne tells
 * which one won. Stamps decide most cases, so they are set relative to the present.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { setUpLibrary } from './library-fixture';
import { loadOne, mergeMany, purge, readMap, saveLocal } from './play-progress';

const DAY = 86_400_000;
const store = () => window.LumoraOfflineStore!;
const ago = (days: number) => Date.now() - days * DAY;
const text = (at: number) => new Date(at).toISOString();
const keep = (mode: string) => localStorage.setItem('lumora_progress_keep_v1', mode);
const onPage = (id: number, t: number, at: number) =>
  localStorage.setItem('lumora_play_progress_v1', JSON.stringify({ ...readMap(), [id]: { t, at } }));

beforeEach(async () => {
  setUpLibrary({});
  await store().clearUserData();
});

test('a work goes on where it stopped, also after signing out and without a database', async () => {
  saveLocal(7, 42.5);
  expect(await loadOne('7')).toBe(42.5);
  await store().clearUserData();
  expect(await loadOne(7)).toBe(42.5);
  vi.spyOn(window, 'indexedDB', 'get').mockReturnValue(undefined as never);
  saveLocal(7, 50);
  expect(await loadOne(7)).toBe(50);
  vi.restoreAllMocks();
  vi.spyOn(store(), 'getProgressMeta').mockReturnValue(new Promise(() => {}));
  expect(await loadOne(7), 'a database that never answers').toBe(50);
});

test('a page that ended before the database had written goes on at its last position', async () => {
  await store().setProgress('7', 3);
  onPage(7, 60, Date.now());
  expect(await loadOne(7)).toBe(60);
  // With the page's storage full, only the database has kept up.
  onPage(7, 1, ago(1));
  // The database wrote 3 just now, a day after the copy's stamp and so far beyond the 5000 ms of
  // lag that loadOne allows.
  expect(await loadOne(7)).toBe(3);
});

test('positions last as long as the user wants', async () => {
  onPage(1, 10, ago(8));
  onPage(2, 20, ago(6));
  keep('7');
  expect([await loadOne(1), await loadOne(2)]).toEqual([0, 20]);
  await mergeMany([{ work_id: 3, progress: 30, updated_at: text(ago(8)) }]);
  expect(readMap()).not.toHaveProperty('3');
  keep('1');
  await purge();
  expect(readMap()).toEqual({});
  keep('0');
  saveLocal(4, 40);
  // Mode 0 stops both ways in, so nothing turns up once the mode is forever again.
  await mergeMany([{ work_id: 4, progress: 41 }]);
  keep('forever');
  expect(await loadOne(4)).toBe(0);
});

test('of two phones the one that was heard later wins, in whatever order they tell', async () => {
  const told = async (progress: number, at: number) => {
    await mergeMany([{ work_id: 7, progress, updated_at: text(at) }]);
    return loadOne(7);
  };
  const now = Math.floor(Date.now() / 1000) * 1000;
  expect(await told(10, now - 9000)).toBe(10);
  // Heard before this phone learned of the first, told only now.
  expect(await told(20, now - 5000)).toBe(20);
  // Both places hold 20, so the copy's time counts, now - 5000, and 15 from now - 7000 is too old.
  expect(await told(15, now - 7000)).toBe(20);
  saveLocal(7, 99);
  expect(await told(30, now - 1000)).toBe(99);
});

test('a position saved while the cloud is being heard stays', async () => {
  // Taken before the spy is set, or the mock would call itself without end.
  const read = store().getAllProgressMap;
  vi.spyOn(store(), 'getAllProgressMap').mockImplementation(async () => {
    const rows = await read();
    saveLocal(8, 80);
    return rows;
  });
  await mergeMany([{ work_id: 7, progress: 70 }]);
  expect(readMap()).toMatchObject({ 7: { t: 70 }, 8: { t: 80 } });
});
