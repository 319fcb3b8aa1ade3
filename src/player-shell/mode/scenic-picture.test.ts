/*
 * Checks which landscape a work gets and when a new one may show. The first two tests go through
 * the stored choices and the numbers 1 to 143, the last through a hold that keeps the old picture
 * until the next has loaded.
 */
import { beforeEach, expect, test } from 'vitest';
import { createScenicHold, scenicBackgroundUrl, scenicUrlForTrack } from './scenic-picture';

/**
 * An address of another form gives NaN, which fails both the equality and the range below.
 */
const numberOf = (url: string) => Number(/^\/media\/background\/(\d+)\.jpg$/.exec(url)?.[1]);

beforeEach(() => {
  window.LMR_CONTENT_CONFIG = { mediaBase: '/media' } as Window['LMR_CONTENT_CONFIG'];
  delete window.LmrCoverColorExtractor;
});

test('a work keeps its landscape, however many works came before it', () => {
  for (let id = 100; id < 200; id++) scenicUrlForTrack({ id });
  const first = scenicUrlForTrack({ id: 1 });
  expect(Array.from({ length: 20 }, () => scenicUrlForTrack({ id: 1 }))).toEqual(Array(20).fill(first));
  // 101 works have asked by now, yet 80 entries stay, and work 1, the latest, is among them.
  expect(Object.keys(JSON.parse(localStorage['lmr_scenic_bg_by_track_v1']))).toHaveLength(80);
});

test.each([
  [143, true],
  ['12', true],
  [0, false],
  [144, false],
  ['x', false],
])('the number %s names a landscape: %s', (background, isOwn) => {
  const numbers = [scenicBackgroundUrl(background), scenicUrlForTrack({ id: 1, background })].map(numberOf);
  for (const number of numbers) {
    if (isOwn) expect(number).toBe(Number(background));
    else expect(number >= 1 && number <= 143).toBe(true);
  }
});

test('the next landscape shows only when it has loaded', async () => {
  // The width makes each address different, and a data address loads without a server.
  const picture = (width: number) =>
    `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="1"/>`;
  const { scenicShow, warmScenic } = createScenicHold();
  // The first picture shows at once; the second isn't loaded yet, so the first is answered again.
  expect([scenicShow(picture(1)), scenicShow(picture(2))]).toEqual([picture(1), picture(1)]);
  warmScenic(picture(2));
  await expect.poll(() => scenicShow(picture(2))).toBe(picture(2));
});
