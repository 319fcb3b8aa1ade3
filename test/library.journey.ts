/*
 * Checks that positions, favourites, lists and the work heard last survive lost answers, restarts,
 * a second phone and a change of account. Most steps go through the page's own global objects, and
 * the outcome is read from there, from the visible lists or from the server's log. Tests with two
 * phones open both on one server, since each call of `openApp` without one would start its own.
 * Trouble comes from the server's weather, from routes that hold or abort a request, and from
 * taking the browser offline. Waits for a request are set up before the act that causes it.
 */
import { expect, test } from 'vitest';
import { hold } from './hold.ts';
import { type App, listenTo, openApp, serve } from './journey.ts';
import { told } from './notices.ts';
import { enterSession, postAs } from './users.ts';

/** What the player tells the library while a work sounds. */
const hear = ({ page }: App, work: number, seconds: number) =>
  page.evaluate(([id, at]) => window.LumoraSync!.saveProgress(id!, at!), [work, seconds]);

/**
 * The third argument is the work itself, reduced here to its id.
 */
const love = ({ page }: App, work: number, on: boolean) =>
  page.evaluate(
    ([id, add]) => window.LumoraUserWorks!.toggleFavorite(id as number, add as boolean, { id: id as number }),
    [work, on],
  );

/**
 * Both steps are awaited inside the page, one after the other, so a caller goes on when the whole
 * round is over.
 */
const synced = ({ page }: App) =>
  page.evaluate(async () => {
    await window.LumoraSync!.init();
    await window.LumoraUserWorks!.syncQuiet(true);
  });

/**
 * The answers stand in the order of the ids asked for, whichever arrives first.
 */
const positions = ({ page }: App, works: number[]) =>
  page.evaluate(ids => Promise.all(ids.map(id => window.LumoraSync!.loadProgress(id))), works);

async function favourites({ page }: App): Promise<string[]> {
  await page.locator('[data-tab="profile"]').click();
  await page.getByRole('button', { name: '我的收藏' }).click();
  // The titles are read without any waiting, so the line with the count has to be there first;
  // otherwise an empty list could be taken for the answer.
  await page.locator('#profile-favorites-overlay p:visible', { hasText: /^已收藏/ }).waitFor();
  return page.locator('#profile-favorites-list .work-title').allTextContents();
}

/**
 * The new page shares the context, and with it what the phone has stored. The old one is closed
 * before the app loads again, so the two don't run side by side. `app.page` is replaced, and
 * helpers that are given the app work on the new page; a `page` taken out earlier is a closed one.
 */
async function restart(app: App): Promise<void> {
  const { page } = app;
  app.page = await page.context().newPage();
  await page.close();
  await app.page.goto(page.url());
  await app.page.waitForFunction(() => window.LumoraNativeApp?.currentUser?.().logged_in);
}

test('two phones of one user end up alike, whatever the network did to them', async () => {
  const server = await serve();
  const phones = [await openApp({ user: 'demo', server }), await openApp({ user: 'demo', server })] as const;
  const [one, two] = phones;
  for (const { page, errors } of phones) {
    errors.expect(/ERR_INTERNET_DISCONNECTED|ERR_FAILED|status of 500/);
    await page.waitForFunction(() => window.LumoraNativeApp?.currentUser?.().logged_in);
    // From here on, what the phones hear and love stays on each of them until its line is back.
    await page.context().setOffline(true);
  }
  await hear(one, 1, 11);
  // Both phones hear work 2, this one first. The later 22 has to win over 12, which makes 11, 22
  // and 23 the right end for works 1 to 3 on both.
  await hear(one, 2, 12);
  await hear(two, 2, 22);
  await hear(two, 3, 23);
  await love(one, 1, true);
  await love(two, 2, true);
  await love(two, 134, false);

  // The first is closed while its positions go up, the second never hears that they have arrived.
  server.weather.set('sync/api/push.php', 'slow', { times: 1 });
  // The wait starts before the line is back, as the push may go out at once.
  const pushed = one.page.waitForRequest(/push\.php/);
  await one.page.context().setOffline(false);
  await pushed;
  await restart(one);
  await two.page.route(/push\.php/, async route => {
    // The server receives the push, but the page sees a failed request. It has to cope with
    // positions that have arrived without its knowledge.
    await route.fetch();
    await route.abort();
  });
  const lost = two.page.waitForEvent('requestfailed', request => /push\.php/.test(request.url()));
  await two.page.context().setOffline(false);
  await lost;
  // Without this, each further push would be cut off in the same way.
  await two.page.unroute(/push\.php/);

  // A question that was under way before the other phone was heard brings nothing of it yet.
  const known = (app: App) => synced(app).then(() => positions(app, [1, 2, 3]));
  // The second phone is asked again at the end, because the sync of the first in between must not
  // have upset what it knew.
  for (const app of [two, one, two]) {
    await expect.poll(() => known(app), { timeout: 30_000 }).toEqual([11, 22, 23]);
  }
  const loved = await favourites(one);
  expect(loved).toHaveLength(8);
  expect(loved).not.toContain('山居秋暝');
  expect(await favourites(two)).toEqual(loved);

  // A heart taken back on one phone is not brought back by the other, which still has it.
  const removed = one.page.waitForResponse(answer => /action=remove/.test(answer.request().postData() ?? ''));
  // The removal must have been answered before anyone syncs. Then the phone that still has the
  // heart goes first and the other after it, so a heart that was wrongly sent back up would show
  // on both.
  await love(one, 2, false);
  await removed;
  for (const app of [two, one]) await synced(app);
  for (const { page } of phones) {
    expect(await page.evaluate(() => window.LumoraUserWorks!.isFavorite(true, 2))).toBe(false);
  }
});

