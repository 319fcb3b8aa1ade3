/*
 * Runs the catalogue index on a fake clock against a faked server, and checks when it asks for
 * pages, what it stores and which neighbours storedAround finds. The tests install the index, move
 * time on with `pass`, and then count requests or read the rows back. Timers and answers depend on
 * one another, so the clock has to move in small steps. One test also installs the user's works,
 * to see the history arrive.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeServer } from '../../../test/fake-server';
import { emitPageEvent } from '../../kernel/page-events';
import { readJson } from '../../kernel/storage/storage';
import { installFetchLane } from '../../lanes/fetch-lane';
import { plays } from '../../sync/list-storage';
import { installUserWorks } from '../../sync/user-works';
import { installCatalogIndex, storedAround } from './catalog-index';

/**
 * `srt` is there to be left out: the stored rows must not carry it.
 */
const row = (id: number, updated_at = '2026-01-01') => ({ id, cid: 3, zid: 1, updated_at, srt: 'long' });
const rows = (from: number, count: number) => Array.from({ length: count }, (_, i) => row(from + i));
const stored = () =>
  readJson<{ since: string; order: string[]; items: Record<string, object> }>('lmr_catalog_index_v1', null!);

// The function returned at the end is run by vitest after each test and brings the real clock
// back.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date', 'performance'] });
  window.LMR_CONTENT_CONFIG = { contentApiBase: '/content' } as Window['LMR_CONTENT_CONFIG'];
  installFetchLane();
  return () => vi.useRealTimers();
});

/** Until every request that is due has been answered. */
async function pass(ms: number): Promise<void> {
  // The twenty steps let answers settle in between, so a timer that an answer sets can still fire
  // within the same pass.
  for (let step = 0; step < 20; step++) await vi.advanceTimersByTimeAsync(ms / 20);
}

test('the phone keeps the newest rows of the catalogue and shows the neighbours of a work', async () => {
  const pages = [
    rows(1, 200),
    [...rows(201, 199), { ...row(400, '2026-02-01'), cid: 0, zid2: '7' }],
    rows(401, 9),
  ];
  // Once the three pages are used up, further requests get an empty list.
  const sent = fakeServer({ 'catalog-index.php': () => ({ success: true, items: pages.shift() ?? [] }) });
  installCatalogIndex();
  await pass(2600);
  expect(sent.map(({ url }) => new URL(url).search)).toEqual(['?since=&limit=200']);
  await pass(2000);
  // Row 400, on the second page, has the newest date, and the next request starts from it.
  expect(sent.at(-1)!.url).toContain('since=2026-02-01');
  dispatchEvent(new Event('pagehide'));
  // 200 + 200 + 9 rows make 409. The last nine are older than row 400, yet `since` doesn't fall
  // back to their date.
  expect([stored().order.length, stored().since]).toEqual([409, '2026-02-01']);
  expect(stored().items['1']).not.toHaveProperty('srt');

  const ids = (work: object) => storedAround('genre', work as never).map(({ id }) => id);
  // Work 4 has three rows before it and gets ten after it: 3 + 1 + 10 = 14. Work 50, far from both
  // ends, gets 21.
  expect(ids({ id: 4, cid: 3 })).toEqual(rows(1, 14).map(({ id }) => id));
  expect(ids({ id: 50, cid: '3' })).toHaveLength(21);
  expect(ids({ id: 999, cid: 3 })).toEqual([]);
  // Row 400 has 1 as its `zid` and is found by its `zid2`, a string, though 7 is asked for as a
  // number.
  expect(storedAround('author', { id: 400, zid: 7 })).toHaveLength(1);

  emitPageEvent('lmr-update-applied');
  const asked = sent.length;
  await pass(1300);
  expect(sent).toHaveLength(asked + 1);
});

test('a server that always sends the same full page is asked no third time', async () => {
  localStorage.clear();
  const sent = fakeServer({ 'catalog-index.php': { success: true, items: rows(1, 200) } });
  installCatalogIndex();
  await pass(9000);
  // A full page suggests that more will follow, but the second one brings nothing new, and that
  // must end the asking.
  expect(sent).toHaveLength(2);
});

test.each([
  ['no rows', {}],
  ['a row too few', { items: { 1: row(1) } }],
])('an index that was stored with %s shows what it has, and heals', async (_name, left) => {
  localStorage.setItem('lmr_catalog_index_v1', JSON.stringify({ since: '', order: ['1', '2'], ...left }));
  fakeServer({ 'catalog-index.php': { success: true, items: rows(1, 3) } });
  installCatalogIndex();
  const around = () => storedAround('genre', row(1)).map(({ id }) => id);
  // `order` names rows 1 and 2, but an id without a stored row is passed over instead of failing.
  expect(around()).toEqual('items' in left ? [1] : []);
  await pass(2600);
  expect(around()).toEqual([1, 2, 3]);
});

test("soon after the start the phone has a member's history", async () => {
  fakeServer({
    'catalog-index.php': { success: true, items: [] },
    'history.php': { success: true, ids: [5, 6], items: rows(5, 2) },
    'favorites.php': { success: true, ids: [] },
  });
  window.LumoraNativeApp = {
    currentUser: () => ({ logged_in: true, id: 1 }),
    fetchJson: async (path: string) => (await fetch(`/${path}`)).json(),
  } as never;
  installUserWorks();
  installCatalogIndex();
  await pass(2600);
  await vi.waitFor(() => expect(plays().read()).toMatchObject([{ id: 5 }, { id: 6 }]));
});

test('the catalogue is asked for when the page has stopped scrolling, page by page', async () => {
  let asked = 0;
  fakeServer({ 'catalog-index.php': () => ({ success: true, items: asked++ ? [] : rows(1, 200) }) });
  localStorage.clear();
  installCatalogIndex();
  const scroll = async (ms: number) => {
    // A scroll event every 100 ms leaves no pause long enough for a request to go out.
    for (let scrolled = 0; scrolled < ms; scrolled += 100) {
      dispatchEvent(new Event('scroll'));
      await pass(100);
    }
  };
  await scroll(4000);
  expect(asked).toBe(0);
  // The phone has asked the network for the time.
  vi.setSystemTime(Date.now() - 3_600_000);
  // The clock now stands an hour earlier, yet 700 ms of stillness must suffice, so the wait can't
  // hang on the time of day.
  await pass(700);
  expect(asked).toBe(1);
  // The second page is held back by scrolling just as the first was.
  await scroll(2000);
  expect(asked).toBe(1);
  await pass(700);
  expect(asked).toBe(2);
});
