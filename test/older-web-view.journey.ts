/*
 * Walks through the app in a page that lacks newer built-ins, once without the shell and once with
 * it: a work is played, its lyrics and queue are opened, and the tabs are visited. The page is
 * first opened as it is; then `growOld` is registered as an init script, and the reload runs it
 * before the app's own scripts.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openApp } from './journey.ts';
import { growOld } from './older-web-view.ts';

const second = (page: Page) => page.evaluate(() => window.LmrPlayerCore!.getCore().getState().currentTime);

test.each([{ shell: false }, { shell: true }])(
  'an old phone opens the app, plays a work and finds its way, %o',
  async ({ shell }) => {
    const { page } = await openApp({ user: 'demo', shell });
    await page.addInitScript(growOld);
    await page.reload();
    await page.locator('#home-work-grid .home-work-item').nth(3).tap();
    await expect.poll(() => second(page), { timeout: 15_000 }).toBeGreaterThan(0);

    await page.locator('#mini-track-info').tap();
    await page.locator('#full-lyrics-body .lyric-line').first().waitFor();
    await page.getByRole('button', { name: '拼音', exact: true }).tap();
    await page.locator('#full-btn-open-playlist').tap();
    await page.locator('#mini-queue-sheet .mini-queue-item').first().waitFor();
    // Each step back must close one layer only: first the queue, then the player under it.
    await page.goBack();
    await page.locator('#mini-queue-sheet').waitFor({ state: 'hidden' });
    await page.goBack();
    await page.locator('#panel-player').waitFor({ state: 'hidden' });
    for (const name of ['作者', '古籍']) await page.getByRole('button', { name, exact: true }).first().tap();
    await page.locator('#bottom-nav').getByText('我的').tap();
    await page.locator('#panel-profile').waitFor();
  },
);
