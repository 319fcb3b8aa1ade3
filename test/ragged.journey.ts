/*
 * Gives the app data that is malformed or incomplete, from the server, the phone's storage and the
 * head of the page, and checks that it still starts and shows its lists. Storage and head tables
 * are put in place by init scripts, which run before the page's own scripts on the next load,
 * hence the reload or goto that follows them. The checks look at what the user would see, such as
 * rows, names and counts.
 */
import { expect, test } from 'vitest';
import { openApp, serve } from './journey.ts';

test('answers as a database gives them show like any others', async () => {
  const server = await serve();
  server.weather.set('*', 'ragged');
  const { page } = await openApp({ user: 'demo', server, path: '?id=311' });
  await page.locator('#full-lyrics-body').getByText('床').first().waitFor();
  await page.locator('#full-btn-comment').click();
  await page.locator('.full-cmt-item').first().waitFor();
  await page.goBack();
  await page.getByRole('button', { name: '返回', exact: true }).click();
  await page.locator('#home-work-grid .home-work-item').first().waitFor();
  for (const tab of ['discover', 'moments']) await page.locator(`[data-tab="${tab}"]`).click();
  await page.locator('.moment-item .moment-content button').first().click();
  await page.locator('#commentsList .comment-username').first().click();
  await page.locator('#followToggleBtn:enabled').waitFor();
  await page.goBack();
  await page.locator('[data-tab="profile"]').click();
  await page.getByRole('button', { name: '我的收藏' }).click();
  await page.getByText('已收藏 7 首').waitFor();
  await page.goBack();
  await page.getByRole('button', { name: '我的听单' }).click();
  await page.locator('.library-card').first().click();
  await page.locator('#playlist-tracks .work-row').first().waitFor();
  for (const open of ['switchToMessageListPage', 'switchToCommentNotificationsPage'] as const) {
    // The name travels as an argument because the function runs in the page, where the test's
    // variables do not exist.
    await page.evaluate(name => window[name]!(), open);
    await page
      .locator(open.includes('List') ? '.message-item' : '.notification-item')
      .first()
      .waitFor();
  }
  const text = await page.evaluate(() => {
    // textContent includes the source of script elements, in which undefined and null are ordinary
    // words, so those elements go first.
    for (const code of document.querySelectorAll('body script')) code.remove();
    return document.body.textContent!;
  });
  // Each match carries up to 30 characters from either side, so a failure shows where the word
  // stood. With no match at all the result is null, which is the outcome wanted here.
  expect(text.match(/.{0,30}\b(undefined|null|NaN)\b.{0,30}/g)).toBeNull();
});

test('what is damaged on the phone is dropped, and the app starts', async () => {
  const { page } = await openApp({ user: 'demo', shell: true });
  await page.addInitScript(() => {
    const user = { logged_in: true, id: 1, nickname: 7, level: 7 };
    Object.assign(localStorage, {
      lumora_native_bootstrap_v1: JSON.stringify({ success: true, user }),
      lumora_native_php_sess_v1: '坏',
      lmr_rec_paint_v2: JSON.stringify({ items: [{ id: 1, title: 7, artist: 7 }, null] }),
      lmr_device_accounts_v1: '[null]',
      lmr_home_strip_author_v1: '[null]',
      lmr_home_strip_ancient_v1: '[null]',
      lumora_play_progress_v1: '{"1":null}',
    });
  });
  await page.reload();
  // The stored list holds one usable item and a null. More than one tile therefore shows that the
  // grid has been filled from elsewhere too.
  await page.waitForFunction(() => document.querySelectorAll('#home-work-grid .home-work-item').length > 1);
});

test('a phone that has only a session learns its user and asks for their messages', async () => {
  const { page } = await openApp({ user: 'demo', shell: true, sessionOnly: true });
  // The pattern wants a digit after the word, so the bare button does not end the wait; a count
  // has to have arrived.
  await page.getByRole('button', { name: /^消息 \d/ }).waitFor({ timeout: 10_000 });
});

test("the tables in the head of a server's page hold, ragged or not", async () => {
  const { page } = await openApp({ path: 'legal/terms.php' });
  await page.addInitScript(() => {
    const items = [{ id: '311', title: '来自页首', artist: null }, null];
    Object.assign(window, { LMR_RECOMMEND_BOOTSTRAP: { items, slideshow: null } });
    window.__LMR_LAZY_LISTS__ = { other: ['other.js'] };
  });
  await page.goto(new URL('/lumora/', page.url()).href);
  await page.locator('#home-work-grid').getByText('来自页首').waitFor();
  // The table set before the load must come through unchanged, neither replaced nor merged with
  // another.
  expect(await page.evaluate(() => window.__LMR_LAZY_LISTS__)).toEqual({ other: ['other.js'] });
});
