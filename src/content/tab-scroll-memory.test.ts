/*
 * Takes one memory through two tabs of a tall page: 'discover' is new and must start at 0, then
 * 'profile' must come back to its 250, not to discover's 900.
 */
import { expect, test } from 'vitest';
import { installScrollHold } from '../player-shell/full/scroll-hold';
import { createTabScrollMemory } from './tab-scroll-memory';

test('a new tab begins at its top, and the last one is found where it was', () => {
  installScrollHold();
  document.body.innerHTML = '<div style="height: 5000px"></div>';
  const memory = createTabScrollMemory();
  scrollTo(0, 250);
  memory.remember('profile');
  memory.restore('discover');
  expect(scrollY).toBe(0);
  scrollTo(0, 900);
  memory.remember('discover');
  memory.restore('profile');
  expect(scrollY).toBe(250);
});
