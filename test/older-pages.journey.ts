/** Pages of the site that the app's own scripts know nothing of. They use only the names that they were promised. */
import { expect, test } from 'vitest';
import { openApp } from './journey.ts';

/**
 * `expect.poll` gives up after one second by default, which is too short for a player that has to
 * load and start.
 */
const PATIENT = { timeout: 20_000 };

// The bar's own state is read from its data attributes, and the rest of the test goes through the
// queue, the panels and the login by the ids that such a page knows.
test('an older page plays by the older names, and its own buttons and single list work', async () => {
  const { page } = await openApp({ user: 'demo', path: 'older-page' });
  const bar = page.locator('#older-player');
  // The function runs inside the page and can't see `name`, so it is handed over as `key`. An
  // attribute that is not set yet gives undefined, which the polls below ride out.
  const told = (name: string) => bar.evaluate((element, key) => element.dataset[key], name);
  // A click that is dispatched before the page has set its handler would be lost without an error.
  await page.waitForFunction(() => document.getElementById('older-player')!.onclick);
  // The app's bar lies over the button, and a browser plays once somebody has tapped.
  await page.tap('#bottom-nav [data-tab="home"]');
  // A dispatched click goes straight to the element, whatever lies over it. It doesn't count as a
  // touch of the user's, so the tap above has to come first.
  await bar.dispatchEvent('click');
  await expect.poll(() => told('playing'), PATIENT).toBe('true');
  expect(await told('title')).toBeTruthy();
  // Takes 0:01 to 0:59 and refuses 0:00, so the time must have moved on and not merely been
  // written.
  await expect.poll(() => told('time'), PATIENT).toMatch(/^0:(?!00)\d\d$/);

  await page.tap('#mini-playlist');
  await page.locator('#mini-queue-list li').filter({ visible: true }).first().waitFor();
  await expect(page.locator('#mini-queue-close-icon').getAttribute('src')).resolves.toContain('close');
  await page.locator('#mini-queue-close').dispatchEvent('click');
  await page.locator('#mini-queue-sheet').waitFor({ state: 'hidden' });

  const subtitle = page.locator('#top-subtitle');
  // Reaches a button that is hidden or covered too, as a dispatched event needs no place on the
  // screen.
  const press = (id: string) => page.locator(`#${id}`).dispatchEvent('click');
  await press('btn-discover-all-works');
  await page
    .locator('#panel-discover li, #panel-discover .work-row')
    .filter({ visible: true })
    .first()
    .waitFor();
  // Read once and not polled, so the wait for a visible row has to come before it.
  expect(await subtitle.textContent()).toBe('发现');
  await press('btn-discover-categories');
  await page.locator('#home-genre-grid button').first().waitFor();
  expect(await subtitle.textContent()).toBe('首页');
  await press('btn-profile-history-guest');
  await page.locator('#profile-history-overlay').waitFor();
  await page.goBack();

  await page.evaluate(() => window.LumoraLoginModal!.show());
  await page.tap('#loginGoPassword');
  // The field must have the focus, not only be visible, so that the user can type at once.
  await page.waitForSelector('#loginUsername:focus');
  await page.locator('#loginGoPassword').waitFor({ state: 'hidden' });
  // The other link has come under the finger, where a second tap is none of its own.
  await page.waitForTimeout(1500);
  await page.tap('#loginGoSms');
  await page.waitForSelector('#loginPhone:focus');
});

test("a page of the second kind has its keys moved and given back by the mode's lock", async () => {
  const { page } = await openApp({ path: 'dev/page-mode?kind=2' });
  const play = page.locator('#zfpc-fp-play');
  await play.tap();
  await page.waitForSelector('#lyrics-container .active .divine-char');
  await page.tap('#lyrics-container');
  await page.waitForSelector('#lyric-content .active .divine-char');
  await page.locator('#zfpc-fp-mini-play').waitFor();
  // One of the two play buttons stands in for the other: while the small one shows, the page's own
  // must be gone.
  await play.waitFor({ state: 'hidden' });
  await page.tap('#lyric-content');
  await page.waitForSelector('#lyrics-container .active .divine-char');
  await page.tap('#background-mode-toggle');
  // An empty inline value means that the mode has taken back what it set, and the page's style
  // sheet decides again. A mere look at whether the button shows would not tell the two apart.
  await expect.poll(() => play.evaluate(({ style }) => style.display), PATIENT).toBe('');
});

