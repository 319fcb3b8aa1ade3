/*
 * Taps points of the screen with made-up pointer and click events and checks which rows hear them
 * while the list changes beneath the finger. The rows lie at the top left, 40 px high, and a
 * listener on the list collects their ids in heard. What the shield remembers of taps and moves
 * lives in its module and outlasts a test, so a pause of 600 ms, longer than REST_MS, comes before
 * each.
 */
import { beforeEach, expect, test } from 'vitest';
import { renewRows } from '../../kernel/renew-children';
import { watchTaps } from './tap-shield';

const ROW_PX = 40;
const pause = (ms: number) => new Promise(done => setTimeout(done, ms));
let heard: string[];

function tapAt(clientX: number, clientY: number): void {
  const place = { clientX, clientY, bubbles: true, cancelable: true };
  // Looked up once, so both events go to what lay there before the finger came down. The detail of
  // 1 marks the click as a tap; with 0 the shield would let it pass unchecked.
  const target = document.elementFromPoint(clientX, clientY)!;
  target.dispatchEvent(new PointerEvent('pointerdown', place));
  target.dispatchEvent(new MouseEvent('click', { ...place, detail: 1 }));
}
const tapRow = (row: number) => tapAt(50, row * ROW_PX + ROW_PX / 2);

function rowOf(id: string, key = '删除'): HTMLElement {
  const row = document.createElement('li');
  row.dataset['id'] = id;
  row.style.cssText = `display: block; height: ${ROW_PX}px`;
  row.innerHTML = `<button style="width: 100px; height: 100%">${key}</button>`;
  return row;
}
const show = (...ids: string[]) =>
  renewRows(
    document.querySelector('ul')!,
    ids.map(id => rowOf(id)),
  );

beforeEach(async () => {
  watchTaps();
  heard = [];
  document.body.innerHTML = '<ul id="rows" style="position: fixed; inset: 0; margin: 0; padding: 0"></ul>';
  document.querySelector('ul')!.addEventListener('click', ({ target }) => {
    heard.push((target as Element).closest<HTMLElement>('[data-id]')!.dataset['id']!);
  });
  show('a', 'b', 'c');
  // Nothing of the test before is under way.
  await pause(600);
});

test('of a double tap on a row that leaves at once the next row hears nothing, and a later tap counts', async () => {
  // Added after the listener that fills heard, so the id of a is noted before its row goes. Then b
  // lies under the same point.
  document.querySelector('ul')!.addEventListener('click', () => document.querySelector('li')!.remove());
  tapRow(0);
  tapRow(0);
  tapRow(0);
  expect(heard).toEqual(['a']);
  await pause(600);
  tapRow(0);
  expect(heard).toEqual(['a', 'b']);
});

test('who taps row after row, or a key that is built anew by each tap, is heard each time', () => {
  document
    .querySelector('ul')!
    .addEventListener('click', () => document.querySelector('ul')!.replaceChildren(rowOf('a'), rowOf('b')));
  for (const row of [0, 0, 1, 1, 0]) tapRow(row);
  // Closer together than the two halves of a double tap may lie.
  tapAt(50, ROW_PX - 4);
  tapAt(50, ROW_PX + 4);
  tapAt(50, ROW_PX - 25);
  tapAt(50, ROW_PX + 5);
  // The last four taps land at y 36, 44, 15 and 45. Each is at most 30 px from the one before,
  // within SPOT_PX, but hits a row that lay around that tap already, so it counts.
  expect(heard).toEqual(['a', 'a', 'b', 'b', 'a', 'a', 'b', 'a', 'b']);
});

test('when a row comes late, a tap on its way to another presses none, and one on a row that stays counts', async () => {
  show('a', 'new', 'b', 'c');
  // At this height lay b before the list changed, and now lies new. Row 0 shows a before and
  // after, so the next tap is heard.
  tapRow(1);
  expect(heard).toEqual([]);
  tapRow(0);
  await pause(600);
  tapRow(1);
  expect(heard).toEqual(['a', 'new']);
});

test('a list that is loaded again and is the same keeps no tap from the row that came up', async () => {
  show('b', 'c');
  for (let load = 0; load < 10; load++) {
    await pause(100);
    // The loads come 100 ms apart, sooner than the 350 of REST_MS run out. If each counted as a
    // move, the rest would never end, and a would still be remembered at the place of b.
    show('b', 'c');
  }
  tapRow(0);
  expect(heard).toEqual(['b']);
});

test('after a scroll each row counts, also while more come below', async () => {
  const list = document.querySelector('ul')!;
  const ids = Array.from({ length: 60 }, (_, row) => `${row}`);
  list.style.overflow = 'auto';
  show(...ids.slice(0, 50));
  await pause(600);
  tapRow(0);
  // The browser takes the finger over.
  list.dispatchEvent(new PointerEvent('pointerdown', { clientX: 50, clientY: 90, bubbles: true }));
  list.dispatchEvent(new PointerEvent('pointercancel', { bubbles: true }));
  show(...ids);
  // Five rows of 40 px go by, so the taps at rows 0 and 3 of the screen must reach 5 and 8.
  list.scrollTop = 5 * ROW_PX;
  await new Promise(done => list.addEventListener('scroll', done, { once: true }));
  tapRow(0);
  tapRow(3);
  expect(heard).toEqual(['0', '5', '8']);
});

test('words that scroll by themselves, once dragged, expose no row that has come up', async () => {
  const words = document.createElement('div');
  words.style.cssText = 'position: fixed; left: 200px; height: 50px; overflow: auto';
  words.innerHTML = '<p style="height: 500px">床前明月光</p>';
  document.body.append(words);
  for (const type of ['pointerdown', 'pointercancel']) {
    words.dispatchEvent(new PointerEvent(type, { clientX: 210, clientY: 10, bubbles: true }));
  }
  show('b', 'c');
  words.scrollTop = 50;
  await new Promise(done => words.addEventListener('scroll', done, { once: true }));
  // The keys end at x 100 and the words begin at 200, so their scrolling leaves the remembered
  // places of the keys alone. Here lay a, and the tap on b is held back.
  tapRow(0);
  expect(heard).toEqual([]);
});

test('a key of the keyboard, a script and a screen reader are heard wherever they press', () => {
  document.querySelector('ul')!.addEventListener('click', () => document.querySelector('li')!.remove());
  tapRow(0);
  // A click from a script has a detail of 0, so it is heard although the tap before it is still at
  // rest.
  document.querySelector('button')!.click();
  expect(heard).toEqual(['a', 'b']);
});

// Each page has its own id, so its key is not the same as the one before. At 0 ms the second and
// third taps are held back. 270 ms is more than NEXT_BACK_MS and less than REST_MS, so there the
// taps count only because both keys are Back.
test.each([
  { ms: 0, left: ['two', 'three'] },
  { ms: 270, left: [] },
])('← that is tapped three times, $ms ms apart, leaves $left open', async ({ ms, left }) => {
  const pages = ['one', 'two', 'three'];
  const show = () => {
    document.body.innerHTML = `<button id="${pages[0]}" aria-label="返回" style="position: fixed; inset: 0">←</button>`;
    document.querySelector('button')!.addEventListener('click', () => {
      pages.shift();
      show();
    });
  };
  show();
  for (let tap = 0; tap < 3; tap++) {
    tapAt(50, 50);
    if (ms) await pause(ms);
  }
  expect(pages).toEqual(left);
});
