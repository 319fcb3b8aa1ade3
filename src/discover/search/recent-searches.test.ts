/*
 * Checks who gets to see which recent searches as accounts change on one phone. Each test starts
 * with member 1, who has searched for one thing, then switches accounts and compares the list
 * newest first. Account 0 is the guest. The state lies in `localStorage`, so a second instance of
 * the store can stand in for another tab.
 */
import { beforeEach, expect, test } from 'vitest';
import { becomeUser, setUser } from '../../../test/become-user';
import { createRecentSearches } from './recent-searches';

const KEY = 'lumora_search_recent_v1';
const searches = createRecentSearches();

beforeEach(() => {
  localStorage.clear();
  setUser(1);
  searches.remember('失眠');
});

test('a member finds their own searches again, and nobody else does', () => {
  becomeUser(0);
  // The stored text is checked too: the guest gets an empty list of their own, and member 1's
  // words are gone from the shared key.
  expect([searches.list(), localStorage[KEY]]).toEqual([[], '[]']);
  searches.remember('春晓');
  becomeUser(2);
  searches.remember('明月');
  // The guest's search has moved into account 2 and stands below the newer one.
  expect(searches.list()).toEqual(['明月', '春晓']);
  becomeUser(1);
  expect(searches.list()).toEqual(['失眠']);
  becomeUser(0);
  becomeUser(2);
  expect(searches.list()).toEqual(['明月', '春晓']);
});

test('two tabs of one member keep the searches of both', () => {
  createRecentSearches().remember('明月');
  searches.remember('春晓');
  expect(searches.list()).toEqual(['春晓', '明月', '失眠']);
});

test('a tab that wakes after a switch of accounts takes nothing from the new member', () => {
  becomeUser(2);
  searches.remember('明月');
  // The other tab, which has slept through it.
  setUser(1);
  becomeUser(0);
  searches.list();
  becomeUser(2);
  expect(searches.list()).toEqual(['明月']);
});

test('what an older version has stored is that of whoever is signed in', () => {
  localStorage.clear();
  localStorage[KEY] = '["失眠", null, 7]';
  // No owner is stored here, so the list passes to member 1. The null and the number are dropped
  // on reading.
  expect(searches.list()).toEqual(['失眠']);
});
