/*
 * Journeys through the discover tab and the search, among them what the user sees while answers
 * are late, broken or missing. Each test opens an app of its own. Trouble comes from the server's
 * weather, set for single addresses, or from holding back the script `discover-pages.js`; where it
 * has to meet the first load, it is arranged before the app's page opens. The helpers find a row
 * of a rank, wait until a title sounds, and type a search.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openApp, serve } from './journey.ts';
import { told } from './notices.ts';

const openDiscover = (page: Page) => page.locator('#bottom-nav').getByText('发现').tap();
const rankRow = (page: Page, kind: string) => page.locator(`[data-rank="${kind}"] .work-row-btn`).first();
/**
 * The first row shows its place before the title, which the player's track lacks: '1.静夜思' becomes
 * '静夜思'.
 */
const titleOf = async (page: Page, kind: string) =>
  (await rankRow(page, kind).locator('.work-title').innerText()).replace(/^1\./, '');

const sounds = (page: Page, title: string) =>
  page.waitForFunction(wanted => {
    // Asks the player itself, so a title that is shown but doesn't sound yet is not enough.
    const core = window.LmrPlayerCore!.getCore()!;
    return core.track?.title === wanted && core.getState().playing;
  }, title);

/**
 * `fill` replaces what stood in the box, so searches can follow one another. It doesn't wait for
 * hits: that is left to the caller.
 */
async function search(page: Page, words: string): Promise<void> {
  await page.locator('#search-input').fill(words);
  await page.keyboard.press('Enter');
}

test.each([{ shell: false }, { shell: true }])('what others love is found and heard, %o', async options => {
  const { page } = await openApp({ user: 'demo', ...options });
  await openDiscover(page);
  await rankRow(page, 'works').tap();
  await sounds(page, await titleOf(page, 'works'));

  for (const kind of ['authors', 'guji']) {
    await page.locator(`.mini-queue-tab[data-rank="${kind}"]`).tap();
    await rankRow(page, kind).tap();
    await page.locator('#home-catalog-title', { hasText: await titleOf(page, kind) }).waitFor();
    await page.goBack();
  }

  // The keyboard turns to a rank by its tab, and goes on to its rows.
  await page.locator('.mini-queue-tab[data-rank="heji"]').focus();
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  // The focus has to land in this rank's own page, and not in that of another rank.
  await page.locator('.mini-queue-page[data-rank="heji"] :focus').waitFor();

  await page.locator('#btn-discover-square-more').tap();
  await page.locator('#btn-discover-square-next').tap();
  await page.getByText('第 2 / 2 页').waitFor();
  const reading = page.locator('#discover-square-page-list .work-title').first();
  await reading.tap();
  // Rows of the square add ' · 跟读' to the title, which the track doesn't have.
  await sounds(page, (await reading.innerText()).replace(' · 跟读', ''));
  await page.goBack();
  await page.locator('#discover-square-page').waitFor({ state: 'hidden' });
  await page.locator('#discover-rank').waitFor();
});

test('half a line finds the poem, whatever was asked before', async () => {
  const { page, server } = await openApp({ user: 'demo' });
  await page.locator('#search-input').tap();
  await page.locator('#search-hot-wrap').waitFor();

  // Only the first search is held up, so the answer for 苏轼 arrives when the user has long asked
  // for something else.
  server.weather.set('api/content/search.php', 'slow', { ms: 1500, times: 1 });
  // Listening starts before the search, without `await`, so the answer can't be missed. The
  // address carries the words encoded, hence the decoding.
  const late = page.waitForResponse(response => decodeURIComponent(response.url()).includes('q=苏轼'));
  await search(page, '苏轼');
  await search(page, '疑是地上');
  // The outdated answer must be in completely before the hits are looked at, or the test would
  // pass without having met it.
  await (await late).finished();
  // Gives the page time to act on the late answer, if it did so wrongly.
  await page.evaluate(() => new Promise(resolve => setTimeout(resolve, 100)));
  await page.locator('#search-yuanwen-hits .search-hit', { hasText: '静夜思' }).tap();
  await sounds(page, '静夜思');

  await search(page, '李白');
  await page.locator('#btn-search-next').tap();
  await page.locator('#pager-search-label', { hasText: '第 2 /' }).waitFor();
  await page.locator('#search-category-nav').getByText('作者').tap();
  await page.locator('#search-author-hits button').tap();
  await page.locator('#home-catalog-title', { hasText: '李白' }).waitFor();
  await page.goBack();
  await page.locator('#panel-catalog').waitFor({ state: 'hidden' });

  await page.locator('#search-input').tap();
  const recent = () => page.locator('#search-recent-tags button').allInnerTexts();
  // The newest search comes first, after the button that empties the list.
  await expect.poll(recent).toEqual(['清空最近搜索', '李白', '疑是地上', '苏轼']);
});

