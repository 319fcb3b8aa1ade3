/*
 * Follows whole conversations through the message pages: two phones on one server, notifications,
 * the browser's Back, and fingers on the list. The server's `weather` spoils answers by path, and
 * `server.on` replaces them. Pages slide in and out, so a test first waits for the page it wants
 * and then for `settled` before it taps, measures or takes a picture. The history tests compare
 * positions rather than what is on show, because a page can look closed and still leave a step
 * behind.
 */
import type { Page, WebSocketRoute } from 'playwright-core';
import { expect, test } from 'vitest';
import { openApp } from './journey.ts';
import { told } from './notices.ts';

const PATIENT = { timeout: 20_000 };

/**
 * Returns at once when no slide is running, so it has to be called after the step that starts one.
 */
const settled = (page: Page) =>
  page.waitForFunction(() => !document.body.classList.contains('lmr-message-sliding'));
const box = (page: Page) => page.getByRole('textbox', { name: '消息内容' });
const bubbles = (page: Page) => page.locator('.message-bubble').allTextContents();
/**
 * Makes the two sides of a thread comparable: the writer sees 好未读 where the reader sees 好. Only a
 * mark at the very end is taken off.
 */
const withoutMark = (text: string) => text.replace(/未读$/, '');
const row = (page: Page, userId: number) => page.locator(`.message-item[data-user-id="${userId}"]`);

async function openList(page: Page): Promise<void> {
  await page.waitForFunction(() => window.UserHeader?.isLoggedIn());
  await page.locator('#message-bubble').tap();
  await settled(page);
}

async function write(page: Page, text: string): Promise<void> {
  await box(page).fill(text);
  await page.locator('#sendButton').tap();
}

/**
 * Waits until the thread is hidden. A caller that measures the list afterwards also needs
 * `settled`.
 */
async function back(page: Page): Promise<void> {
  await page.locator('#messageDetailBackBtn').tap();
  await page.locator('#message-detail-container').waitFor({ state: 'hidden' });
}

