/*
 * Taps works and playlist rows in a real page and checks that playback follows the list the user
 * picked from. Both journeys start a work from the home grid and read its title through one
 * helper, which also pauses the player. That title then finds the active row in the playlist
 * sheet. As the helper leaves the player paused, the track changes afterwards through a tap or a
 * call, not because a poem ran out.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openApp } from './journey.ts';

/** The title that the mini player shows, once it sounds. Then it rests, for a poem may be over in twelve seconds. */
async function sounding(page: Page): Promise<string> {
  // A position above zero means that sound really runs; a player that has only loaded its track
  // times out here.
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 0);
  await page.evaluate(() => window.__lmrMiniCore!.pause());
  return page.locator('#mini-title').innerText();
}

const rows = (page: Page, tab: string) =>
  page.locator(`.mini-queue-page[data-tab="${tab}"] .mini-queue-item-title`).allInnerTexts();

test('what is picked from the favourites goes on with the next favourite', async () => {
  const { page, picture } = await openApp({ user: 'demo' });
  await page.locator('#home-work-grid .home-work-item').first().tap();
  const first = await sounding(page);

  await page.locator('#mini-playlist').tap();
  const sheet = page.locator('#mini-queue-sheet');
  await sheet.locator('[data-tab="genre"] .is-active', { hasText: first }).waitFor();
  await picture('playlist of a genre');

  await sheet.getByRole('tab', { name: '我的收藏' }).tap();
  const second = sheet.locator('[data-tab="favorite"] .mini-queue-item').nth(1);
  await second.tap();
  // Read after the tap, so that indexes 1 and 2 count in the list as it stands once its second row
  // was picked.
  const favourites = await rows(page, 'favorite');
  await sheet.locator('[data-tab="favorite"] .is-active', { hasText: favourites[1] }).waitFor();
  await picture('playlist of favourites');

  await page.goBack();
  await sheet.waitFor({ state: 'hidden' });
  expect(await sounding(page)).toBe(favourites[1]);
  // Row 1 is playing, so the next title must be row 2 of the favourites; a queue still made of the
  // genre would go on elsewhere.
  await page.evaluate(() => window.__lmrMiniCore!.next());
  expect(await sounding(page)).toBe(favourites[2]);
});

test('the title opens the full player, and its playlist rises over it', async () => {
  const { page, picture } = await openApp({ user: 'demo', dark: true });
  await page.locator('#home-work-grid .home-work-item').first().tap();
  const title = await sounding(page);
  await page.locator('#mini-track-info').tap();
  await page.locator('#full-player-title', { hasText: title }).waitFor();
  await page.locator('#full-btn-open-playlist').tap();
  const sheet = page.locator('#mini-queue-sheet');
  await sheet.locator('[data-tab="genre"] .is-active', { hasText: title }).waitFor();
  await picture('playlist over the player');

  // Two layers lie open, and each Back may take off just one: first the sheet, then the full
  // player.
  await page.goBack();
  await sheet.waitFor({ state: 'hidden' });
  await page.goBack();
  await page.locator('#panel-player').waitFor({ state: 'hidden' });
  expect(await page.locator('#mini-player').isVisible()).toBe(true);
});
