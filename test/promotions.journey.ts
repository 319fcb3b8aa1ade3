/*
 * Follows a release from the beta line to the stable one: the owner's confirmation dialog, the
 * failures it has to survive, and who is offered what. The tests publish through phone.release,
 * work the dialog by clicks, and read the outcome from the server's manifest or from the notices
 * on the page. A release that arrives after the question was put makes the dialog ask again, so
 * the owner then has to confirm twice. The last test uses a browser and holds a script back to see
 * the About page without it.
 */
import type { Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { control, tapControl } from './control.ts';
import { openApp } from './journey.ts';
import { told } from './notices.ts';
import { BUNDLE, hold, MANIFEST, ON_DEMAND, openPhone } from './updating-phone.ts';
import { postAs } from './users.ts';

test('the owner makes the beta line the stable one; a failing server is not "up to date"', async () => {
  const phone = await openPhone();
  const { page, server, picture } = phone;
  // Read from the server and not from the page, so it tells what is stable whatever the page
  // shows.
  const stable = async () => (await (await fetch(`${server.url}/lumora/${MANIFEST}`)).json()).revision;
  await phone.openSettings();
  server.weather.set(MANIFEST, 'vanish');
  await tapControl(page, 'btn-check-update');
  await told(page, '网络异常，请检查网络后重试');

  await tapControl(page, 'btn-about-app');
  // Only the first request is aborted, so the second click on the same row has to fetch again and
  // succeed.
  await page.route(`**/${ON_DEMAND}`, route => route.abort(), { times: 1 });
  await page.locator('#about-row-stable').click();
  await told(page, '确认框未载入');
  await page.locator('#about-row-stable').click();
  const confirm = () => page.locator('#promote-stable-ok').click();
  await confirm();
  await page.getByRole('alert').getByText('网络异常').waitFor();
  server.weather.clear();
  await confirm();
  await page.getByText('内测线还没有新版本').waitFor();
  /** The owner is asked again for what has come since the question, and what they see by then is promoted. */
  const confirmMoved = async (revision: string) => {
    await confirm();
    await page.getByText('内测版本有变化，请核对').waitFor();
    await page.locator('#promote-stable-revision').getByText(revision).waitFor();
  };
  await confirmMoved((await phone.release('first')).revision);
  await picture('promotion');
  const answer = await hold(phone, 'api/release-promote.php');
  // The wait is set up together with the click, so a request that leaves at once is not missed.
  // Its answer is let go only after Back has taken the dialog away.
  await Promise.all([page.waitForRequest(/release-promote\.php/), confirm()]);
  await page.evaluate(() => window.__shell!.back());
  await page.locator('#promote-stable-modal').waitFor({ state: 'hidden' });
  answer();
  // In place of the reload, which would take away what the owner is doing by now.
  await told(page, '已转为正式版');

  const { revision } = await phone.release('new');
  await page.locator('#about-row-stable').click();
  await postAs(server, 'demo2', 'release-promote.php', { token: 'a'.repeat(32) });
  expect(await stable()).not.toBe(revision);
  await confirmMoved(revision);
  // The first confirmation has only brought the new revision into the dialog. Nothing may be
  // promoted until the owner confirms what is shown now.
  expect(await stable()).not.toBe(revision);
  await Promise.all([page.waitForEvent('load'), confirm()]);
  expect(await stable()).toBe(revision);
});

test('neither a promotion nor a block takes away the work that sounds', async () => {
  const phone = await openPhone();
  const { page } = phone;
  await page.locator('#home-work-grid .home-work-item').first().tap();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().playing);
  await page.evaluate(() => {
    while (window.LmrOverlayStack!.closeTop());
    // The mark lives in this document alone, so a reload would lose it. Finding it at the end
    // shows that the page was not replaced.
    document.body.dataset['same'] = '1';
  });
  // Once the phone had the release, it would offer it at any moment.
  await page.route(
    url => /^\d/.test(url.pathname.split(BUNDLE)[1] ?? ''),
    () => {},
  );
  // The empty route handler above neither answers nor aborts, so the requests it matches stay
  // pending throughout the promotion.
  await phone.release('new');
  await phone.openSettings();
  await tapControl(page, 'btn-about-app');
  await page.locator('#about-row-stable').click();
  await page.locator('#promote-stable-ok').click();
  // The owner runs another one, and is asked about this.
  await page.getByText('内测版本有变化，请核对').waitFor();
  await page.locator('#promote-stable-ok').click();
  await told(page, '已转为正式版');

  await page.evaluate(() => window.switchToPersonalHomePage!(9));
  await page.locator('#userGroupMenuBtn').tap();
  await page.locator('#personalHomeBlockMenuItem').tap();
  await page.locator('#confirmDialogConfirm').tap();
  await told(page, '拉黑成功');
  expect(await page.locator('body[data-same]').count()).toBe(1);
  expect(await page.evaluate(() => window.__lmrMiniCore!.getState().playing)).toBe(true);
});

test('a member hears nothing of a release that only the staff may have', async () => {
  const phone = await openPhone({ user: 'demo2' });
  const { page } = phone;
  const { revision } = await phone.release('new');
  const offered = await page.evaluate(async () => {
    await window.LumoraAppBuildInfo!.refresh();
    return window.__LMR_OTA_REMOTE_REV__;
  });
  // Compared as numbers, because as text "10" would come before "9".
  expect(Number(offered)).toBeLessThan(Number(revision));
  await phone.openSettings();
  await tapControl(page, 'btn-check-update');
  await told(page, '已是最新');
  expect(await control(page, 'btn-check-update').locator('.lmr-update-dot:visible').count()).toBe(0);
});

test('in a browser the About page opens at once, and is told the newest version when its script has come', async () => {
  const { page } = await openApp({ user: 'demo' });
  // The promise hands over the route itself, and the request stays open until the test continues
  // it. The privacy button has to appear before that, the version number after it.
  const held = new Promise<Route>(resolve => page.route('**/js/in-shell.js', resolve));
  await page.reload({ waitUntil: 'load' });
  await page.locator('[data-tab="profile"]').tap();
  await page.locator('#btn-profile-settings').tap();
  await page.locator('#btn-about-app').tap();
  await page.getByRole('button', { name: '隐私政策' }).waitFor();
  await (await held).continue();
  await page.locator('#about-ver-stable').getByText(/^v\d/).waitFor();
});
