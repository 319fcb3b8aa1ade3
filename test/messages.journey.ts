import { expect, test } from 'vitest';
import { openApp } from './journey.ts';

test('the message pages open over the app, and Back leaves them one by one', async () => {
  const { page, picture } = await openApp({ user: 'demo' });
  const bodyHas = (name: string) =>
    page.waitForFunction(wanted => document.body.classList.contains(wanted), name);
  await page.evaluate(() => window.LumoraNativeApp!.bootstrap(true));
  const start = await page.evaluate(() => history.length);

  await page.getByRole('button', { name: '消息' }).click();
  await page.getByRole('heading', { name: '消息列表' }).waitFor();
  await page.evaluate(() => window.switchToCommentNotificationsPage!());
  await page.getByRole('heading', { name: '评论我的' }).waitFor();
  await page.waitForFunction(() => !document.body.classList.contains('lmr-message-sliding'));
  await picture('comment notifications');

  await page.goBack();
  await bodyHas('show-message-list');
  await page.waitForFunction(() => !document.body.classList.contains('lmr-message-sliding'));
  await page.goBack();
  await page.locator('#lmr-message-root').waitFor({ state: 'hidden' });
  expect(await page.evaluate(() => document.body.className)).not.toContain('message');

  // A layer opened over the messages takes their place, and one step back leads to the app again.
  await page.getByRole('button', { name: '消息' }).click();
  await page.getByRole('heading', { name: '消息列表' }).waitFor();
  await page.evaluate(() => window.switchToPersonalHomePage!(7));
  await page.locator('#personal-home-container').waitFor();
  await page.locator('#lmr-message-root').waitFor({ state: 'hidden' });
  await page.locator('#personalHomeBackBtn').click();
  await page.locator('#personal-home-container').waitFor({ state: 'hidden' });
  expect(await page.evaluate(() => history.length)).toBe(start + 1);
  expect(await page.evaluate(() => history.state)).toBeNull();

  // Two quick presses close the messages and what lies beneath them.
  await page.locator('#search-input').click();
  await bodyHas('lmr-search-open');
  await page.getByRole('button', { name: '消息' }).click();
  await bodyHas('show-message-list');
  await page.waitForFunction(() => !document.body.classList.contains('lmr-message-sliding'));
  await page.evaluate(() => {
    history.back();
    setTimeout(() => history.back(), 100);
  });
  await page.waitForFunction(() => !document.body.classList.contains('lmr-search-open'));
});