test('a length that was chosen holds until the search is left', async () => {
  const { page } = await openApp();
  const author = page.locator('#search-category-nav').getByText('作者');
  await page.locator('#search-input').tap();
  await page.locator('#search-duration [data-range]:not([data-range="default"])').first().tap();
  await search(page, '李白');
  // `isVisible` doesn't wait and would also be false before any hits have come, so the hits must
  // be there first.
  await page.locator('#search-player-hits > *').first().waitFor();
  expect(await author.isVisible(), 'only works have a length').toBe(false);
  await page.goBack();
  // The search is left only when its panel is gone; typing earlier could still meet the chosen
  // length.
  await page.locator('#panel-search').waitFor({ state: 'hidden' });
  await search(page, '李白');
  await author.waitFor();
  expect(await page.locator('#search-duration [aria-pressed="true"]').getAttribute('data-range')).toBe(
    'default',
  );
});

test('each search begins at the top, and a long one stays within its chip', async () => {
  const { page } = await openApp();
  const scrolled = () => page.evaluate(() => scrollY);
  const scrollDown = async () => {
    // The enabled key tells that the hits are in, so there is something to scroll.
    await page.locator('#btn-search-next:enabled').waitFor();
    await page.evaluate(() => scrollTo(0, 600));
  };
  await page.locator('#search-input').tap();
  // Stays among the recent searches and is measured there at the end.
  await search(page, '月'.repeat(200));
  await search(page, '李白');
  await scrollDown();
  await search(page, '杜甫');
  expect(await scrolled()).toBe(0);

  await scrollDown();
  await page.goBack();
  await page.locator('#panel-search').waitFor({ state: 'hidden' });
  await page.locator('#search-input').tap();
  await page.locator('#search-browse-wrap').waitFor();
  // Lets one frame pass, so that scrolling done with the next painting counts too.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await scrolled()).toBe(0);
  // The newest come first, so the last chip is the oldest search, the one of 200 letters.
  expect((await page.locator('#search-recent-tags span').last().boundingBox())!.width).toBeLessThan(390);
});

test('what has failed says so, and comes at the next try', async () => {
  // The server comes before the app, so that the very first requests already fail.
  const server = await serve();
  for (const part of ['discover/ranks', 'discover/feed', 'square/feed'])
    server.weather.set(`api/${part}.php`, 'fail');
  const { page, errors } = await openApp({ server });
  errors.expect(/status of 500/);
  await openDiscover(page);
  await page.locator('[data-rank="works"] .discover-empty', { hasText: '加载失败' }).waitFor();
  server.weather.clear();
  await page.locator('#btn-discover-rank-retry').tap();
  await rankRow(page, 'works').waitFor();
  // Nothing else was tapped: the retry key of the rank has to bring back the feed as well, which
  // failed with it.
  await page.locator('#discover-feed-daily .home-foryou-row').first().waitFor();

  await page.locator('#btn-discover-square-more').tap();
  await page.getByText('第 1 / 2 页').waitFor();
  // Only one answer is spoilt, the one for the second page.
  server.weather.set('api/square/feed.php', 'rubbish', { times: 1 });
  await page.locator('#btn-discover-square-next').tap();
  await page.getByText('加载失败').filter({ visible: true }).waitFor();
  // The label may only move on with a page that has come.
  expect(await page.locator('#discover-square-pager-label').innerText()).toBe('第 1 / 2 页');
  await page.goBack();

  await page.locator('#search-input').tap();
  await page.locator('#search-hot-wrap').waitFor();
  server.weather.set('api/content/search.php', 'fail', { times: 1 });
  await search(page, '春晓');
  await page.getByText('搜索失败：服务器出错了').waitFor();
  // Nothing is typed again, so the retry has to remember 春晓 by itself.
  await page.locator('#btn-search-retry').tap();
  await page.locator('#search-player-hits .search-hit-em').first().waitFor();
});

