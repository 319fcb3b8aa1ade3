/*
 * Drives the video pager by touch, keys and links, and checks which sound is heard and which video
 * is in view. Most tests open a video, wait until it has settled, disturb it with a swipe, a slow
 * or failing server or another part of the app, and then look again. The sounding media are
 * compared as a whole list, so a work or a second video still playing beneath fails a test as
 * surely as silence does. Several tests run twice, in a plain browser and in the phone's shell.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { Refusal } from '../dev/server/exchange.ts';
import { hold } from './hold.ts';
import { openApp, serve } from './journey.ts';
import { told } from './notices.ts';
import { retime } from './retime.ts';

const ROADS = [{ shell: false }, { shell: true }];
/**
 * A poll gives up after one second by default, too short for a video that has yet to load.
 */
const SOON = { timeout: 20_000 };
/** 静夜思, the first of the server's own order. */
const FIRST = 311;

/** The work ids of the videos that sound, in the page or beneath it, and "work" for the player. */
const sounding = (page: Page) =>
  page.evaluate(() => [
    ...[...document.querySelectorAll('video')]
      .filter(video => !video.paused && !video.muted && video.currentTime > 0)
      .map(({ src }) => new URL(src).searchParams.get('id')),
    ...(window.__lmrMiniCore!.getState().playing ? ['work'] : []),
  ]);

/** A browser plays a linked video once somebody has tapped. */
const start = (page: Page) => page.locator('#lmr-vp-play').tap();

/** Waits until the pager takes swipes, and only the video in view sounds. */
async function settles(page: Page, title: string): Promise<void> {
  await page.locator('#lmr-vp-title', { hasText: title }).waitFor();
  // The title changes as soon as a slide begins, so the title alone doesn't show that the pager
  // has come to rest.
  await page.waitForFunction(() => window.__lmrVideoPager!.state.phase === 'showing');
  const id = await page.evaluate(() => window.__lmrVideoPager!.state.lastMeta!.id);
  // Polled, because the sound may start after the phase has changed. The ids in the addresses are
  // strings.
  await expect.poll(() => sounding(page), SOON).toEqual([String(id)]);
}

/**
 * A negative `dy` moves the finger up, to the next video: -120 takes it from 300 to 180. It
 * returns when the touches are sent, not when the pager has moved, so callers wait for the result
 * themselves.
 */
async function swipe(page: Page, dy: number): Promise<void> {
  // Playwright's touchscreen can only tap, so the moves go through the browser's own protocol.
  const touch = await page.context().newCDPSession(page);
  await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: 150, y: 300 }] });
  await touch.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [{ x: 150, y: 300 + dy }] });
  await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await touch.detach();
}

/**
 * Videos that still hold an address. Paused ones count too, which `sounding` would not show.
 */
const loaded = (page: Page) => page.locator('video[src]').count();

test.each(ROADS)('a card opens its video over a playing work, and Back ends it, %o', async options => {
  const { page } = await openApp({ user: 'demo', ...options });
  await page.locator('#home-work-grid .home-work-item').first().tap();
  // The work must really be heard first, or its silence under the video would prove nothing.
  await expect.poll(() => sounding(page), SOON).toEqual(['work']);
  await page.locator('[data-home-page="video"]').tap();
  const card = page.locator('.home-video-card').nth(1);
  // The card's title stands between the marks 《 and 》 and is compared with the pager's.
  const title = /《(.+)》/.exec(await card.innerText())![1]!;
  await card.tap();
  await settles(page, title);
  expect(await page.locator('body.lmr-video-native').count()).toBe(options.shell ? 1 : 0);

  // No swipe waits for the one before. If each counted, the places from the start would be 1, 2,
  // 1, 2, 1, 0, 1, 2, 3, 2; whichever video they end on has to sound alone.
  for (const dy of [-120, -120, 120, -120, 120, 120, -120, -120, -120, 120]) await swipe(page, dy);
  await settles(page, '');
  await swipe(page, -120);
  // Back comes while the last slide is still moving.
  await page.goBack();
  await page.locator('#lmr-video-pager').waitFor({ state: 'hidden' });
  // Longer than the move that was under way.
  await page.waitForTimeout(600);
  // The work has not started again either, and no video keeps its address.
  expect([await sounding(page), await loaded(page)]).toEqual([[], 0]);

  await page.locator('.home-video-card').last().scrollIntoViewIfNeeded();
  await page.locator('#home-page-video').evaluate(feed => feed.scrollTo(0, feed.scrollHeight));
  // Index 39 is the fortieth card, so the feed has to go on loading at its end after the pager has
  // closed.
  await page.locator('.home-video-card').nth(39).waitFor();
});

