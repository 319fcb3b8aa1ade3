/*
 * Exercises random listening, which puts a queue of its own into the shared player core and gives
 * the member's queue back on leaving. Most tests begin with paused, which leaves three works with
 * the middle one stopped at six seconds, and go in with enter. Where that queue has to return as
 * it was, ownIsBack checks its works, place and silence. In between, the tests vary skips, tags,
 * accounts, network and shell, often by holding or replacing the server's answer for the pool.
 * State is read from the core inside the page and mostly polled, since changes arrive
 * asynchronously.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { NO_NETWORK } from '../src/kernel/request/request.ts';
import { type AppOptions, openApp, serve } from './journey.ts';
import { takeNotices, told } from './notices.ts';
import { switchAccount } from './users.ts';

/**
 * Each entry is passed on as options for the app, so a test that uses them runs once without the
 * shell and once with it.
 */
const ROADS = [{ shell: false }, { shell: true }];
const SOON = { timeout: 20_000 };
const POOL = 'api/random/pool.php';
/** Long enough not to end by itself. */
const OWN = { id: '101', time: 6 };

/**
 * Ids become strings so that numbers and text compare alike. Without a track the id is the text
 * "undefined", not an empty value, so a test that wants just some work has to match digits.
 */
const state = (page: Page) =>
  page.evaluate(() => {
    const { track, queue, currentTime, playing } = window.__lmrMiniCore!.getState();
    const ids = queue.map(({ id }) => String(id));
    return { id: String(track?.id), zid: track?.zid, ids, time: currentTime, playing };
  });

/**
 * The playing flag alone is not enough: the time has to have moved past zero. Passing an id
 * excludes that work, so the one that sounded before cannot end the wait.
 */
const sounds = (page: Page, other = '') =>
  page.waitForFunction(before => {
    const { track, currentTime, playing } = window.__lmrMiniCore!.getState();
    return playing && currentTime > 0 && String(track?.id) !== before;
  }, other);

/** A member whose own queue stands still in the middle of a work. */
async function paused(options: AppOptions = {}) {
  const app = await openApp({ user: 'demo', ...options });
  await app.page.locator('#mini-player').waitFor();
  // A browser plays once somebody has tapped.
  await app.page.locator('#bottom-nav [data-tab="home"]').tap();
  await app.page.evaluate(async own => {
    const ask = async (id: unknown) => (await (await fetch(`api/content/work.php?id=${id}`)).json()).work;
    const core = window.__lmrMiniCore!;
    // Promise.all keeps the order of the ids whatever order the answers come in, so index 1 is the
    // own work.
    const queue = await Promise.all([311, own.id, 134].map(ask));
    core._homeActivateTok++;
    core.submitQueue(queue, 1, 'play');
    core.setLoopMode('single');
    // The work is placed at six seconds without being started, which is the place and the silence
    // that ownIsBack expects later.
    await core.playAt(1, { force: true, autoplay: false, from: own.time });
  }, OWN);
  return app;
}

/**
 * The length itself is the condition: zero keeps the wait going, and the first works in the slot
 * end it.
 */
const warmed = (page: Page) => page.waitForFunction(() => window.LmrPlaySlots!.slotRandom().items.length);
const tapRandom = (page: Page) => page.locator('[data-action="random"]').tap();

/**
 * The works must be at hand before the tap, so that opening does not hang on the pool's answer.
 * The wait for sound names the own work, which would otherwise satisfy it if it were playing.
 */
async function enter(page: Page): Promise<void> {
  await warmed(page);
  await tapRandom(page);
  await sounds(page, OWN.id);
  await page.locator('.panel-player.is-random.is-expanded').waitFor();
}

async function ownIsBack(page: Page): Promise<void> {
  await page.locator('#panel-player').waitFor({ state: 'hidden' });
  await page.locator('#mini-player').waitFor();
  // The ids must agree in number and order. With precision 0, closeTo accepts less than half a
  // second of difference, so a time of 5.6 passes for 6 and 6.7 does not.
  await expect
    .poll(() => state(page), SOON)
    .toMatchObject({
      id: OWN.id,
      ids: ['311', OWN.id, '134'],
      time: expect.closeTo(OWN.time, 0),
      playing: false,
    });
  // The queue alone is not enough; the player's view must have left the random mode as well.
  await expect.poll(() => page.evaluate(() => window.LmrFullPlayerView!.active!.getModeId())).toBe('color');
}

