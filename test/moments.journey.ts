/*
 * Takes moments, their threads and personal homes through whole visits in a browser against a test
 * server. Where one user must see what another did, two pages share the same server. Faults come
 * from the server's weather or from routes in the page, and they are set before the step that
 * meets them. The card helpers return locators, which search anew at each use, so they may be made
 * before a card exists and also notice when it is gone.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { hold } from './hold.ts';
import { openApp, serve } from './journey.ts';
import { told } from './notices.ts';

/**
 * Put into the page as markup, this would become an image and its text would be lost. The filters
 * that look for it match only if it is shown as plain characters, quotes included.
 */
const HOSTILE = `<img src=x onerror=alert(1)>"'`;
const PICTURE = 'public/zanfer-assets/images/yinzhang.png';

const openFeed = (page: Page) => page.locator('#bottom-nav').getByText('动态').tap();
const cards = (page: Page) => page.locator('#momentsList .moment-item');
const sees = (page: Page, text: string) => page.getByText(text).filter({ visible: true }).first().waitFor();
/**
 * Takes the bare id, without `#`. The wait also ends when the element is not in the page at all.
 */
const isGone = (page: Page, id: string) => page.locator(`#${id}`).waitFor({ state: 'hidden' });

test.each([{ shell: false }, { shell: true }])(
  'a moment is published, answered, and taken back, %o',
  async options => {
    const { page, server } = await openApp({ user: '老周读诗', ...options });
    await openFeed(page);
    await cards(page).first().waitFor();
    const field = page.locator('#publishTextarea');
    await field.fill(HOSTILE);
    // Puts the caret in front of the hostile text, so that the search for a track is not typed
    // behind its quotes.
    await page.keyboard.press('Home');
    await page.locator('#trackBtn').tap();
    await page.keyboard.insertText('静夜');
    await page.locator('.track-search-item').first().tap();
    await page.locator('#imageInput').setInputFiles('package.json');
    await told(page, '请选择图片文件');
    await page.locator('#imageInput').setInputFiles(PICTURE);
    // Spoils one upload only. The next tap on send must succeed with the text and picture still in
    // place, as neither is entered again.
    server.weather.set('api/upload_moment_image.php', 'rubbish', { times: 1 });
    await page.locator('#sendBtn').tap();
    await told(page, '图片上传失败');
    await page.locator('#sendBtn').tap();
    const mine = cards(page).filter({ hasText: HOSTILE });
    await mine.locator('.moment-image img').waitFor();
    expect(await field.inputValue()).toBe('');
    await mine.getByRole('button', { name: '静夜思' }).tap();
    await page.locator('#mini-player', { hasText: '静夜思' }).waitFor();

    // A second user on the same server, so that each page shows what the other one did.
    const { page: other } = await openApp({ server, user: 'demo2', path: '?tab=moments' });
    const theirs = cards(other).filter({ hasText: HOSTILE });
    await theirs.getByRole('button', { name: '点赞 0' }).tap();
    await theirs.getByRole('button', { name: '评论 0' }).tap();
    await theirs.locator('input').fill('好诗');
    // With 300 ms to wait, the second click of the double click falls while the first send is
    // under way. It must not make a second comment, so the card has to say 1.
    server.weather.set('api/moments.php', 'slow', { ms: 300, times: 1 });
    await theirs.getByText('发送').dblclick();
    await theirs.getByRole('button', { name: '评论 1' }).waitFor();
    expect(await theirs.locator('.moment-delete-btn').count()).toBe(0);

    await mine.getByText(HOSTILE).tap();
    await page.getByRole('button', { name: '点赞 1' }).last().waitFor();
    await page.locator('#commentsList').getByText('回复').tap();
    await page.locator('#bottomInputExpanded').fill('谢谢');
    await page.locator('#bottomSendBtn').tap();
    await page.locator('.comment-replies', { hasText: '谢谢' }).waitFor();
    await page.locator('#commentsList').getByRole('button', { name: '更多' }).tap();
    await page.locator('.comment-menu.show').getByText('删除').tap();
    // This choice goes further than deleting. The thread is empty, so the reply went with its
    // comment, and the like that the other user tries next is met with a message about 拉黑.
    await page.locator('#confirmDialogExtra').tap();
    await sees(page, '暂无评论');
    await theirs.getByRole('button', { name: '点赞 1' }).tap();
    await sees(other, '拉黑');

    await page.locator('#bottomShareBtnCompact').tap();
    await page.locator('#shareOptionDelete').tap();
    await page.locator('#confirmDialogConfirm').tap();
    await isGone(page, 'moment-detail-container');
    // Counted at once and without polling: when the detail view has closed, the card must already
    // be out of the feed.
    expect(await mine.count()).toBe(0);
  },
);

