/** Moments and personal homes when answers come late, in the wrong order, or say nothing. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { hold } from './hold.ts';
import { openApp } from './journey.ts';
import { told } from './notices.ts';
import { retime } from './retime.ts';
import { switchAccount } from './users.ts';

const cards = (page: Page) => page.locator('#momentsList .moment-item');
/**
 * The filter comes before `first()`, for a hidden element with the same words could otherwise be
 * the one waited for, and it might never show.
 */
const sees = (page: Page, text: string) => page.getByText(text).filter({ visible: true }).first().waitFor();

async function openFeed() {
  const app = await openApp({ user: 'demo2', path: '?tab=moments' });
  await cards(app.page).first().waitFor();
  return app;
}

/**
 * Returns once the button is tapped, not once the post is answered. Callers wait for their own
 * sign: an emptied field, a card or a notice.
 */
async function publish(page: Page, text: string): Promise<void> {
  await page.locator('#publishTextarea').fill(text);
  await page.locator('#sendBtn').tap();
}

test('a new moment shows although an older list was still on its way', async () => {
  const { page } = await openFeed();
  // The hold is set before the reload so that it catches this list request, and `held` is awaited
  // so that the request is out before the new post is made.
  const older = await hold(page, /action=list/);
  await page.evaluate(() => window.reloadMomentsList!());
  await older.held;
  await publish(page, '新的一条');
  // An emptied field is the sign that the post was accepted. The older list is let go only after
  // that, so its answer is the last to arrive.
  await expect.poll(() => page.locator('#publishTextarea').inputValue()).toBe('');
  await older.release();
  await cards(page).filter({ hasText: '新的一条' }).waitFor();
});

test("cards that were still to come stay out of another author's feed", async () => {
  const { page } = await openFeed();
  // Idle work is collected instead of run until the test sends an `idle` event. From then on each
  // callback runs at once, also one that a collected callback asks for while it runs, because the
  // function is swapped before the waiting ones are called.
  await page.evaluate(() => {
    const waiting: IdleRequestCallback[] = [];
    // Tells a callback that its time limit is over and no idle time is left, so one that works
    // only while time remains still sees that it was called by its limit.
    const now = { didTimeout: true, timeRemaining: () => 0 };
    window.requestIdleCallback = run => waiting.push(run);
    window.addEventListener('idle', () => {
      window.requestIdleCallback = run => {
        run(now);
        return 0;
      };
      for (const run of waiting) run(now);
    });
  });
  // The wait starts before the scroll that causes the request, or a quick answer could pass
  // unseen.
  const further = page.waitForResponse(/action=list&page=2/);
  await page.evaluate(() => scrollTo(0, 1e6));
  await further;
  // A question asked now is answered after it.
  await page.evaluate(() => window.LumoraNativeApp!.bootstrap(true));
  await page.locator('.filter-item', { hasText: '林深' }).tap();
  const authors = () => cards(page).locator('.moment-username').allInnerTexts();
  await expect.poll(authors).toEqual(['林深 编辑']);
  // Now the cards held back from the earlier feed get their turn. The list compared has one entry,
  // so a single extra card of whatever author fails the check.
  await page.evaluate(() => window.dispatchEvent(new Event('idle')));
  expect(await authors()).toEqual(['林深 编辑']);
});

test('a post that was not taken keeps its text, and scrolling away brings the bottom bar back', async () => {
  const { page } = await openFeed();
  // The answer has status 200 but an empty object as its body, so success must be read from the
  // content and not from the status alone.
  await page.route(/action=publish/, route => route.fulfill({ json: {} }));
  await publish(page, '不能丢');
  await told(page, '发布失败');
  // 6e6 is 6,000,000 bytes, about 5.7 MiB. The name and type are those of a PNG, so the notice
  // expected here is the one about size.
  await page
    .locator('#imageInput')
    .setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: Buffer.alloc(6e6) });
  await page.locator('#sendBtn').tap();
  await told(page, '图片不能超过');
  expect(await page.locator('#publishTextarea').inputValue()).toBe('不能丢');

  await page.locator('#bottom-nav').waitFor({ state: 'hidden' });
  // A finger that scrolls is never lifted, as far as the page hears.
  for (const event of ['pointerdown', 'pointercancel']) await cards(page).first().dispatchEvent(event);
  // `waitFor` without a state waits until the element is visible, so this is the opposite of the
  // wait for `hidden` above.
  await page.locator('#bottom-nav').waitFor();
});