test.each(ROADS)('one tap reads on and on, and leaving gives the own queue back, %o', async options => {
  const { page } = await paused(options);
  await enter(page);
  const first = (await state(page)).id;
  // A ratio can become a time only once the duration is known. At 0.99 a work of 200 seconds has
  // two left, so it ends by itself and the next has to follow without a key.
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().duration > 0);
  await page.evaluate(() => window.__lmrMiniCore!.seekRatio(0.99));
  await sounds(page, first);

  const heard = await page.evaluate(async () => {
    const core = window.__lmrMiniCore!;
    const ids = [core.track!.id];
    // As if each had been heard for long: those lengthen the queue, where early skips replace it.
    window.LmrRandomSkip!.nextKind = () => 'soft';
    while (ids.length < 120) {
      const moving = core.next();
      // The loop goes on as soon as the id has changed, without waiting for the promise of next.
      // The same work twice in a row would keep it here until the test times out.
      while (core.track!.id === ids[ids.length - 1]) await new Promise(resolve => setTimeout(resolve, 5));
      ids.push(core.track!.id);
      void moving;
    }
    return ids;
  });
  // Of 120 works, the first window covers numbers 1 to 100 and the second 21 to 120. Only a work
  // from the first twenty may therefore sound again, and only among the last twenty.
  expect(new Set(heard.slice(0, 100)).size).toBe(100);
  expect(new Set(heard.slice(-100)).size).toBe(100);
  // Soft skips lengthen the queue, so after this many of them works must also have been dropped
  // from it.
  expect((await state(page)).ids.length).toBeLessThanOrEqual(100);

  await page.getByRole('button', { name: '返回' }).tap();
  await ownIsBack(page);
  await page.locator('#mini-track-info').tap();
  await page.locator('.full-player-header #full-player-title').waitFor();
  await page.locator('#full-lyrics-body .lyric-line').first().waitFor();
});

test('after random listening the next start names the own work that sounded last', async () => {
  const { page } = await paused({ shell: true });
  // The own work has to sound before random listening begins, so that it is the last own one
  // played.
  await page.evaluate(() => window.__lmrMiniCore!.toggle());
  await sounds(page);
  await enter(page);
  await page.getByRole('button', { name: '返回' }).tap();
  await expect.poll(() => state(page), SOON).toMatchObject({ id: OWN.id, playing: true });
  await expect.poll(() => page.evaluate(() => String(window.LumoraUserWorks!.lastPlayed()?.id))).toBe(OWN.id);
});

test.each(ROADS)('an answer to a skip that comes after leaving plays nothing, %o', async options => {
  const server = await serve();
  // The original handler is kept so that the replacement can still draw real works. The server is
  // started by the test itself, which puts the replacement in place before the app asks for the
  // first time.
  const real = server.on.find('GET', POOL)!.handler;
  let answer = () => {};
  server.on.get(POOL, async exchange => {
    // Only requests for a skip are held. Those that fill the slot carry no skip_mode and pass at
    // once, or enter could not get in.
    if (exchange.query.text('skip_mode')) await new Promise<void>(resolve => (answer = resolve));
    const drawn = (await real(exchange)) as { items: object[] };
    return { items: drawn.items.map(item => ({ ...item, artist: null })) };
  });
  const { page } = await paused({ server, ...options });
  await enter(page);
  const asked = page.waitForRequest(/skip_mode=early/);
  await page.evaluate(() => {
    const core = window.__lmrMiniCore!;
    // Only a skip to the same author asks the pool.
    core.queue[1]!.zid = core.track!.zid;
    void core.next();
    window.LmrFullPlayerView!.active!.close();
  });
  await asked;
  await ownIsBack(page);
  // The wait is set up before the answer is let go, since a quick response would otherwise be
  // missed.
  const answered = page.waitForResponse(/skip_mode/);
  answer();
  await answered;
  // The state was already right before the answer came, so checking at once would prove nothing. A
  // late effect gets 300 ms to show, and then the same check is made again.
  await page.waitForTimeout(300);
  await ownIsBack(page);
});

