/*
 * Drives the message pages in a browser against a dev server, and delays, drops or rewrites single
 * answers to see what the pages make of them. Each test opens an app of its own, sets its routes
 * or server answers, and reloads where a socket or script has to be asked for again under them.
 * `hold` parks a matching request: a test changes the page meanwhile and then calls `release`.
 * Other users write straight to the server, so the page has to learn of their messages by itself.
 * The checks read the thread, the box, the list, the cache in localStorage and the requests that
 * the server logged.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { DevServer } from '../dev/server/server.ts';
import { hold } from './hold.ts';
import { openApp } from './journey.ts';
import { told } from './notices.ts';
import { postAs, signIn } from './users.ts';

/**
 * Vitest gives up a poll after one second by default, which is too short for a page that asks
 * again on a timer.
 */
const PATIENT = { timeout: 20_000 };
/**
 * Messages written as 老周读诗 arrive in the thread of this peer.
 */
const ZHOU = 7;

const box = (page: Page) => page.locator('#messageInputExpanded');
const thread = (page: Page) => page.locator('#messageContent');

/**
 * Waits for a row or the empty state, not for a finished fetch, so it also returns while
 * `get-messages` is held. `first()` is needed because a locator that matches several rows makes
 * Playwright throw.
 */
async function openThread(page: Page, peer: number): Promise<void> {
  await page.waitForFunction(() => window.UserHeader?.isLoggedIn());
  await page.evaluate(id => window.switchToMessageDetailPage!(id), peer);
  await thread(page).locator('.message-row, .empty-state').first().waitFor();
}

/**
 * Returns once the button is tapped, without waiting for the answer. The caller has to watch the
 * box, the thread or the held request itself.
 */
async function write(page: Page, text: string): Promise<void> {
  await box(page).fill(text);
  await page.locator('#sendButton').tap();
}

/**
 * Goes past the page under test. Account 1 is `demo`, so what is written here is a message that
 * `demo` receives.
 */
const writeAs = (server: DevServer, user: string, content: string) =>
  postAs(server, user, 'send-message.php', { receiver_id: 1, content });

