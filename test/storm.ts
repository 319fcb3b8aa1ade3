import type { CDPSession, Page } from 'playwright-core';
import type { WeatherMode } from '../dev/server/weather.ts';
import { within } from '../src/kernel/request/within.ts';
import type { App } from './journey.ts';
import { WAYS, walk } from './ways.ts';

const WIDTH = 390;
const HEIGHT = 844;
const PRESSABLE = 'button, a, input, textarea, [role="button"], [role="tab"], [data-id], li';
const FIELDS = 'textarea, input:not([type=checkbox], [type=radio], [type=range], [type=file])';
/** In the shell the app's own files lie on the phone, so only answers of the server can fail there. */
const ROUTES = ['api/*', 'api/content/*', 'api/audio_proxy.php', 'api/library/*', 'sync/*', 'images/*'];
const MODES: WeatherMode[] = ['slow', 'fail', 'rubbish', 'vanish', 'ragged'];
const TEXTS = [
  '春',
  '静夜思',
  '13800000000',
  '<img src=x onerror=oops()>',
  '"\'%_\\(',
  '#今日 مرحبا 🌙',
  '长'.repeat(600),
  ' ',
];
const PLUGINS = [
  'LumoraPlayback',
  'LumoraPlayerUi',
  'LumoraFollowRead',
  'LumoraVideo',
  'LumoraGlBg',
  'LumoraStatusBar',
  'LmrSkinZip',
  'Files',
  'Preferences',
  'Vault',
  'Network',
  'Clipboard',
];
/** The owner, who may go everywhere, more often than the member. */
const ACCOUNTS = ['demo', 'demo', 'demo2'];
/** More than any wait for the page within a step. The browser's own commands know no limit. */
const STEP_MS = 100_000;
const WAY_MS = 2500;
/** Signing out and blocking someone load the page anew, under the storm's finger. */
const RELOADED = /context was destroyed|Frame was detached|navigat/;

type Random = () => number;