test.each(ROADS)('a like and a comment are still there after a video that fails, %o', async options => {
  const server = await serve();
  // The real handler is taken before its replacement is registered, which passes requests on to
  // it.
  const real = server.on.find('GET', 'api/get-video.php')!.handler;
  server.on.get('api/get-video.php', async exchange => {
    const info = (await real(exchange)) as { title: string };
    // Just this one video is refused; its neighbours answer as usual.
    if (info.title.includes('江雪')) throw new Refusal('视频已下架');
    return info;
  });
  const { page } = await openApp({ server, user: 'demo', path: `?video=${FIRST}`, ...options });
  if (!options.shell) await start(page);
  await settles(page, '静夜思');
  await page.locator('#lmr-vp-like').tap();
  await page.locator('#lmr-vp-like.is-on').waitFor();

  await swipe(page, -120);
  await page.locator('#lmr-vp-title', { hasText: '视频已下架' }).waitFor();
  // The video before must not go on sounding behind the error.
  expect(await sounding(page)).toEqual([]);
  await swipe(page, 120);
  await settles(page, '静夜思');
  expect(await page.locator('#lmr-vp-like').getAttribute('aria-pressed')).toBe('true');

  // Read before the comment is sent, so the check below asks for exactly one more.
  const comments = Number(await page.locator('#lmr-vp-cmt-n').innerText());
  await page.locator('#lmr-vp-cmt').tap();
  await page.locator('#full-cmt-textarea').fill('好听');
  await page.locator('#full-cmt-send').tap();
  await page.locator('#full-comment-list').getByText('好听', { exact: true }).waitFor();
  // Back closes the comments and leaves the video open.
  await page.goBack();
  await expect.poll(() => page.locator('#lmr-vp-cmt-n').innerText(), SOON).toBe(String(comments + 1));

  // The player has a like button for the same work.
  await page.evaluate(async id => {
    window.LmrVideoPager!.close();
    // The like was on, so this toggle takes it off without the pager's knowledge. Opened again,
    // the pager must show the server's state and not its own memory.
    await fetch('api/work-like.php', { method: 'POST', body: new URLSearchParams(`id=${id}&action=toggle`) });
    window.LmrVideoPager!.openId(id);
  }, FIRST);
  await page.locator('#lmr-vp-like[aria-pressed="false"]').waitFor();
});

