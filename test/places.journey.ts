/*
 * Moves one listener between devices that share a server, and checks that player and cloud agree
 * on where the listening stopped. A stretch is a list of days, a day is a row of acts on one
 * device, and each day must begin where the last one ended. `hears` jumps ahead instead of
 * waiting, and `reaches` polls, because a place is saved and sent with a delay. Further tests
 * cover two members on one phone, a place that is learnt only after the work has begun, and
 * recordings, which must leave the place alone.
 */
import { expect, test } from 'vitest';
import type { DevServer } from '../dev/server/server.ts';
import { control, tapControl } from './control.ts';
import { type App, listenTo, openApp, serve } from './journey.ts';
import { recordAloud, study } from './study.ts';
import { postAs, switchAccount } from './users.ts';

/** 离骚: 18 minutes that nobody hears at one go. */
const WORK = 540;
/** The cloud may take its time, and a busy machine too. */
const PATIENCE = { timeout: 50_000, interval: 100 };
/** A place is saved every three seconds, and sent after four without another. */
const SAVED_MS = 3500;

/** Where the cloud has the member in the work, in seconds. */
async function inCloud(server: DevServer, user = 'demo'): Promise<number> {
  // Asks the server directly, so the look itself moves nothing in the apps under test.
  const answer = await fetch(`${server.url}/lumora/sync/api/pull.php`, {
    method: 'POST',
    headers: { 'X-Lumora-Session': server.signIn(user), 'Content-Type': 'application/json' },
    body: JSON.stringify({ cursors: {} }),
  });
  const { play_progress } = (await answer.json()) as {
    play_progress: { work_id: number; progress: number }[];
  };
  // A work without a place reads as 0. Where 100 is expected that is refused, as the window there
  // begins above 96.
  return play_progress.find(({ work_id }) => work_id === WORK)?.progress ?? 0;
}

/** The same in the player, -1 while it holds another work. */
const inPlayer = ({ page }: App) =>
  page.evaluate(work => {
    const { track, currentTime } = window.__lmrMiniCore!.getState();
    // The id may come as a string, so it is turned into a number before it is compared. Without a
    // track it becomes NaN, which equals nothing.
    return Number(track?.id) === work ? currentTime : -1;
  }, WORK);

/** Some seconds sound until the test has looked. */
async function reaches(look: () => Promise<number>, place: number, when: string): Promise<void> {
  // For 180 this takes what lies between 176 and 240. The places within a stretch are at least 80
  // apart, so 100, whose window ends at 160, can't be mistaken for 180.
  const isThere = (seconds: number) => seconds > place - 4 && seconds < place + 60;
  const seen = async () => {
    // Returns a sentence and not a boolean, so a poll that fails shows the second it saw and the
    // day it belongs to.
    const seconds = await look();
    return isThere(seconds) ? 'there' : `at ${seconds}, not ${place}: ${when}`;
  };
  await expect.poll(seen, PATIENCE).toBe('there');
}

const ready = ({ page }: App) =>
  page.waitForFunction(() => window.__lmrMiniCore && window.LumoraNativeApp?.currentUser?.().logged_in);
/**
 * The flag alone could be set before anything sounds, so the time must have moved as well.
 */
const isPlaying = ({ page }: App) =>
  page.waitForFunction(() => {
    const { playing, currentTime } = window.__lmrMiniCore!.getState();
    return playing && currentTime > 0;
  });

/**
 * All acts take the whole app, so a day can list them in a row and the loop can run them without
 * knowing them.
 */
type Act = (app: App) => Promise<unknown>;

/** Minutes of listening, without the waiting. */
const hears =
  (seconds: number): Act =>
  async ({ page }) => {
    // In the shell the engine holds the position, in a browser the audio element does.
    await page.evaluate(to => {
      if (window.__shell) window.__shell.phone.engine.seek(to);
      else document.querySelector<HTMLAudioElement>('#audio-el')!.currentTime = to;
    }, seconds);
    // Half a second more than the pause between two saves, so the new position has been saved when
    // the act ends.
    await page.waitForTimeout(SAVED_MS);
  };

/**
 * Goes on in the player if the work is already there, and opens its link only if not, since that
 * loads the page anew. In the shell the link starts the work by itself, so `toggle` is kept for
 * the other case; after a link it could stop the sound again.
 */