/** The same numbers for the same seed, evenly from 0 to 1. */
function seeded(seed: number): Random {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/**
 * Someone who presses, types, scrolls, goes back and changes accounts without aim, while the network
 * and the phone's plugins come and go. The same seed makes the same choices.
 */
export class Storm {
  /** What was done, for the message of a failure. */
  readonly done: string[] = [];
  /** The ways that were walked to their end. */
  readonly reached = new Set<string>();
  private readonly random: Random;
  private touch?: CDPSession;
  private isOffline = false;

  constructor(
    private readonly app: Pick<App, 'page' | 'server'>,
    seed: number,
  ) {
    this.random = seeded(seed);
    app.page.on('dialog', dialog => void dialog.accept('春'));
  }

  async blow(steps: number): Promise<void> {
    const { page } = this.app;
    this.touch ??= await page.context().newCDPSession(page);
    for (let step = 0; step < steps; step++) {
      await within(STEP_MS, this.step()).catch(error => {
        if (!RELOADED.test(error.message)) throw error;
      });
      await page.waitForLoadState('domcontentloaded');
      await this.wait(60);
    }
    await this.calm().catch(error => {
      if (!RELOADED.test(error.message)) throw error;
      return this.calm();
    });
  }

  private step(): Promise<void> {
    const chance = this.random();
    if (chance < 0.42) return this.press();
    if (chance < 0.55) return this.tapAnywhere();
    if (chance < 0.68) return this.swipe();
    if (chance < 0.76) return this.back();
    if (chance < 0.83) return this.type();
    if (chance < 0.88) return this.visit();
    if (chance < 0.93) return this.changeWeather();
    if (chance < 0.95) return this.upsetPhone();
    if (chance < 0.965) return this.changeAccount();
    return this.wait(600);
  }

  /** The sun comes out, and the phone is in hand again. */
  async calm(): Promise<void> {
    this.app.server.weather.clear();
    await this.goOnline(true);
    await this.app.page.evaluate(() => {
      window.__shell?.mend();
      window.__shell?.phone.comeBack();
    });
  }

  private note(what: string): void {
    this.done.push(`${this.done.length} ${what}`);
  }

  private pick<Choice>(from: readonly Choice[]): Choice {
    return from[Math.floor(this.random() * from.length)]!;
  }

  private wait(most: number): Promise<void> {
    return this.app.page.waitForTimeout(Math.floor(this.random() * most));
  }

  private async press(): Promise<void> {
    const { page } = this.app;
    const choice = [PRESSABLE, this.random()] as const;
    // The phone's own player lies over the page, in a frame of the same size.
    const at =
      (await page.evaluate(findPressable, choice)) ??
      (await page.frames()[1]?.evaluate(findPressable, choice));
    if (!at) return;
    this.note(`press ${at.name}`);
    await this.app.page.touchscreen.tap(at.x, at.y);
  }

  private async type(): Promise<void> {
    const { page } = this.app;
    const [text, sends] = [this.pick(TEXTS), this.random() < 0.4];
    const at = await page.evaluate(findPressable, [FIELDS, this.random()] as const);
    if (!at) return;
    this.note(`type ${text.slice(0, 20)} into ${at.name}${sends ? ', Enter' : ''}`);
    await page.touchscreen.tap(at.x, at.y);
    await page.keyboard.insertText(text);
    if (sends) await page.keyboard.press('Enter');
  }

  /** Chance alone seldom gets three screens deep. The way ends where the weather or the account bars it. */
  private async visit(): Promise<void> {
    const { page } = this.app;
    const name = this.pick(Object.keys(WAYS));
    this.note(`visit ${name}`);
    await backToStart(page);
    await walk(page, WAYS[name]!.steps, { timeout: WAY_MS }).then(
      () => this.reached.add(name),
      () => {},
    );
  }

  private async upsetPhone(): Promise<void> {
    const [plugin, how] = [
      this.pick(PLUGINS),
      this.pick(['fail', 'silence', 'without', 'mend', 'mend'] as const),
    ];
    if (!(await this.app.page.evaluate(() => Boolean(window.__shell)))) return;
    this.note(how === 'mend' ? 'plugins work' : `${how} ${plugin}`);
    await this.app.page.evaluate(
      ([name, fault]) => (fault === 'mend' ? window.__shell!.mend() : window.__shell![fault](name)),
      [plugin, how] as const,
    );
  }

  private async changeAccount(): Promise<void> {
    const { page, server } = this.app;
    const name = this.pick(ACCOUNTS);
    if (isBrowsersOwn(page)) return;
    this.note(`become ${name}`);
    // Back may just have loaded the page anew.
    await page.waitForFunction(() => window.LmrNativeAuth);
    await page.evaluate(session => void window.LmrNativeAuth!.enterSession(session), server.signIn(name));
  }

  private async tapAnywhere(): Promise<void> {
    const [x, y] = [this.random() * WIDTH, this.random() * HEIGHT];
    this.note(`tap ${x.toFixed()}, ${y.toFixed()}`);
    await this.app.page.touchscreen.tap(x, y);
  }

  private async swipe(): Promise<void> {
    const from = { x: WIDTH * (0.2 + this.random() * 0.6), y: HEIGHT * (0.2 + this.random() * 0.6) };
    const way = (this.random() - 0.5) * 2;
    // The browser may go back by it, and without a network show a page of its own.
    const across = this.random() < 0.3 && !this.isOffline;
    const by = across ? { x: way * WIDTH, y: 0 } : { x: 0, y: way * HEIGHT };
    this.note(`swipe ${across ? 'across' : 'along'} ${way.toFixed(2)}`);
    await this.send('touchStart', from);
    for (const share of [0.1, 0.3, 0.6, 1]) {
      await this.send('touchMove', { x: from.x + by.x * share, y: from.y + by.y * share });
    }
    await this.send('touchEnd');
  }

  private send(type: 'touchStart' | 'touchMove' | 'touchEnd', point?: { x: number; y: number }) {
    return this.touch!.send('Input.dispatchTouchEvent', { type, touchPoints: point ? [point] : [] });
  }

  private async back(): Promise<void> {
    this.note('back');
    await goBack(this.app.page);
  }

  private async changeWeather(): Promise<void> {
    const { weather } = this.app.server;
    const chance = this.random();
    if (chance < 0.3) {
      this.note('fair weather');
      weather.clear();
      await this.goOnline(true);
    } else if (chance < 0.5) {
      this.note('no network');
      await this.goOnline(false);
    } else {
      const [route, mode, ms] = [this.pick(ROUTES), this.pick(MODES), Math.floor(this.random() * 1500)];
      this.note(`weather ${route} ${mode} ${ms}`);
      weather.set(route, mode, { ms, times: 10 });
    }
  }

  private async goOnline(online: boolean): Promise<void> {
    if (this.isOffline !== online) return;
    const { page } = this.app;
    const isPhone = await page.evaluate(on => {
      window.__shell?.phone.setOnline(on);
      return Boolean(window.__shell);
    }, online);
    if (!isPhone) await page.context().setOffline(!online);
    this.isOffline = !online;
    if (online && isBrowsersOwn(page)) await page.reload();
  }
}

/** What stands in place of a page that was loaded anew without a network. */
const isBrowsersOwn = (page: Page) => page.url().startsWith('chrome-error:');

/**
 * Presses Back; false when that would have left the app, which then comes back at once. A browser's
 * own Back doesn't ask the page, so the next press waits until the history rests.
 */
export function goBack(page: Page): Promise<boolean> {
  const press = page.evaluate(async () => {
    const { canGoBack } = window.navigation;
    if (window.__shell) {
      window.__shell.back();
      window.__shell.phone.comeBack();
    } else if (canGoBack && !window.__lmrHistorySteps?.timer) {
      const late = new Promise(resolve => setTimeout(resolve, 500));
      const popped = new Promise(resolve => window.addEventListener('popstate', resolve, { once: true }));
      history.back();
      await Promise.race([popped, late]);
    }
    return canGoBack;
  });
  // An entry from before the page was loaded anew loads it once more.
  return press.catch(async error => {
    if (!RELOADED.test(error.message)) throw error;
    await page.waitForLoadState('domcontentloaded');
    return true;
  });
}

/** The one question that Back leaves open gets its answer. */
export async function backToStart(page: Page): Promise<void> {
  for (let press = 0; (await goBack(page)) && press < 60; press++) {
    const drop = page.locator('#full-follow-save-sheet [data-act="drop"]');
    if (await drop.isVisible()) await drop.dispatchEvent('click');
    await page.waitForTimeout(100);
  }
}

/** Links to other sites would end the journey. */
export function stayInApp(): void {
  window.addEventListener(
    'click',
    event => {
      if (!(event.target as Element).closest?.('a[target="_blank"]')) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
}

/** One of the elements that a finger can reach at this moment. */
function findPressable([selector, chance]: readonly [string, number]) {
  const reachable = [...document.querySelectorAll(selector)].flatMap(element => {
    const { left, top, width, height } = element.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    if (!width || x < 0 || y < 0 || x > innerWidth || y > innerHeight) return [];
    return element.contains(document.elementFromPoint(x, y)) ? [{ element, x, y }] : [];
  });
  const found = reachable[Math.floor(chance * reachable.length)];
  if (!found) return null;
  const { element, x, y } = found;
  const text = (element.getAttribute('aria-label') ?? element.textContent ?? '').trim().slice(0, 20);
  return { x, y, name: `${element.localName}#${element.id}.${element.className} "${text}"` };
}

/** Keeps every element that ever played, also those that are in no document. */
export function hearAll(): void {
  const { play } = HTMLMediaElement.prototype;
  const heard = new Set<HTMLMediaElement>();
  Object.assign(window, { heard });
  HTMLMediaElement.prototype.play = function () {
    heard.add(this);
    return play.call(this);
  };
}

/** What sounds, and what the screen says about it. */
function soundAndScreen() {
  const { heard } = window as unknown as { heard: Set<HTMLMediaElement> };
  // What loops is the sound of a background.
  const playing = [...heard].filter(
    ({ paused, readyState, loop, muted }) => !paused && readyState > 2 && !loop && !muted,
  );
  const sounding = playing.filter(element => element instanceof HTMLAudioElement);
  const text = (id: string) => document.getElementById(id)!.textContent!;
  const label = (id: string) => document.getElementById(id)!.getAttribute('aria-label');
  const state = window.__lmrMiniCore!.getState();
  const { track } = state;
  const isShown = (id: string) => !document.getElementById(id)!.hidden;
  return {
    // The address of a stored copy or of a recording doesn't say which work it is.
    works: sounding.map(({ src }) => new URL(src).searchParams.get('work_id')),
    track: String(track?.id ?? ''),
    title: track?.title,
    playing: state.playing,
    videos: playing.length - sounding.length,
    mini: isShown('mini-player') ? [text('mini-title'), label('mini-play')] : null,
    // While the user's own reading sounds, its main key offers the work's.
    full:
      isShown('panel-player') && window.__lmrMiniCore!.getPlaybackSource() === 'work'
        ? [text('full-player-title'), label('full-btn-play')]
        : null,
  };
}

export async function disagreement(page: Page): Promise<string> {
  const now = await page.evaluate(soundAndScreen);
  const right = [now.title, now.works.length ? '暂停' : '播放'];
  const agrees =
    now.works.length + now.videos <= 1 &&
    now.playing === (now.works.length === 1) &&
    now.works.every(work => work === null || work === now.track) &&
    [now.mini, now.full].every(shown => !shown || String(shown) === String(right));
  return agrees ? '' : JSON.stringify(now);
}

/** What the page says of its state, whoever is signed in, and whichever look the closed player is set to. */
const marks = (page: Page) =>
  page.evaluate(() =>
    [...document.body.classList].filter(name => !/^lmr-(logged-in|mode-(?!random))/.test(name)).join(' '),
  );

/** Finds the way home as a lost user does, with Back, and listens to a work there. */
export async function playAtHome(page: Page): Promise<string> {
  await backToStart(page);
  // Who still writes a moment has no bar to leave by before a tap beside the field.
  if (await page.locator('body.lmr-moment-compose-focus').count()) await page.touchscreen.tap(2, HEIGHT / 2);
  const layers = await page.evaluate(() => window.LmrOverlayStack!.isOpen());
  if (layers) throw new Error('Back leaves layers open');
  await page.locator('.bottom-nav-item[data-tab="home"]').tap();
  await page.locator('.home-category-item').first().tap();
  // Guests are asked to sign in.
  if (!(await page.evaluate(() => window.LumoraNativeApp!.currentUser!().logged_in))) return marks(page);
  const work = page.locator('#home-work-grid .home-work-item').nth(2);
  const title = await work.locator('.home-work-title').innerText();
  await work.tap();
  await page.locator('#mini-title', { hasText: title }).waitFor();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 0);
  return marks(page);
}
