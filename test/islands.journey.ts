import jsQR from 'jsqr';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openApp } from './journey.ts';

/** What is pressed from the settings on, the row that is tried, and what that opens. */
const CARDS = [
  { id: 'account', entry: 'btn-settings-account', row: 'btn-edit-signature', opens: 'edit-signature' },
  { id: 'privacy', entry: 'btn-settings-privacy', row: 'btn-dm-allow', opens: 'dm-allow' },
  { id: 'playback', entry: 'btn-settings-playback', row: 'progress-keep-row', opens: 'progress-keep' },
  { id: 'notify', entry: 'btn-settings-notify', row: 'btn-notify-lock' },
];

async function openSettings(page: Page): Promise<void> {
  await page.locator('[data-tab="profile"]').tap();
  await page.locator('#btn-profile-settings').tap();
}

/** The words and the place of every row that shows. */
const rowsOf = (page: Page, id: string) =>
  page.locator(`#profile-${id}-overlay .lmr-settings-row:visible`).evaluateAll(rows =>
    rows.map(row => {
      const { top, height } = row.getBoundingClientRect();
      // biome-ignore lint/performance/useDomNodeTextContent: hidden words must not count.
      return [(row as HTMLElement).innerText, Math.round(top), Math.round(height)];
    }),
  );

test('an island looks like its classic card, and its rows lead to the same pages', async () => {
  const { page, server } = await openApp({ user: 'demo', shell: true });
  const classic = (await openApp({ user: 'demo', shell: true, server, path: '?islands=0' })).page;
  await Promise.all([page, classic].map(openSettings));
  for (const { id, entry, row, opens } of CARDS) {
    for (const phone of [page, classic]) await phone.locator(`#${entry}`).tap();
    const drawn = page.locator(`#${id}-view-host [data-row="${row}"]`);
    await drawn.waitFor();
    await classic.locator(`#${row}`).waitFor();
    const differs = async () =>
      JSON.stringify(await rowsOf(page, id)) !== JSON.stringify(await rowsOf(classic, id));
    await expect.poll(differs, { timeout: 10_000, message: id }).toBe(false);
    if (opens) {
      await drawn.tap();
      await page.locator(`#profile-${opens}-close`).tap();
    }
    for (const phone of [page, classic]) await phone.locator(`#profile-${id}-close`).tap();
  }
});

test('the contact page has a code that a reader can read; a script that fails leaves the classic card', async () => {
  const { page, errors } = await openApp({ user: 'demo', shell: true });
  errors.expect(/Failed to load resource/);
  await page.route('**/islands/privacy-host.js', route => route.abort());
  await openSettings(page);
  await page.locator('#btn-contact-us').tap();
  const picture = await page.getByRole('img', { name: /二维码/ }).screenshot({ scale: 'css' });
  const { pixels, width, height } = await page.evaluate(
    async bytes => {
      const bitmap = await createImageBitmap(new Blob([new Uint8Array(bytes)]));
      const pen = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!;
      pen.drawImage(bitmap, 0, 0);
      return {
        pixels: pen.getImageData(0, 0, bitmap.width, bitmap.height).data.join(),
        width: bitmap.width,
        height: bitmap.height,
      };
    },
    [...picture],
  );
  expect(jsQR(Uint8ClampedArray.from(pixels.split(','), Number), width, height)?.data).toBe('lumora-demo');
  await page.getByRole('button', { name: '复制微信号' }).tap();
  await page.getByText('已复制').waitFor();

  await page.locator('#profile-contact-close').tap();
  await page.locator('#btn-settings-privacy').tap();
  await page.locator('#btn-dm-allow').tap();
  await page.locator('#profile-dm-allow-overlay').waitFor();
});
