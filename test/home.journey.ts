import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { fingerOf } from './finger.ts';
import { openApp } from './journey.ts';

const works = (page: Page) => page.locator('#home-work-grid .home-work-item');

/** How far blocks of the home page have been pushed about since the page opened. */
function watchShifts(): void {
  const watch = window as unknown as { shifted: number };
  watch.shifted = 0;
  new PerformanceObserver(list => {
    for (const entry of list.getEntries() as (PerformanceEntry & {
      value: number;
      sources: { node?: Element }[];
    })[]) {
      if (entry.sources.some(({ node }) => node?.closest?.('#home-ptr-shift'))) watch.shifted += entry.value;
    }
  }).observe({ type: 'layout-shift', buffered: true });
}

test('the home page is there at once from the last visit, also without the server, and plays', async () => {
  const { page, server, errors, picture } = await openApp({ user: 'demo' });
  await works(page).first().waitFor();
  await page.locator('#home-type-rec-scroller .home-work-item').first().waitFor();
  const visited = await page.locator('#home-tingdan-rec').innerText();

  errors.expect(/500|Failed to load/);
  server.weather.set('api/content/*', 'fail');
  server.weather.set('api/library/*', 'fail');
  // A start of the app, not a reload.
  await page.evaluate(() => sessionStorage.clear());
  await page.addInitScript(watchShifts);
  await page.goto(page.url());
  await works(page).first().waitFor();
  expect(await page.locator('#home-tingdan-rec').innerText()).toBe(visited);
  await picture('home without its server');

  const retry = page.getByText('加载失败，点击重试');
  await retry.waitFor();
  expect(await page.evaluate(() => (window as unknown as { shifted: number }).shifted)).toBeLessThan(0.01);
  server.weather.clear();
  await retry.tap();
  await page.getByRole('button', { name: '加载更多' }).waitFor();

  const title = await works(page).nth(1).locator('.home-work-title').innerText();
  await works(page).nth(1).tap();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 0);
  expect(await page.locator('#mini-title').innerText()).toBe(title);
  await page.locator('#home-work-grid .is-playing', { hasText: title }).waitFor();
});

test('the page in view keeps its place when the focus goes to one beside it', async () => {
  const { page } = await openApp({ user: 'demo' });
  const author = page.locator('#home-author-grid').getByRole('button', { name: '唐', exact: true });
  await page.getByRole('button', { name: '作者', exact: true }).tap();
  await author.waitFor();
  await page.getByRole('button', { name: '推荐', exact: true }).tap();
  await author.focus();
  const pushed = () => page.locator('#home-content-slider').evaluate(slider => slider.scrollLeft);
  expect(await pushed()).toBe(0);

  // While that page slides in, the focus may go there. A tap during the last slide does nothing.
  const turnAndFocus = () =>
    author.evaluate((button: HTMLElement) => {
      document.querySelector<HTMLElement>('[data-home-page="author"]')!.click();
      button.focus();
      return button.matches(':focus');
    });
  await expect.poll(turnAndFocus).toBe(true);
  await expect.poll(pushed).toBe(0);
});

test('a row below the screen has its pictures before it is scrolled into view', async () => {
  const { page } = await openApp({ user: 'demo' });
  const picture = page.locator('.home-foryou-cover').first();
  await expect
    .poll(() => picture.evaluate(({ naturalWidth }: HTMLImageElement) => naturalWidth), { timeout: 10_000 })
    .toBeGreaterThan(0);
  expect((await picture.boundingBox())!.y).toBeGreaterThan(844);
});

test('from an author in the directory to a work in the middle of the list', async () => {
  const { page, picture } = await openApp({ user: 'demo', shell: true });
  await page.getByRole('button', { name: '作者', exact: true }).tap();
  await page.locator('#home-author-grid').getByRole('button', { name: '唐', exact: true }).tap();
  await page.locator('#home-author-grid').getByRole('button', { name: '杜甫', exact: true }).tap();
  const rows = page.locator('.catalog-work-play');
  await rows.nth(19).scrollIntoViewIfNeeded();
  await rows.nth(30).tap();
  const work = await rows.nth(30).innerText();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 0);
  expect(work).toContain(await page.locator('#mini-title').innerText());
  await picture('works of an author');

  await page.goBack();
  await page.locator('#panel-catalog').waitFor({ state: 'hidden' });
  await page.reload();
  await page.locator('.home-category-item.is-active', { hasText: '作者' }).waitFor();
});

test('Back leads out of an old book the way that led in', async () => {
  const { page } = await openApp();
  const title = page.locator('#home-catalog-title');
  await page.getByRole('button', { name: '古籍', exact: true }).tap();
  await page.locator('#home-ancient-guji-scroller .lmr-guji-book').first().tap();
  const section = page.locator('#home-catalog-children .lmr-guji-book').last();
  const book = await section.locator('.name--l1').getAttribute('title');
  await section.tap();
  await page.locator('#home-catalog-title', { hasText: '·' }).waitFor();
  await page.goBack();
  await expect.poll(() => title.innerText()).toBe(book);
  await page.goBack();
  await page.locator('#panel-catalog').waitFor({ state: 'hidden' });
  await page.locator('.home-category-item.is-active', { hasText: '古籍' }).waitFor();
});

test('a double tap on an author opens their page and starts none of its works', async () => {
  const { page } = await openApp({ user: 'demo' });
  const card = page.locator('#home-author-grid button', { hasText: '屈原' });
  const playing = () => page.evaluate(() => window.__lmrMiniCore!.track?.id);
  await page.locator('[data-home-page="author"]').tap();
  await card.tap();
  await page.locator('.catalog-work-row').first().waitFor();
  await page.goBack();
  await card.tap({ trial: true });
  const { x, y, width, height } = (await card.boundingBox())!;
  const before = await playing();
  const tap = await fingerOf(page);
  await tap({ x: x + width / 2, y: y + height / 2 }, { times: 2, apart: 130 });
  await page.locator('#panel-catalog').waitFor();
  await page.waitForTimeout(500);
  expect(await playing()).toBe(before);
});

test('who taps an author before the catalogue has come sees the last one they tapped, and then the list they chose', async () => {
  const { page, server } = await openApp({ path: 'legal/terms.html' });
  let arrive = () => {};
  const arrived = new Promise<void>(resolve => (arrive = resolve));
  await page.route('**/home-directories.js', route => arrived.then(() => route.continue()), { times: 1 });
  await page.goto(`${server.url}/lumora/`, { waitUntil: 'domcontentloaded' });
  const authors = page.locator('#home-author-rec-scroller button');
  await authors.nth(0).tap();
  await authors.nth(1).tap();
  const name = await authors.nth(1).innerText();
  await page.locator('[data-home-page="genre"]').tap();
  arrive();
  await page.locator('#home-catalog-title', { hasText: name }).waitFor();
  await page.goBack();
  await page.locator('#panel-catalog').waitFor({ state: 'hidden' });
  await page.locator('#home-genre-grid .home-dir-chip').first().waitFor();
});