// The steps share one page, and later ones count on what earlier ones left: the last four bubbles,
// for example, come from two separate steps.
test('late and lost answers leave every message once, in its own thread and account', async () => {
  const { page, server, errors } = await openApp({ user: 'demo' });
  // An aborted route shows up in the browser as net::ERR_FAILED, which this test causes on
  // purpose.
  errors.expect(/ERR_FAILED/);
  // A socket that is open and tells nothing, so that no push mends what the answers break.
  await page.routeWebSocket(/notifications/, () => {});
  // A WebSocket route only catches sockets that are opened after it was set, so the page has to
  // load again.
  await page.reload();

  await openThread(page, 2);
  const send = await hold(page, /send-message/);
  await write(page, '给二号');
  // The request must be under way before the box changes, or the new text would be the one that is
  // sent.
  await send.held;
  // The draft now begins with the text under way. When the answer comes, only that beginning may
  // go: 给二号又写的 less 给二号 leaves 又写的, which is found on the return to thread 2.
  await box(page).fill('给二号又写的');
  await openThread(page, ZHOU);
  // These are the same words as the message under way, but meant for another peer. An answer that
  // compared the text alone, and not the thread too, would empty this box.
  await box(page).fill('给二号');
  await send.release();
  expect(await thread(page).textContent()).not.toContain('给二号');
  expect(await box(page).inputValue()).toBe('给二号');
  await openThread(page, 2);
  expect(await box(page).inputValue()).toBe('又写的');
  await openThread(page, ZHOU);

  // A new text that happens to hold the sent one stays whole.
  const short = await hold(page, /send-message/);
  await write(page, '好');
  await short.held;
  await box(page).fill('你好吗');
  await short.release();
  // A box that is unchanged proves nothing before the page has dealt with the answer, so the
  // button has to be enabled first.
  await expect.poll(() => page.locator('#sendButton').isEnabled(), PATIENT).toBe(true);
  expect(await box(page).inputValue()).toBe('你好吗');

  await writeAs(server, '老周读诗', '没有推送的一条');
  // `route.fetch()` delivers the message to the server, and the abort then hides the answer from
  // the page. With `times: 1` the next send goes through untouched.
  await page.route('**/api/send-message.php', route => route.fetch().then(() => route.abort()), { times: 1 });
  await write(page, '回音丢了');
  // The box may only be emptied once the page knows that the message arrived, and the failed
  // request cannot tell it that.
  await expect.poll(() => box(page).inputValue(), PATIENT).toBe('');
  expect(await thread(page).getByText('回音丢了').count()).toBe(1);

  // An own message must not hide the peer's earlier one from the next load.
  await writeAs(server, '老周读诗', '抢在前面的一条');
  // Say the peer's message has id 11 and this one gets 12. A page that then asked for messages
  // after 12 would never be given 11.
  await write(page, '跟在后面');
  await expect.poll(() => box(page).inputValue(), PATIENT).toBe('');
  await thread(page).getByText('抢在前面的一条').waitFor();
  const texts = await page.locator('.message-bubble').allTextContents();
  // The text of an own bubble includes its mark 未读 until the peer has read it; a peer's bubble has
  // none. The order matters as well: each message of the peer stands before the own one that was
  // written after it.
  expect(texts.slice(-4)).toEqual(['没有推送的一条', '回音丢了未读', '抢在前面的一条', '跟在后面未读']);

  // The answer for thread 2 comes when thread 7 is already open, so it must not be drawn into the
  // thread on show.
  const load = await hold(page, /get-messages/);
  await openThread(page, 2);
  await load.held;
  await openThread(page, ZHOU);
  await load.release();
  expect(await thread(page).textContent()).not.toContain('给二号');

  // Three things of the first account are left open here: a draft, a loaded thread and a list
  // request under way. None of them may turn up after the sign-in as `demo2`.
  await box(page).fill('没发出去的草稿');
  const list = await hold(page, /get-conversations/);
  await page.evaluate(() => window.switchToMessageListPage!());
  await list.held;
  // The sign-in aborts the request, so nobody waits for its answer.
  await page.evaluate(() => window.LumoraLoginModal!.show());
  await signIn(page, 'demo2');
  await page.getByRole('button', { name: '同意' }).click();
  // `attached` is enough, since the row only has to be in the page for the checks that follow, not
  // in sight.
  await page.locator('.message-item[data-user-id="1"]').waitFor({ state: 'attached' });
  expect(await page.locator('#lmr-message-root').textContent()).not.toMatch(/跟在后面|抢在前面/);
  // The cache key ends in the account's id, 1 for `demo` and 2 for `demo2`. Text of the first
  // account under this key would mean that the two were mixed.
  expect(await page.evaluate(() => localStorage.getItem('messageCache_v1_2'))).not.toContain('跟在后面');
  expect(await box(page).inputValue()).toBe('');
});

