/*
 * Opens the longest text with its pinyin on and hands lateFrames a plain wait of a minute in place
 * of its usual swipes, so the late frames counted come from what moves by itself.
 */
import { type Bench, type Figure, newPhone } from './bench';
import { longestText } from './lyrics';
import { lateFrames } from './scrolling';

const MINUTE_MS = 60_000;

/** A minute of characters that come, float and fade, with no background behind them. */
export async function measureImmersiveLyrics(bench: Bench): Promise<Figure[]> {
  const context = await newPhone(bench, { user: 'demo' });
  // An init script runs before the page's own, so the mode is stored by the time they can read it.
  await context.addInitScript(() => localStorage.setItem('lumora_player_visual_mode_v1', 'wave'));
  const page = await context.newPage();
  await page.goto(`${bench.server.url}/lumora/?id=${await longestText()}`);
  await page.getByRole('button', { name: '拼音' }).click();
  await page.waitForSelector('.active .divine-char', { state: 'attached' });
  await page.evaluate(() => window.LmrZanferPluginRunner!.leaveBackgrounds());
  const value = await lateFrames(page, () => page.waitForTimeout(MINUTE_MS));
  // Only explains the figure; it does not enter the value.
  const lines = await page.locator('[data-divine-wrapped]').count();
  await context.close();
  return [
    { what: 'immersive lyrics: late frames', value, goal: 2, unit: '%', from: `${lines} lines in a minute` },
  ];
}
