import type { Frame, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { DevServer } from '../dev/server/server.ts';
import { shellScript } from '../dev/shell/routes.ts';
import { openApp } from './journey.ts';

const PATIENCE = { timeout: 30_000, interval: 100 };
/** Five short texts: nobody keeps a place in them. */
const IDS = [464, 469, 481, 508, 451];
const MORNING_S = 700;

interface Night {
  name: string;
  /** What the page hears of the engine in the dark: all, no loudness, all of it at waking, or nothing. */
  hears: 'all' | 'changes' | 'late' | 'nothing';
  /** The sleep timer ends the third work, else the engine comes to the end of the list. */
  timer?: boolean;
  /** The phone ends the page while the engine sounds. */
  ends?: boolean;
}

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
    if (window === top) return;
    const now = Date.now;
    Date.now = () => now() + 1000 * (top!.__later ?? 0);
  });
  await page.context().addInitScript(`if (window !== top && origin !== 'null') { ${await shellScript()} }`);
  await page.evaluate(() => {
    const { phone } = window.__shell!;
    window.__phone = phone;
    const tell = phone.tell.bind(phone) as (plugin: string, event: string, what: unknown) => void;
    const kept: (() => void)[] = [];
    phone.tell = ((plugin: string, event: string, what: unknown) => {
      const isDark = phone.state.asleep && plugin === 'LumoraPlayback';
      if (!isDark || window.__hears === 'all') tell(plugin, event, what);
      else if (event === 'enginePcm') return;
      else if (window.__hears === 'late') kept.push(() => tell(plugin, event, what));
      else tell(plugin, event, what);
    }) as typeof phone.tell;
    window.__tellAll = () => {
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

const engine = (page: Page) =>
  page.evaluate(() => {
    const { trackId, isPlaying } = window.__shell!.phone.engine.state();
    return [Number(trackId), isPlaying ? 'sounds' : 'is silent'];
  });
const until = (page: Page, work: number, is: 'sounds' | 'is silent', when: string) =>
  expect.poll(() => engine(page), { ...PATIENCE, message: when }).toEqual([work, is]);

async function begin(app: Frame): Promise<void> {
  await app.evaluate(async ids => {
    const core = window.__lmrMiniCore!;
    const ask = async (id: number) => (await (await fetch(`api/content/work.php?id=${id}`)).json()).work;
    const works = await Promise.all(ids.map(ask));
    await core.load(null);
    core.outdateLists();
    core.submitQueue(works, 0);
    core.stampClick(works[0]);
    await core.playAt(0);
  }, IDS);
}

/** A work sounds to its end, without the waiting. */
const hearOut = (page: Page) =>
  page.evaluate(() => {
    const { engine: sound } = window.__shell!.phone;
    const { currentTime, duration } = sound.state();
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
        window.__lmrMiniCore!.on('timeupdate', () => --left || resolve());
      }),
  );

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

const NIGHTS: Night[] = [
  { name: 'the sleep timer ends it', hears: 'all', timer: true },
  { name: 'the sleep timer ends it', hears: 'changes', timer: true },
  { name: 'the sleep timer ends it', hears: 'late', timer: true },
  { name: 'the list ends', hears: 'late' },
  { name: 'the sleep timer ends it', hears: 'nothing', timer: true },
  { name: 'the list ends', hears: 'nothing' },
];

test.for(['all', 'changes', 'late', 'nothing'] as const)(
  'in the morning the phone is silent and knows what it has played, though the page has heard %s',
  async hears => {
    const { page, app, server } = await openPhone();
    for (const night of NIGHTS.filter(night => night.hears === hears)) {
      const { name, timer = false } = night;
      const before = await listened(server);
      await begin(app);
      await until(page, IDS[0]!, 'sounds', `${name}, the evening`);
      if (timer) await app.evaluate(() => window.LmrSleepTimer!.active!.setSeconds(20));
      await page.evaluate(how => {
        window.__hears = how;
        window.__shell!.phone.sleep({ suspended: how === 'nothing' });
      }, hears);
      await expect.poll(() => isHandedOver(page), PATIENCE).toBe(true);
      const last = timer ? 2 : IDS.length - 1;
      for (const work of IDS.slice(1, last + 1)) {
        await hearOut(page);
        await until(page, work, 'sounds', `${name}, in the dark`);
      }
      await hearOut(page);
      await until(page, IDS[last]!, 'is silent', `${name}, the end`);
      await page.evaluate(seconds => {
        window.__later! += seconds;
        window.__tellAll!();
        window.__shell!.phone.wake();
      }, MORNING_S);
      await looked(app);
      expect(await engine(page), `${name}, the morning`).toEqual([IDS[last], 'is silent']);
      const heard = IDS.slice(0, last + 1).reverse();
      await expect.poll(async () => (await history(server)).slice(0, heard.length), PATIENCE).toEqual(heard);
      const isCounted = async () => (await listened(server)) - before;
      await expect.poll(isCounted, PATIENCE).toBeGreaterThan(8 * heard.length - 4);
      await app.evaluate(() => window.__lmrMiniCore!.toggle());
      await until(page, IDS[last]!, 'sounds', `${name}, the next press`);
    }
  },
);