// The page waits no longer than a tenth of a second for the sound, which a busy machine may miss.
test('the sound is started before the page is painted, at the opening and at a skip', {
  retry: 3,
}, async () => {
  const { page } = await paused();
  // A work that starts stops what is fetched ahead, so the address is asked for until it is there.
  await page.waitForFunction(() =>
    window.LumoraAudioAccess!.prefetchTrackUrl(window.LmrPlaySlots!.slotRandom().items[0] ?? null),
  );
  // Gives true when the title on the page is still the old one as the audio element is told to
  // play. It serves for the opening and for a skip alike.
  const titleAtStart = () =>
    page.evaluate(async () => {
      const core = window.__lmrMiniCore!;
      const { audio } = core;
      const title = document.getElementById('full-player-title')!;
      const before = title.textContent;
      // The turn in which the element gets its source.
      const starting = new Promise<boolean>(resolve => {
        // A property set on the element hides the prototype's play, so the call is noticed and
        // still reaches the real method. The title is compared in a microtask, after the running
        // code but before the browser can paint. Later calls do not matter, since a promise
        // settles once.
        audio.play = () => {
          void Promise.resolve().then(() => resolve(title.textContent === before));
          return HTMLMediaElement.prototype.play.call(audio);
        };
      });
      window.LmrRandomSkip!.nextKind = () => 'soft';
      // The first call finds random listening not yet live and opens it; the second finds it live
      // and skips.
      void (window.LmrRandomPage!.isRandomLive() ? core.next() : window.LmrContentApp!.playRandom());
      const isUnpainted = await starting;
      // The page has to catch up with the core here, or the next measurement would take an
      // outdated title as its starting point.
      while (title.textContent !== core.track!.title) await new Promise(resolve => setTimeout(resolve, 20));
      return isUnpainted;
    });
  expect(await titleAtStart()).toBe(true);
  await page.waitForFunction(() =>
    window.LumoraAudioAccess!.prefetchTrackUrl(window.__lmrMiniCore!.queue[1]!),
  );
  expect(await titleAtStart()).toBe(true);
  await page.locator('#full-album-art.playing').waitFor();
});

test('a second tap on "next" does not wait for the pool, and an own queue that played plays on', async () => {
  const server = await serve();
  const real = server.on.find('GET', POOL)!.handler;
  // A promise that never settles leaves the skip's request open for good, so the queue can move on
  // only if the second tap does not wait for it. Other requests for the pool are answered as
  // usual.
  server.on.get(POOL, exchange =>
    exchange.query.text('skip_mode') ? new Promise(() => {}) : real(exchange),
  );
  const { page } = await paused({ server });
  await page.locator('#mini-play').tap();
  await sounds(page);
  await enter(page);
  const index = await page.evaluate(async () => {
    const core = window.__lmrMiniCore!;
    core.queue[1]!.zid = core.track!.zid;
    void core.next();
    void core.next();
    await new Promise(resolve => setTimeout(resolve));
    return core.index;
  });
  // Two calls move the queue by a single place, from 0 to 1: the first is still waiting for the
  // pool, and the second goes to the work that is already there.
  expect(index).toBe(1);
  await page.goBack();
  await expect.poll(() => state(page), SOON).toMatchObject({ id: OWN.id, playing: true });
});

/** Each silences the random work in its way. */
const STOPS: [string, (page: Page) => Promise<unknown>][] = [
  ['the play key', page => page.evaluate(() => window.__lmrMiniCore!.toggle())],
  ['the sleep timer', page => page.evaluate(() => window.LmrSleepTimer!.active!.setSeconds(1))],
  [
    'a headset or a call',
    page =>
      page.evaluate(() =>
        (window.__shell ? window.__shell.phone.engine : window.__lmrMiniCore!.audio).pause(),
      ),
  ],
];

test.each(ROADS)('what has silenced random listening silences the own work too, %o', async options => {
  const { page } = await paused(options);
  // Ways out, matched by position with STOPS: the play key is followed by the close button, the
  // sleep timer by Back, and the outside pause by a change of tab. Each is used once, not in all
  // nine combinations.
  const leave = [
    () => page.locator('#full-player-close').tap(),
    () => page.goBack(),
    () => page.evaluate(() => window.LmrContentApp!.switchTab('discover')),
  ];
  for (const [at, [what, stop]] of STOPS.entries()) {
    await page.evaluate(() => window.LmrContentApp!.switchTab('home'));
    await page.locator('#mini-play').tap();
    await sounds(page);
    const { time } = await state(page);
    await enter(page);
    await stop(page);
    await expect.poll(async () => (await state(page)).playing, SOON).toBe(false);
    await leave[at]!();
    await page.locator('#panel-player').waitFor({ state: 'hidden' });
    // Rounding down leaves room for a work that comes back slightly earlier than it was left:
    // after 8.7 seconds, 8 is enough. A return to the beginning fails once at least a second had
    // been heard.
    await expect.poll(async () => (await state(page)).time, SOON).toBeGreaterThanOrEqual(Math.floor(time));
    // Long enough for a start that comes late.
    await page.waitForTimeout(700);
    expect(await state(page), what).toMatchObject({ id: OWN.id, playing: false });
  }
});

