/*
 * Measures the page head in a real layout: a tablet lying flat keeps a 720 pixel column even when
 * its keyboard takes most of the height, while a turned phone fills its 932.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page as phone } from 'vitest/browser';
import { loadStyles } from '../../test/page';

test.each([
  ['a tablet that lies flat', 1180, 820, 720],
  ['its keyboard', 1180, 400, 720],
  ['a small one with its keyboard', 1024, 340, 720],
  ['a turned phone', 932, 430, 932],
])('the width of a page: %s', async (_, width, height, expected) => {
  await loadStyles();
  await phone.viewport(width, height);
  const head = document.createElement('header');
  head.className = 'lmr-head';
  document.body.append(head);
  // Runs after a failure too.
  onTestFinished(async () => {
    head.remove();
    await phone.viewport(390, 844);
  });
  expect(head.getBoundingClientRect().width).toBe(expected);
});