test('a guest watches a link; a phone that cannot play it leaves that to the page', async () => {
  const { page } = await openApp({ shell: true, path: `?video=${FIRST}` });
  await settles(page, '静夜思');
  await page.locator('#lmr-vp-fav').tap();
  await page.locator('#loginModal').waitFor();
  // This closes the login dialog, and the video stays open for the next swipe.
  await page.goBack();

  // From here the shell's own player refuses, so the video of the page has to take over.
  await page.evaluate(() => window.__shell!.fail('LumoraVideo.play'));
  await swipe(page, -120);
  await settles(page, '江雪');
  const live = page.locator('.lmr-vp-pane:first-child > video');
  await live.waitFor();

  await page.locator('#lmr-vp-bar').tap({ position: { x: 150, y: 14 } });
  await page.locator('#lmr-vp-rotate').tap();
  await page.locator('.is-land video.is-wide:visible').first().waitFor();
  // The tap on the bar has moved the video ahead. Turning the picture must keep that place and not
  // begin anew.
  expect(await live.evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(3);
});

test('Escape closes the sheet over a video, and spares a comment whose word is still being chosen', async () => {
  const { page } = await openApp({ user: 'demo', path: `?video=${FIRST}` });
  await start(page);
  await settles(page, '静夜思');
  await page.locator('#lmr-vp-share-btn').tap();
  await page.locator('#lmr-vp-share-sheet').waitFor();
  await page.keyboard.press('Escape');
  await page.locator('#lmr-vp-share-sheet').waitFor({ state: 'hidden' });

  await page.locator('#lmr-vp-cmt').tap();
  const text = page.locator('#full-cmt-textarea');
  await text.waitFor();
  await text.focus();
  const ime = await page.context().newCDPSession(page);
  // Three letters are typed but not yet turned into a character, with the caret behind them.
  await ime.send('Input.imeSetComposition', { text: 'hao', selectionStart: 3, selectionEnd: 3 });
  // During a composition this key belongs to the input method, so the sheet must not take it as
  // its own.
  await page.keyboard.press('Escape');
  await page.waitForTimeout(600);
  // Looks once without waiting, so the pause before it leaves time for a wrong closing to finish.
  expect(await text.isVisible()).toBe(true);
});

test('a swipe counts although the first video is still starting', async () => {
  const { page, server } = await openApp({ path: `?video=${FIRST}` });
  await start(page);
  await settles(page, '静夜思');
  server.weather.set('api/get-video.php', 'slow', { ms: 1500 });
  await page.evaluate(id => {
    const { state, infos, nav } = window.__lmrVideoPager!;
    const next = state.lastMeta!.next_id!;
    // Forgetting the next video makes the pager ask the slowed server for it again.
    infos.forget(next);
    nav.open([{ id }, { id: next }]);
    // Called in the same task as the opening, before the first video can have come into view.
    nav.move(1);
  }, FIRST);
  await page.waitForFunction(() => window.__lmrVideoPager!.state.phase === 'showing');
  // Read once, without a wait: the first video to be shown must already be the second one, or the
  // swipe was lost.
  expect(await page.locator('#lmr-vp-title').innerText()).toBe('江雪');
  await settles(page, '江雪');
});

test.each(ROADS)(
  'a second tap on the card does not stop the video, and a later one does, %o',
  async options => {
    const { page } = await openApp({ user: 'demo', path: '?page=video', ...options });
    const card = page.locator('.home-video-card').first();
    await card.waitFor();
    const id = await card.getAttribute('data-work-id');
    // The end anchor keeps a longer id out: for card 31, a request for 311 is not held.
    const address = await hold(page, new RegExp(`get-video\\.php\\?id=${id}$`));
    await card.tap();
    // The pager may not be loaded yet, hence the optional access.
    await page.waitForFunction(() => window.__lmrVideoPager?.state.open);
    await page.waitForTimeout(800);
    // A tap acts only when it can't become a double tap any more. Here that is when the video shows.
    const taps = await page.evaluateHandle(tapMs => {
      const { setTimeout } = window;
      const waiting: (() => void)[] = [];
      // Timers of exactly 300 ms are kept in a list, others run as usual. Push returns the new
      // length, so the kept ones get -1, -2 and so on, which can't be mistaken for the browser's
      // own positive ids.
      const wait = (run: () => void, ms: number) => (ms === tapMs ? -waiting.push(run) : setTimeout(run, ms));
      window.setTimeout = wait as typeof setTimeout;
      return {
        act() {
          // The real function is put back first, so timers set by the kept callbacks, and by later
          // taps, run normally.
          window.setTimeout = setTimeout;
          for (const run of waiting) run();
        },
      };
    }, 300);
    // This tap falls while the video's address is still held back.
    await page.touchscreen.tap(150, 300);
    await address.release();
    await page.waitForFunction(() => window.__lmrVideoPager!.state.phase === 'showing');
    // The tap takes effect now, with the video already showing, which is when it could stop it by
    // mistake.
    await taps.evaluate(({ act }) => act());
    await page.waitForTimeout(600);
    await expect.poll(() => sounding(page)).toHaveLength(1);
    // The play button would be visible if the tap had paused the video.
    expect(await page.locator('#lmr-vp-play').isVisible()).toBe(false);
    // With the timers restored, this tap acts by itself and does pause.
    await page.touchscreen.tap(150, 300);
    await page.locator('#lmr-vp-play').waitFor();
    expect(await sounding(page)).toEqual([]);
  },
);

test('a tap tries a linked video again; once closed, it does not come back with the page', async () => {
  const server = await serve();
  // Set before the page opens, so the very first request for the video fails.
  server.weather.set('api/get-video.php', 'fail');
  const { page, errors, picture } = await openApp({ server, user: 'demo', path: `?video=${FIRST}` });
  errors.expect(/get-video/);
  const retry = page.getByRole('button', { name: '重试' });
  await retry.waitFor();
  await picture('video failed');
  server.weather.clear();
  // The tap also lets the browser play with sound, so no tap on the play button is needed here.
  await retry.tap();
  await settles(page, '静夜思');

  await page.locator('#lmr-vp-close').tap();
  await page.locator('#lmr-video-pager').waitFor({ state: 'hidden' });
  // With the id gone from the address, a reload has no video to open.
  await expect.poll(() => page.url()).not.toContain('video=');
});

test.each(['.bottom-nav-item[data-tab="profile"]', '#search-input'])(
  'a pager that loads slowly does not open over another tab: %s',
  async next => {
    const { page } = await openApp({ user: 'demo', path: '?page=video' });
    let answer = () => {};
    const held = new Promise<void>(resolve => (answer = resolve));
    // Registered before the reload, so the script is held when the page asks for it again.
    await page.route('**/video-pager.js', route => held.then(() => route.continue()));
    // Waits for no more than the new document, since the load event might not come while the
    // script is held.
    await page.reload({ waitUntil: 'commit' });
    await page.locator('.home-video-card').first().tap();
    await page.locator(next).tap();
    // The script arrives after the user has gone elsewhere.
    answer();
    // This object appears when the script has run, so the check below can't pass merely because it
    // is still on its way.
    await page.waitForFunction(() => window.__lmrVideoPager);
    expect(await page.evaluate(() => window.LmrVideoPager!.isOpen())).toBe(false);
  },
);

test('a swipe moves on although the server does not answer, and so does the next', async () => {
  const { page } = await openApp({ path: `?video=${FIRST}` });
  await start(page);
  await settles(page, '静夜思');
  // Nothing is ever answered, and the swipe must not wait until the app gives up asking after ten seconds.
  await page.route(/get-video\.php/, () => {});
  // With the limit moved to a hundred seconds, a swipe can't succeed just because the request was
  // given up.
  await page.evaluate(retime, { from: 10_000, to: 100_000 });
  await page.evaluate(() => {
    const { state, infos } = window.__lmrVideoPager!;
    // What is known already would need no answer, so it is dropped. The two entries added to the
    // feed bring their own titles, which can be shown without the server.
    infos.forgetAll();
    state.feed.push({ id: 312, title: '甲' }, { id: 313, title: '乙' });
  });
  for (const title of ['甲', '乙']) {
    // The title shows as soon as a video begins to slide in. The next swipe counts when it has come.
    await page.waitForFunction(() => window.__lmrVideoPager!.state.phase !== 'moving');
    await swipe(page, -120);
    await page.locator('#lmr-vp-title', { hasText: title }).waitFor();
  }
});

test('seconds and favourites go to the right video, and the end of one leads to the next', async () => {
  const { page } = await openApp({ user: 'demo' });
  const reports: { work_id: number; media: string }[] = [];
  // Listens before anything plays, so the first report can't be missed.
  page.on(
    'request',
    request => request.url().includes('report_listen') && reports.push(request.postDataJSON()),
  );
  await page.locator('#home-work-grid .home-work-item').first().tap();
  // More than three seconds are heard first, so there is listening time to report for the work.
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 3);
  await page.evaluate(id => window.LmrVideoPager!.openId(id), FIRST);
  await settles(page, '静夜思');
  // The first report belongs to the work: its seconds must not be booked as video when the video
  // opens.
  await expect.poll(() => reports[0]?.media, SOON).toBe('audio');

  await page.locator('#lmr-vp-fav').tap();
  await page.locator('#lmr-vp-fav.is-on').waitFor();
  const kept = await page.evaluate(() => Object.entries(localStorage));
  const favourites = kept.filter(([key]) => /fav/i.test(key));
  // The favourite is kept under the video's author and title, not those of the work that played
  // before.
  expect(String(favourites)).toContain('李白《静夜思》');

  // Nobody swipes here: the first video runs to its end and the next follows by itself.
  await settles(page, '江雪');
  await expect
    .poll(() => reports, SOON)
    .toContainEqual(expect.objectContaining({ work_id: FIRST, media: 'video' }));
});

