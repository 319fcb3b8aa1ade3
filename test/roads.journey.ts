/*
 * Plays four works in three kinds of phone and checks that what sounds, what the visible players
 * name and where the work stands all agree. A table of roads drives the main test: begin() puts
 * the page in one known state, the road acts on it, and arrive() polls shown() until it equals the
 * road's outcome. The roads share one page per phone, so begin() has to run before each of them. A
 * second test cuts the connection and steps through the queue with next.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { DevServer } from '../dev/server/server.ts';
import { type AppOptions, openApp } from './journey.ts';
import { enterSession } from './users.ts';

/**
 * In milliseconds: a poll looks every 200 ms and gives up after 20 seconds.
 */
const PATIENCE = { timeout: 20_000, interval: 200 };
/**
 * One test walks through the whole table of roads for a phone, so it gets 400 seconds.
 */
const LONG_MS = 400_000;
/** Works that last some minutes. Each was left at the same second. */
const IDS = [607, 612, 618, 622];
/**
 * In the same order as IDS. The index is also the position in the queue and the work number in an
 * outcome, so the two lists must change together.
 */
const TITLES = ['前出师表', '滕王阁序', '待漏院记', '前赤壁赋'];
const LEFT_AT_S = 100;

/**
 * The keys are test names and also the values that a road's `on` is compared with; the values are
 * handed to openApp.
 */
const PHONES: Record<string, AppOptions> = {
  browser: {},
  shell: { shell: true },
  'shell with its screen': { screen: true },
};
/**
 * The spelling must match a key of PHONES: a road whose `on` names no such key is skipped without
 * a word.
 */
const WITH_SCREEN = ['shell with its screen'];
const IN_SHELL = ['shell', ...WITH_SCREEN];

type Place = 'from its start' | 'from its place';

interface Road {
  name: string;
  /** What happens while the first work sounds from its place on. */
  go(page: Page, server: DevServer): Promise<unknown>;
  /** Which work every player in sight names afterwards, whether it sounds, and where it stands. */
  outcome: [work: number, is: 'sounds' | 'is silent', from: Place];
  /** Where there is such a road; without it everywhere. */
  on?: string[];
}

/** What every player in sight says, each answer once, and what really sounds. */
const shown = (page: Page) =>
  page.evaluate(leftAt => {
    // This function runs inside the page and sees none of this module's constants, so LEFT_AT_S
    // comes in as an argument.
    const core = window.__lmrMiniCore!;
    // In the plain browser there is no shell, so both stay undefined and the checks below pass
    // over them.
    const { phone, screen } = window.__shell ?? {};
    const { audio, track } = core;
    const read = (root: ParentNode, title: string, key: string) =>
      [root.querySelector(title)!.textContent, root.querySelector(key)!.getAttribute('aria-label')].join(' ');
    const players = [read(document, '#mini-title', '#mini-play')];
    if (!document.getElementById('panel-player')!.hidden) {
      players.push(read(document, '#full-player-title', '#full-btn-play'));
    }
    // The player that the phone draws lives in a frame with a document of its own, which queries
    // on the main document do not reach.
    if (screen?.model.showing) {
      const { contentDocument } = document.querySelector<HTMLIFrameElement>('#phone-player')!;
      players.push(read(contentDocument!, 'h1', '[data-key="play"]'));
    }
    // Sound can come from the phone's engine or from the page's audio element. If both play at
    // once, two titles remain and the comparison with a single one fails.
    const heard = [
      phone?.engine.state().isPlaying && phone.engine.chrome.title,
      !audio.paused && audio.hasAttribute('src') && track!.title,
    ];
    // Players that agree shrink to one entry. Two that differ leave two, which never equals the
    // single entry expected.
    return {
      players: [...new Set(players)],
      heard: heard.filter(Boolean),
      from: core.getState().currentTime < leftAt ? 'from its start' : 'from its place',
    };
  }, LEFT_AT_S);

/**
 * The key's label says what a press would do, so a sounding work shows 暂停. [1, 'sounds', 'from its
 * start'] becomes players ['滕王阁序 暂停'] and heard ['滕王阁序'].
 */
