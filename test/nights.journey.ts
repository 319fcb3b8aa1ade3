/*
 * Plays whole nights in one phone whose engine lives in the outer page while the app runs in an
 * iframe, so the engine can outlast the app. For each row of NIGHTS, begin starts a queue, the
 * phone is put to sleep, and hearOut jumps through the works while a wrapper limits what the app
 * hears. In the morning the engine must be silent, and history, stored place and listening time
 * must match what was played. The app's clock is the outer page's __later added to the real one,
 * so it has to move together with every jump.
 */
import type { Frame, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { DevServer } from '../dev/server/server.ts';
import { shellScript } from '../dev/shell/routes.ts';
import { openApp } from './journey.ts';

const PATIENCE = { timeout: 15_000, interval: 100 };
/** Texts of a minute. Each night begins with another, at its middle. */
const FIRST = [160, 288, 499, 529, 161, 243, 278, 297];
/**
 * Follow the first work in the same order every night. Only the first differs, so its stored place
 * and history entry can't come from the night before.
 */
const OTHERS = [295, 66, 296, 546];
const LENGTH_S = 58;
const LEFT_AT_S = 30;
/** In the middle of the third. */
const TIMER_S = 115;
const MORNING_S = 700;

interface Night {
  name: string;
  /** What the page hears of the engine in the dark: all, no loudness, all of it at waking, or nothing. */
  hears: 'all' | 'changes' | 'late' | 'nothing';
  /** The sleep timer ends the third work, else the engine comes to the end of the list. */
  timer?: boolean;
  /** The phone ends the page while the engine sounds, and the app starts anew in the morning. */
  ends?: boolean;
}

/**
 * The row's position also picks the first work from FIRST, so a new night needs a new id there.
 */
const NIGHTS: Night[] = [
  { name: 'the timer ends it, and the page hears all', hears: 'all', timer: true },
  { name: 'the timer ends it, and the page hears no loudness', hears: 'changes', timer: true },
  { name: 'the timer ends it, and the page hears of it late', hears: 'late', timer: true },
  { name: 'the timer ends it, and the page hears nothing', hears: 'nothing', timer: true },
  { name: 'the list ends, and the page hears of it late', hears: 'late' },
  { name: 'the list ends, and the page hears nothing', hears: 'nothing' },
  { name: 'the timer ends it, and the phone the page', hears: 'nothing', timer: true, ends: true },
  { name: 'the list ends, and the phone ends the page', hears: 'nothing', ends: true },
];

declare global {
  interface Window {
    /** By how many seconds the clock of the app is ahead. */
    __later?: number;
    __hears?: Night['hears'];
    /** Lets the page hear what has been kept from it. */
    __tellAll?(): void;
  }
}

/** The app in a phone that outlives its page. */
async function openPhone() {
  const { page, server, errors } = await openApp({ user: 'demo', shell: true, path: 'legal/terms.php' });
  errors.expect(/Failed to load resource/);
  await page.context().addInitScript(() => {
    // The outer page keeps the real clock. Its frames read the offset at each call, so a change
    // counts at once.
    if (window === top) return;
    const now = Date.now;
    Date.now = () => now() + 1000 * (top!.__later ?? 0);
  });
  // The shell script goes only into frames with an origin of their own, as an opaque one reads
  // 'null'.
  await page.context().addInitScript(`if (window !== top && origin !== 'null') { ${await shellScript()} }`);
  await page.evaluate(() => {
    const { phone } = window.__shell!;
    window.__phone = phone;
    const tell = phone.tell.bind(phone) as (plugin: string, event: string, what: unknown) => void;
    const kept: (() => void)[] = [];
    // Limits only playback events, and only while the phone sleeps. Loudness (enginePcm) is
    // dropped for every kind but 'all', and 'late' keeps the rest for the morning. For 'nothing'
    // the rest is still passed on here, and it is the suspended sleep that sets that night apart.
    phone.tell = ((plugin: string, event: string, what: unknown) => {
      const isDark = phone.state.asleep && plugin === 'LumoraPlayback';
      if (!isDark || window.__hears === 'all') tell(plugin, event, what);
      else if (event === 'enginePcm') return;
      else if (window.__hears === 'late') kept.push(() => tell(plugin, event, what));
      else tell(plugin, event, what);
    }) as typeof phone.tell;
    window.__tellAll = () => {
      // splice empties the list before running it, so nothing is told twice and the order stays as
      // it was.
      for (const run of kept.splice(0)) run();
    };
    document.body.innerHTML =
      '<iframe name="app" src="/lumora/" allow="autoplay" style="position:fixed;inset:0;width:100%;height:100%;border:0"></iframe>';
  });
  const app = (await (await page.waitForSelector('iframe')).contentFrame())!;
  await ready(app);
  return { page, app, server };
}

const ready = (app: Frame) =>
  app.waitForFunction(() => window.__lmrMiniCore && window.LumoraNativeApp?.currentUser?.().logged_in);

/**
 * Gives work and condition as a pair. An engine that is meant to play but has no sound yet
 * "loads", so until waits through that and accepts neither sound nor silence too early.
 */
const engine = (page: Page) =>
  page.evaluate(() => {
    const { trackId, isPlaying, playing } = window.__shell!.phone.engine.state();
    return [Number(trackId), isPlaying ? 'sounds' : playing ? 'loads' : 'is silent'];
  });
const until = (page: Page, work: number, is: 'sounds' | 'is silent', when: string) =>
  expect.poll(() => engine(page), { ...PATIENCE, message: when }).toEqual([work, is]);

async function begin(app: Frame, list: number[]): Promise<void> {
  await app.evaluate(
    async ([ids, leftAt]) => {
      const core = window.__lmrMiniCore!;
      const ask = async (id: number) => (await (await fetch(`api/content/work.php?id=${id}`)).json()).work;
      const works = await Promise.all(ids.map(ask));
      await core.load(null);
      // The stored place is what makes the first work begin at 30 seconds and not at its start.
      window.LumoraSync!.saveProgress(ids[0]!, leftAt);
      // Takes back the hours added by the night before, before the new queue is submitted.
      top!.__later = 0;
      core.outdateLists();
      core.submitQueue(works, 0);
      core.stampClick(works[0]);
      await core.playAt(0);
    },
    [list, LEFT_AT_S] as const,
  );
}

/** A work sounds to its end, without the waiting. */
const hearOut = (page: Page) =>
  page.evaluate(() => {
    const { engine: sound } = window.__shell!.phone;
    const { currentTime, duration } = sound.state();
    // Stops 0.3 seconds short, so the engine reaches the end by itself. From 30 in a work of 58 it
    // goes to 57.7, and the clock gains 27.7. The maximum keeps it from jumping back when it is
    // nearer the end already.
    const to = Math.max(currentTime, duration - 0.3);
    window.__later = (window.__later ?? 0) + to - currentTime;
    sound.seek(to);
  });

/** The timers of a dark page stand still, so it is asked from outside. */
const isHandedOver = (page: Page) =>
  page.evaluate(() => Boolean(window.__shell!.phone.engine['queue']?.queue[2]?.playback_url));

/** Until the page has asked the engine some more times how it stands. */
const looked = (app: Frame) =>
  app.evaluate(
    () =>
      new Promise<void>(resolve => {
        let left = 5;
        // Resolves on the fifth event, when left reaches 0. Later counts are negative and so
        // truthy, and do nothing.
        window.__lmrMiniCore!.on('timeupdate', () => --left || resolve());
      }),
  );

/**
 * Asks the server directly from the test, so the answer doesn't depend on what the page believes.
 */
const asDemo = async (server: DevServer, path: string) => {
  const answer = await fetch(`${server.url}/lumora/api/${path}`, {
    headers: { 'X-Lumora-Session': server.signIn('demo') },
  });
  return answer.json();
};
const history = async (server: DevServer) =>
  (await asDemo(server, 'library/history.php?ids_only=1')).ids.map(Number) as number[];
const listened = async (server: DevServer) =>
  (await asDemo(server, 'user-stats.php?skip_rank=1')).listening_seconds as number;

test('in the morning the phone is silent, and the app knows what it has played', async () => {
  const { page, app, server } = await openPhone();
  for (const [night, { name, hears, timer = false, ends = false }] of NIGHTS.entries()) {
    const ids = [FIRST[night]!, ...OTHERS];
    // The nights share one user, so listening time is measured as a difference.
    const before = await listened(server);
    await begin(app, ids);
    await until(page, ids[0]!, 'sounds', `${name}, the evening`);
    // The first work has 28 seconds left, the second takes 58, and half of the third is 29, which
    // makes 115.
    if (timer) await app.evaluate(seconds => window.LmrSleepTimer!.active!.setSeconds(seconds), TIMER_S);
    await page.evaluate(how => {
      window.__hears = how;
      window.__shell!.phone.sleep({ suspended: how === 'nothing' });
    }, hears);
    await expect.poll(() => isHandedOver(page), PATIENCE).toBe(true);
    // Must come after the handover, since from here no page is left to tell the engine what comes
    // next.
    if (ends) await app.goto('about:blank');
    // With the timer the third work is the last (index 2), otherwise the fifth (index 4).
    const last = timer ? 2 : ids.length - 1;
    for (const work of ids.slice(1, last + 1)) {
      await hearOut(page);
      await until(page, work, 'sounds', `${name}, in the dark`);
    }
    await hearOut(page);
    await until(page, ids[last]!, 'is silent', `${name}, the end`);

    await page.evaluate(seconds => {
      // The clock goes on first, then the kept events arrive, then the phone wakes, so late news
      // meets a page whose clock already says morning.
      window.__later! += seconds;
      window.__tellAll!();
      window.__shell!.phone.wake();
    }, MORNING_S);
    if (ends) {
      await app.goto(`${server.url}/lumora/`);
      await ready(app);
      await app.waitForFunction(() => window.__lmrMiniCore!.track);
    }
    // Gives the page time to react to the engine, or a wrong restart could come just after the
    // check.
    await looked(app);
    expect(await engine(page), `${name}, the morning`).toEqual([ids[last], 'is silent']);
    // History has the newest first. A night with the timer that began with 160 gives 66, 295, 160.
    const heard = ids.slice(0, last + 1).reverse();
    const newest = async () => (await history(server)).slice(0, heard.length);
    await expect.poll(newest, { ...PATIENCE, message: name }).toEqual(heard);
    const place = () => app.evaluate(id => window.LumoraSync!.knownPlace(id)?.t ?? 0, ids[0]!);
    await expect.poll(place, { ...PATIENCE, message: `${name}, the first was heard out` }).toBe(0);
    const counted = async () => {
      // Asks for the report on every poll, as listening time not yet sent would be missing from
      // the server's sum.
      await app.evaluate(() => window.LumoraAudioAccess!.flushReport());
      return (await listened(server)) - before;
    };
    await expect
      .poll(counted, { ...PATIENCE, message: name })
      .toBeGreaterThan(LENGTH_S * (last - 0.5) + LENGTH_S - LEFT_AT_S);
    // A press in the morning must sound the work that ended the night, not the one the page last
    // saw in the evening.
    await app.evaluate(() => window.__lmrMiniCore!.toggle());
    await until(page, ids[last]!, 'sounds', `${name}, the next press`);
  }
});