// The script of the message pages is fetched apart from the app, so a page can be opened, left or
// signed out of before it arrives. The test first lets the script fail, and then holds it three
// times while the user does something else.
test('pages that are opened before their script are filled when it comes, unless they were left again', async () => {
  const { page, server, errors, picture } = await openApp({ user: 'demo', shell: true });
  errors.expect(/ERR_FAILED/);
  const root = page.locator('#lmr-message-root');
  // The trailing star also matches a query after the file name.
  await page.route('**/message-pages.js*', route => route.abort());
  await page.reload();
  await page.waitForFunction(() => window.UserHeader?.isLoggedIn());
  // The badge has no need of the pages.
  await expect.poll(() => page.locator('#message-badge').textContent(), PATIENT).toBe('3');
  await writeAs(server, '老周读诗', '早到的一条');
  await expect.poll(() => page.locator('#message-badge').textContent(), PATIENT).toBe('4');
  await page.locator('#message-bubble').tap();
  await told(page, '加载失败，请重试');
  // After a failed load the empty pages close again, so that the user is back in the app.
  await root.waitFor({ state: 'hidden' });

  // A failed load is not final: opening a page asks for the script again, and that request is the
  // one held here.
  const script = await hold(page, /message-pages/);
  await page.evaluate(id => window.switchToMessageDetailPage!(id), ZHOU);
  await thread(page).getByText('正在加载消息').waitFor();
  await script.held;
  await picture('thread without its script');
  // What is typed there would be nobody's, and wait for the next account.
  expect(await box(page).isDisabled()).toBe(true);
  await page.evaluate(() => window.LmrSocialMessage!.closeMessageRoot());
  await root.waitFor({ state: 'hidden' });
  // The likes page is closed right after it was opened, with no wait between, so the two calls
  // meet while the script is still on its way.
  await page.evaluate(() => window.switchToLikeNotificationsPage!());
  await page.evaluate(() => window.LmrSocialMessage!.closeMessageRoot());
  await root.waitFor({ state: 'hidden' });
  await page.evaluate(id => window.switchToMessageDetailPage!(id), ZHOU);
  // Back from the thread leads to the list, which is thus the one message page still open when the
  // script comes.
  await page.locator('#messageDetailBackBtn').tap();
  await thread(page).waitFor({ state: 'hidden' });
  await script.release();
  // The dot has to be there still: a thread that was left before the script came must not be
  // opened, and so read, after the fact.
  await page.locator(`.message-item[data-user-id="${ZHOU}"] .self-unread-badge`).waitFor();
  // The server's log settles what the dot only suggests: no read mark was sent for any of the
  // pages that were left.
  expect(server.log.filter(({ path }) => /\/mark-.*read\.php$/.test(path))).toEqual([]);

  const tapped = await hold(page, /message-pages/);
  await page.reload();
  await page.waitForFunction(() => window.UserHeader?.isLoggedIn());
  await page.locator('#message-bubble').tap();
  // The way to the likes leads through the list while both are unfilled. The script has to fill
  // the likes, and Back must then find a filled list too.
  await page.getByRole('button', { name: '赞我的' }).tap();
  await tapped.release();
  await page.locator('#like-notifications-container .notification-item').first().waitFor();
  await page.locator('#likeNotifBackBtn').tap();
  await page.locator(`.message-item[data-user-id="${ZHOU}"]`).waitFor();

  // Whoever signs out while the script is on its way finds the app, and no question who they are.
  const again = await hold(page, /message-pages/);
  await page.reload();
  await page.waitForFunction(() => window.UserHeader?.isLoggedIn());
  await page.evaluate(id => window.switchToMessageDetailPage!(id), ZHOU);
  await again.held;
  // `confirmLogout` takes a callback; wrapped in a promise, it lets `evaluate` wait until the
  // sign-out is done before the script is released.
  await page.evaluate(() => new Promise<void>(done => window.LumoraLoginModal!.confirmLogout(done)));
  await again.release();
  await root.waitFor({ state: 'hidden' });
  expect(await page.locator('#loginModal').isVisible()).toBe(false);
});

// Each step makes the page believe something that the server does not confirm, and checks which of
// the two wins.
test('what a lost network leaves in doubt is settled when it is back', async () => {
  const { page, errors } = await openApp({ user: 'demo' });
  errors.expect(/ERR_FAILED/);
  let sockets = 0;
  // The mock does not connect to the server, so the sockets stay silent, and the count tells how
  // many the page has opened.
  await page.routeWebSocket(/notifications/, () => void sockets++);
  await page.reload();
  const dots = page.locator('.self-unread-badge');
  const openList = async () => {
    await page.waitForFunction(() => window.UserHeader?.isLoggedIn());
    await page.locator('#message-bubble').tap();
  };

  // The server takes no read mark, and tells only what is new: the dot is back after a restart.
  await openList();
  await expect.poll(() => dots.count(), PATIENT).toBe(2);
  await page.route('**/api/mark-messages-read.php', route => route.fulfill({ json: { success: 0 } }));
  // A request with `since` gets an empty list, and one without it goes on to the server. So the
  // dot can only come back if the page asks for the full list after the restart.
  await page.route('**/api/get-conversations.php', route =>
    route.request().postDataJSON().since ? route.fulfill({ json: { conversations: [] } }) : route.fallback(),
  );
  await openThread(page, ZHOU);
  // The reload must not come before this state is stored, since the cache is what outlives it.
  await page.waitForFunction(() => localStorage.getItem('messageCache_v1_1')!.includes('"since":""'));
  await page.reload();
  await openList();
  await expect.poll(() => dots.count(), PATIENT).toBe(2);
  // Takes away the two request routes. The socket mock stays, and the count at the end of the test
  // relies on it.
  await page.unrouteAll();

  // A long press reads a conversation without opening it.
  await page.locator(`.message-item[data-user-id="${ZHOU}"]`).dispatchEvent('touchstart');
  await told(page, '已标记为已读');
  expect(await dots.count()).toBe(1);

  // The message arrives, and then nothing gets through: the second try must not deliver it again.
  await openThread(page, 2);
  let sends = 0;
  page.on('request', request => request.url().includes('send-message') && sends++);
  // With loads cut off too, the page cannot look up whether the message arrived, and has to report
  // an error.
  await page.route('**/api/get-messages.php', route => route.abort());
  await page.route('**/api/send-message.php', route => route.fetch().then(() => route.abort()), { times: 1 });
  await write(page, '只说一遍');
  await told(page, '网络错误，请检查您的网络连接');
  // A poll brings it, while the box still holds the text that was said to have failed.
  await page.unroute('**/api/get-messages.php');
  await thread(page).getByText('只说一遍').waitFor();
  // The message is already in the thread, so this tap may only empty the box. A second request
  // would pass the used-up route, reach the server and raise `sends` to 2.
  await page.locator('#sendButton').tap();
  await expect.poll(() => box(page).inputValue(), PATIENT).toBe('');
  expect(await thread(page).getByText('只说一遍').count()).toBe(1);
  expect(sends).toBe(1);

  await page.route('**/api/send-message.php', route =>
    route.fulfill({ json: { success: '0', error: 'SQLSTATE[HY000]' } }),
  );
  await write(page, '再说一句');
  await told(page, '发送失败，请重试');

  const before = sockets;
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  // The event has to bring one new socket, although the old mock socket was never closed.
  await expect.poll(() => sockets, PATIENT).toBe(before + 1);
});

