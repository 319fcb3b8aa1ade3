/*
 * Loads the site once with a network, lets its static cache fill, and then opens it offline at
 * another address and uses it.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openApp, serve } from './journey.ts';

const keptFiles = (page: Page) =>
  page.evaluate(async () => (await (await caches.open('lumora-static-v2')).keys()).length);

test('the web site starts without a network', async () => {
  const server = await serve();
  const { page, errors, picture } = await openApp({ server, path: 'content/' });
  // The cache fills in the background after the page has loaded, so going on too early would leave
  // files out.
  await expect.poll(() => keptFiles(page), { timeout: 40_000 }).toBeGreaterThan(14);
  await page.reload();
  await page.getByRole('button', { name: '首页' }).waitFor();

  errors.expect(/Failed to load resource|Failed to fetch/);
  // What the browser itself keeps runs out within a day.
  await (await page.context().newCDPSession(page)).send('Network.clearBrowserCache');
  // Set after the browser's cache is emptied, so that cache cannot answer for the site's own.
  await page.context().setOffline(true);
  await page.goto(`${server.url}/lumora/content/?tab=profile`);
  await page.getByRole('button', { name: '首页' }).waitFor();
  await page.locator('#btn-profile-settings').tap();
  await page.locator('#profile-settings-overlay').waitFor();
  await picture('site without a network');
});