test('a text that only looks like a search is published', async () => {
  const { page } = await openFeed();
  await publish(page, '#今日打卡');
  await cards(page).filter({ hasText: '#今日打卡' }).waitFor();
});

test('a slow like shows on its moment when that was left and opened again', async () => {
  const { page } = await openFeed();
  const text = cards(page).first().locator('.moment-content button');
  const button = page.locator('#bottomLikeBtnCompact');
  const open = async () => {
    await text.click();
    await page.locator('.moment-detail').waitFor();
  };
  await open();
  // The moment may be liked already or not, so the test remembers the state and later asks only
  // that it has changed.
  const before = await button.getAttribute('aria-pressed');
  const like = await hold(page, /action=like/, { unsent: true });
  await button.tap();
  await like.held;
  await page.goBack();
  await page.locator('#moment-detail-container').waitFor({ state: 'hidden' });
  // The moment is open a second time before the like is released, so the answer has to reach a
  // view other than the one whose button was tapped.
  await open();
  await like.release();
  await expect.poll(() => button.getAttribute('aria-pressed')).not.toBe(before);
});

test('a home shows nothing of the user who was opened before', async () => {
  const { page } = await openFeed();
  // All three holds stand before the first home is opened. The home of user 3 must then fill while
  // the answers for user 9 are still out.
  const late = [
    await hold(page, /get-target-user-info/),
    await hold(page, /action=user_list/),
    await hold(page, /follow\/counts/),
  ];
  await page.evaluate(() => window.switchToPersonalHomePage!(9));
  for (const { held } of late) await held;
  await page.evaluate(() => window.switchToPersonalHomePage!(3));
  // The home must be complete before its text is taken. A part of its own that came later would
  // change the text and look like a leak from the other user.
  for (const part of ['.user-moment-item', '#followToggleBtn:enabled', '#listenTotalText:has-text("小时")']) {
    await page.locator(part).first().waitFor();
  }
  const home = page.locator('#personal-home-container');
  const shown = await home.innerText();
  for (const { release } of late) await release();
  expect(await home.innerText()).toBe(shown);
});

test('a moment whose picture is still uploading is not published for the next account', async () => {
  const { page, server } = await openApp({ user: 'demo', shell: true });
  // `length` is undefined without the accounts object and 0 with an empty list; both count as
  // false, so this goes on only when at least one account is there.
  await page.waitForFunction(() => window.LmrNativeAccounts?.readDeviceAccounts().length);
  await page.locator('#bottom-nav').getByText('动态').tap();
  // Playwright asks the route added last first. This answer is therefore reached only through the
  // `fallback()` of the route below, after `release` was called.
  await page.route(/upload_moment_image/, route =>
    route.fulfill({ json: { success: true, imageUrl: '/a.png' } }),
  );
  // The empty function is there for the type checker only. A promise runs its executor at once, so
  // `release` is the real resolver as soon as the next statement is done.
  let release = () => {};
  const changed = new Promise<void>(resolve => (release = resolve));
  await page.route(/upload_moment_image/, route => changed.then(() => route.fallback()));
  const posts: string[] = [];
  page.on('request', request => request.url().includes('action=publish') && posts.push(request.url()));
  await page.locator('#imageInput').setInputFiles('public/zanfer-assets/images/yinzhang.png');
  await publish(page, '第一位的话');
  await sees(page, '发送中...');
  await switchAccount(page, 2, server.signIn('demo2'));
  // Waiting begins before the upload is let go, and `finished()` below also waits for the body, so
  // the page has been given the whole answer.
  const uploaded = page.waitForResponse(/upload_moment_image/);
  release();
  await (await uploaded).finished();
  // An empty list of posts means little right after the upload. One more round trip to the server
  // gives a wrongly continued publish the time to show up.
  await page.evaluate(() => window.LumoraNativeApp!.bootstrap(true));
  expect(posts).toEqual([]);
  expect(await page.locator('#publishTextarea').inputValue()).toBe('');
  expect(await page.locator('#sendBtn').textContent()).toBe('发送');
});

