import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { tapControl } from './control.ts';
import { listenTo, openApp } from './journey.ts';
import { told } from './notices.ts';

async function openPlayer(page: Page): Promise<void> {
  await page.locator('#home-work-grid .home-work-item').first().tap();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 0);
  await page.locator('#mini-track-info').tap();
  await page.locator('#panel-player.is-expanded').waitFor();
}

const current = (page: Page) => page.locator('.lyric-line.active .full-lyric-text');

test('an evening with a poem: the words go with the voice, and each layer steps back to the one below', async () => {
  const { page, picture } = await listenTo(101);
  await current(page).first().waitFor();
  const first = await current(page).first().innerText();
  await page.locator('#full-btn-next-lyric').tap();
  await page.locator('#full-btn-next-lyric').tap();
  await expect.poll(() => current(page).first().innerText()).not.toBe(first);
  await picture('player');

  await page.locator('#full-btn-like').tap();
  await page.locator('#full-btn-like.is-on').waitFor();
  await page.locator('#full-btn-comment').tap();
  await page.locator('#full-cmt-textarea').fill('听得入神。');
  await page.locator('#full-cmt-send').tap();
  await page.locator('.full-cmt-body', { hasText: '听得入神。' }).waitFor();
  await picture('comments');
  await page.goBack();
  await page.locator('#full-comment-overlay').waitFor({ state: 'hidden' });

  await page.locator('#full-btn-sleep').tap();
  await page.locator('#sleep-timer-menu').getByText('30分钟').tap();
  await page.locator('#full-btn-sleep', { hasText: /2\d:\d\d/ }).waitFor();
  await page.locator('#full-lyrics-panel').tap({ position: { x: 20, y: 20 } });
  await page.locator('.panel-player.is-long-lyrics').waitFor();
  await picture('words alone');

  await page.locator('#full-btn-share').tap();
  await page.goBack();
  await page.locator('#full-share-sheet').waitFor({ state: 'hidden' });
  await page.goBack();
  await page.locator('#panel-player').waitFor({ state: 'hidden' });
  await page.locator('#mini-meta', { hasText: /2\d:\d\d/ }).waitFor();

  await page.locator('#mini-track-info').tap();
  await page.locator('.panel-player.is-expanded.is-long-lyrics').waitFor();
});

test('without a network the player still opens, and every key says what is wrong', async () => {
  const { page, server, errors, picture } = await openApp({ user: 'demo', dark: true });
  errors.expect(/Failed to load resource|net::/);
  await openPlayer(page);
  server.weather.set('api/*', 'vanish');
  await page.locator('#full-btn-like').tap();
  await told(page, '网络异常，请检查网络后重试');
  await page.locator('#full-btn-like:not(.is-on)').waitFor();
  await page.locator('#full-btn-comment').tap();
  await page.locator('#full-comment-list').getByText('重试').waitFor();
  await picture('comments without a network');
  server.weather.clear();
  await page.locator('#full-comment-list').getByText('重试').tap();
  await page.locator('#full-comment-list').getByText('重试').waitFor({ state: 'hidden' });
});

test('the keyboard scrolls the words, and the status icons follow the comments over the player', async () => {
  const { page } = await openApp({ user: 'demo', shell: true, dark: true, path: '?id=101' });
  await current(page).first().waitFor();
  await tapControl(page, 'full-btn-play');
  await page.locator('#full-lyrics-panel').tap({ position: { x: 20, y: 20 } });
  await page.locator('.panel-player.is-long-lyrics').waitFor();
  const words = page.locator('#full-lyrics-scroll');
  await page.locator('#full-lyrics-body').evaluate(text => text.style.setProperty('min-height', '200vh'));
  await words.press('End');
  const left = () => words.evaluate(box => box.scrollHeight - box.clientHeight - box.scrollTop);
  await expect.poll(left, { timeout: 15_000 }).toBeLessThan(2);
  expect(await words.evaluate(box => box.scrollTop)).toBeGreaterThan(0);

  const icons = (light: boolean) =>
    page.waitForFunction(wanted => window.__shell!.phone.state.lightIcons === wanted, light);
  await page.evaluate(() => document.body.style.setProperty('--lmr-mode-accent', '#f4efe4'));
  await page.evaluate(() => window.LmrStatusBar!.syncNow());
  await icons(false);
  await page.locator('#full-btn-comment').dispatchEvent('click');
  await icons(true);
  await page.goBack();
  await icons(false);
});