test('scrolling at the end of a feed that fails asks twice, not at every step', async () => {
  const { page, server, errors } = await openApp({ user: 'demo', path: '?page=video' });
  errors.expect(/get-videos/);
  await page.locator('.home-video-card').nth(19).waitFor();
  server.weather.set('api/get-videos.php', 'fail');
  // Counting starts once the first twenty cards are there, so their own request is left out.
  let asked = 0;
  page.on('request', request => request.url().includes('get-videos.php') && asked++);
  await page.locator('#home-page-video').evaluate(async feed => {
    feed.scrollTop = feed.scrollHeight;
    while (!document.body.textContent!.includes('服务器出错了')) {
      // A scroll event about every 20 ms until the error shows: were each to ask, there would be
      // far more than two requests.
      feed.dispatchEvent(new Event('scroll'));
      await new Promise(resolve => setTimeout(resolve, 20));
    }
  });
  expect(asked).toBe(2);
});

test.each(ROADS)(
  'the earphones and the sleep timer mean the video, not the work heard before, %o',
  async options => {
    const { page } = await openApp({ user: 'demo', ...options });
    if (!options.shell) {
      // Records the handlers the page gives to the media session, so the test can press a key
      // itself. It has to run before the page's scripts, hence the reload.
      await page.addInitScript(() => {
        const keys: Record<string, MediaSessionActionHandler | null> = {};
        navigator.mediaSession.setActionHandler = (name, run) => void (keys[name] = run);
        Object.assign(window, { press: (action: MediaSessionAction) => keys[action]?.({ action }) });
      });
      await page.reload();
    }
    const press = (key: MediaSessionAction) =>
      page.evaluate(name => {
        // In the shell the key's name is not used: each press toggles the engine. Pause and play
        // must therefore be pressed in turn, each from the opposite state.
        if (window.__shell) window.__shell.phone.engine.toggle();
        else (window as unknown as { press(key: string): void }).press(name);
      }, key);
    await page.locator('#home-work-grid .home-work-item').first().tap();
    await expect.poll(() => sounding(page), SOON).toEqual(['work']);
    await page.evaluate(id => window.LmrVideoPager!.openId(id), FIRST);
    await settles(page, '静夜思');

    // Sooner, the phone's engine may only tell late of the reading that the video has silenced.
    await page.waitForTimeout(1200);
    await press('pause');
    await expect.poll(() => sounding(page), SOON).toEqual([]);
    await page.waitForTimeout(1000);
    // Looked at again a second later, in case the work starts once the video has stopped.
    expect(await sounding(page)).toEqual([]);
    await press('play');
    // Play has to resume the video and not the work heard before it.
    await expect.poll(() => sounding(page), SOON).toEqual([String(FIRST)]);

    // One second is left on the timer, and its end must silence the video as well.
    await page.evaluate(() => window.LmrSleepTimer!.active!.setSeconds(1));
    await told(page, '已停止播放');
    await expect.poll(() => sounding(page), SOON).toEqual([]);
    if (!options.shell) return;

    // Whoever sees only the lock screen starts what that names.
    await page.evaluate(() => window.__shell!.phone.sleep());
    // With the phone asleep, the same key starts the work and not the video.
    await press('play');
    await page.waitForTimeout(500);
    await page.evaluate(() => window.__shell!.phone.wake());
    await expect.poll(() => sounding(page), SOON).toEqual(['work']);
    await page.waitForTimeout(1000);
    // Waking the phone must not bring the video back beside the work.
    expect(await sounding(page)).toEqual(['work']);
  },
);

