import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { afterAll, inject, onTestFinished } from 'vitest';
import { type Exchange, Reply } from '../dev/server/exchange.ts';
import { type DevServer, type Room, startServer } from '../dev/server/server.ts';
import { PACKAGED_COOKIE } from '../dev/server/site-page.ts';
import { shellScript } from '../dev/shell/routes.ts';
import { CHROMIUM_FLAGS, findChromium } from '../scripts/chromium.mjs';
import { SESSION_KEY } from '../src/kernel/storage/stored-keys.ts';
import { ErrorWatch } from './error-watch.ts';
import { silentUntilTap } from './first-tap.ts';
import { keepNotices } from './notices.ts';
import { type PhoneOptions, phone } from './phone.ts';

/** Shorter than a test's own limit, so that the message names what was waited for. */
const PATIENCE_MS = 30_000;
const WECHAT = 'Mozilla/5.0 (Linux; Android 14) AppleWebKit/537.36 Chrome/130.0 Mobile MicroMessenger/8.0';

export interface AppOptions extends PhoneOptions {
  /** Another phone's server, to see both sides of a talk, or one that was given bad weather first. */
  server?: DevServer;
  /** Inside the stand-in of the native shell; `window.__shell` is the hand on the phone. */
  shell?: boolean;
  /** In the shell: the phone has the user's session, and no record of whose it is. */
  sessionOnly?: boolean;
  /** The shell draws the player itself, as a real one does. Without it the web player serves. */
  screen?: boolean;
  /** The browser inside WeChat. */
  weChat?: boolean;
  /** The covers of the works, for a look at their colours or what lies over them. */
  covers?: boolean;
  /** Page below the app's root. */
  path?: string;
}

export interface App {
  page: Page;
  server: DevServer;
  /** The journey fails on any error of the page, unless `errors.expect(/…/)` announced it. */
  errors: ErrorWatch;
  /** Keeps a PNG when the environment names a folder: `PICTURES=pictures npx vitest run --project=journeys`. */
  picture(name: string): Promise<void>;
}

let browser: Promise<Browser> | undefined;

/** Each phone has a context of its own. One browser for all files would be one thread that all of them wait for. */
function fileBrowser(): Promise<Browser> {
  browser ??= chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  return browser;
}

afterAll(async () => (await browser)?.close());

const COVERS = ['work', 'author', 'list', 'type', 'collection', 'genre'];
/** What every cover is where no test looks at it. */
const DOT = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGOoKogBAAKuAUdOBLksAAAAAElFTkSuQmCC',
  'base64',
);

/**
 * What the home page offers is drawn by lot from the newest works. A short poem could end while a journey looks at
 * it, and the longest prose has no timed words.
 */
export const halfMinutesFirst: Room = ({ library }) => {
  const lasts = ({ id }: { id: number }) => library.seconds(id) > 33 && library.seconds(id) < 120;
  library.newest.sort((a, b) => Number(lasts(b)) - Number(lasts(a)));
};

/** A server with fresh sample data. It ends with the test. */
export async function serve({ covers }: Pick<AppOptions, 'covers'> = {}): Promise<DevServer> {
  const server = await startServer({ dist: inject('dist'), quiet: true, routes: [halfMinutesFirst] });
  // The sample library draws its covers as vectors, which cost a browser more than all else on a page.
  for (const kind of covers || process.env['PICTURES'] ? [] : COVERS) {
    const { handler } = server.on.find('GET', `tu/${kind}/`)!;
    // An address without a cover stays an error.
    const dot = async (exchange: Exchange) =>
      (await handler(exchange)) && new Reply(DOT, { type: 'image/png' });
    server.on.get(`tu/${kind}/*`, dot);
  }
  onTestFinished(() => server.close());
  return server;
}

/** Opens the built app on a phone of its own, as a person would who has just taken it in hand. */
export async function openApp(options: AppOptions = {}): Promise<App> {
  const server = options.server ?? (await serve(options));
  // Without a graphics card, a quarter of the pixels is much less work.
  const device = {
    ...phone(server, options),
    deviceScaleFactor: process.env['PICTURES'] ? 2 : 1,
    userAgent: options.weChat ? WECHAT : undefined,
  };
  if (isInShell(options) && !options.sessionOnly) await rememberUser(server, device);
  const context = await (await fileBrowser()).newContext(device);
  context.setDefaultTimeout(PATIENCE_MS);
  context.setDefaultNavigationTimeout(2 * PATIENCE_MS);
  const errors = new ErrorWatch();
  errors.watch(context);
  await keepNotices(context);
  onTestFinished(async () => {
    await context.close();
    errors.check();
  });

  // A shell sets its web view up to play at any time.
  if (!isInShell(options)) await silentUntilTap(context);
  else {
    await context.addCookies([{ name: PACKAGED_COOKIE, value: '1', url: server.url }]);
    await context.addInitScript(`if (window === top && origin !== 'null') { ${await shellScript(options)} }`);
  }
  const page = await context.newPage();
  await page.goto(`${server.url}/lumora/${options.path ?? ''}`);
  return { page, server, errors, picture: name => keepPicture(page, name) };
}

/** As whoever follows a link to a work and listens to it. */
export async function listenTo(work: number, options: AppOptions = {}): Promise<App> {
  const app = await openApp({ user: 'demo', ...options, path: `?id=${work}` });
  if (!isInShell(options)) await app.page.locator('#panel-player.is-expanded #full-btn-play').tap();
  await app.page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 0);
  return app;
}

const isInShell = ({ shell, screen }: AppOptions) => Boolean(shell || screen);

/** The shell's page is a guest's. Who has signed in there before is known by the record that the phone has kept. */
async function rememberUser(server: DevServer, { storageState }: BrowserContextOptions): Promise<void> {
  const stored = typeof storageState === 'object' ? storageState.origins[0]!.localStorage : [];
  const session = stored.find(({ name }) => name === SESSION_KEY)?.value;
  if (!session) return;
  const answer = await fetch(`${server.url}/lumora/api/app-state.php`, {
    headers: { 'X-Lumora-Session': session },
  });
  // The journey may have begun with bad weather.
  const record = await answer.json().catch(() => null);
  if (!record?.user) return;
  stored.push({
    name: 'lumora_native_bootstrap_v1',
    value: JSON.stringify({ ...record, native_session: undefined }),
  });
}

async function keepPicture(page: Page, name: string): Promise<void> {
  const folder = process.env['PICTURES'];
  if (!folder) return;
  await mkdir(folder, { recursive: true });
  await page.screenshot({ path: join(folder, `${name}.png`) });
}