test('the feed pages to its end, and a late moment is not shown in place of the open one', async () => {
  const { page, server } = await openApp({ user: 'demo', path: '?tab=moments' });
  await cards(page).first().waitFor();
  // Each poll scrolls again and then counts, as cards added in the meantime push the end further
  // down. The browser stops 1e6 at the real bottom.
  const scrolled = () => page.evaluate(() => scrollTo(0, 1e6)).then(() => cards(page).count());
  await expect.poll(scrolled, { timeout: 20_000 }).toBeGreaterThan(30);

  const [first, second] = [cards(page).nth(0), cards(page).nth(1)];
  // Only the first detail request is slow. The second moment is opened at normal speed, so the
  // answer for the first one arrives 1.5 seconds late, with the other on screen.
  server.weather.set('api/get-moment-detail.php', 'slow', { ms: 1500, times: 1 });
  const lateId = await first.getAttribute('data-moment-id');
  // The address is compared by its end, so a request for id 12 does not pass for id 1.
  const arrived = page.waitForResponse(response =>
    response.url().endsWith(`get-moment-detail.php?id=${lateId}`),
  );
  await first.locator('.moment-content button').tap();
  await page.goBack();
  await second.locator('.moment-content button').tap();
  await arrived;
  // A question asked now is answered after it.
  await page.evaluate(() => window.LumoraNativeApp!.bootstrap(true));
  const author = (within: string) => page.locator(`${within} .moment-username`).first().textContent();
  // The author tells the two moments apart, so this rests on the first two cards having different
  // authors.
  expect(await author('.moment-detail')).toBe(await author('.moment-item:nth-child(2)'));
});

