/*
 * Holds back one answer of the server with `hold`, lets the user do something newer, then releases
 * the answer and checks that the newer choice stands. The table of roads pairs a request to hold
 * with the taps that cause it, and two tests draw on it. The player core on `window` is the
 * witness throughout: its track id for what was picked, its audio element for silence. The order
 * matters: `hold` comes before the tap, and `held` is awaited before the next step.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { NO_NETWORK } from '../src/kernel/request/request.ts';
import { hold } from './hold.ts';
import { openApp } from './journey.ts';
import { told } from './notices.ts';
import { recordAloud } from './study.ts';

/**
 * Without a track this gives the string "undefined", so it can still be compared with a later id.
 */
const current = (page: Page) => page.evaluate(() => String(window.__lmrMiniCore!.track?.id));
const tab = (page: Page, name: string) => page.locator(`#bottom-nav [data-tab="${name}"]`).tap();

/**
 * Answers the id of the new track. The work at `nth` must not be the one that is on already, or
 * the wait for a change runs into its time limit.
 */
async function pickOnHome(page: Page, nth: number): Promise<string> {
  // The short poems go on by themselves.
  await page.evaluate(() => window.__lmrMiniCore!.setLoopMode('single'));
  // The roads leave the app on another tab or on the authors' page, so both steps back to the grid
  // are needed before a second pick.
  await tab(page, 'home');
  await page.locator('[data-home-page="recommend"]').tap();
  const before = await current(page);
  await page.locator('#home-work-grid .home-work-item').nth(nth).tap();
  await page.waitForFunction(id => String(window.__lmrMiniCore!.track?.id) !== id, before);
  return current(page);
}

/** 静夜思 lies in the newest moment with a work. Texts of others are fetched ahead. */
const TEXT = /work\.php\?id=311&/;

/** What is tapped on a slow line, and what it asks the server for. */
const ROADS: Record<string, { asks: RegExp; tap(page: Page): Promise<void> }> = {
  'all works of an author': {
    asks: /catalog\.php.*per_page=200/,
    async tap(page) {
      await page.locator('[data-home-page="author"]').tap();
      await page.locator('#home-author-grid button', { hasText: '屈原' }).tap();
      await page.locator('#home-catalog-play-all').tap();
    },
  },
  'the work of a moment': {
    asks: TEXT,
    async tap(page) {
      await tab(page, 'moments');
      await page.locator('#momentsList [data-do="play"]').first().tap();
    },
  },
};

test.each(Object.keys(ROADS))('%s, when it comes late, leaves what was picked since', async name => {
  const { asks, tap } = ROADS[name]!;
  const { page } = await openApp({ user: 'demo' });
  await pickOnHome(page, 0);
  const late = await hold(page, asks);
  await tap(page);
  await late.held;
  // The author's road ends on the catalogue, which covers the home page; the road through the
  // moments has no such panel.
  if (await page.locator('#panel-catalog').isVisible()) await page.goBack();
  const picked = await pickOnHome(page, 3);
  await late.release();
  // That nothing happens can't be polled for: the late answer gets half a second to do its harm
  // before the look.
  await page.waitForTimeout(500);
  expect(await current(page)).toBe(picked);
});

test('what the system has silenced stays silent while the player opens and closes', async () => {
  const { page } = await openApp({ user: 'demo' });
  await pickOnHome(page, 0);
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 0);
  // Asks the audio element itself, since the pause below is made there and not through the core.
  const isSilent = () => page.evaluate(() => window.__lmrMiniCore!.audio.paused);
  // As for a call, or another app that plays.
  await page.evaluate(() => window.__lmrMiniCore!.audio.pause());
  await page.locator('#mini-track-info').tap();
  await page.locator('#panel-player.is-expanded').waitFor();
  await page.waitForTimeout(800);
  expect(await isSilent()).toBe(true);
  await page.locator('#full-player-close').tap();
  await page.locator('#panel-player').waitFor({ state: 'hidden' });
  await page.waitForTimeout(500);
  expect(await isSilent()).toBe(true);
});

test('a list that comes late ends no recording', async () => {
  const { page } = await openApp({ user: 'demo' });
  await pickOnHome(page, 0);
  const { asks, tap } = ROADS['all works of an author']!;
  const late = await hold(page, asks);
  await tap(page);
  await late.held;
  await page.locator('#mini-track-info').tap();
  await recordAloud(page);
  const read = await current(page);
  await late.release();
  await page.waitForTimeout(500);
  // The released list must neither change the work nor take the main button out of its turn.
  expect(await current(page)).toBe(read);
  expect(await page.locator('.full-transport-btn--main.is-turn').isVisible()).toBe(true);
});

test("a moment's work sounds although its text is slow, and says why it can't without a network", async () => {
  const { page, errors } = await openApp({ user: 'demo' });
  await pickOnHome(page, 0);
  await tab(page, 'moments');
  const works = page.locator('#momentsList [data-do="play"]');
  await works.first().waitFor();
  const text = await hold(page, TEXT);
  await works.first().tap();
  await text.held;
  const title = (await works.first().innerText()).trim();
  // This passes while the text is still held, which proves that the sound doesn't wait for it.
  await page.waitForFunction(wanted => {
    const core = window.__lmrMiniCore!;
    return core.track?.title === wanted && core.getState().currentTime > 0;
  }, title);
  await text.release();

  errors.expect(/Failed to load resource/);
  await page.evaluate(() => window.__lmrMiniCore!.pause());
  await page.context().setOffline(true);
  await works.last().tap();
  await told(page, NO_NETWORK);
});
