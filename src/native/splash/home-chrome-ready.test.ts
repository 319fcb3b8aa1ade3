/*
 * Mounts the home markup and checks the ring by its layout, while the page is blank and once an
 * image is in the grid.
 */
import { expect, test } from 'vitest';
import { mountMarkup } from '../../../test/page';
import { createHomeChrome } from './home-chrome-ready';

const isTurning = () => document.getElementById('home-ptr-slot')!.getClientRects().length > 0;
/**
 * Mutation observers answer in microtasks, which are done before the next frame.
 */
const changes = () => new Promise(requestAnimationFrame);

test('the ring turns until something of the first screen shows', async () => {
  await mountMarkup('home/home.html');
  const line = document.getElementById('home-recommend-loading')!;
  const grid = document.getElementById('home-work-grid')!;
  line.hidden = false;
  const chrome = createHomeChrome();
  grid.append('no content yet');
  chrome.setShellLoading(true);
  await changes();
  expect([isTurning(), line.hidden]).toEqual([true, true]);
  // recSettled is 1 because setShellLoading itself hid the loading line, which had been seen
  // shown.
  expect(chrome.snap()).toMatchObject({ recKicked: 1, recSettled: 1, shellLoad: 1 });

  grid.replaceChildren(document.createElement('img'));
  await changes();
  expect(isTurning()).toBe(false);
  chrome.setShellLoading(true);
  expect(isTurning()).toBe(false);
});