test('a picture that comes late moves nothing below it', async () => {
  const { page } = await openApp({ user: 'demo' });
  let arrive = () => {};
  const arrival = new Promise<void>(done => (arrive = done));
  // Each matching picture waits for the same promise, so one call of `arrive` lets all of them
  // load.
  await page.route(/tu\/scene\//, route => arrival.then(() => route.continue()));
  await openFeed(page);
  const picture = page.locator('.moment-image img').first();
  await picture.scrollIntoViewIfNeeded();
  // Measures the whole card around the picture. If its height stays the same, the room for the
  // picture was kept free before it came.
  const height = () => picture.evaluate(image => image.closest('article')!.offsetHeight);
  const before = await height();
  arrive();
  // `naturalWidth` is 0 until the picture has loaded. Without this wait the second height could be
  // taken too early and would match without proof.
  await expect
    .poll(() => picture.evaluate(image => (image as HTMLImageElement).naturalWidth))
    .toBeGreaterThan(0);
  expect(await height()).toBe(before);
});

test('the owner visits a member, follows them, reads their log and gives them a group', async () => {
  const { page } = await openApp({ user: 'demo', path: '?tab=moments' });
  await page.locator('.filter-item', { hasText: '林深' }).tap();
  await cards(page).first().locator('.moment-author', { hasText: '林深' }).tap();
  await page.locator('.user-moment-item').first().waitFor();
  // With `:enabled` in the selector, the label is read only while the button can be used, before
  // the tap as well as in the poll after it.
  const toggle = page.locator('#followToggleBtn:enabled');
  const before = await toggle.innerText();
  await toggle.tap();
  await expect.poll(() => toggle.innerText()).not.toBe(before);

  await page.locator('#btnFollowFollowers').tap();
  await page.locator('.follow-list-row').first().waitFor();
  await page.goBack();
  await page.locator('#userBehaviorLogBtn').tap();
  await page.locator('#ubBody li').first().waitFor();
  await page.goBack();

  await page.locator('#userGroupMenuBtn').tap();
  // Escape may close the menu alone; the home has to stay open, since its menu button is tapped
  // again next.
  await page.keyboard.press('Escape');
  await page.locator('#userMenu').waitFor({ state: 'hidden' });
  await page.locator('#userGroupMenuBtn').tap();
  await page.locator('[data-ug="admin"]').tap();
  await page.locator('#confirmDialogConfirm').tap();
  await page.locator('#heroUserGroup', { hasText: '管理员' }).waitFor();
  await page.goBack();
  await isGone(page, 'personal-home-container');
  await cards(page).first().waitFor();
});

test("a member's log comes also when a work is made ready to sound meanwhile", async () => {
  // Starts on a plain page, because the holds need a page to be set on and must be there before
  // the app makes its first requests.
  const { page, server } = await openApp({ user: 'demo', path: 'legal/terms.html' });
  const pool = await hold(page, /random\/pool\.php/);
  const days = await hold(page, /user-behavior-dates\.php/);
  await page.goto(`${server.url}/lumora/?tab=moments`);
  await cards(page).first().locator('.moment-author').tap();
  await page.locator('#userBehaviorLogBtn').tap();
  // Both requests are out before either is answered. The pool goes first, and the days are let go
  // only when the address of a sound has been asked for, so the log is still loading while the
  // work is made ready.
  await Promise.all([days.held, pool.held]);
  const address = page.waitForRequest(/get_audio\.php/);
  await pool.release();
  await address;
  await days.release();
  await page.locator('#ubBody li').first().waitFor();
});

test('a feed that failed is not called empty', async () => {
  const server = await serve();
  // Without `times` this lasts until `clear()`, so further tries before that would fail too. It is
  // set before the app opens so that the very first list is hit.
  server.weather.set('api/moments.php', 'rubbish');
  const { page } = await openApp({ server, user: 'demo2', path: '?tab=moments' });
  await page.locator('#momentsFailed').waitFor();
  server.weather.clear();
  await page.locator('#momentsFailed button').tap();
  await cards(page).first().waitFor();
});

test('a home whose script did not come can be loaded again', async () => {
  const { page, errors } = await openApp({ user: 'demo' });
  errors.expect(/ERR_FAILED|social-pages/);
  await page.waitForFunction(() => window.UserHeader?.isLoggedIn());
  // Lost only once: the retry button has to ask for the script again, and that request goes
  // through.
  await page.route(/social-pages\.js/, route => route.abort(), { times: 1 });
  await page.evaluate(() => window.switchToPersonalHomePage!(7));
  await page.locator('#userMomentsBody').getByRole('button', { name: '重试' }).tap();
  await page.locator('.user-moment-item').first().waitFor();
});

test('Back leads from a thread to the home and on to the tab', async () => {
  const { page } = await openApp({ user: 'demo', path: '?tab=moments' });
  await cards(page).first().locator('.moment-content button').tap();
  await page.locator('.moment-detail .moment-author').tap();
  await page.locator('#messageButton').tap();
  await page.locator('#message-detail-container').waitFor();
  await page.goBack();
  await page.locator('.user-moment-item').first().waitFor();
  await page.goBack();
  await isGone(page, 'personal-home-container');
  await cards(page).first().waitFor();
});

test('the keyboard goes into a moment and its share panel, and comes back to the card', async () => {
  const { page } = await openApp({ user: 'demo', path: '?tab=moments' });
  const hasFocus = (selector: string) => page.locator(`${selector}:focus`).waitFor();
  await cards(page).first().locator('.moment-content button').press('Enter');
  await page.locator('.moment-detail').waitFor();
  // The first Tab has to reach the back button of the moment, which shows that the focus moved
  // there from the card.
  await page.keyboard.press('Tab');
  await hasFocus('#momentDetailBackBtn');
  await page.locator('#bottomShareBtnCompact').press('Enter');
  await page.keyboard.press('Escape');
  await hasFocus('#bottomShareBtnCompact');
  await page.locator('#bottomInputCompact').press('Enter');
  await hasFocus('#bottomInputExpanded');
  await page.locator('#bottomEmojiBtn').press('Enter');
  // `press` puts the focus on the element first, so Escape is sent from inside the picker and the
  // focus must return to the button that opened it.
  await page.locator('#bottomEmojiPicker button').first().press('Escape');
  await hasFocus('#bottomEmojiBtn');
  await page.locator('#commentsList [data-do="menu"]').first().press('Enter');
  await page.keyboard.press('Escape');
  await page.locator('#commentsList .comment-menu.show').waitFor({ state: 'hidden' });
  await hasFocus('#commentsList [data-do="menu"]');
  await page.locator('#momentDetailBackBtn').press('Enter');
  // Back in the feed, the focus belongs on the card that was opened, here the first, and not at
  // the top of the page.
  await hasFocus('.moment-item:first-child .moment-content button');
});

test('Escape closes the emojis over the large composer, and then the composer', async () => {
  const { page } = await openApp({ user: 'demo', path: '?tab=moments' });
  await page.locator('#publishTextarea').fill('一\n二\n三\n四');
  await page.locator('#publishExpandBtn').tap();
  await page.locator('#emojiBtn').tap();
  await page.keyboard.press('Escape');
  await page.locator('#emojiPicker').waitFor({ state: 'hidden' });
  // One match proves two things: the composer is still large, and its field has the focus again.
  // The first Escape closed only the emojis.
  expect(await page.locator('.is-max #publishTextarea:focus').count()).toBe(1);
  await page.keyboard.press('Escape');
  // Waits for `detached` because the text field itself stays; once the class is taken away,
  // nothing matches the selector.
  await page.locator('.is-max').waitFor({ state: 'detached' });
});

test('a guest reads a moment and a home, and is asked to sign in for more', async () => {
  const { page } = await openApp();
  await page.locator('#home-work-grid .home-work-item').first().waitFor();
  await page.evaluate(() => window.switchToMomentDetailPage!(1));
  await sees(page, '请登录后参与互动');
  await page.locator('.moment-detail .moment-author').tap();
  await page.locator('.user-moment-item').first().waitFor();
  // Checked after the home has shown its moments, since a page still loading would have none of
  // these either. Controls that are present but hidden are allowed.
  expect(
    await page
      .locator('#messageButton, #userGroupMenuBtn, #adminActions, .moment-delete-btn')
      .filter({ visible: true })
      .count(),
  ).toBe(0);
  await page.locator('#followToggleBtn').tap();
  await page.locator('#loginModal.show').waitFor();
});
