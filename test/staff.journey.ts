/*
 * Walks through the pages for staff and promoters as several accounts, on one page per test. The
 * first test follows the owner through ranking, applications, users and payouts, in a browser and
 * in the shell. The second signs one account out and the next one in on the same phone, and
 * compares the entries that each role is offered. The small helpers open and close pages by id, so
 * a journey must close them in the reverse order of opening.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { control, tapControl } from './control.ts';
import { hold } from './hold.ts';
import { openApp } from './journey.ts';
import { signIn } from './users.ts';

/**
 * Places that an account fills with its own data. `signOut` expects them to be empty.
 */
const LISTS = `.lmr-table tbody, .profile-overlay .lmr-pager, #apply-share-list, #apply-promoter-list,
  #userRankOverlayBody, #lmr-likes-list`;

const back = (page: Page, name: string) => page.locator(`#profile-${name}-close`).tap();
const openProfile = (page: Page) => page.locator('.bottom-nav-item[data-tab="profile"]').tap();
/**
 * `:visible` matters because entries a role may not use can still be in the document.
 */
const menu = (page: Page) => page.locator('#profile-admin-overlay .lmr-settings-row:visible');

async function tap(page: Page, ...ids: string[]): Promise<void> {
  // One after the other, since a later control may appear only after the earlier tap.
  for (const id of ids) await tapControl(page, id);
}

/** The first sign-in on a phone asks for consent. */
async function signInHere(page: Page, name: string, isFirst = false): Promise<void> {
  await tap(page, 'btn-login-open');
  await signIn(page, name);
  if (isFirst) await page.getByRole('button', { name: '同意' }).click();
  await page.locator('#profile-user').waitFor();
}

/** From the settings. Nothing of the account stays, not even on hidden pages. */
async function signOut(page: Page): Promise<void> {
  // Listening starts before the tap, or a quick answer could be missed.
  const through = page.waitForResponse(/logout\.php/);
  await tap(page, 'btn-logout', 'logoutConfirmOk');
  await through;
  await page.locator('#profile-guest').waitFor();
  // `allTextContents` reads hidden elements too, so a single leftover row on a closed page makes
  // the joined text differ from the empty string.
  expect((await page.locator(LISTS).allTextContents()).join('')).toBe('');
  // A digit before a unit, as in `12分` or `第3名`, would be a figure left over from the account.
  expect(await page.locator('#userStatsCard').textContent()).not.toMatch(/\d(秒|分|小时|名)/);
}

