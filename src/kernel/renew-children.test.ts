/*
 * Checks that renewing a list keeps the very nodes that look alike, with their focus, and that
 * reordering touches as few as possible. Inputs named by single letters make an order readable as
 * a string.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { placeChildren, renewChildren } from './renew-children';

const host = document.createElement('ul');
const field = (name: string) => Object.assign(document.createElement('input'), { name });
const names = () => [...host.children].map(node => (node as HTMLInputElement).name).join('');

beforeEach(() => {
  host.replaceChildren(...[...'abcde'].map(field));
  // Only an element within the document can take the focus.
  document.body.append(host);
});
afterEach(() => host.remove());

test.each(['xabcde', 'eabcd', 'bcdea', 'cx', 'dxabc'])(
  'who types in a row that stays goes on typing: abcde becomes %s',
  order => {
    const typed = host.querySelector<HTMLInputElement>('[name=c]')!;
    typed.focus();
    renewChildren(host, [...order].map(field));
    expect(names()).toBe(order);
    expect(host.querySelector('[name=c]')).toBe(typed);
    expect(document.activeElement).toBe(typed);
  },
);

test('only what changes its place is moved', async () => {
  const moved = new Set<Node>();
  const watcher = new MutationObserver(records => {
    for (const { addedNodes } of records) for (const node of addedNodes) moved.add(node);
  });
  watcher.observe(host, { childList: true });
  const [a, b, c, d, e] = host.children;
  // The old places read 4, 0, 1, 3, 2. The longest rising run has three, here a, b and c, so only
  // e and d move.
  placeChildren(host, [e!, a!, b!, d!, c!]);
  // Mutation records arrive in a microtask, so the test has to yield before it counts.
  await Promise.resolve();
  expect(names()).toBe('eabdc');
  expect(moved.size).toBe(2);
  watcher.disconnect();
});