// The second app is given the server of the first, so what one phone writes the other can receive.
// The accounts are 1 for `demo` and 2 for `demo2`.
test('two phones write to each other, through a broken socket and a failed send, until one blocks', async () => {
  const { page: one, server, errors, picture } = await openApp({ user: 'demo', shell: true });
  const { page: two, picture: pictureOfTwo } = await openApp({ user: 'demo2', server, dark: true });
  errors.expect(/500/, /ERR_/);
  server.weather.set('api/get-*', 'ragged');
  let line: WebSocketRoute | undefined;
  let isCut = false;
  await two.routeWebSocket(/notifications/, socket => {
    // While the line is cut, each new try of the page is closed at once, so it cannot reconnect
    // until `isCut` is false again.
    if (isCut) return void socket.close();
    line = socket;
    // The frames are as ragged as the answers.
    socket.connectToServer().onMessage(frame => socket.send(String(frame).replace(/":(\d+)/g, '":"$1"')));
  });
  // Only sockets opened after the route was set run through it.
  await two.reload();

  // The first message reaches a phone that has never opened its messages, long before the badge's poll.
  await expect.poll(() => one.locator('#message-badge').textContent(), PATIENT).toBe('3');
  await openList(two);
  await two.evaluate(() => window.switchToMessageDetailPage!(1));
  await two.getByText('暂无消息，开始对话吧').waitFor();
  await write(two, '<b>你好</b>');
  // The limit is shorter than PATIENT, so that the slower poll cannot pass for the push.
  await expect.poll(() => one.locator('#message-badge').textContent(), { timeout: 10_000 }).toBe('4');
  await openList(one);
  await row(one, 2).locator('.self-unread-badge').waitFor();
  await picture('conversations');
  await row(one, 2).tap();
  await settled(one);
  // The tags appear as typed, and the missing 未读 shows that the writer has learned that the other
  // phone opened the thread.
  await expect.poll(() => bubbles(two), PATIENT).toEqual(['<b>你好</b>']);

  // Both send the same word at the same moment. Whoever tells messages apart by their text would
  // merge the two and show two rows instead of three.
  await Promise.all([write(one, '好'), write(two, '好')]);
  for (const page of [one, two]) {
    await expect.poll(() => page.locator('.message-row').count(), PATIENT).toBe(3);
    expect(await page.locator('.message-row.other').last().textContent()).toBe('好');
  }

  // Set before the socket is closed, or a quick reconnect would still be let through.
  isCut = true;
  await line!.close();
  await write(one, '断线时写的');
  await expect.poll(() => box(one).inputValue()).toBe('');
  // Written while this phone has no socket, since sending is a request of its own. The message
  // counts among the six further down.
  await write(two, 'مرحبا بالعالم');
  isCut = false;
  // No push told this phone of the message, so it has to fetch what it missed once it is connected
  // again.
  await two.locator('.message-bubble', { hasText: '断线时写的' }).waitFor();

  server.weather.set('api/send-message.php', 'fail', { times: 1 });
  // The first try fails, and the text has to stay in the box so that the second tap can send it
  // unchanged.
  await write(one, '再试一次');
  await told(one, '服务器出错了');
  expect(await box(one).inputValue()).toBe('再试一次');
  await one.locator('#sendButton').tap();
  // Six in all: the greeting, the two equal words, the two messages written during the cut, and
  // the one that was sent twice but arrived once.
  await expect.poll(() => bubbles(two), PATIENT).toHaveLength(6);
  // The other phone's list is read once, and may still carry marks. The poll goes on until the own
  // marks have gone too, that is, until the messages were read there.
  await expect.poll(() => bubbles(one), PATIENT).toEqual((await bubbles(two)).map(withoutMark));
  await box(two).fill('一\n二\n三\n四\n五\n六\n七');
  await two.getByRole('button', { name: '拉高输入框' }).waitFor();
  expect(await two.locator('.message-avatar img[src*="default_ava"]').count()).toBe(0);
  await pictureOfTwo('thread by night');

  await one.getByRole('button', { name: '更多', exact: true }).tap();
  await picture('thread');
  await one.getByRole('button', { name: '拉黑' }).tap();
  await one.locator('#blockedBadge').waitFor();
  // The seven lines typed before are sent only now, after the block, and stay in the box as the
  // unsent text.
  await two.locator('#sendButton').tap();
  await two.getByText('对方已拉黑你，无法发送消息').waitFor();
  await back(two);
  // The thread is opened afresh, so the lock has to be there from the start and not only after a
  // refused message.
  await row(two, 1).tap();
  await two.getByPlaceholder('对方已拉黑你，无法发送消息').waitFor();
  // The unsent text covers that placeholder.
  await two.locator('#messageInputBar').getByText('对方已拉黑你，无法发送消息').waitFor();
  await settled(two);
  await pictureOfTwo('locked thread');

  await one.getByRole('button', { name: '更多', exact: true }).tap();
  await one.getByRole('button', { name: '取消拉黑' }).tap();
  await one.locator('#blockedBadge').waitFor({ state: 'hidden' });
  server.on.get('api/get-target-user-info.php', () => ({ ok: true, data: { dm_allow: 'system' } }));
  // Opens the thread again, because the changed setting is only seen when the peer's data is asked
  // for anew.
  await two.evaluate(() => window.MessageDetailModule!.init(1));
  await two.getByPlaceholder('对方只接收系统消息').waitFor();
  expect(await box(two).isDisabled()).toBe(true);

  // Tomorrow, without a network: also a thread that was never opened is there.
  await expect
    .poll(() => one.evaluate(() => localStorage.getItem('messageCache_v1_1')), PATIENT)
    .toContain('我骑自行车');
  await two.close();
  server.weather.clear();
  // Only the api paths vanish, so the app itself can still load after the reload.
  server.weather.set('api/*', 'vanish');
  await one.reload();
  await openList(one);
  await one.getByRole('button', { name: /老周读诗/ }).tap();
  await one.getByText('哈哈，我骑自行车。').waitFor();
  await settled(one);
  await back(one);
  await row(one, 2).tap();
  await expect.poll(() => bubbles(one)).toHaveLength(6);
});

test('notifications lose their dot when they are read, and lead to their moment', async () => {
  const { page, server, picture } = await openApp({ user: 'demo' });
  // The answer comes but cannot be used, so the list has to offer another try instead of looking
  // empty.
  server.weather.set('api/get-conversations.php', 'rubbish');
  await openList(page);
  await page.getByText('消息加载失败，请稍后重试').waitFor();
  await picture('conversations failed');
  server.weather.clear();
  await page.locator('#messageList').getByRole('button', { name: '重试' }).tap();
  await page.locator('.message-item').first().waitFor();

  for (const kind of ['like', 'comment']) {
    // The tap lands on the dot itself, which has to open the page just as its button does.
    await page.locator(`#${kind}Badge`).tap();
    await page.locator(`#${kind}-notifications-container .notification-item`).first().waitFor();
    await settled(page);
    await picture(`${kind} notifications`);
    await page.locator(`#${kind}NotifBackBtn`).tap();
    await settled(page);
    // Opening the page is what reads the notifications, so the dot has to be gone on the return to
    // the list.
    await page.locator(`#${kind}Badge`).waitFor({ state: 'hidden' });
  }
  await page.getByRole('button', { name: '赞我的' }).tap();
  await page.locator('#like-notifications-container .notification-item').first().tap();
  await page.waitForFunction(() => document.body.classList.contains('show-moment-detail'));
});

test('a later page of notifications may fail, be tried again, and repeat itself', async () => {
  const { page, server, errors } = await openApp({ user: 'demo' });
  errors.expect(/500/);
  const path = 'api/get-like-notifications.php';
  const offsets: number[] = [];
  server.on.get(path, ({ query }) => {
    offsets.push(query.number('offset'));
    // Set from within the first answer, so that the failure hits the very next page of the list.
    if (offsets.length === 1) server.weather.set(path, 'fail');
    // The answers carry moment 1, then 2, then 2 again, and each claims that there is more. The
    // repeated one must neither add a row nor lead to further requests, or the page would ask
    // without end.
    return { success: true, hasMore: '1', notifications: [{ moment_id: Math.min(offsets.length, 2) }] };
  });
  // A null instead of a list counts as no notifications.
  server.on.get('api/get-comment-notifications.php', () => ({ success: true, notifications: null }));
  await openList(page);
  await page.getByRole('button', { name: '赞我的' }).tap();
  await page.getByRole('button', { name: '加载失败，点击重试' }).waitFor();
  server.weather.clear();
  await page.getByRole('button', { name: '加载失败，点击重试' }).tap();
  await expect.poll(() => page.locator('.notification-item').count(), PATIENT).toBe(2);
  await page.locator('#likeNotifBackBtn').tap();
  await settled(page);
  await page.getByRole('button', { name: '评论我的' }).tap();
  await page.getByText('暂无评论通知').waitFor();
  // Checked last, so that the visit to the comments has left time for requests too many.
  expect(offsets.length).toBeLessThanOrEqual(3);
});

test('the message pages open over the app, and Back leaves them one by one', async () => {
  const { page } = await openApp({ user: 'demo' });
  const bodyHas = (name: string) =>
    page.waitForFunction(wanted => document.body.classList.contains(wanted), name);
  // The start is taken after this call, so that steps it may add to the history are not counted as
  // those of the message pages.
  await page.evaluate(() => window.LumoraNativeApp!.bootstrap(true));
  const start = await page.evaluate(() => history.length);

  await page.locator('#message-bubble').click();
  await page.getByRole('heading', { name: '消息列表' }).waitFor();
  await page.evaluate(() => window.switchToCommentNotificationsPage!());
  await page.getByRole('heading', { name: '评论我的' }).waitFor();
  await page.waitForFunction(() => !document.body.classList.contains('lmr-message-sliding'));

  await page.goBack();
  await bodyHas('show-message-list');
  await page.waitForFunction(() => !document.body.classList.contains('lmr-message-sliding'));
  await page.goBack();
  await page.locator('#lmr-message-root').waitFor({ state: 'hidden' });
  expect(await page.evaluate(() => document.body.className)).not.toContain('message');

  // A layer opened over the messages takes their place, and one step back leads to the app again.
  await page.locator('#message-bubble').click();
  await page.getByRole('heading', { name: '消息列表' }).waitFor();
  await page.evaluate(() => window.switchToPersonalHomePage!(7));
  await page.locator('#personal-home-container').waitFor();
  await page.locator('#lmr-message-root').waitFor({ state: 'hidden' });
  await page.locator('#personalHomeBackBtn').click();
  await page.locator('#personal-home-container').waitFor({ state: 'hidden' });
  // The list adds one entry, which also drops the forward entries of the first round. The personal
  // home then takes over that entry instead of adding a second.
  expect(await page.evaluate(() => history.length)).toBe(start + 1);
  // The entry of the start carries no state, so null shows that one step back led there.
  expect(await page.evaluate(() => history.state)).toBeNull();

  // Two quick presses close the messages and what lies beneath them.
  await page.locator('#search-input').click();
  await bodyHas('lmr-search-open');
  await page.locator('#message-bubble').click();
  await bodyHas('show-message-list');
  await page.waitForFunction(() => !document.body.classList.contains('lmr-message-sliding'));
  // The presses are made inside the page, 100 ms apart, so that the second comes while the first
  // is still being dealt with. `goBack` would wait in between.
  await page.evaluate(() => {
    history.back();
    setTimeout(() => history.back(), 100);
  });
  await page.waitForFunction(() => !document.body.classList.contains('lmr-search-open'));
});

test('Back never adds to the history: after a page that does, a browser leaves the app', async () => {
  const { page } = await openApp({ user: 'demo' });
  // The index tells where in the history the page stands; its length would stay the same after a
  // step back.
  const place = () => page.evaluate(() => window.navigation.currentEntry!.index);
  const home = await place();
  for (const road of ['Back', 'own button', 'closed as a whole']) {
    await openList(page);
    await page.locator('.message-item').first().tap();
    // The list and the thread each add one step, so the thread stands two above the start.
    await expect.poll(place).toBe(home + 2);
    await settled(page);
    if (road === 'Back') await page.goBack();
    if (road === 'own button') await back(page);
    // The `else` belongs to this condition alone, so both other roads run through it: they end in
    // the list, one step above the start, and need one more Back. Closing as a whole has to undo
    // both steps at once.
    if (road === 'closed as a whole') await page.evaluate(() => window.LmrSocialMessage!.closeMessageRoot());
    else {
      await page.locator('#message-list-container').waitFor();
      await settled(page);
      await expect.poll(place).toBe(home + 1);
      await page.goBack();
    }
    await page.locator('#lmr-message-root').waitFor({ state: 'hidden' });
    // Steps in the history are taken asynchronously, so the index is polled even after the pages
    // are hidden.
    await expect.poll(place).toBe(home);
  }
});

test('Back from a thread leads to the personal home it was opened from, and adds no step there either', async () => {
  const { page } = await openApp({ user: 'demo' });
  await page.waitForFunction(() => window.UserHeader?.isLoggedIn());
  // Each entry has a key that stays with its place in the history. An equal list before and after
  // means that no entry was added or dropped, even if the index alone looked right.
  const keys = () => page.evaluate(() => window.navigation.entries().map(({ key }) => key));
  const place = () => page.evaluate(() => window.navigation.currentEntry!.index);
  const start = await place();
  for (const road of ['Back', 'own button']) {
    await page.evaluate(() => window.switchToPersonalHomePage!(7));
    await page.locator('#messageButton').tap();
    await page.locator('#message-detail-container').waitFor();
    await settled(page);
    // One step for the personal home and one for the thread; the list is not among them.
    expect(await place()).toBe(start + 2);
    const before = await keys();
    if (road === 'Back') await page.goBack();
    else await page.locator('#messageDetailBackBtn').tap();
    await page.locator('#personal-home-container').waitFor();
    await page.locator('#lmr-message-root').waitFor({ state: 'hidden' });
    await expect.poll(place).toBe(start + 1);
    expect(await keys()).toEqual(before);
    await page.goBack();
    await page.locator('#personal-home-container').waitFor({ state: 'hidden' });
    await expect.poll(place).toBe(start);
  }
});

test('a finger that marks a row, or rests on one while a message comes, opens nobody else', async () => {
  const { page, server, errors } = await openApp({ user: 'demo' });
  errors.expect(/ERR_/);
  const now = Date.now();
  const conversations = Array.from({ length: 200 }, (_, at) => ({
    conversation_id: 1000 + at,
    user_id: 5000 + at,
    username: `诗友${at}`,
    last_message: '明月几时有',
    updated_at: new Date(now - at * 3_600_000).toISOString(),
    self_unread_count: at === 4 || at === 5 ? 1 : 0,
  }));
  server.on.post('api/get-conversations.php', () => ({ success: true, conversations }));
  server.on.post('api/mark-messages-read.php', () => ({ success: true }));
  let line: WebSocketRoute | undefined;
  // Not connected to the server, so the page only gets the frame that the test sends by hand.
  await page.routeWebSocket(/notifications/, socket => void (line = socket));
  await page.reload();
  await openList(page);
  await expect.poll(() => page.locator('.message-item').count(), PATIENT).toBe(200);
  const names = () => page.locator('.message-item bdi.lmr-cut').allTextContents();
  const before = await names();

  // Playwright's `tap` lifts the finger at once. Touch events sent through the browser's own
  // protocol let it rest until `lift`.
  const hand = await page.context().newCDPSession(page);
  const press = async (peer: number) => {
    const box = (await row(page, peer).boundingBox())!;
    const touchPoints = [{ x: box.x + 150, y: box.y + 30 }];
    await hand.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
  };
  const lift = () => hand.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  const shown = () => page.evaluate(() => document.body.className);

  await press(5004);
  await told(page, '已标记为已读');
  // Marking a row as read must not move it, or the finger would then rest on another one.
  expect(await names()).toEqual(before);
  await lift();
  // Lifting the finger could still count as a tap, so a thread opened by it gets time to show.
  await page.waitForTimeout(300);
  expect(await shown()).not.toContain('show-message-detail');
  await row(page, 5001).hover();
  // Pressed on one row and let go on another: the browser then sends the click to an element
  // around both, and no thread may open.
  await page.mouse.down();
  await row(page, 5003).hover();
  await page.mouse.up();
  await page.waitForTimeout(300);
  expect(await shown()).not.toContain('show-message-detail');

  // The next row answers at once, also when a message has moved it away meanwhile. By the time that a busy
  // machine has drawn the message, a real finger would have rested too long for a tap.
  const { x, y } = (await row(page, 5005).boundingBox())!;
  const spot = { clientX: x + 150, clientY: y + 30 };
  await row(page, 5005).dispatchEvent('pointerdown', spot);
  // A second later than the newest conversation, so the push moves user 5009 to the top.
  const last_message_time = new Date(now + 1000).toISOString();
  const push = { type: 'new_message', conversation_id: 1009, last_message: '新', last_message_time };
  line!.send(JSON.stringify({ ...push, unread_count: 1, message_id: 3, sender_id: 5009 }));
  // The order is now 5009, 5000 and so on, which puts 5005 one place lower and 5004 under the
  // finger.
  await expect.poll(async () => (await names())[0], PATIENT).toBe('诗友9');
  await page.evaluate(at => {
    const click = new MouseEvent('click', { ...at, detail: 1, bubbles: true, cancelable: true });
    // The click goes to whatever now lies at the spot, which is the row of 5004. The thread of
    // 5005 has to open all the same, since the press began there.
    document.elementFromPoint(at.clientX, at.clientY)!.dispatchEvent(click);
  }, spot);
  await page.locator('#userName').getByText('诗友5', { exact: true }).waitFor();
  await settled(page);
  await back(page);

  // Who comes back from a thread far below goes on there.
  await row(page, 5120).evaluate(element => element.scrollIntoView({ block: 'center' }));
  const place = await row(page, 5120).boundingBox();
  await row(page, 5120).tap();
  await settled(page);
  await back(page);
  await settled(page);
  expect(await row(page, 5120).boundingBox()).toEqual(place);
  // The focus returns to the row too, so that a keyboard or screen reader goes on from there.
  expect(await row(page, 5120).evaluate(element => element === document.activeElement)).toBe(true);
});