test('the conversations know when the peer has read', async () => {
  const { page, server, picture } = await openApp({ user: 'demo' });
  await openThread(page, 2);
  await write(page, '看到了吗');
  await thread(page).getByText('未读').waitFor();
  await page.evaluate(() => window.switchToMessageListPage!());
  const row = page.locator('.message-item[data-user-id="2"]');
  await row.getByText('对方未读').waitFor();
  // The tint is compared as a computed colour, before and after, so the test does not depend on a
  // particular shade.
  const ground = () => row.evaluate(item => getComputedStyle(item).backgroundColor);
  const tinted = await ground();
  await picture('unread by the peer');
  await postAs(server, 'demo2', 'mark-messages-read.php', { target_id: 1 });
  // From here on the list's own load brings nothing new, so the row cannot learn from it that the
  // peer has read; opening the thread has to bring that.
  await page.route('**/api/get-conversations.php', route => route.fulfill({ json: { conversations: [] } }));
  await row.tap();
  await expect.poll(() => thread(page).getByText('未读').count(), PATIENT).toBe(0);
  await page.evaluate(() => window.switchToMessageListPage!());
  await expect.poll(() => row.getByText('对方未读').count(), PATIENT).toBe(0);
  expect(await ground()).not.toBe(tinted);
});

test('many long threads leave room for the rest of the app, and are not fetched in vain', async () => {
  const { page, server } = await openApp({ user: 'demo' });
  const peers = Array.from({ length: 30 }, (_, at) => at + 100);
  // Peers 100 to 129 give the minutes 10 to 39, so the times are valid and peer 129 has the latest
  // one.
  const at = (peer: number) => `2026-01-02 03:${peer - 90}:00`;
  server.on.post('api/get-conversations.php', () => ({
    conversations: peers.map(id => ({ conversation_id: id, user_id: id, updated_at: at(id) })),
  }));
  const fetched: number[] = [];
  server.on.post('api/get-messages.php', ({ body }) => {
    const sender_id = body.number('target_id');
    fetched.push(sender_id);
    const message = { sender_id, receiver_id: 1, content: '字'.repeat(400), created_at: at(sender_id) };
    // One thread holds 500 times 400 characters, that is 200,000. All 30 would come to 6 million,
    // while the cache may hold less than 1.1 million, which is room for five.
    return { success: true, messages: Array.from({ length: 500 }, (_, n) => ({ ...message, id: n + 1 })) };
  });
  await page.waitForFunction(() => window.UserHeader?.isLoggedIn());
  await page.locator('#message-bubble').tap();
  await expect.poll(() => fetched.length, PATIENT).toBeGreaterThan(3);
  let first: number[] = [];
  // Ends only when four seconds have passed without a new fetch: `first` is copied before the
  // wait, and a longer `fetched` afterwards starts another round.
  while (first.length < fetched.length) {
    first = [...fetched];
    await page.waitForTimeout(4000);
  }
  expect(first.length).toBeLessThan(7);
  // The latest conversations come first, so the threads that do get a place are those at the top
  // of the list.
  expect(first.slice(0, 3)).toEqual([129, 128, 127]);
  // Even a full load of the list must not fetch threads again, neither the stored ones nor those
  // that found no room.
  await page.evaluate(() => window.MessageListModule!.loadMessageList({ full: true }));
  await page.waitForTimeout(1000);
  expect(fetched).toEqual(first);
  expect(await page.evaluate(() => localStorage.getItem('messageCache_v1_1')!.length)).toBeLessThan(1.1e6);
});

