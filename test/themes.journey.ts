/*
 * Drives the theme picker of the full player through `openApp`, in a browser, in the shell and
 * with the phone's own player page. Each test applies a theme, loads the page anew and expects the
 * same mode id. The later two make the skin routes fail before that load, so the theme has to come
 * from what the device kept.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openApp } from './journey.ts';
import { told } from './notices.ts';

const CARD = '[data-mode-block] [data-store-id="shuimo"]';
const USE = '#full-player-mode-preview-use';

const modeOf = (page: Page) => page.evaluate(() => window.LmrFullPlayerView?.active?.getModeId());

async function openStyles(page: Page): Promise<void> {
  await page.locator('#mini-track-info').tap();
  await page.locator('#full-btn-player-mode').tap();
}

/**
 * The picture is waited for first, because the mode id is then read once, without another try.
 */
async function showsPicture(page: Page): Promise<void> {
  await page.waitForFunction(() => document.getElementById('full-immersive-host')!.style.backgroundImage);
  expect(await modeOf(page)).toBe('shuimo');
}

test('in a browser a picture theme runs from the site, and is there the next time', async () => {
  const { page } = await openApp({ user: 'demo' });
  await openStyles(page);
  await page.locator(CARD).tap();
  await page.locator(USE).tap();
  await showsPicture(page);
  // Query and fragment are cut off, so nothing in the address can carry the choice over.
  await page.goto(page.url().replace(/[?#].*/, ''));
  await page.locator('#mini-track-info').tap();
  await showsPicture(page);
});

test.each(['the phone', 'the page'])('%s downloads a theme at the second try, and it stays', async road => {
  const { page, server, errors } = await openApp({ user: 'demo', shell: true });
  errors.expect(/status of 500/);
  if (road === 'the page') {
    await page.evaluate(() => window.__shell!.without('LmrSkinZip'));
    await page.reload();
  }
  // One failure is enough for the first tap; the second finds the route working again.
  server.weather.set('skins/packs/shuimo.zip', 'fail', { times: 1 });
  await openStyles(page);
  await page.locator(CARD, { hasText: '未下载' }).tap();
  await page.locator(USE).tap();
  await told(page, '下载失败，请重试');
  expect(await modeOf(page)).toBe('color');
  await page.locator(USE).tap();
  // The selector matches once the button has left its progress state, so this tap waits for the
  // download and then applies the theme.
  await page.locator(`${USE}:not(.is-progress)`).tap();
  await showsPicture(page);
  expect(server.log.some(({ path }) => path === 'api/skin-pack.php')).toBe(road === 'the phone');

  // Without `times` the failure isn't limited to one answer, unlike above.
  for (const route of ['skins/catalog.json', 'skins/packs/shuimo.zip']) server.weather.set(route, 'fail');
  await page.goto(page.url().replace(/[?#].*/, ''));
  await expect.poll(() => modeOf(page), { timeout: 20_000 }).toBe('shuimo');
});

test("a theme taken over the phone's own player page is drawn there, also after a restart without the store", async () => {
  const { page, server, errors } = await openApp({ user: 'demo', screen: true });
  errors.expect(/status of 500/);
  const drawn = () =>
    page.evaluate(
      () => window.LumoraNativeApp?.isNativePlayerUiOpen?.() && window.LmrFullPlayerView?.active?.getModeId(),
    );
  await page.waitForFunction(() => window.LumoraNativePlayerAccept);
  await page.locator('#mini-track-info').tap();
  await page
    .frameLocator('#phone-player')
    .getByRole('button', { name: /播放模式|样式/ })
    .tap();
  await page.locator('[data-mode-block] [data-store-id="pond"]').tap();
  await page.locator(USE).tap();
  await page.locator(`${USE}:not(.is-progress)`).tap();
  await expect.poll(drawn, { timeout: 20_000 }).toBe('pond');

  // From here neither the catalogue nor a pack can be fetched.
  server.weather.set('skins/*', 'fail');
  await page.goto(page.url().replace(/[?#].*/, ''));
  await page.locator('#mini-track-info').tap();
  await expect.poll(drawn, { timeout: 20_000 }).toBe('pond');
});
