/*
 * These journeys check that the players in sight name the same work and state, and that this is
 * what sounds. `listen` opens the app with four known works and starts the first. `shown` then
 * reads the page, the phone's own player if it is showing, and both sources of sound into one
 * small record. The two expectations poll that record, because page and engine catch up with each
 * other only after a while. Both tests run once for each kind of phone in `PHONES`.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { type AppOptions, openApp } from './journey.ts';

const PATIENCE = { timeout: 20_000, interval: 200 };
/**
 * In the order of the ids that `listen` queues, so `TITLES[1]` is the work one step after the
 * start.
 */
const TITLES = ['江州重别薛六柳八二员外', '乐游原', '夜雨寄北', '韩碑'];
const PHONES: Record<string, AppOptions> = { 'the page': { shell: true }, 'the phone': { screen: true } };

/** Title and play key of every player that is in sight, each pair once, and what really sounds. */
const shown = (page: Page) =>
  page.evaluate(() => {
    const { phone, screen } = window.__shell!;
    const { audio, track } = window.__lmrMiniCore!;
    const read = (root: ParentNode, title: string, key: string) =>
      [root.querySelector(title)!.textContent, root.querySelector(key)!.getAttribute('aria-label')].join(' ');
    // The mini player is read whether or not it is covered. The other two are added when they are
    // open.
    const players = [read(document, '#mini-title', '#mini-play')];
    if (!document.getElementById('panel-player')!.hidden) {
      players.push(read(document, '#full-player-title', '#full-btn-play'));
    }
    // `screen` is missing on a phone whose player is drawn by the page, and the optional chain
    // then skips this part.
    if (screen?.model.showing) {
      const { contentDocument } = document.querySelector<HTMLIFrameElement>('#phone-player')!;
      players.push(read(contentDocument!, 'h1', '[data-key="play"]'));
    }
    // Each source gives its title if it sounds and a falsy value if not. Two titles here would
    // mean that engine and page sound at once.
    const heard = [
      phone.engine.state().isPlaying && phone.engine.chrome.title,
      !audio.paused && audio.hasAttribute('src') && track!.title,
    ];
    // Players that agree fall together in the set: two times `乐游原 暂停` becomes one entry, while
    // `乐游原 暂停` and `乐游原 播放` stay two and fail the comparison.
    return { players: [...new Set(players)], heard: heard.filter(Boolean) };
  });

/**
 * The key is labelled with what a tap would do, so `暂停` stands for a work that is playing and `播放`
 * for one that is not.
 */
const expectPlaying = (page: Page, title = '', message = title) =>
  expect
    .poll(() => shown(page), { ...PATIENCE, message })
    .toEqual({ players: [`${title} 暂停`], heard: [title] });
const expectSilent = (page: Page, title = '', message = title) =>
  expect.poll(() => shown(page), { ...PATIENCE, message }).toEqual({ players: [`${title} 播放`], heard: [] });

async function listen(options: AppOptions) {
  const { page, errors } = await openApp({ user: 'demo', ...options });
  errors.expect(/Failed to load resource|The stand-in was told to fail/);
  await page.locator('#home-work-grid .home-work-item').first().waitFor();
  if (options.screen) await page.waitForFunction(() => window.LumoraNativePlayerAccept);
  await page.evaluate(async () => {
    const ask = async (id: number) => (await (await fetch(`api/content/work.php?id=${id}`)).json()).work;
    const core = window.__lmrMiniCore!;
    // `Promise.all` keeps the order of the ids, whichever answer comes first, so the queue matches
    // `TITLES`.
    const works = await Promise.all([101, 12, 13, 14].map(ask));
    core.outdateLists();
    core.submitQueue(works, 0);
    core.setLoopMode('list');
    await core.playAt(0);
  });
  await page.waitForFunction(() => window.__shell!.phone.engine.state().isPlaying);
  await page.locator('#mini-track-info').tap();
  // `??` falls back to the page's panel only when there is no `screen`. A `showing` of false is
  // kept, and the wait goes on.
  await page.waitForFunction(
    () => window.__shell!.screen?.model.showing ?? !document.getElementById('panel-player')!.hidden,
  );
  await expectPlaying(page, TITLES[0]);
  return page;
}

/**
 * `void` drops what `next()` returns, so the test does not wait for a step that may hang without a
 * connection.
 */
const next = (page: Page) => page.evaluate(() => void window.__lmrMiniCore!.next());

test.each(Object.keys(PHONES))(
  'without a connection %s names the work that next comes to, and that one sounds when it is back',
  async drawnBy => {
    const page = await listen(PHONES[drawnBy]!);
    await page.route(/get_audio/, route => route.abort());
    await page.evaluate(() => {
      // Rows 2 and 3 lose their address, while row 1 keeps the one it has. That is why the first
      // step still sounds and the two after it are silent.
      for (const row of window.__lmrMiniCore!.queue.slice(2)) row.playback_url = '';
      window.__shell!.phone.setOnline(false);
    });
    // What was readied ahead still sounds.
    await next(page);
    await expectPlaying(page, TITLES[1]);
    for (const title of TITLES.slice(2)) {
      await next(page);
      await expectSilent(page, title);
    }
    const onLockScreen = await page.evaluate(() => window.__shell!.phone.engine.chrome.title);
    expect(onLockScreen, 'its key starts what the engine holds').toBe(TITLES[1]);
    await page.unroute(/get_audio/);
    await page.evaluate(() => window.__shell!.phone.setOnline(true));
    // Nobody presses play here. The work the user stopped at, the fourth, must start by itself.
    await expectPlaying(page, TITLES[3]);
  },
);

test.each(Object.keys(PHONES))('what happens in the dark is what %s shows afterwards', async drawnBy => {
  const page = await listen(PHONES[drawnBy]!);
  const wake = () => page.evaluate(() => window.__shell!.phone.wake());
  // In the dark just the sound is compared. What the players show is checked after waking.
  const expectHeard = (...titles: string[]) =>
    expect.poll(async () => (await shown(page)).heard, PATIENCE).toEqual(titles);
  await page.evaluate(() => {
    const { phone } = window.__shell!;
    phone.sleep({ suspended: true });
    phone.engine.skip('next');
  });
  await expectHeard(TITLES[1]!);
  // The engine is toggled directly, as from the lock screen, so the page has to learn of the pause
  // when it wakes.
  await page.evaluate(() => window.__shell!.phone.engine.toggle());
  await wake();
  await expectSilent(page, TITLES[1], 'paused on the lock screen');

  await page.evaluate(() => window.__shell!.phone.engine.toggle());
  await expectPlaying(page, TITLES[1]);
  await page.evaluate(() => {
    window.__shell!.phone.sleep();
    window.LmrSleepTimer!.active!.setSeconds(2);
  });
  // Called without titles, it waits for an empty list, which is silence.
  await expectHeard();
  await wake();
  await expectSilent(page, TITLES[1], 'ended by the sleep timer');
});