const expected = ([work, is, from]: Road['outcome']) => ({
  players: [`${TITLES[work]} ${is === 'sounds' ? '暂停' : '播放'}`],
  heard: is === 'sounds' ? [TITLES[work]] : [],
  from,
});
const arrive = (page: Page, outcome: Road['outcome'], message?: string) =>
  expect.poll(() => shown(page), { ...PATIENCE, message }).toEqual(expected(outcome));
/**
 * Called without titles, it waits for silence.
 */
const untilHeard = (page: Page, ...titles: (string | undefined)[]) =>
  expect.poll(async () => (await shown(page)).heard, PATIENCE).toEqual(titles);

/**
 * `void` drops what next() returns, so the call comes back before the new work has started;
 * callers poll for the result.
 */
const next = (page: Page) => page.evaluate(() => void window.__lmrMiniCore!.next());
const previous = (page: Page) => page.evaluate(() => void window.__lmrMiniCore!.prev());
const pause = (page: Page) => page.evaluate(() => window.__lmrMiniCore!.pause());
const pressPlay = (page: Page) => page.evaluate(() => window.__lmrMiniCore!.toggle());
/**
 * `beforeEnd` counts seconds back from the end: 0.5 leaves a moment to play out, 0 lands on the
 * end itself.
 */
const moveTo = (page: Page, beforeEnd: number) =>
  page.evaluate(left => {
    const core = window.__lmrMiniCore!;
    core.seek(core.getState().duration - left);
  }, beforeEnd);
/** As a row of the playlist does. */
const pick = (page: Page, at: number) =>
  page.evaluate(index => {
    const rows = [...window.__lmrMiniCore!.queue];
    void window.LmrContentApp!.playQueue(rows, index, { keepTingdan: true, listPick: true });
  }, at);
const setTimer = (page: Page) => page.evaluate(() => window.LmrSleepTimer!.active!.setSeconds(1));

/**
 * These two act on the phone's engine and not on the page's core, so roads that use them need a
 * shell.
 */
const skipOnLockScreen = (page: Page) => page.evaluate(() => window.__shell!.phone.engine.skip('next'));
const toggleOnLockScreen = (page: Page) => page.evaluate(() => window.__shell!.phone.engine.toggle());
/** A suspended page hears nothing of what happens meanwhile. */
const darken = (page: Page, { suspended = false } = {}) =>
  page.evaluate(how => window.__shell!.phone.sleep(how), { suspended });
const wake = (page: Page) => page.evaluate(() => window.__shell!.phone.wake());

async function setOnline(page: Page, on: boolean): Promise<void> {
  // The browser's network and the simulated phone's are switched separately. Rows 0 and 1 keep
  // their addresses when the connection goes; coming back online does not refill the others, but
  // begin() submits freshly fetched rows.
  await page.context().setOffline(!on);
  await page.evaluate(online => {
    // The address of a work further on may be known already.
    if (!online) for (const row of window.__lmrMiniCore!.queue.slice(2)) row.playback_url = '';
    window.__shell?.phone.setOnline(online);
  }, on);
}

/**
 * Every road on which sound starts, stops or is replaced, but for random listening and reading aloud, which
 * have journeys of their own. What the user picks goes on where they left it, what follows begins at its
 * start, and nothing sounds that nobody has asked for.
 */