test.each([{ shell: false }, { shell: true }])(
  'a phone that is only opened takes the newer position and leaves it, %o',
  async options => {
    // One phone writes positions, the other only opens the app, first with 6 and then with 9 in
    // the cloud. The second round matters because that phone then already holds the 6 it took
    // before.
    const server = await serve();
    const one = await openApp({ user: 'demo', server });
    const waiting = ({ page }: App) =>
      page.waitForFunction(() => window.LmrContentApp?.getCurrentTrack()?.id);
    const work = Number(await (await waiting(one)).jsonValue());
    // Within this test the name hides the imported `listenTo`. Nothing is played here: the
    // position is written on the first phone and synced.
    const listenTo = async (seconds: number) => {
      await hear(one, work, seconds);
      await synced(one);
    };
    /** The cloud answers only when the work waits in the mini player. */
    const isTaken = async (app: App, seconds: number) => {
      // The executor of a promise runs at once, so `answer` is the real release before the route
      // can need it.
      let answer = () => {};
      const shown = new Promise<void>(resolve => (answer = resolve));
      // Only the first pull is held. Later ones go straight through.
      await app.page.route(/pull\.php/, route => shown.then(() => route.continue()), { times: 1 });
      await app.page.goto(`${server.url}/lumora/`);
      await app.page.waitForFunction(
        () =>
          window.LmrContentApp?.getCurrentTrack() && window.LmrPlayerCore!.getCore().getState().duration > 0,
      );
      answer();
      // Rounded, so that a player which stands at 5.98 counts as being at 6.
      const time = () =>
        app.page.evaluate(() => Math.round(window.LmrPlayerCore!.getCore().getState().currentTime));
      await expect.poll(time, { timeout: 15_000 }).toBe(seconds);
    };

    await listenTo(6);
    // It starts on the terms, so that the route for the first pull is in place before the app's
    // home page is opened.
    const two = await openApp({ user: 'demo', server, path: 'legal/terms.php', ...options });
    await isTaken(two, 6);
    await listenTo(9);
    await isTaken(two, 9);
    for (const app of [two, one]) await synced(app);
    const pushed = server.log.filter(({ path }) => path.endsWith('push.php'));
    // The set has one entry if pushes came and all bear the same session. A push by the second
    // phone under a session of its own would make it two.
    expect(new Set(pushed.map(({ headers }) => headers['x-lumora-session'])).size).toBe(1);
    expect(await positions(one, [work])).toEqual([9]);
  },
);

