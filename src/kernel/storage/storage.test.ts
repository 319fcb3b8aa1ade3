/*
 * Checks that the storage helpers turn bad content and refused writes into fallbacks and `false`,
 * with mocks and stored values cleared after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { readJson, readNumber, writeJson, writeText } from './storage';

afterEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
});

test('damaged or foreign values give the fallback', () => {
  localStorage.setItem('list', '{broken');
  expect(readJson('list', [])).toEqual([]);
  localStorage.setItem('list', '{"a":1}');
  expect(readJson('list', [], Array.isArray)).toEqual([]);
  localStorage.setItem('n', 'NaN');
  expect(readNumber('n', 7)).toBe(7);
  // Blank text needs its own check, since `Number('')` is 0 and would pass as finite.
  localStorage.setItem('n', ' ');
  expect(readNumber('n', 7)).toBe(7);
});

test('full storage is an answer, not an exception', () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  expect(writeText('a', 'b')).toBe(false);
  expect(writeJson('a', {})).toBe(false);
});