const ROADS: Road[] = [
  { name: 'a row of the playlist', go: page => pick(page, 1), outcome: [1, 'sounds', 'from its place'] },
  {
    name: 'a row of the playlist that the phone draws',
    go: page => page.evaluate(() => window.__shell!.tell('LumoraPlayerUi', 'queuePick', { index: 1 })),
    outcome: [1, 'sounds', 'from its place'],
    on: WITH_SCREEN,
  },
  {
    name: 'a work on another page',
    go: page => page.evaluate(() => void window.LmrContentApp!.playWork(window.__lmrMiniCore!.queue[1]!)),
    outcome: [1, 'sounds', 'from its place'],
  },
  {
    name: 'the row that plays',
    go: page => pick(page, 0),
    outcome: [0, 'sounds', 'from its place'],
    on: ['browser'],
  },
  {
    name: 'the row that plays, where a second press pauses',
    async go(page) {
      // Sooner it would be the second half of a double tap.
      await page.waitForTimeout(1000);
      // begin() has already started row 0, so this pick is the second press.
      await pick(page, 0);
    },
    outcome: [0, 'is silent', 'from its place'],
    on: IN_SHELL,
  },
  { name: 'next', go: next, outcome: [1, 'sounds', 'from its start'] },
  { name: 'previous', go: previous, outcome: [3, 'sounds', 'from its start'] },
  { name: 'the work ends', go: page => moveTo(page, 0.5), outcome: [1, 'sounds', 'from its start'] },
  {
    name: 'pause, and play',
    async go(page) {
      await pause(page);
      // Without waiting for the pause to show, the toggle could meet a work that still sounds and
      // the road would prove nothing.
      await arrive(page, [0, 'is silent', 'from its place']);
      await pressPlay(page);
    },
    outcome: [0, 'sounds', 'from its place'],
  },
  {
    name: 'a paused work is moved to its end',
    async go(page) {
      await pause(page);
      // Reaching the end while paused must not bring on the next work. The end lies beyond 100
      // seconds, so it counts as "from its place".
      await moveTo(page, 0);
    },
    outcome: [0, 'is silent', 'from its place'],
  },
  { name: 'the sleep timer', go: setTimer, outcome: [0, 'is silent', 'from its place'] },
  {
    name: 'the connection returns after a pause',
    async go(page) {
      await setOnline(page, false);
      await pause(page);
      await setOnline(page, true);
    },
    outcome: [0, 'is silent', 'from its place'],
  },
  {
    name: 'the connection returns after a pick',
    async go(page) {
      await setOnline(page, false);
      // Row 2 has just lost its address, so the pick stays silent until the connection is back.
      await pick(page, 2);
      await untilHeard(page);
      await setOnline(page, true);
    },
    outcome: [2, 'sounds', 'from its place'],
  },
  {
    name: 'the connection returns after "previous"',
    async go(page) {
      await setOnline(page, false);
      // From row 0, previous wraps round to row 3, as the queue loops.
      await previous(page);
      await untilHeard(page);
      await setOnline(page, true);
    },
    outcome: [3, 'sounds', 'from its start'],
  },
  {
    name: 'next on the lock screen',
    go: skipOnLockScreen,
    outcome: [1, 'sounds', 'from its start'],
    on: IN_SHELL,
  },
  {
    name: 'the earphones pause',
    go: toggleOnLockScreen,
    outcome: [0, 'is silent', 'from its place'],
    on: IN_SHELL,
  },
  {
    name: 'the work ends in the dark',
    async go(page) {
      await darken(page);
      await moveTo(page, 0.5);
      // Waking sooner could let the change happen in the light, which is another road.
      await untilHeard(page, TITLES[1]);
      await wake(page);
    },
    outcome: [1, 'sounds', 'from its start'],
    on: IN_SHELL,
  },
  {
    name: 'next in the dark, unheard by the page',
    async go(page) {
      await darken(page, { suspended: true });
      await skipOnLockScreen(page);
      // The engine alone moves on here; after waking, the page's players have to catch up with it.
      await untilHeard(page, TITLES[1]);
      await wake(page);
    },
    outcome: [1, 'sounds', 'from its start'],
    on: IN_SHELL,
  },
  {
    name: 'a pause in the dark, unheard by the page',
    async go(page) {
      await darken(page, { suspended: true });
      await toggleOnLockScreen(page);
      await wake(page);
    },
    outcome: [0, 'is silent', 'from its place'],
    on: IN_SHELL,
  },
  {
    name: 'the sleep timer in the dark',
    async go(page) {
      await darken(page);
      await setTimer(page);
      await untilHeard(page);
      await wake(page);
    },
    outcome: [0, 'is silent', 'from its place'],
    on: IN_SHELL,
  },
];