test('without a network the first random work says so in words, and sounds when it is back', async () => {
  const { page, errors } = await paused();
  errors.expect(/Failed to load resource/);
  await warmed(page);
  // The work is not asked for again when its address is at hand.
  await page.waitForFunction(() =>
    window.LumoraAudioAccess!.prefetchTrackUrl(window.LmrPlaySlots!.slotRandom().items[0] ?? null),
  );
  // Notices from before are taken out first, so that what is checked below belongs to the time
  // without a network.
  takeNotices(page);
  await page.context().setOffline(true);
  await tapRandom(page);
  await page.locator('.panel-player.is-random.is-expanded').waitFor();
  // The list must hold this sentence once and nothing else, so a second notice would fail the test
  // too.
  expect(await told(page, NO_NETWORK)).toEqual([NO_NETWORK]);
  await page.context().setOffline(false);
  await sounds(page, OWN.id);
  expect(takeNotices(page).filter(text => text !== NO_NETWORK)).toEqual([]);
});

test('tags that were chosen without a network hold: nothing of the old choice follows', async () => {
  const server = await serve();
  const real = server.on.find('GET', POOL)!.handler;
  // The first work must not end by itself meanwhile.
  server.on.get(POOL, async exchange => {
    const answer = (await real(exchange)) as { items: { duration_label: string }[] };
    // A label that begins with "0:" means less than a minute, so "0:48" is left out and "3:10"
    // stays. If nothing would remain, the answer passes whole, because an empty one would tell the
    // app that there are no works.
    const long = answer.items.filter(({ duration_label }) => !duration_label.startsWith('0:'));
    return long.length ? { ...answer, items: long } : answer;
  });
  const { page, errors } = await paused({ server });
  errors.expect(/Failed to load resource/);
  await enter(page);
  const before = await state(page);
  await page.locator('#full-btn-random-pick').tap();
  // The author of the current work is left out, since with the same author the old choice and the
  // new one could not be told apart.
  const chip = page.locator(`.random-pick-chip:not([data-key="a:${before.zid}"])`).first();
  const key = await chip.getAttribute('data-key');
  await chip.tap();
  await page.context().setOffline(true);
  await page.locator('#random-pick-close').tap();
  await told(page, NO_NETWORK);
  await page.evaluate(() => window.__lmrMiniCore!.next());
  // The old works behind the current one must be gone, so the skip has nowhere to go and the id
  // stays the same.
  expect(await state(page)).toMatchObject({ id: before.id, ids: [before.id] });

  // With the picker's next closing the user tries again, if the network's return hasn't done so already:
  // then the new works come behind the current one.
  await page.context().setOffline(false);
  await page.locator('#full-btn-random-pick').tap();
  await page.locator('#random-pick-close').tap();
  // While the last id is still that of the current work, nothing has been added behind it.
  await expect.poll(async () => (await state(page)).ids.at(-1), SOON).not.toBe(before.id);
  // The new works may have taken over already, and then a further skip is not needed.
  if ((await state(page)).id === before.id) await page.evaluate(() => window.__lmrMiniCore!.next());
  await expect.poll(async () => `a:${(await state(page)).zid}`, SOON).toBe(key);
  await sounds(page, before.id);
});

