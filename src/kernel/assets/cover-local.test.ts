/*
 * Checks which addresses turn into packaged covers, and that images in the page are rewritten both
 * at once and as they are added. A null in the table stands for an address that comes back
 * unchanged.
 */
import { expect, test } from 'vitest';
import { createCoverLocal } from './cover-local';

const MEDIA = 'https://media.example';
const covers = () => createCoverLocal(MEDIA, true);

// The number must lie from 1 to 260, so 0 and 261 stay remote. "007" goes through Number and
// becomes 7. The dot of the host is escaped in the pattern, so "mediaXexample" doesn't match.
test.each([
  [`${MEDIA}/avasuiji/7.jpg?v=1`, 'avasuiji/7.webp'],
  ['HTTP://MEDIA.example/avasuiji/007.JPG', 'avasuiji/7.webp'],
  [`${MEDIA}/avasuiji/0.jpg`, null],
  [`${MEDIA}/avasuiji/261.jpg`, null],
  [`${MEDIA}/avasuiji/7.png`, null],
  ['https://mediaXexample/avasuiji/7.jpg', null],
  ['avasuiji/7.webp', null],
])('the cover %s', (url, local) => {
  expect(covers().localUrl(url)).toBe(local ?? url);
});

test('covers are rewritten where they are and as they come', async () => {
  const host = document.createElement('div');
  const cover = (n: number) => {
    const image = document.createElement('img');
    image.setAttribute('src', `${MEDIA}/avasuiji/${n}.jpg`);
    return image;
  };
  const sources = () => [...host.querySelectorAll('img')].map(image => image.getAttribute('src'));
  host.append(cover(1));
  const local = covers();
  expect(local.patchImages(host)).toBe(1);
  expect([local.watch(host), local.watch(host), local.watching]).toEqual([true, false, true]);
  const card = document.createElement('p');
  card.append(cover(2));
  host.append(card, cover(3));
  // The observer reports in a microtask, so one resolved promise is enough. Cover 2 sits inside
  // the added paragraph, cover 3 is itself the added node.
  await Promise.resolve();
  expect(sources()).toEqual(['avasuiji/1.webp', 'avasuiji/2.webp', 'avasuiji/3.webp']);

  const off = createCoverLocal(MEDIA, false);
  expect([off.localUrl(`${MEDIA}/avasuiji/7.jpg`), off.watch(host)]).toEqual([
    `${MEDIA}/avasuiji/7.jpg`,
    false,
  ]);
});
