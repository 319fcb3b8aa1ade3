/** Where two rooms of the app meet, and neither's own journeys look. */
import type { Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { publishChange } from '../scripts/release.ts';
import { tapControl } from './control.ts';
import { openApp } from './journey.ts';
import { told } from './notices.ts';
import { lightBundle, serveReleases } from './releases.ts';
import { recordAloud } from './study.ts';
import { postAs, signIn } from './users.ts';

/**
 * Without a timeout of its own, `expect.poll` gives up after Vitest's default of one second.
 */
const SOON = { timeout: 20_000 };
/** Long enough not to end on the way. */
const LONG_WORK = '?id=564';

const back = (page: Page) => page.evaluate(() => window.__shell!.back());
const save = (page: Page) => page.locator('#full-follow-save-sheet [data-act="save"]').tap();

// While the take is being recorded, a message is sent and a new release is published. Once the
// take is saved, the first Back must bring the waiting offer into sight and leave it there, and
// the second Back must put it away.
test('a message and an update that arrive during a recording wait for it, and Back declines the update', async () => {
  const { server, releases } = await serveReleases();
  const bundle = await lightBundle(releases);
  const { page } = await openApp({ server, user: 'demo', shell: true, path: LONG_WORK });
  await recordAloud(page);

  await postAs(server, 'demo2', 'send-message.php', { receiver_id: 1, content: '在吗' });
  await expect.poll(() => page.locator('#message-badge').textContent(), SOON).toBe('4');
  // The release is changed after the page knows a remote revision and no check is under way, so
  // that the forced check below is the one that meets the change.
  await page.waitForFunction(() => window.__LMR_OTA_REMOTE_REV__ && !window.LmrNativeOta!.isOtaHotChecking());
  // A leading semicolon changes the content of the script but not what it does.
  await publishChange(releases, bundle, { 'js/lmr-list/js-09-home.js': text => `;${text}` });
  await page.evaluate(() => window.LmrNativeOta!.checkOtaHotUpdate({ force: true }));
  const offer = page.locator('#lmr-ota-reload-dialog');
  // `isVisible()` answers false at once for an element that does not exist. Waiting for the dialog
  // to be attached first makes the next line prove that it is there and held back.
  await offer.waitFor({ state: 'attached' });
  expect(await offer.isVisible()).toBe(false);

  await back(page);
  await save(page);
  await told(page, '录音已保存');
  await offer.waitFor();
  await back(page);
  await offer.waitFor({ state: 'hidden' });
});

test('in a browser a take whose upload fails outlasts signing out and in', async () => {
  const { page, errors } = await openApp({ user: 'demo', path: LONG_WORK });
  errors.expect(/upload\.php|ERR_FAILED/);
  page.on('dialog', warning => void warning.accept());
  const held: Route[] = [];
  // With `times: 1` the first upload is caught and left unanswered, and a later one goes through
  // to the server.
  await page.route('**/api/follow-read/upload.php', route => void held.push(route), { times: 1 });
  await recordAloud(page);
  await tapControl(page, 'full-btn-play');
  await save(page);
  await expect.poll(() => held.length, SOON).toBe(1);
  await page.locator('#full-player-close').tap();
  // `confirmLogout` reports through a callback. The promise around it keeps the test from aborting
  // the upload before the sign-out is through.
  await page.evaluate(() => new Promise<void>(done => window.LumoraLoginModal!.confirmLogout(done)));
  await held[0]!.abort();

  // The route is used up by now, so this second save can reach the server after the sign-in that
  // follows.
  await save(page);
  await signIn(page, 'demo');
  await page.locator('#loginAgreeDialogOk').tap();
  await told(page, '录音已保存');
});

test.each([{ shell: false }, { screen: true }])(
  'Back leads from a thread, reached through moments and homes, to the feed, and the work of a moment plays on, %o',
  async options => {
    const { page } = await openApp({ user: 'demo2', ...options });
    // Pages lie on top of one another and may hold the same selector more than once, so the hidden
    // matches are dropped before the first is taken.
    const tap = (selector: string) => page.locator(selector).filter({ visible: true }).first().tap();
    await tap('[data-tab="moments"]');
    await tap('#momentsList .moment-content');
    await tap('#moment-detail-container .moment-track-card');
    await tap('#commentsList img');
    await tap('#personal-home-container .moment-content');
    await tap('#moment-detail-container img');
    await tap('button:has-text("发送消息")');
    await page.getByRole('textbox', { name: '消息内容' }).waitFor();

    // Open means either an entry in the overlay stack or a body class such as `show-…` or
    // `…-open`.
    const isCovered = () =>
      page.evaluate(() => window.LmrOverlayStack!.isOpen() || /show-|-open/.test(document.body.className));
    // The body classes and the key of the history entry together show that a Back did something,
    // even if it changed just one of the two.
    const place = () =>
      page.evaluate(() => `${document.body.className} ${window.navigation!.currentEntry!.key}`);
    while (await isCovered()) {
      // A Back given during a pending history step or a sliding thread could be mixed up with that
      // movement, so both must have ended first.
      await page.waitForFunction(
        () => !window.__lmrHistorySteps!.timer && !document.body.classList.contains('lmr-message-sliding'),
      );
      const before = await place();
      await (options.screen ? back(page) : page.goBack());
      await expect.poll(place, SOON).not.toBe(before);
    }
    await page.locator('#momentsList .moment-item').first().waitFor();
    await expect.poll(() => page.evaluate(() => history.state), SOON).toBeNull();
    await page.waitForFunction(() => window.__lmrMiniCore!.getState().playing);
  },
);

test('a wide window, which shows only the long words, leads to the study sheet too', async () => {
  const { page } = await openApp({ user: 'demo2', path: LONG_WORK });
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.locator('#panel-player.is-long-lyrics').waitFor();
  await page.locator('#full-btn-study').tap();
  await page.locator('#full-study-sheet').waitFor();
});