const plays: Act = async app => {
  const { page } = app;
  const isShell = await page.evaluate(() => window.__shell !== undefined);
  const isThere = (await inPlayer(app)) >= 0;
  if (!isThere) await page.goto(`${new URL(page.url()).origin}/lumora/?id=${WORK}`);
  // A browser wants a finger.
  if (!isShell) {
    if (!isThere) await page.locator('#panel-player.is-expanded').waitFor();
    // Either the full player or the small bar is on the screen, and `:visible` picks the button
    // that can be tapped.
    await page.locator('#full-btn-play:visible, #mini-play:visible').first().tap();
  } else if (isThere) await page.evaluate(() => window.__lmrMiniCore!.toggle());
  await isPlaying(app);
};
const pauses: Act = ({ page }) => page.evaluate(() => window.__lmrMiniCore!.pause());
/**
 * Goes to the engine and past the page's player, which has to learn of the pause from there.
 */
const pausesByEarphones: Act = ({ page }) => page.evaluate(() => window.__shell!.phone.engine.toggle());
const sleeps: Act = ({ page }) => page.evaluate(() => window.__shell!.phone.sleep());
const isSuspended: Act = ({ page }) => page.evaluate(() => window.__shell!.phone.sleep({ suspended: true }));
const wakes: Act = ({ page }) => page.evaluate(() => window.__shell!.phone.wake());
const losesEngine: Act = ({ page }) => page.evaluate(() => window.__shell!.phone.engine.stop());
const goesOffline: Act = ({ page }) => page.context().setOffline(true);
const isOnline: Act = ({ page }) => page.context().setOffline(false);
/**
 * Leaves the page while the work may still sound. No pause comes first, so the place has to
 * survive without one.
 */
const closes: Act = ({ page }) => page.goto('about:blank');
const startsAnew: Act = async app => {
  // The link would play the work by itself.
  await app.page.goto(`${app.server.url}/lumora/`);
  await ready(app);
  // `plays` looks whether the player holds the work. Unless the app has restored it by then,
  // `plays` would open the link, and the new start would go untested.
  await app.page.waitForFunction(work => Number(window.__lmrMiniCore!.track?.id) === work, WORK);
};

/**
 * A page of the same context, so both tabs share session and storage. Only `page` is replaced;
 * server and errors stay those of the first tab.
 */
async function openTab(app: App): Promise<App> {
  const page = await app.page.context().newPage();
  await page.goto(`${app.server.url}/lumora/`);
  return { ...app, page };
}

type Device = 'phone' | 'tablet' | 'browser' | 'second tab';

/**
 * What happens, on which device, by which acts, and the second at which the listener then is.
 */
type Day = [string, Device, Act[], number];

/**
 * Begins two of the stretches below.
 */
const HEARD: Day = ['the phone is heard and put away', 'phone', [plays, hears(100), pauses, sleeps], 100];

/** Each day begins where the one before has ended. The number is where the listener then is. */
const STRETCHES: [string, Day[]][] = [
  [
    'two tabs of a browser',
    [
      ['the first tab is heard', 'browser', [plays, hears(100), pauses], 100],
      ['the second goes on, and is closed while it sounds', 'second tab', [plays, hears(180), closes], 180],
      ['the first goes on', 'browser', [plays, hears(260), pauses], 260],
    ],
  ],
  [
    'a phone and a tablet',
    [
      HEARD,
      ['the tablet goes on, before the cloud has answered it', 'tablet', [plays, hears(180), pauses], 180],
      ['the phone is only looked at', 'phone', [wakes, sleeps], 180],
      [
        'the phone goes on in the dark, and the earphones end it',
        'phone',
        [wakes, plays, sleeps, hears(260), pausesByEarphones],
        260,
      ],
    ],
  ],
  [
    'an engine that has ended',
    [
      HEARD,
      ['a browser that knows nothing goes on', 'browser', [plays, hears(340), pauses], 340],
      ['the phone has ended its engine', 'phone', [losesEngine, wakes, plays, hears(420), pauses], 420],
    ],
  ],
  [
    'a deep sleep',
    [
      ['the tablet is heard and stays awake', 'tablet', [plays, hears(100), pauses], 100],
      ['a phone goes on', 'phone', [plays, hears(180), pauses], 180],
      ['the tablet goes on', 'tablet', [plays, hears(500), pauses], 500],
      [
        'the phone sleeps so deeply that it hears nothing',
        'phone',
        [plays, isSuspended, hears(660), pausesByEarphones, wakes],
        660,
      ],
    ],
  ],
  [
    'new starts and no network',
    [
      ['the browser is heard', 'browser', [plays, hears(100), pauses], 100],
      ['the tablet has no network', 'tablet', [plays, goesOffline, hears(580), pauses, isOnline], 580],
      ['the browser starts anew', 'browser', [startsAnew, plays, hears(740), pauses], 740],
      ['the tablet starts anew', 'tablet', [startsAnew, plays, hears(820), pauses], 820],
    ],
  ],
];

