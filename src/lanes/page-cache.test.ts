/*
 * Hands answers to a page cache and checks what the next request for the same address gets at
 * once. Each test starts as a guest with empty storage and a new cache. An answer is kept in a
 * callback on the fresh promise, so the tests await `fresh` before they ask again.
 */
import { beforeEach, expect, test } from 'vitest';
import { createPageCache, type PageCache } from './page-cache';

const soon = () => new Promise(resolve => setTimeout(resolve, 5));
const signIn = (id: number) => {
  window.LumoraNativeApp = {
    currentUser: () => ({ logged_in: id > 0, id }),
  } as unknown as Window['LumoraNativeApp'];
};

let cache: PageCache;
const deliver = (answer: unknown, url = '/works.php', scope = 'home') =>
  cache.deliver(url, scope, Promise.resolve(answer));
/**
 * The promise never settles, so asking this way reads the kept answer and can't replace it.
 */
const kept = (url = '/works.php', scope = 'home') => cache.deliver(url, scope, new Promise(() => {})).kept;

beforeEach(() => {
  localStorage.clear();
  signIn(0);
  cache = createPageCache();
});

test('a page paints the kept answer and then the fresh one, also after a restart', async () => {
  await deliver('old').fresh;
  // The write to storage is put off, and the new cache below knows only what storage holds. The
  // test relies on this event to have the write done by then.
  dispatchEvent(new Event('pagehide'));
  cache = createPageCache();
  const painted: unknown[] = [];
  const answer = deliver('new');
  void answer.show(text => painted.push(text));
  expect(await answer.first()).toBe('old');
  expect(await answer.fresh).toBe('new');
  await soon();
  expect(painted).toEqual(['old', 'new']);
});

test('without the server the kept answer stays', async () => {
  await deliver('old').fresh;
  const painted: unknown[] = [];
  const paint = (text: unknown) => painted.push(text);
  // `paint` also takes failures, so an error that reached the page would show up in the list
  // beside "old".
  void cache.deliver('/works.php', 'home', Promise.reject(new Error('offline'))).show(paint, paint);
  await soon();
  expect(painted).toEqual(['old']);
});

test('one user never sees the answers of another', async () => {
  signIn(1);
  await deliver('of user 1').fresh;
  signIn(2);
  expect(kept()).toBeUndefined();
  signIn(1);
  expect(kept()).toBe('of user 1');

  // User 1 asks, and the answer comes after user 2 has signed in. The cache compares the viewer at
  // both moments and drops it.
  const late = new Promise(resolve => setTimeout(resolve, 5, 'late'));
  const answer = cache.deliver('/late/works.php', 'home', late);
  signIn(2);
  await answer.fresh;
  expect(kept('/late/works.php')).toBeUndefined();
});

// The long text fails by its quotes: 180,000 letters become 180,002 as JSON. In the moments row,
// "page=10" must not pass for page 1.
test.each([
  ['a refusal', { success: false }, '/works.php', 'home'],
  ['an HTTP error', { _httpStatus: 500 }, '/works.php', 'home'],
  ['a private list', { success: true }, '/api/library/history.php?ids_only=1', 'player'],
  ['a play URL', { success: true }, '/api/get_audio.php?id=1', 'home'],
  ['a later page of the feed', { success: true }, '/works.php?page=2&exclude=7,8', 'home'],
  ['a later page of the moments', { success: true }, '/moments.php?action=list&page=10&limit=10', 'moments'],
  ['a text that is too long', 'x'.repeat(180_000), '/works.php', 'home'],
])('%s is not kept', async (_name, answer, url, scope) => {
  await deliver(answer, url, scope).fresh;
  await soon();
  expect(kept(url, scope)).toBeUndefined();
});

test('the thirteenth address takes the place of the first', async () => {
  // Addresses 0 to 12 make thirteen entries, one over the limit, and the one put in first goes.
  for (let n = 0; n <= 12; n++) await deliver(n, `/works.php?n=${n}`).fresh;
  expect([kept('/works.php?n=0'), kept('/works.php?n=1')]).toEqual([undefined, 1]);
});

test('a kept answer is mended like a fresh one', () => {
  const data = { items: [null, { id: '7', title: null }] };
  // This must be stored before the first request, because the cache reads storage once. An entry
  // without a user belongs to a guest.
  localStorage.setItem('lmr_page_last_v1', JSON.stringify({ '/works.php': { data } }));
  expect(kept()).toEqual({ items: [{ id: 7, title: '' }] });
});