test('the report of a faulty work goes once, to the peer that the link names', async () => {
  // Encoded twice, the percent sign becomes %25 and then %2525. Reading the query undoes one layer
  // and the page the other; one decoding more would throw on the bare sign in 100%.
  const title = encodeURIComponent(encodeURIComponent('静夜思 100%'));
  const path = `?from=player&zongmc=${title}&track_id=5&user_id=${ZHOU}`;
  const { page, server } = await openApp({ user: 'demo', path });
  // Gives the body of each message sent to the server, whoever receives it, so a report to the
  // wrong peer would show as well.
  const reports = () =>
    server.log.filter(sent => sent.path.endsWith('send-message.php')).map(({ body }) => body);
  await openThread(page, 2);
  // Time enough for a report that would go astray.
  await page.waitForTimeout(1500);
  for (let opening = 0; opening < 2; opening++) {
    await page.evaluate(() => window.MessageDetailModule!.cleanup());
    // Without an argument the peer is left to the link, which names 7, although thread 2 was open
    // before.
    await page.evaluate(() => window.MessageDetailModule!.init());
    await thread(page).getByRole('button', { name: '静夜思 100%' }).waitFor();
    // The address keeps its query over the reload, so the page meets the same order to report
    // again and has to know that it was carried out.
    await page.reload();
    await openThread(page, ZHOU);
  }
  await page.waitForTimeout(1500);
  const content = '从静夜思 100%页报错 [track_id:5] [from:player]';
  // `toMatchObject` also compares the length of an array, so a second report would fail here.
  expect(reports()).toMatchObject([{ receiver_id: ZHOU, content }]);
});

test('wild texts stay text, the box keeps its limits, and the end stays above the keyboard', async () => {
  const { page, server, picture } = await openApp({ user: 'demo', shell: true });
  // The name tries to close an attribute, brings an element of its own, turns the writing
  // direction and is far too long for a row.
  const name = `"><img src=x> ‮${'名'.repeat(5000)}`;
  const texts = ['a'.repeat(5000), null, '<script>alert(1)</script>', '从静夜思页报错 [from:player]'];
  const row = { conversation_id: '90', user_id: '2', username: name, last_message: name, unread_count: '3' };
  server.on.post('api/get-conversations.php', () => ({
    conversations: [null, { ...row, other_unread: 12 }],
  }));
  server.on.get('api/get-user-info.php', () => ({ ok: true, username: name }));
  server.on.post('api/get-messages.php', () => ({
    messages: texts.map((content, at) => ({ id: `${at + 1}`, sender_id: '2', receiver_id: '1', content })),
  }));
  server.on.post('api/mark-messages-read.php', () => ({ success: true }));
  const overflows = () =>
    page.$$eval('#lmr-message-root :is(.lmr-head, .lmr-scroll, #messageContent)', all =>
      all.some(one => one.scrollWidth > one.clientWidth),
    );
  await page.waitForFunction(() => window.UserHeader?.isLoggedIn());
  await page.locator('#message-bubble').tap();
  // `hover` waits until the row has stopped moving, so the widths are not measured during the
  // slide.
  await page.locator('.message-item').hover();
  expect(await overflows()).toBe(false);
  await picture('wild list');
  await page.locator('.message-item').tap();
  await expect
    .poll(() => page.locator('.message-bubble').allTextContents(), PATIENT)
    .toEqual([texts[0], '[空消息内容]', texts[2], '从静夜思页报错']);
  expect(await overflows()).toBe(false);

  await box(page).fill('字'.repeat(600));
  // The window is 844 high. The notice has to lie in its upper 444, where a keyboard does not
  // cover it.
  expect((await page.getByText('消息内容不能超过500字').boundingBox())!.y).toBeLessThan(844 - 400);
  expect(await box(page).inputValue()).toHaveLength(500);
  expect((await box(page).boundingBox())!.height).toBe(148);
  await page.evaluate(() => {
    // There is no real keyboard, so its height is set to 300 and the lift is asked for by hand.
    window.LmrStatusBar!.imePx = () => 300;
    window.__lmrApplyComposerLift!('ime');
  });
  const bottomOf = async (selector: string) => {
    const { y, height } = (await page.locator(selector).last().boundingBox())!;
    return y + height;
  };
  expect(await bottomOf('#messageInputBar')).toBe(844 - 300);
  // The bar now ends at 544. With a box 148 high in it, the last row has to end above 396 to be
  // seen.
  await expect.poll(() => bottomOf('.message-row')).toBeLessThan(844 - 300 - 148);
  await picture('wild thread');

  await page.getByRole('button', { name: '静夜思', exact: true }).last().tap();
  await page.locator('#lmr-message-root').waitFor({ state: 'hidden' });
  expect(await page.locator('#search-input').inputValue()).toBe('静夜思');
});

