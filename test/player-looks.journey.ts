/*
 * Walks through a change of the player's style: opening a preview, leaving it with Back, then
 * opening it again and accepting it. The number of visible layers, out of the player, the style
 * sheet and the preview, tells at each step how far in the user is.
 */
import { expect, test } from 'vitest';
import { openApp } from './journey.ts';

const WORK = 12;
const LAYERS = ['#panel-player', '#full-player-mode-sheet', '#full-player-mode-preview'];

test('the user looks at a style, thinks again, and takes it', async () => {
  const { page, picture } = await openApp({ user: 'demo', path: `?id=${WORK}` });
  const panel = page.locator('#panel-player.is-expanded');
  const layers = async () => {
    const shown = await Promise.all(LAYERS.map(layer => page.locator(layer).isVisible()));
    return shown.filter(Boolean).length;
  };
  await panel.and(page.locator('.is-bg-color')).waitFor();
  const paper = await panel.evaluate(element =>
    getComputedStyle(element).getPropertyValue('--dominant-color'),
  );
  expect(paper).toMatch(/^#[0-9a-f]{6}$/);
  await picture('looks-colour');

  await page.tap('#full-btn-player-mode');
  await page.tap('text=古风背景');
  await expect.poll(layers).toBe(3);
  await picture('looks-preview');
  // Each step back must take away a single layer: first the preview, then the sheet, until the
  // player stands alone.
  for (const left of [2, 1]) {
    await page.goBack();
    await expect.poll(layers).toBe(left);
  }

  await page.tap('#full-btn-player-mode');
  await page.tap('text=古风背景');
  await page.tap('text=立即使用');
  await page.locator('#full-cover-bg:not([hidden])').waitFor();
  // Accepting closes the preview and the sheet together.
  await expect.poll(layers).toBe(1);
  await picture('looks-landscape');
  expect(await page.evaluate(() => localStorage['lumora_player_visual_mode_v1'])).toBe('image');
});