test('lists and tags that were chosen on another phone are there when this one is taken up again', async () => {
  const { page, server } = await openApp({ user: 'demo', shell: true });
  await page.locator('[data-tab="profile"]').tap();
  await page.getByRole('button', { name: '我的听单' }).tap();
  await page.getByRole('button', { name: /\d 首/ }).first().waitFor();
  // The lists and the drawn works must be loaded before the phone sleeps. Otherwise what appears
  // after waking could be a first load that was merely late.
  await page.waitForFunction(() => window.LmrPlaySlots!.slotRandom().items.length);
  await page.evaluate(() => window.__shell!.phone.sleep());
  // Both changes go to the server directly, past the page, which can learn of them only by asking
  // again.
  await postAs(server, 'demo', 'library/playlists.php', { action: 'create', name: '平板上的听单' });
  await postAs(server, 'demo', 'random/pick.php', { tags: ['r:诗'] });

  const drawn = page.waitForRequest(request => request.url().includes('random/pool.php'));
  await page.evaluate(() => window.__shell!.phone.wake());
  expect(new URL((await drawn).url()).searchParams.get('tags')).toBe('r:诗');
  await page.getByRole('button', { name: '平板上的听单' }).waitFor();
});

test('a list that is asked for before its page has a script opens with it', async () => {
  const { page, server, errors } = await openApp({ user: 'demo' });
  errors.expect(/ERR_FAILED/);
  const list = page.locator('#profile-favorites-overlay');
  // The route is set before the reload, so the app starts without this script and the first tap on
  // the favourites has to fail with a notice.
  await page.route('**/list-pages.js*', route => route.abort());
  await page.reload();
  await page.locator('[data-tab="profile"]').tap();
  await page.getByRole('button', { name: '我的收藏' }).tap();
  await told(page, '加载失败，请重试');
  expect(await list.isVisible()).toBe(false);

  const script = await hold(page, /list-pages/);
  // The tap on the home page waits for the held script. Leaving the tab before the release makes
  // that wish outdated, while the sheet asked for next is still wanted.
  await page.locator('[data-tab="home"]').tap();
  await page.locator('#home-tingdan-rec-scroller .home-work-item').first().tap();
  await script.held;
  await page.locator('[data-tab="profile"]').tap();
  // `void` keeps the promise from being handed back. `evaluate` would wait for it, and the script
  // that it may need is released only on the next line.
  await page.evaluate(() => void window.LumoraLibrary!.showAddSheet(12, '乐游原'));
  await script.release();
  await page.getByText('将「乐游原」加入').waitFor();
  await page.getByRole('button', { name: '取消' }).tap();
  await page.getByRole('button', { name: '我的收藏' }).tap();
  await list
    .getByText(/^已收藏/)
    .filter({ visible: true })
    .waitFor();
  // Who has left the home page is not taken to the list that they tapped there.
  expect(server.log.filter(({ path }) => path.endsWith('library/playlist.php'))).toEqual([]);
});

test('a listening list is made, filled, played and emptied again', async () => {
  const { page, picture } = await listenTo(311);
  // The name of the new list is asked for in a dialog of the browser. Playwright dismisses dialogs
  // that nobody listens to, so the handler is set before the button is pressed.
  page.on('dialog', dialog => void dialog.accept('清明时节'));
  const shown = (name: string) => page.locator(`#panel-${name}`).waitFor();
  // The new list begins with the work that is on, and on a slow machine this one would be over by then.
  await page.evaluate(() => window.__lmrMiniCore!.pause());
  await page.getByRole('button', { name: '返回', exact: true }).click();
  await page.locator('[data-tab="profile"]').click();
  await page.getByRole('button', { name: '我的听单' }).click();
  await page.getByRole('button', { name: '新建', exact: true }).click();
  await page.getByRole('button', { name: '清明时节 1 首' }).waitFor();

  await page.evaluate(() => window.LumoraLibrary!.showAddSheet(12, '乐游原'));
  // The count follows the list through the test: 1 with the work that is on, 2 after this, and 0
  // once both are removed.
  await page.getByRole('button', { name: '清明时节 (1 首)' }).click();
  await page.locator('#add-playlist-modal').waitFor({ state: 'hidden' });
  await page.getByRole('button', { name: '清明时节 2 首' }).click();
  await shown('playlist');
  await picture('listening list');
  await page.locator('li', { hasText: '乐游原' }).getByRole('button', { name: '从听单移除' }).click();
  await page.locator('li', { hasText: '乐游原' }).waitFor({ state: 'hidden' });
  await page.getByRole('button', { name: '播放全部' }).click();
  await page.waitForFunction(() => window.LmrContentApp!.getCurrentTrack()?.title === '静夜思');
  // Heard to its end, it begins anew next time.
  const positionIs = (test: string) =>
    page.waitForFunction(`(t => ${test})(window.LmrPlayProgressRepo.readMap()[311]?.t)`);
  // A position that is not stored yet is undefined, which is neither above 3 nor equal to 0, so
  // both waits hold out until something has been written.
  await positionIs('t > 3');
  // Close enough to the end that the work runs out by itself.
  await page.evaluate(() => window.LmrPlayerCore!.getCore().seek(8));
  await positionIs('t === 0');
  await page.getByRole('button', { name: '从听单移除' }).click();
  await page.getByText('听单为空').waitFor();

  // Each Back undoes one layer, from the list to the lists and then to the profile. At the end the
  // overlay stack has to be empty, too.
  await page.goBack();
  await shown('library');
  await page.getByRole('button', { name: '清明时节 0 首' }).waitFor();
  await page.goBack();
  await shown('profile');
  await page.getByRole('button', { name: '浏览历史' }).click();
  await page.locator('#profile-history-list li:first-child').getByText('静夜思').waitFor();
  await page.goBack();
  await page.locator('#profile-history-overlay').waitFor({ state: 'hidden' });
  expect(await page.evaluate(() => window.LmrOverlayStack!.isOpen())).toBe(false);
});