test.for(STRETCHES)(
  'whoever hears a long work on several devices is where they heard it last: %s',
  async ([, days]) => {
    // Each stretch has a server of its own, so all of them start without a place.
    const server = await serve();
    const apps = new Map<Device, App>();
    let place = 0;
    // In the first stretch `place` goes 0, 100, 180, 260: the second tab has to begin near 100,
    // and the first near 180 when it goes on.
    for (const [day, device, acts, end] of days) {
      // A device keeps its app from day to day, with all that it remembers. The second tab needs
      // the browser's context, so a day in the browser has to come before it.
      const app =
        apps.get(device) ??
        (device === 'second tab'
          ? await openTab(apps.get('browser')!)
          : await openApp({ user: 'demo', server, shell: device !== 'browser' }));
      apps.set(device, app);
      // Days without a network leave such errors in the log, and they are no fault of the app.
      app.errors.expect(/Failed to load resource|ERR_INTERNET_DISCONNECTED/);
      await ready(app);
      for (const act of acts) {
        await act(app);
        // Only after `plays`, before `hears` jumps away: here the device shows whether it knows
        // where the day before ended.
        if (act === plays) await reaches(() => inPlayer(app), place, `${day}, where it begins`);
      }
      // Moved on only after the acts, since until then the place of the day before counts. A day
      // without listening repeats it: the phone that is only looked at must leave the cloud at 180
      // and not bring back its own 100.
      place = end;
      await reaches(() => inCloud(server), place, `${day}, in the cloud`);
      // Nothing that is still under way takes it back.
      await app.page.waitForTimeout(2 * SAVED_MS);
      await reaches(() => inCloud(server), place, `${day}, later in the cloud`);
    }
  },
);

test('two members who share a phone have a place each', async () => {
  const server = await serve();
  const app = await openApp({ user: 'demo2', server, shell: true });
  await ready(app);
  for (const act of [plays, hears(700), pauses]) await act(app);
  await reaches(() => inCloud(server, 'demo2'), 700, 'the second member');

  await switchAccount(app.page, 1, server.signIn('demo'));
  // No pause follows, so the work still sounds when the account changes, and 305 has to reach the
  // cloud all the same.
  for (const act of [plays, hears(305)]) await act(app);
  await app.page.goBack();
  await control(app.page, 'mini-play').waitFor();
  await switchAccount(app.page, 2, server.signIn('demo2'));
  await reaches(() => inCloud(server), 305, 'the first member, who has just left');
  await app.page.waitForTimeout(2 * SAVED_MS);
  // Neither the sound nor the place of the first member may pass to the second.
  expect(await app.page.evaluate(() => window.__lmrMiniCore!.getState().playing)).toBe(false);
  await reaches(() => inCloud(server, 'demo2'), 700, 'the second member, who has come back');
  await app.page.waitForFunction(work => Number(window.__lmrMiniCore!.track?.id) === work, WORK);
  // The work of the first member sounded until then: one tap is enough all the same.
  await tapControl(app.page, 'mini-play');
  await isPlaying(app);
  await reaches(() => inPlayer(app), 700, 'the second member goes on');

  await switchAccount(app.page, 1, server.signIn('demo'));
  // The player may hold the work already or not; `plays` copes with both, and 305 must come from
  // this member's own place and not from the 700 just heard.
  await plays(app);
  await reaches(() => inPlayer(app), 305, 'the first member, who has come back, goes on');
});

