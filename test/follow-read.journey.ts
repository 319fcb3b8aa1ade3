import { buffer } from 'node:stream/consumers';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openApp } from './journey.ts';

async function study(page: Page, choice: string): Promise<void> {
  await page.locator('#full-btn-study').tap();
  await page.locator('#full-study-sheet').getByText(choice, { exact: true }).tap();
}

const source = (page: Page) => page.evaluate(() => window.__lmrMiniCore!.getPlaybackSource());

test('a learner repeats a verse after the reader, keeps it, and hears it', async () => {
  const { page, picture } = await openApp({ user: 'demo', path: '?id=101' });
  await page.locator('#panel-player.is-expanded').waitFor();

  await study(page, '跟读');
  await page.getByText('开始录音').tap();
  await page.getByText('请点击播放，开始跟读录制').first().waitFor();
  await page.locator('#full-btn-play').tap();
  await page.locator('#full-btn-play.is-rec-dot').waitFor();
  await picture('the reader’s turn');
  await page.locator('#full-btn-play:not(.is-rec-dot)').waitFor();
  await page.locator('#full-btn-follow-exit').tap();
  await page.locator('#full-follow-save-sheet').getByText('保存', { exact: true }).tap();

  await page.locator('#full-btn-my-read').tap();
  await page.locator('#full-btn-my-read.is-on').waitFor();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().playing);
  expect(await source(page)).toBe('myRead');
  await page.locator('#full-btn-play').tap();
  await page.locator('#full-btn-my-read:not(.is-on)').waitFor();
  expect(await source(page)).toBe('work');
});

test('what editors wrote about a work opens over the player, and its text as pages to print', async () => {
  const { page, picture } = await openApp({ user: 'demo', dark: true, path: '?id=124' });
  await page.locator('#panel-player.is-expanded').waitFor();
  await study(page, '相关资料');
  await page.locator('.study-extras-body').first().waitFor();
  await picture('notes');
  await page.goBack();

  await study(page, '下载文档');
  await page.getByText('译文', { exact: true }).tap();
  await page.getByText('东方大楷').tap();
  await page.locator('.lmr-doc-paper[data-doc-font="dakai"]').first().waitFor();
  await picture('paper');
  const [file] = await Promise.all([page.waitForEvent('download'), page.getByText('生成文档').tap()]);
  expect(file.suggestedFilename()).toBe('将进酒-Lumora.pdf');
  const pdf = (await buffer(await file.createReadStream())).toString('latin1');
  const [, table] = /startxref\n(\d+)\n%%EOF\n$/.exec(pdf)!;
  expect(pdf.slice(Number(table))).toMatch(/^xref\n/);
  expect(pdf.match(/\/Type \/Page /g)).toHaveLength(await page.locator('.lmr-doc-paper').count());

  await page.locator('.lmr-doc-preview-slot').first().tap();
  await picture('paper from near');
  await page.goBack();
  await page.goBack();
  await page.locator('#lmr-doc-export').waitFor({ state: 'detached' });
  expect(await page.locator('#panel-player').isVisible()).toBe(true);
});