/** The first work sounds from its place on. */
async function begin(page: Page): Promise<void> {
  // A page that has only just come back to the network may fail to fetch.
  const ask = async (id: number) => {
    // The request goes out through Playwright and not through the page, but carries the cookies of
    // the page's context.
    const answer = await page.request.get(new URL(`api/content/work.php?id=${id}`, page.url()).href);
    return (await answer.json()).work;
  };
  await page.evaluate(
    async ([ids, leftAt, works]) => {
      const core = window.__lmrMiniCore!;
      // The road before may have left another work, place or pause. So the player is emptied
      // first, then the four places are set back to 100 seconds, and only then is the queue
      // submitted and started.
      await core.load(null);
      for (const id of ids) window.LumoraSync!.saveProgress(id, leftAt);
      core.outdateLists();
      core.submitQueue(works, 0);
      // Roads that step back from the first work rely on this mode to reach the last one.
      core.setLoopMode('list');
      core.stampClick(works[0]);
      await core.playAt(0);
    },
    [IDS, LEFT_AT_S, await Promise.all(IDS.map(ask))] as const,
  );
  await arrive(page, [0, 'sounds', 'from its place'], 'the beginning');
}

/** A phone with an open player, in which the first work sounds. */
async function listen(phone: string) {
  const { page, server, errors } = await openApp({ user: 'demo', ...PHONES[phone] });
  // Roads that cut the connection make requests fail, and those messages must not count as errors.
  errors.expect(/Failed to load resource/);
  // A browser plays once somebody has tapped.
  await page.locator('#home-work-grid .home-work-item').first().tap();
  if (PHONES[phone]!.screen) await page.waitForFunction(() => window.LumoraNativePlayerAccept);
  await begin(page);
  await page.locator('#mini-track-info').tap();
  // Where the phone draws the player, its model decides, even while it says false; only without
  // such a screen does the page's own panel count.
  await page.waitForFunction(
    () => window.__shell?.screen?.model.showing ?? !document.getElementById('panel-player')!.hidden,
  );
  return { page, server };
}

test.each(Object.keys(PHONES))(
  'in the %s sounds what was asked for, and every player names it',
  async phone => {
    const { page, server } = await listen(phone);
    for (const { name, go, outcome, on } of ROADS) {
      if (on && !on.includes(phone)) continue;
      await begin(page);
      await go(page, server);
      await arrive(page, outcome, name);
      // An outcome with work 0 can match before the road has had any effect, since begin() left
      // that work playing. A second look tells whether it lasts.
      if (outcome[0] !== 0) continue;
      // What nobody has asked for would come a moment later.
      await page.waitForTimeout(1000);
      // A single look without polling, so a late change is not waited out.
      expect(await shown(page), `${name}, a moment later`).toEqual(expected(outcome));
    }
    await begin(page);
    await enterSession(page, server.signIn('demo2'));
    // The next member hears nothing of this one's, now or later.
    await untilHeard(page);
    await page.waitForTimeout(1000);
    expect((await shown(page)).heard).toEqual([]);
  },
  LONG_MS,
);

test.each(IN_SHELL)('without a connection the %s names each work that next comes to', async phone => {
  const { page } = await listen(phone);
  // The next work has to be ready in the engine before the connection goes, or it could not sound
  // offline.
  await page.waitForFunction(() => window.__shell!.phone.engine['playlist'].beside(1)?.ready);
  await setOnline(page, false);
  // What was readied ahead still sounds.
  await next(page);
  await arrive(page, [1, 'sounds', 'from its start']);
  // Nothing was readied for these two, so the players move on to their names while the sound stays
  // off.
  for (const work of [2, 3]) {
    await next(page);
    await arrive(page, [work, 'is silent', 'from its start']);
  }
  // The players now name work 3, but the lock screen keeps the title of work 1, the last one the
  // engine got.
  const onLockScreen = await page.evaluate(() => window.__shell!.phone.engine.chrome.title);
  expect(onLockScreen, 'its key starts what the engine holds').toBe(TITLES[1]);
  await setOnline(page, true);
  // Only the work that next came to last starts; work 2 was passed over and stays silent.
  await arrive(page, [3, 'sounds', 'from its start']);
});
