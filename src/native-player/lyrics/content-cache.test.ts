/*
 * Checks how long the content cache keeps an answer, what it evicts and which addresses it strips.
 * Each test gets a fresh cache, and asked collects just the urls the cache could not answer
 * itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ContentCache, createContentCache } from './content-cache';

let cache: ContentCache;
let asked: string[];
const ask = (url: string, answer: object = { items: [] }) =>
  cache.fetchJson(url, async () => {
    asked.push(url);
    return answer as { items: Record<string, unknown>[] };
  });

beforeEach(() => {
  cache = createContentCache();
  asked = [];
  window.__LMR_OTA_REVISION__ = 'a';
  // Only the date is faked, so promises run on as usual.
  vi.useFakeTimers({ toFake: ['Date'] });
});
afterEach(() => void vi.useRealTimers());

test('an answer serves for ten minutes, and not for another version of the app', async () => {
  await ask('x');
  // Exactly ten minutes is still within the lifetime; one millisecond more is not.
  vi.setSystemTime(Date.now() + 600_000);
  await ask('x');
  expect(asked).toHaveLength(1);
  vi.setSystemTime(Date.now() + 1);
  await ask('x');
  expect(asked).toHaveLength(2);
  window.__LMR_OTA_REVISION__ = 'b';
  await ask('x');
  expect(asked).toHaveLength(3);
});

test('what was not used longest leaves first; what is too large is not kept', async () => {
  for (let at = 0; at < 10; at++) await ask(`u${at}`);
  // Using u0 again moves it to the end, so the eleventh entry pushes out u1.
  await ask('u0');
  await ask('one more');
  asked = [];
  await ask('u0');
  await ask('u1');
  expect(asked).toEqual(['u1']);
  const large = await ask('large', { text: 'x'.repeat(2 ** 21) });
  expect(large).toHaveProperty('text');
  asked = [];
  await ask('large');
  expect(asked).toEqual(['large']);
});

test('only addresses that are about to run out are taken away', async () => {
  // This stamp is in seconds, the next in milliseconds. Thirty seconds is below the margin of one
  // minute.
  const soon = Date.now() / 1000 + 30;
  const later = Date.now() + 3_600_000;
  const items = [
    { id: 1, playback_url: 'a', _audioExpiresAt: soon },
    { id: 2, playback_url: 'b', _audioExpiresAt: later },
  ];
  await ask('x', { items });
  expect((await ask('x')).items).toEqual([{ id: 1 }, items[1]]);
});