test('the fog comes with the next work when its script has failed once', async () => {
  const { page, errors } = await paused();
  errors.expect(/divineModeEarlyInit|ERR_FAILED/);
  const script = '**/js/divineModeEarlyInit.js*';
  // Listening begins before the page is opened, because the request fails while enter is still
  // running.
  const failed = page.waitForEvent('requestfailed', request => /divineModeEarlyInit/.test(request.url()));
  await page.route(script, route => route.abort());
  await enter(page);
  await failed;
  const canvas = page.locator('#full-immersive-host canvas');
  expect(await canvas.count()).toBe(0);
  // From here the script can load, but it has to be asked for again, which is what the next work
  // must bring about.
  await page.unroute(script);
  const { id } = await state(page);
  await page.locator('#full-btn-next').tap();
  await sounds(page, id);
  // Being in the document is enough here; the default wait would also demand that the canvas is
  // visible.
  await canvas.first().waitFor({ state: 'attached' });
});

test('a low window has room for a line of the text and all keys', async () => {
  const { page, picture } = await paused();
  await enter(page);
  for (const [width, height] of [
    [360, 560],
    [360, 640],
    [390, 664],
    [360, 720],
  ] as const) {
    await page.setViewportSize({ width, height });
    const keys = page.locator('#full-btn-random-pick, #full-btn-sleep');
    // Distance from the lower edge of each key to that of the window. In a window 560 high, a key
    // that ends at 572 gives -12, and a negative number means that it is cut off. The smallest
    // distance decides for both keys.
    const edges = () =>
      keys.evaluateAll(all => all.map(key => Math.round(innerHeight - key.getBoundingClientRect().bottom)));
    await expect.poll(async () => Math.min(...(await edges()))).toBeGreaterThanOrEqual(0);
    const line = await page.locator('#lmr-random-cue').boundingBox();
    // A line that is not visible has no box, and its undefined height fails the comparison as
    // well.
    expect(line?.height, `line at ${height}`).toBeGreaterThan(30);
    await picture(`random ${width} ${height}`);
  }
});

test('tags that hold no work can be changed although the page does not open', async () => {
  const { page } = await paused();
  await warmed(page);
  await page.evaluate(() => {
    // The storage key contains the user's id, so the tags apply to this account only. With the
    // slot emptied as well, no works drawn earlier are left to play from it.
    localStorage.setItem(`lmr_random_pick_v1:${window.LumoraNativeApp!.currentUser().id}`, '["a:999999"]');
    window.LmrPlaySlots!.slotRandom().items = [];
  });
  await expect
    .poll(async () => {
      // Asked again on each round until the picker shows; the round that finds it open is the
      // last.
      await page.evaluate(() => window.LmrContentApp!.playRandom());
      return page.locator('#random-pick-overlay').isVisible();
    }, SOON)
    .toBe(true);
  await page.getByRole('button', { name: '清空' }).tap();
  await page.locator('#random-pick-close').tap();
  await sounds(page, OWN.id);
  await page.locator('.panel-player.is-random.is-expanded').waitFor();
  await page.goBack();
  await ownIsBack(page);
});

test('tags whose works come after leaving hold for the next visit', async () => {
  const { page, server } = await paused();
  await enter(page);
  const real = server.on.find('GET', POOL)!.handler;
  let answer = () => {};
  const held = new Promise<void>(resolve => (answer = resolve));
  // Replaced only after enter, so the opening was answered normally. Requests from here on share
  // one promise, and a single call of answer lets all of them go.
  server.on.get(POOL, exchange => held.then(() => real(exchange)));
  await page.locator('#full-btn-random-pick').tap();
  const chip = page.locator('.random-pick-chip').first();
  const key = await chip.getAttribute('data-key');
  await chip.tap();
  await page.locator('#random-pick-close').tap();
  await page.locator('#full-player-close').tap();
  await ownIsBack(page);
  answer();
  const authors = () =>
    page.evaluate(() => [...new Set(window.LmrPlaySlots!.slotRandom().items.map(({ zid }) => `a:${zid}`))]);
  // One author in the set means that each work in the slot fits the chosen tag. The own queue is
  // checked again afterwards, because filling the slot must not disturb it.
  await expect.poll(authors, SOON).toEqual([key]);
  await ownIsBack(page);
});

