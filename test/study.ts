import type { Page } from 'playwright-core';
import { tapControl } from './control.ts';

/** Picks from the study sheet of the open player. */
export async function study(page: Page, choice: string): Promise<void> {
  await page.locator('#full-btn-study').tap();
  await page.locator('#full-study-sheet').getByText(choice, { exact: true }).tap();
}

/** When it returns, the recording has begun. */
export async function recordAloud(page: Page): Promise<void> {
  await page.locator('#panel-player.is-expanded').waitFor();
  await study(page, '朗读');
  await page.getByText('请点击录制键，开始录制').first().waitFor();
  await tapControl(page, 'full-btn-play');
  await page.locator('.full-transport-btn--main.is-turn:visible').waitFor();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 1.5);
}