test('the work heard last waits also when the server has missed it', async () => {
  const { page, errors } = await openApp({ user: 'demo' });
  errors.expect(/ERR_FAILED/);
  const waiting = () => page.waitForFunction(() => window.LmrContentApp?.getCurrentTrack()?.id);
  const before = await (await waiting()).jsonValue();
  // Only writing to the history fails; reading it falls through to the network. The route outlives
  // the reload below, so the server still doesn't know of the work by then.
  await page.route(/library\/history/, route =>
    route.request().method() === 'POST' ? route.abort() : route.fallback(),
  );
  const missed = page.waitForEvent('requestfailed', request => /library\/history/.test(request.url()));
  await page.locator('#home-work-grid .home-work-item').nth(2).tap();
  // Once the request has failed, only the phone can know which work was heard last.
  await missed;
  const heard = await (await waiting()).jsonValue();
  expect(heard).not.toBe(before);
  await page.reload();
  expect(await (await waiting()).jsonValue()).toBe(heard);
});

test.each([{ shell: false }, { shell: true }])(
  'the work heard last waits without a server too, and leaves with its account, also an open player, %o',
  async options => {
    const app = await openApp({ user: 'demo', ...options });
    const { page, server, errors } = app;
    errors.expect(/Failed to load resource|net::/);
    const waiting = () => page.waitForFunction(() => window.LmrContentApp?.getCurrentTrack()?.id);
    const work = Number(await (await waiting()).jsonValue());
    await hear(app, work, 9);
    await synced(app);

    server.weather.set('api/*', 'vanish');
    await page.reload();
    expect(await (await waiting()).jsonValue()).toBe(work);
    await page.locator('#mini-player').waitFor();
    server.weather.clear();
    // The wait gives the first time above zero at which the work plays. Had it begun at the start
    // and jumped to its place afterwards, this would be a fraction of a second and not 9 or more.
    await page.locator('#mini-play').tap();
    const first = await page.waitForFunction(() => {
      const { playing, currentTime } = window.LmrPlayerCore!.getCore().getState();
      return playing && currentTime;
    });
    expect(await first.jsonValue()).toBeGreaterThanOrEqual(9);
    await page.locator('#mini-play').tap();

    await page.reload();
    const { title } = (await (await waiting()).evaluate(() => window.LmrContentApp!.getCurrentTrack()))!;
    await page.locator('[data-tab="profile"]').click();
    // The player is left open over the profile when the account changes, so it has to close by
    // itself.
    await page.locator('#mini-track-info').tap();
    await page.locator('#panel-player.is-expanded').waitFor();
    await enterSession(page, server.signIn('demo2'));
    // The next account may already have its own last work here.
    expect(await page.evaluate(() => window.LmrContentApp!.getCurrentTrack()?.id)).not.toBe(work);
    await page.locator('#panel-player').waitFor({ state: 'hidden' });
    // Zero is right in both cases, when the mini player is hidden and when it shows a work of the
    // next account.
    await expect
      .poll(() => page.locator('#mini-track-info').filter({ visible: true, hasText: title }).count())
      .toBe(0);
  },
);