test.each([false, true])('the owner runs the place, in the shell: %s', async shell => {
  const { page, server, picture } = await openApp({ user: 'demo', shell, dark: shell });
  const look = (name: string) => picture(`staff-${shell ? 'night' : 'day'}-${name}`);
  page.on('dialog', dialog => void dialog.accept());
  await openProfile(page);
  await page.getByText(/累计收听第\d+名/).tap();
  await page.locator('.leaderboard-box .is-me').waitFor();
  await look('ranking');
  await page.locator('.leaderboard-box').getByText('山月').tap();
  // A trial tap checks that the button can be reached and is not covered, but does not press it.
  // The same check below shows that the ranking is on top again after one Back.
  await page.locator('#personal-home-container').getByText('发送消息').tap({ trial: true });
  await page.goBack();
  await page.locator('#userRankOverlayClose').tap({ trial: true });
  await page.goBack();

  await tap(page, 'btn-profile-applies');
  const take = page.locator('.apply-share-row', { hasText: '陈老师' });
  await take.getByPlaceholder('拒绝原因（可空）').fill('有回声');
  await look('shares');
  await take.getByRole('button', { name: '拒绝' }).tap();
  await take.getByText('未通过').waitFor();
  await tap(page, 'apply-tab-promoter');
  const applicant = page.locator('.apply-promoter-row', { hasText: '沈先生' });
  await applicant.getByRole('button').tap();
  // The list is redrawn after the answer, hence the poll. Two applicants must be left.
  await expect.poll(() => page.locator('.apply-promoter-row').count(), { timeout: 20_000 }).toBe(2);
  await look('applicants');
  await back(page, 'applies');

  await tap(page, 'btn-profile-settings', 'btn-settings-playback', 'btn-settings-likes');
  await page.locator('.lmr-likes-row').first().waitFor();
  await look('likes');
  await back(page, 'likes');
  await back(page, 'playback');

  await tap(page, 'btn-settings-admin', 'btn-app-users');
  await page.locator('#appUsersPager').getByText('下一页').tap();
  await page.getByText('2 / 2').scrollIntoViewIfNeeded();
  await look('users');
  const scroller = page.locator('#profile-app-users-overlay .lmr-scroll');
  // The difference is how far the content sticks out sideways. Zero means that the table fits its
  // box.
  expect(await scroller.evaluate(box => box.scrollWidth - box.clientWidth)).toBe(0);
  await back(page, 'app-users');

  await tap(page, 'btn-promoters');
  const promoter = page.locator('#promotersTableBody tr', { hasText: '陈老师' });
  await page.locator('#promotersTableBody').getByText('沈先生').waitFor();
  await look('promoters');
  // The answer is held back so that both clicks of the double click fall before it. A payout that
  // could be sent twice would then show up twice in the server's log.
  const payout = await hold(page, /promoter-payout\.php/);
  await promoter.getByRole('button').dblclick();
  await payout.release();
  // `and` asks for one element that meets both conditions: the fourth cell of the row, reading
  // exactly `0.00`.
  await promoter.getByText('0.00', { exact: true }).and(page.locator('td:nth-child(4)')).waitFor();
  expect(server.log.filter(({ path }) => path.includes('promoter-payout'))).toHaveLength(1);
  await back(page, 'promoters');

  await tap(page, 'btn-promoter-applies');
  await page.locator('#promoterAppliesTableBody').getByText('云中书').waitFor();
  await look('applies');
  await back(page, 'promoter-applies');
  await tap(page, 'btn-dev-debug');
  await page.getByText('设置通知 View 岛').tap();
  await look('switches');
  // The switch is checked in storage, where a tap must have written it.
  expect(await page.evaluate(() => localStorage.getItem('lmr-view-notify'))).toBe('off');
  await back(page, 'dev-debug');
  await back(page, 'admin');
  // A browser loads the page anew at sign-out.
  if (shell) await signOut(page);
});

test('one phone goes from role to role, and each sees only its own', async () => {
  const { page, picture } = await openApp({ user: '松窗', shell: true });
  const tabs = page.locator('#apply-page-tabs button');
  await openProfile(page);
  await tap(page, 'btn-profile-applies');
  expect(await tabs.allTextContents()).toEqual(['分享申请']);
  await back(page, 'applies');
  await tap(page, 'btn-profile-settings', 'btn-settings-admin');
  // The texts are compared as a whole list, so an entry too many fails just as a missing one does.
  expect(await menu(page).allTextContents()).toEqual(['受邀人›']);
  await tap(page, 'btn-invitees');
  await page.locator('#inviteesTableBody').getByText('半夏').waitFor();
  await picture('staff-day-invitees');
  await back(page, 'invitees');
  await back(page, 'admin');
  await signOut(page);

  // The consent dialog is expected for this first sign-in by hand. The later calls leave the flag
  // out and would stall if it came again.
  await signInHere(page, 'demo', true);
  await tap(page, 'btn-profile-applies');
  expect(await tabs.allTextContents()).toEqual(['分享申请', '推荐官申请']);
  await back(page, 'applies');
  await tap(page, 'btn-profile-settings');
  await signOut(page);

  await signInHere(page, '老周读诗');
  await tap(page, 'btn-profile-settings', 'btn-settings-admin');
  expect(await menu(page).allTextContents()).toEqual(['受邀人›', '我的推广金›']);
  await tap(page, 'btn-promoter-mine');
  await page.getByRole('row', { name: '待发放 58.20' }).waitFor();
  await picture('staff-day-money');
  await back(page, 'promoter-mine');
  await back(page, 'admin');
  await signOut(page);

  await signInHere(page, 'demo2');
  // The same badge opens the ranking for the owner in the test above. For a plain member it must
  // be disabled.
  expect(await page.locator('#listeningRankBadge').isDisabled()).toBe(true);
  expect(await page.locator('#btn-profile-applies').isVisible()).toBe(false);
  await tap(page, 'btn-profile-settings');
  // Here the entry must be absent from the document, not merely hidden as the two others are.
  expect(await control(page, 'btn-settings-admin').count()).toBe(0);
  await tap(page, 'btn-settings-playback');
  expect(await page.locator('#btn-settings-likes').isVisible()).toBe(false);
});