test('a post and a comment whose answers are lost stand there once', async () => {
  const { page, server, errors } = await openApp({ user: 'demo2', path: '?tab=moments' });
  // `abort()` without a reason makes the browser report ERR_FAILED, so that error belongs to this
  // journey.
  errors.expect(/ERR_FAILED/);
  // `route.fetch()` carries the request to the server, and the abort then keeps the answer from
  // the page: the server has acted, but the page sees a failure. With `times: 1` the next request
  // of that kind passes untouched.
  const loseAnswer = (url: RegExp) =>
    page.route(url, route => route.fetch().then(() => route.abort()), { times: 1 });
  await cards(page).first().waitFor();
  // Among another author's moments it would show nowhere.
  await page.locator('.filter-item', { hasText: '林深' }).tap();
  await loseAnswer(/action=publish/);
  // Only the first line is matched, so the filter does not depend on how the line break is shown.
  const mine = cards(page).filter({ hasText: '只发一次' });
  await publish(page, '只发一次\n换行也是');
  await mine.waitFor();
  // The same words again, which never leave the phone, are not the ones that stand there.
  await page.route(/action=publish/, route => route.abort(), { times: 1 });
  await publish(page, '只发一次\n换行也是');
  await told(page, '发布失败');
  // The one card comes from the send whose answer was lost. The second send never reached the
  // server and must be reported as failed, not mistaken for the first.
  expect(await mine.count()).toBe(1);
  await page.locator('#sendBtn').tap();
  // The aborting route is used up, so this send arrives: one card from before and one now make
  // two, although the words are the same.
  await expect.poll(() => mine.count()).toBe(2);

  // The network stays away for a while: the second try looks first.
  await mine.first().locator('.moment-content button').tap();
  await page.locator('.moment-detail').waitFor();
  // Counts in the server's log and not in the page, so only comments that really arrived are
  // numbered.
  const sends = () => server.log.filter(({ query }) => query['action'] === 'comment').length;
  await page.locator('#bottomInputCompact').tap();
  await page.locator('#bottomInputExpanded').fill('好');
  // The order matters: the comment is delivered, then one look at the comments is blocked, and
  // only then does the send fail. If the abort came first, the page could read the list before it
  // was blocked and find its comment at once.
  await page.route(/action=comment/, async route => {
    await route.fetch();
    await page.route(/action=get_comments/, other => other.abort(), { times: 1 });
    await route.abort();
  });
  await page.locator('#bottomSendBtn').tap();
  await told(page, '评论失败');
  expect(sends()).toBe(1);
  // The block on the list was good for one request. This tap can read the comments and find the
  // text there, so the count of sends has to stay at 1.
  await page.locator('#bottomSendBtn').tap();
  await page.locator('#commentsList').getByText('好').waitFor();
  expect(sends()).toBe(1);

  // A send that is answered needs no list.
  await page.route(/action=get_comments/, route => route.abort());
  // Sends are answered again, while the list stays out of reach. The field can be emptied only on
  // the word of the send itself, and the count goes from 1 to 2.
  await page.unroute(/action=comment/);
  await page.locator('#bottomInputCompact').tap();
  await page.locator('#bottomInputExpanded').fill('再好');
  await page.locator('#bottomSendBtn').tap();
  await expect.poll(() => page.locator('#bottomInputExpanded').inputValue()).toBe('');
  expect(sends()).toBe(2);
});

test('each moment has its own draft and its own send, and replies count as comments', async () => {
  const { page } = await openFeed();
  const open = async (at: number) => {
    await cards(page).nth(at).locator('.moment-content button').click();
    await page.locator('.moment-detail').waitFor();
    await page.locator('#bottomInputCompact').tap();
  };
  const leave = async () => {
    await page.goBack();
    await page.locator('#moment-detail-container').waitFor({ state: 'hidden' });
  };
  const field = page.locator('#bottomInputExpanded');
  const countOf = (at: number) => cards(page).nth(at).locator('[data-do="comments"]').innerText();
  const before = Number(await countOf(0));
  await open(0);
  // Placed after the moment is open and before the tap, so that the send of the first moment stays
  // under way while the second is opened.
  const slow = await hold(page, /action=comment/, { unsent: true });
  await field.fill('慢慢来');
  await page.locator('#bottomSendBtn').tap();
  await slow.held;
  await leave();
  await open(1);
  // Neither the text nor the busy state of the first moment may carry over: the field of the
  // second is empty and can be typed in, though the other send is not answered yet.
  expect([await field.inputValue(), await field.isEditable()]).toEqual(['', true]);
  await field.fill('第二条的草稿');
  await slow.release();
  // The card in the feed is updated while another moment is open. From 3 comments it goes to 4,
  // and the draft being written is left alone.
  await expect.poll(() => countOf(0)).toBe(String(before + 1));
  expect(await field.inputValue()).toBe('第二条的草稿');
  await leave();
  await open(0);
  expect(await field.inputValue()).toBe('');
  await page.locator('#commentsList').getByText('慢慢来').waitFor();
  // Loading the thread must not count the new comment again: a card that went from 3 to 4 still
  // says 4.
  expect(await countOf(0)).toBe(String(before + 1));
  await leave();
  await open(1);
  expect(await field.inputValue()).toBe('第二条的草稿');
});