test('the beginning of a long talk, which the phone no longer keeps, comes when it is scrolled to', async () => {
  const { page, server, errors, picture } = await openApp({ user: 'demo' });
  errors.expect(/ERR_FAILED/);
  const all = Array.from({ length: 620 }, (_, at) => ({
    id: at + 1,
    sender_id: at % 2 ? 1 : ZHOU,
    receiver_id: at % 2 ? ZHOU : 1,
    content: `第${at + 1}条`,
    created_at: '2026-01-02 03:04:05',
    is_read: 1,
  }));
  server.on.post('api/get-messages.php', ({ body }) => ({
    success: true,
    conversation_id: 1,
    messages: all.filter(({ id }) => id > body.number('after_id')),
  }));
  await openThread(page, ZHOU);
  await thread(page).getByText('第620条').waitFor();
  await page.waitForFunction(() => localStorage.getItem('messageCache_v1_1')?.includes('第620条'));
  await page.reload();
  await openThread(page, ZHOU);
  // The cache keeps the last 500 of 620 messages, so number 121 is the oldest row left after the
  // reload.
  const newest = thread(page).getByText('第121条');
  await newest.waitFor({ state: 'attached' });
  expect(await thread(page).getByText('第1条', { exact: true }).count()).toBe(0);

  await page.route('**/get-messages.php', route => route.abort(), { times: 1 });
  // Reaching the oldest row is what starts the load of the earlier ones, and that is the request
  // to be aborted.
  await newest.scrollIntoViewIfNeeded();
  const again = thread(page).getByText('加载失败，点击重试');
  await again.waitFor();
  await picture('top of a long talk');
  await again.tap();
  await thread(page).getByText('第1条', { exact: true }).waitFor({ state: 'attached' });
  expect(await newest.evaluate(row => row.getBoundingClientRect().top)).toBeGreaterThan(0);
  // The 120 earlier messages join the 500 on show; more rows than 620 would mean that some were
  // added twice.
  await expect.poll(() => page.locator('.message-row').count()).toBe(620);
});

test('who opens the comments again before the dots have come sees the new ones', async () => {
  const { page, server } = await openApp({ user: 'demo' });
  let names = ['旧的'];
  server.on.get('api/get-comment-notifications.php', () => ({
    success: true,
    notifications: names.map(commenter_username => ({ moment_id: 1, commenter_username })),
  }));
  server.on.get('api/get-notification-counts.php', () => ({
    success: true,
    comment_count: names.length - 1,
  }));
  await page.waitForFunction(() => window.UserHeader?.isLoggedIn());
  await page.locator('#message-bubble').tap();
  const entry = page.getByRole('button', { name: '评论我的' });
  const rows = page.locator('#comment-notifications-container .notification-item');
  await entry.tap();
  await rows.getByText('旧的').waitFor();
  names = ['新的', '旧的'];
  const counts = await hold(page, /get-notification-counts/);
  await page.locator('#commentNotifBackBtn').tap();
  await counts.held;
  // The page is opened while the count is still held, so nothing has told it yet that its known
  // comments are out of date.
  await entry.tap();
  await counts.release();
  await rows.getByText('新的').waitFor();
});