/** Opens a page whose later pages don't come before the answered function is called. */
async function openEarly(path: string) {
  // Starts on a page of plain terms, so that the route is in place before the app's own page is
  // loaded.
  const app = await openApp({ path: 'legal/terms.html' });
  let arrive = () => {};
  // A promise runs its function at once, so `arrive` is already the real one when it is handed out
  // below.
  const arrived = new Promise<void>(resolve => (arrive = resolve));
  await app.page.route('**/discover-pages.js', route => arrived.then(() => route.continue()), { times: 1 });
  // Doesn't wait for `load`, which the held script could put off until `arrive` is called.
  await app.page.goto(`${app.server.url}/lumora/${path}`, { waitUntil: 'domcontentloaded' });
  return { ...app, arrive };
}

test('who is faster than the pages types at once, and finds what was typed last', async () => {
  const { page, arrive } = await openEarly('');
  const input = page.locator('#search-input');
  await input.tap();
  await page.locator('#panel-search').waitFor();
  // The panel that opens must not take the focus from the box, or whoever types on would type into
  // nothing.
  expect(await input.evaluate(box => box === document.activeElement)).toBe(true);
  await search(page, '苏轼');
  await search(page, '李白');
  // Both searches were made before this, so the pages have to take up the last one and drop the
  // first.
  arrive();
  await page.locator('#search-player-hits .search-hit').first().waitFor();
  // The authors may be in a category that isn't showing, so being in the page is enough.
  await page.locator('#search-author-hits', { hasText: '李白' }).waitFor({ state: 'attached' });
  // One Back leads home, although two searches were typed.
  await page.goBack();
  await page.locator('#home-work-grid').waitFor();
});

test('who has left the search before its pages come finds the tab that they went to', async () => {
  // The search is open from the start here, as the address brings its words.
  const { page, arrive } = await openEarly('?q=苏轼');
  await page.locator('#btn-search-back').tap();
  await openDiscover(page);
  await page.locator('.mini-queue-tab[data-rank="likes"]').tap();
  arrive();
  await rankRow(page, 'likes').waitFor();
  expect(await page.locator('#discover-rank .is-active').innerText()).toBe('点赞榜');
  // The rank's rows are awaited first: only after the pages have come does a closed panel prove
  // that they didn't reopen the search.
  expect(await page.locator('#panel-search').isVisible()).toBe(false);
});

test('pages that did not load say so, and come at the next tap', async () => {
  const { page, server, errors } = await openApp({ path: 'legal/terms.html' });
  errors.expect(/Failed to load resource/);
  // Set while the terms are showing, so that the first load of the app already meets it.
  await page.route('**/discover-pages.js', route => route.abort());
  await page.goto(`${server.url}/lumora/`);
  await openDiscover(page);
  await told(page, '加载失败，请重试');
  await page.unroute('**/discover-pages.js');
  // The same tab once more: the failed load must not be remembered as done.
  await openDiscover(page);
  await rankRow(page, 'works').waitFor();
});

test('what comes late pushes nothing away that can be tapped already', async () => {
  const server = await serve();
  // Three seconds are enough to measure what is there before the late part arrives.
  for (const part of ['library/home-ticai', 'content/search'])
    server.weather.set(`api/${part}.php`, 'slow', { ms: 3000 });
  const { page } = await openApp({ server, user: 'demo' });
  // Without a recent search there would be no early chips for the late ones to push.
  await page.evaluate(() => localStorage.setItem('lumora_search_recent_v1', '["李白"]'));
  const stays = async (early: string, later: string) => {
    const placeOf = () => page.locator(early).evaluate(shown => shown.getBoundingClientRect().top);
    await page.locator(early).waitFor();
    // Has to be taken before `later` shows, or both measurements would be of the finished page.
    const before = await placeOf();
    await page.locator(later).first().waitFor();
    // A shift below 8 px is let pass, for a finger still meets the same thing.
    expect(Math.abs((await placeOf()) - before), early).toBeLessThan(8);
  };
  await stays('#home-foryou .home-foryou-row >> nth=0', '#home-ticai-rec .home-work-item');
  await page.locator('#search-input').tap();
  await stays('#search-recent-tags', '#search-hot-tags button');
});