test('a moment that is gone says so, and the link of another opens for everybody', async () => {
  const { page, server } = await openFeed();
  await page.evaluate(() => window.switchToMomentDetailPage!(987654));
  await sees(page, '动态不存在或已被删除');
  expect(await page.locator('#momentContentArea button').count()).toBe(0);
  await page.goBack();
  await cards(page).first().locator('.moment-content button').click();
  const author = await page.locator('.moment-detail .moment-username').innerText();
  // The link goes into the page title, where the test can read it without a clipboard. The
  // assignment yields the text itself, so `Boolean` gives true for a link and the page takes the
  // copy as done.
  await page.evaluate(() => {
    window.LumoraNativeApp!.copyText = async text => Boolean((document.title = text));
  });
  await page.locator('#bottomShareBtnCompact').tap();
  await page.locator('#shareOptionCopy').tap();
  await told(page, '链接已复制');
  const link = await page.title();
  expect(link).toMatch(new RegExp(`^${server.url}/moment-detail\\.php\\?id=\\d+$`));
  // This request is made by the test process and carries no cookies of the page, so the link is
  // read as somebody who is not signed in would read it.
  expect(await (await fetch(link)).text()).toContain(author);
});

test('a picture is not cut off while it moves, and one that stands still can be sent again', async () => {
  const { page } = await openFeed();
  // A minute passes in four seconds.
  await page.evaluate(retime, { from: 60_000, to: 4000 });
  const network = await page.context().newCDPSession(page);
  // Takes thousands of bytes a second: 60 becomes 60,000. Only the upload is slowed, for -1 leaves
  // the download without a limit.
  const kilobytesASecond = (upload: number) =>
    network.send('Network.emulateNetworkConditions', {
      offline: false,
      latency: 0,
      downloadThroughput: -1,
      uploadThroughput: upload * 1000,
    });
  const mine = cards(page).filter({ hasText: '慢慢走' });
  await page
    .locator('#imageInput')
    .setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: Buffer.alloc(500_000) });

  // This hold is never released, so the failure notice has to come from the page's own limit for
  // an upload that does not move.
  const lost = await hold(page, /upload_moment_image/, { unsent: true });
  await publish(page, '慢慢走');
  await lost.held;
  await told(page, '图片上传失败');

  // 500,000 bytes at 60,000 a second take over 8 seconds, about twice the 4 seconds that a minute
  // lasts here. A limit of a minute on the whole upload would cut it off; one on standing still
  // does not.
  await kilobytesASecond(60);
  const began = Date.now();
  await page.locator('#sendBtn').tap();
  await mine.locator('.moment-image').waitFor();
  // Makes sure that the slow network took effect. An upload done within 4 seconds would say
  // nothing about the limit.
  expect(Date.now() - began).toBeGreaterThan(4000);
  expect(await mine.count()).toBe(1);
});

test('a block that is agreed to late leaves the user where they are by then', async () => {
  const { page } = await openFeed();
  await page.evaluate(() => window.switchToPersonalHomePage!(9));
  await page.locator('#userGroupMenuBtn').tap();
  await page.locator('#personalHomeBlockMenuItem').tap();
  const sure = page.locator('#confirmDialogConfirm');
  await sure.waitFor();
  // Set only when the dialog is open, so that the hold catches the block that the tap on the
  // confirm button sends.
  const late = await hold(page, /block-user/);
  await sure.tap();
  await late.held;
  await page.goBack();
  await page.locator('#publishTextarea').fill('说到一半');
  await late.release();
  await told(page, '拉黑成功');
  // The answer arrives when the user is already typing in the feed. The notice may show, but the
  // half-written text must still be there.
  expect(await page.locator('#publishTextarea').inputValue()).toBe('说到一半');
});