test('with the screen dark the phone reads five works on its own', async () => {
  const { page } = await paused({ shell: true });
  await enter(page);
  // Taken before the screen goes dark, as the order that the engine has to follow by itself.
  const { ids } = await state(page);
  await page.evaluate(() => window.__shell!.phone.sleep());
  for (const id of ids.slice(0, 5)) {
    const engine = () => page.evaluate(() => window.__shell!.phone.engine.state());
    await expect.poll(engine, SOON).toMatchObject({ trackId: id, isPlaying: true });
    await page.evaluate(() => {
      const { engine } = window.__shell!.phone;
      // A second before the end lets each work finish on its own, so the step to the next one
      // comes from the phone and not from a key.
      engine.seek(engine.state().duration - 1);
    });
  }
  await page.evaluate(() => window.__shell!.phone.wake());
  // Once awake, the page has to add works behind those that were heard in the dark, so the queue
  // grows past its earlier length.
  await expect.poll(async () => (await state(page)).ids.length, SOON).toBeGreaterThan(ids.length);
  await page.goBack();
  await ownIsBack(page);
});

test('tags narrow what plays at once; tags without works leave it playing', async () => {
  const { page, server } = await paused();
  await enter(page);
  await page.locator('#full-btn-random-pick').tap();
  const chip = page.locator('.random-pick-chip').first();
  const key = (await chip.getAttribute('data-key'))!;
  await chip.tap();
  // The picker is closed with Back here instead of its own button, and the choice has to count all
  // the same.
  await page.goBack();
  const authors = () =>
    page.evaluate(() => [...new Set(window.__lmrMiniCore!.queue.map(({ zid }) => `a:${zid}`))]);
  // The whole queue is looked at, the current work included, so a work by another author that was
  // sounding has to give way.
  await expect.poll(authors, SOON).toEqual([key]);
  await sounds(page);
  expect(await page.locator('#full-btn-random-pick').innerText()).toBe('自选');

  // A second app on the same server, signed in as the same user, must get works by the chosen
  // author without choosing anything itself.
  const other = await openApp({ user: 'demo', server });
  await warmed(other.page);
  const pack = await other.page.evaluate(() =>
    window.LmrPlaySlots!.slotRandom().items.map(({ zid }) => `a:${zid}`),
  );
  expect(new Set(pack), 'the tags belong to the account').toEqual(new Set([key]));

  // The text in empty is what the user is told, so the notice below has to repeat it word for
  // word.
  server.on.get(POOL, () => ({ items: [], empty: '这些标签下没有更多作品了' }));
  await page.locator('#full-btn-random-pick').tap();
  await page.getByRole('button', { name: '清空' }).tap();
  await page.locator('#random-pick-close').tap();
  await told(page, '这些标签下没有更多作品了');
  // An empty answer must leave the queue of the earlier choice in place and sounding.
  expect([await authors(), (await state(page)).playing]).toEqual([[key], true]);
  await page.goBack();
  await ownIsBack(page);
});

test('tags that change while it is paused start nothing: their works come next', async () => {
  const { page } = await paused();
  await enter(page);
  await page.evaluate(() => window.__lmrMiniCore!.toggle());
  const { id } = await state(page);
  await page.locator('#full-btn-random-pick').tap();
  const chip = page.locator('.random-pick-chip').first();
  const key = await chip.getAttribute('data-key');
  await chip.tap();
  await page.locator('#random-pick-close').tap();
  // Only what lies behind the current work counts. The paused work itself may be by another author
  // and has to stay.
  const following = () =>
    page.evaluate(() => {
      const { queue, index } = window.__lmrMiniCore!;
      return [...new Set(queue.slice(index + 1).map(({ zid }) => `a:${zid}`))];
    });
  await expect.poll(following, SOON).toEqual([key]);
  expect(await state(page)).toMatchObject({ id, playing: false });
});

test('without the pool the own queue stays; the next tap asks again', async () => {
  const server = await serve();
  const real = server.on.find('GET', POOL)!.handler;
  // The answer arrives without a network fault but has text where the list of works should be, so
  // there is nothing to play.
  server.on.get(POOL, () => ({ items: 'rubbish' }));
  const { page } = await paused({ server });
  await tapRandom(page);
  await told(page, '还没有可播的随机作品');
  await ownIsBack(page);
  server.on.get(POOL, real);
  await expect
    .poll(async () => {
      await page.evaluate(() => window.LmrContentApp!.playRandom());
      // The owner of the slots is asked, since the notice from the first try says nothing about
      // whether this one has succeeded.
      return page.evaluate(() => window.LmrPlaySlots!.owner());
    }, SOON)
    .toBe('random');
  // Another screen takes the page's place.
  await page.evaluate(() => window.LmrContentApp!.switchTab('discover'));
  await ownIsBack(page);
});

