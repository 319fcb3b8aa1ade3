/*
 * Removes the built-in functions, runs `fillGaps` and checks what its replacements answer.
 */
import { expect, test } from 'vitest';
import { fillGaps } from './older-web-views';

test('an older web view gets what it lacks', () => {
  const owners = { at: Array.prototype, hasOwn: Object, structuredClone: window };
  const own = Object.entries(owners).map(
    ([name, owner]) => [owner, name, Object.getOwnPropertyDescriptor(owner, name)!] as const,
  );
  // `fillGaps` skips a name that its owner still has, so the built-in ones must go first.
  for (const [owner, name] of own) Reflect.deleteProperty(owner, name);
  fillGaps();
  const list = ['a', 'b', 'c'];
  const found = [
    list.at(-1),
    list.at(0),
    list.at(3),
    Object.hasOwn({ x: undefined }, 'x'),
    Object.hasOwn({}, 'x'),
  ];
  const [copy, nothing] = [structuredClone({ list }), structuredClone(undefined)];
  // An `at` added by plain assignment would turn up here as a fourth name.
  const names = [];
  for (const name in list) names.push(name);
  // Put back before the first `expect`, so a failed one leaves no replacements behind.
  for (const [owner, name, descriptor] of own) Object.defineProperty(owner, name, descriptor);

  expect(found).toEqual(['c', 'a', undefined, true, false]);
  expect([copy, nothing]).toEqual([{ list }, undefined]);
  expect(copy.list).not.toBe(list);
  expect(names).toEqual(['0', '1', '2']);
});