test('a video stays while its guest signs in', async () => {
  const { page } = await openApp();
  // A browser plays once somebody has tapped.
  await page.locator('#bottom-nav [data-tab="home"]').tap();
  await page.evaluate(id => window.LmrVideoPager!.openId(id), FIRST);
  await settles(page, '静夜思');
  await page.locator('#lmr-vp-fav').tap();
  await page.locator('#loginModal').waitFor();
  await page.evaluate(() => {
    const video = document.querySelector<HTMLVideoElement>('.lmr-vp-pane:first-child > video')!;
    // Puts the video 0.3 s before its end, so that it ends while the login dialog is open.
    video.currentTime = video.duration - 0.3;
  });
  await page.waitForFunction(() => document.querySelector<HTMLVideoElement>('.lmr-vp-pane > video')!.ended);
  await page.waitForTimeout(1000);
  // Elsewhere the end of a video leads to the next one; with the dialog open it must not.
  expect(await page.locator('#lmr-vp-title').innerText()).toBe('静夜思');
  await page.goBack();
  // The same video is still there after the dialog has closed, stopped and ready to be played
  // again.
  await page.locator('#lmr-vp-play').waitFor();
});

test('a like goes to the video that is seen, and a second tap waits for its answer', async () => {
  const { page } = await openApp({ user: 'demo' });
  await page.locator('[data-home-page="video"]').tap();
  await page.locator('.home-video-card').first().tap();
  await settles(page, '');
  // Takes the id from each like as it is sent, whether or not an answer comes.
  const liked: (string | null)[] = [];
  page.on('request', request => {
    if (request.url().includes('work-like.php'))
      liked.push(new URLSearchParams(request.postData()!).get('id'));
  });
  // A video that isn't known yet would come into view after both taps.
  await page.waitForFunction(() => {
    const { infos, state } = window.__lmrVideoPager!;
    return infos.known(state.feed[state.index + 1]!.id);
  });
  // The first like stays unanswered during both taps, so the second one meets a request under way.
  const answer = await hold(page, /work-like\.php/);
  const next = await page.evaluate(async () => {
    const { nav, state } = window.__lmrVideoPager!;
    const { id } = state.feed[state.index + 1]!;
    nav.move(1);
    // The clicks come 150 ms and 450 ms after the move. They are made inside the page, because
    // Playwright's own tap would first wait for the button to be still.
    for (const ms of [150, 300]) {
      await new Promise(resolve => setTimeout(resolve, ms));
      document.getElementById('lmr-vp-like')!.click();
    }
    return String(id);
  });
  await answer.release();
  await settles(page, '');
  await page.locator('#lmr-vp-like[aria-pressed="true"]').waitFor();
  // One request, for the video that came into view: neither one for the video before nor a second
  // that would take the like back.
  expect(liked).toEqual([next]);
});