test('who taps 随机 while the home page still loads finds a work in the mini player on coming back', async () => {
  const { page } = await openApp({ user: 'demo' });
  const slow = /home-foryou\.php/;
  // The handler neither answers nor aborts, so the home list goes on loading. Taking the route
  // away later affects only new requests.
  await page.route(slow, () => {});
  const heard = page.waitForResponse(/history\.php/);
  await page.reload();
  await heard;
  await page.waitForTimeout(1000);
  // Still empty a second after the history has come, so there is no own queue that random
  // listening could give back.
  expect(await state(page)).toMatchObject({ ids: [] });
  await page.unroute(slow);
  await tapRandom(page);
  await sounds(page);
  await page.locator('.panel-player.is-random.is-expanded').waitFor();
  // Meanwhile home has come to rest, and the mini player's own work too late.
  await page.waitForTimeout(1000);
  await page.goBack();
  await page.locator('#panel-player').waitFor({ state: 'hidden' });
  await page.locator('#mini-player').waitFor();
  // Which work it is does not matter, only that there is one and that it is silent.
  expect(await state(page)).toMatchObject({ id: expect.stringMatching(/^\d+$/), playing: false });
});

test('the page does not open over the tab that the user has gone on to', async () => {
  const { page } = await paused();
  await warmed(page);
  await page.evaluate(() => {
    // Both calls are made in one turn, so the tab changes while the random page is still on its
    // way.
    void window.LmrContentApp!.playRandom();
    void window.LmrContentApp!.switchTab('discover');
  });
  // Nothing marks the moment at which a page fails to open, so a late opening is given a fixed
  // time to happen.
  await page.waitForTimeout(1500);
  await ownIsBack(page);
});

test('the next account has neither the queues nor the tags of the one before', async () => {
  const { page, server } = await paused({ shell: true });
  await enter(page);
  await page.locator('#full-btn-random-pick').tap();
  await page.locator('.random-pick-chip').first().tap();
  // The pattern ends right after exclude, so a request with tags behind it does not match. The
  // next account has to ask without those of the one before.
  const asked = page.waitForRequest(/pool\.php\?n=\d+&exclude=\d*$/);
  await switchAccount(page, 2, server.signIn('demo2'));
  await page.locator('#panel-player').waitFor({ state: 'hidden' });
  expect(await page.locator('#random-pick-overlay').isHidden()).toBe(true);
  const { ids, playing } = await state(page);
  // The first value would be true only for three works with the own one among them, that is, for
  // the old queue.
  expect([ids.includes(OWN.id) && ids.length === 3, playing]).toEqual([false, false]);
  await page.evaluate(() => window.LmrContentApp!.switchTab('home'));
  await asked;
});

test('who signs in on the home page hears by the tags of the account at once', async () => {
  const { page, server } = await openApp({ shell: true });
  const session = server.signIn('demo');
  // The tags are stored under the session's account while the page itself is still signed out, so
  // it can learn of them only by signing in.
  await page.evaluate(async id => {
    await window.LmrNativeBootstrap!.fetchJson('api/random/pick.php', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: '{"tags":["a:1"]}',
      session: id,
    });
  }, session);
  await page.locator('#home-work-grid .home-work-item').first().waitFor();
  // Set up before signing in, so it catches the first request for the pool from then on. That one
  // must carry the tag already, not just a later one.
  const asked = page.waitForRequest(/pool\.php/);
  await page.evaluate(async id => {
    await window.LmrNativeAuth!.enterSession(id);
    void window.LmrContentApp!.playRandom();
  }, session);
  expect(new URL((await asked).url()).searchParams.get('tags')).toBe('a:1');
});

test("on the phone's own page: the tags open over it, and Back gives the own queue back", async () => {
  const { page } = await paused({ screen: true });
  await warmed(page);
  await tapRandom(page);
  await sounds(page, OWN.id);
  await page.frameLocator('#phone-player').locator('.key[data-key="randomPick"]').tap();
  await page.locator('.random-pick-chip').first().tap();
  await page.locator('#random-pick-close').tap();
  await page.frameLocator('#phone-player').getByText('自选').waitFor();
  // Back has to wait until the phone's page is no longer suspended, so that it reaches the player
  // after the picker has gone.
  await page.waitForFunction(() => !window.__shell!.screen!.model.suspended);
  await page.evaluate(() => window.__shell!.back());
  await ownIsBack(page);
});