/** Another phone has heard the work up to there, while this one sounds something else. */
async function isHeardElsewhere({ page, server }: App, seconds: number): Promise<void> {
  // The phone asks the cloud no more than every five seconds.
  await page.waitForTimeout(6000);
  // Pushed straight to the server, as another device would do it. The time in the id keeps the
  // pushes of 600 and 900 apart.
  const payload = { work_id: WORK, progress: seconds };
  const op = { client_op_id: `prog_${WORK}_${Date.now()}`, entity: 'play_progress', payload };
  await postAs(server, 'demo', '../sync/api/push.php', { ops: [op] });
}

test.for([
  ['the shell', true],
  ['a browser', false],
] as const)(
  'a long work that begins before %s has heard of its place goes there if it was picked',
  async ([, shell]) => {
    // Another work sounds first, so the long one is not in the player when its place changes
    // elsewhere.
    const app = await listenTo(124, { shell });
    const { page, server } = app;
    // `void` returns before the queue has started, and `reaches` does the waiting.
    const picks = (id: number) =>
      page.evaluate(work => void window.LmrContentApp!.playQueue([{ id: work }], 0), id);
    await ready(app);
    await isHeardElsewhere(app, 600);
    // The app has not heard of the 600 when the work begins, so it has to jump there once it
    // learns of it.
    await picks(WORK);
    await reaches(() => inPlayer(app), 600, 'picked');

    await picks(124);
    await isHeardElsewhere(app, 900);
    // Here the work comes up as the next in the queue and nobody has picked it, so it has to play
    // from its beginning.
    await page.evaluate(work => {
      const core = window.__lmrMiniCore!;
      core.submitQueue([core.track!, { id: work }], 0);
      void core.next();
    }, WORK);
    // Without this wait, a player that stays near the start might simply not know of the 900 yet.
    await page.waitForFunction(work => window.LumoraSync!.knownPlace(work)?.t === 900, WORK);
    await isPlaying(app);
    // Neither the pause nor going on may make up for the jump: after both, the player must still
    // be below 60 seconds.
    for (const act of [pauses, plays]) {
      await act(app);
      await page.waitForTimeout(SAVED_MS);
      await reaches(() => inPlayer(app), 0, 'came along');
    }
    // A few seconds from the beginning must not replace the 900 in the cloud.
    await reaches(() => inCloud(server), 900, 'heard for less than a minute elsewhere');
  },
);

/** Some six seconds; whoever has recorded something answers what becomes of it. */
const readsAlong: Act = async ({ page }) => {
  await study(page, '跟读');
  await page.getByText('开始录音').tap();
  await page.getByText('请点击播放，开始跟读录制').first().waitFor();
  await tapControl(page, 'full-btn-play');
  await page.waitForTimeout(6000);
  await page.locator('#full-btn-follow-exit').tap();
};
/**
 * Records without listening along. The take is then discarded, as only the place in the work
 * matters here.
 */
const readsAloud: Act = async ({ page }) => {
  await recordAloud(page);
  await page.waitForTimeout(6000);
  await tapControl(page, 'full-btn-play');
  await page.locator('#full-follow-save-sheet').getByText('丢弃', { exact: true }).tap();
};

test.for([
  ['reads along in the shell', readsAlong, true],
  ['reads aloud in a browser', readsAloud, false],
] as const)('who %s finds the place where they stopped listening', async ([, reads, shell]) => {
  const app = await openApp({ user: 'demo', shell, path: `?id=${WORK}` });
  await ready(app);
  await app.page.locator('#panel-player.is-expanded').waitFor();
  // The link plays by itself in the shell, while a browser needs the tap.
  if (!shell) await app.page.locator('#full-btn-play').tap();
  await isPlaying(app);
  for (const act of [hears(800), pauses]) await act(app);
  // Makes sure that 800 has arrived before the reading begins, so any other value later on comes
  // from the reading.
  await reaches(() => inCloud(app.server), 800, 'before reading');
  await reads(app);
  await pauses(app);
  // Seven seconds: three until a save and four until it is sent. A place that the reading had
  // moved would show by then.
  await app.page.waitForTimeout(2 * SAVED_MS);
  await reaches(() => inPlayer(app), 800, 'in the player');
  await reaches(() => inCloud(app.server), 800, 'in the cloud');
});
