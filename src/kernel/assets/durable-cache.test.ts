/*
 * Uses the browser's real response cache with a fake server and counts the requests that reach it.
 * A second cache object stands for a later visit: it shares the stored files but not the object
 * URLs the first one has handed out.
 */
import { beforeEach, expect, test } from 'vitest';
import { fakeServer } from '../../../test/fake-server';
import { createDurableCache, DURABLE_CACHE } from './durable-cache';

const realFetch = window.fetch;
const textAt = async (url: string) => (await realFetch(url)).text();

// Stored files outlive a test, and one left behind would spare the next test the request it
// counts.
beforeEach(async () => void (await caches.delete(DURABLE_CACHE)));

test('a file is fetched once, whatever version its address carries', async () => {
  const sent = fakeServer({ 'a.ttf': new Response('font') });
  const cache = createDurableCache();
  const first = await cache.getObjectUrl('/fonts/a.ttf?v=1');
  // The file is stored without holding up its caller, so the entry may appear after the address
  // was given.
  await expect.poll(() => cache.has('/fonts/a.ttf?v=2')).toBe(true);
  const second = await createDurableCache().getObjectUrl('/fonts/a.ttf?v=2#x');
  expect(sent).toHaveLength(1);
  expect(await Promise.all([textAt(first), textAt(second)])).toEqual(['font', 'font']);
});

test('a stable name finds the file of an earlier bundle', async () => {
  const sent = fakeServer({ '.png': new Response('picture') });
  const cache = createDurableCache();
  const options = { stableKey: 'skin/river?1' };
  // The query is cut from addresses but not from a stable name, so "river?1" and "river?2" are two
  // entries.
  expect(cache.resolveKey('/a', options)).toBe('lmr-stable:skin/river?1');
  await cache.getObjectUrl('/bundle-1/river.png', options);
  await expect.poll(() => cache.has('/bundle-2/river.png', options)).toBe(true);
  await cache.getObjectUrl('/bundle-2/river.png', options);
  expect(sent).toHaveLength(1);
  expect(await cache.has('/b', { stableKey: 'skin/river?2' })).toBe(false);
});

test('calls that overlap share one address, a later one releases it', async () => {
  const sent = fakeServer({ 'a.jpg': new Response('a') });
  const cache = createDurableCache();
  // Both addresses shorten to the same key, so the second call joins the run of the first.
  const [one, other] = await Promise.all([cache.getObjectUrl('/a.jpg'), cache.getObjectUrl('/a.jpg?v=2')]);
  expect(one).toBe(other);
  expect(sent).toHaveLength(1);
  // The shared run is over by now, so this call makes a new object URL and revokes the one before
  // it. Reading the old one then fails.
  expect(await cache.getObjectUrl('/a.jpg')).not.toBe(one);
  await expect(textAt(one)).rejects.toThrow();
});

test('what the network refuses is not kept, and other origins are left alone', async () => {
  const sent = fakeServer({ 'gone.ttf': 404 });
  const cache = createDurableCache();
  await expect(cache.getObjectUrl('/gone.ttf')).rejects.toThrow('durable-fetch');
  // Another origin is answered before the cache or the network is asked, which is why the count
  // below stays at one.
  expect(await cache.getObjectUrl('https://b.example/gone.ttf')).toBe('https://b.example/gone.ttf');
  expect(await cache.has('/gone.ttf')).toBe(false);
  expect(sent).toHaveLength(1);
});