test('a page that loads the one script is black at once, and hears what became of the plugins', async () => {
  const { page, server } = await openApp({ path: 'dev/page-mode' });
  // `Reflect.get` reaches a global that the types don't declare. `evaluate` waits for the promise,
  // if the function returns one.
  const loaded = () => page.evaluate(() => Reflect.get(window, 'preRegisterDivineModePlugins')());
  expect(await loaded()).toMatchObject({ success: 9, failed: 0, total: 9 });
  const scripts = () => server.log.filter(({ path }) => path === 'js/divinePageMode.js').length;
  // Counted after the question has been answered, so asking must not have loaded the script a
  // second time.
  expect(scripts()).toBe(1);
  // The rest of the mode takes its time.
  await page.route('**/divinePageMode.js*', () => {});
  // The route above leaves its request unanswered, so a wait for the load event could run into the
  // timeout. `commit` returns as soon as the new document begins to arrive.
  await page.reload({ waitUntil: 'commit' });
  await page.waitForSelector('body[data-background-mode="divine"]');
});

test('what is read in one tab is read in the other', async () => {
  const { page, server } = await openApp({ user: 'demo' });
  const dot = page.locator('#commentBadge.show');
  await page.tap('#message-bubble');
  await dot.waitFor();
  // A page of the same context shares the session and the localStorage, as a second tab does.
  const other = await page.context().newPage();
  await other.goto(`${server.url}/lumora/`);
  await other.tap('#message-bubble');
  await other.tap('#commentNotificationEntry');
  await dot.waitFor({ state: 'hidden' });

  // Looks from the first tab, though the reading is done in the second.
  const told = (key: string) => page.evaluate(name => localStorage.getItem(name), key);
  expect(await told('notificationUpdated')).toMatch(/^comment_\d{13}$/);
  await other.evaluate(() => history.back());
  await other.locator('.message-item:has(.self-unread-badge)').first().tap();
  await expect.poll(() => told('messageReadUpdated'), PATIENT).toMatch(/^\d{13}$/);
  await expect.poll(() => told('messageBadgeUpdated'), PATIENT).toMatch(/^\d{13}$/);
});

test('a home opens without the way through the app, and one that was left early stays closed', async () => {
  const { page, server } = await openApp({ user: 'demo', path: '?uid=7' });
  const home = page.locator('#personal-home-container');
  const open = (user?: number) => page.evaluate(id => window.initPersonalHomePage!(id), user);
  // The ids in the order in which the server was asked for them. The whole list is compared, so a
  // request too many fails the test as well.
  const asked = () =>
    server.log.filter(({ path }) => path === 'api/get-target-user-info.php').map(({ query }) => query['uid']);
  // Without an id the home is that of the address, here 7. The next call names 9, which must win
  // over the address.
  await open();
  await home.locator('.user-moment-item').first().waitFor();
  await open(9);
  await expect.poll(asked, PATIENT).toEqual(['7', '9']);
  await page.goBack();
  await home.waitFor({ state: 'hidden' });

  // A gate for the script: the promise's executor runs at once and puts its `resolve` into
  // `arrive`, so the route below answers only when the test calls it.
  let arrive = () => {};
  const arrived = new Promise<void>(resolve => (arrive = resolve));
  await page.route('**/js/late.js', route => arrived.then(() => route.fulfill({ body: '' })));
  // With this list, the room of the profile has to wait for the script that is held back, which
  // leaves time to go back first.
  await page.evaluate(() => {
    window.__LMR_LAZY_LISTS__ = { 'js-06-profile': ['js/late.js'] };
    window.switchToPersonalHomePage!(3);
  });
  await home.waitFor();
  await page.goBack();
  await home.waitFor({ state: 'hidden' });
  arrive();
  // Waits for the script, so that whatever was to follow its arrival has had its chance.
  // `isVisible` then answers at once, without waiting for anything to appear.
  await page.evaluate(() => window.LmrLazyLists!.ensure('js-06-profile'));
  expect(await home.isVisible()).toBe(false);

  // Listens and calls within one evaluation, so the event can't slip by between two. The result is
  // awaited only at the end.
  const heard = page.evaluate(() => {
    const event = new Promise(resolve =>
      document.addEventListener('lmr-open-search', ({ detail }: CustomEventInit) => resolve(detail)),
    );
    // Without `LmrContentApp` the search can't be opened directly and has to be asked for by an
    // event, with the words in `q`.
    delete window.LmrContentApp;
    window.switchToSearchPage!('李白');
    return event;
  });
  expect(await heard).toEqual({ q: '李白' });
});
