import type { BrowserContext, Page } from 'playwright-core';
import { Reply } from '../../dev/server/exchange';
import { type Bench, type Figure, median, newPhone, ratio, waitForWorks } from './bench';

const ROUNDS = 7;
const STILL_PAGE = 'still-home.html';

/** A cheap phone on a poor line. */
const SLOW = { processor: 4, latency: 150, bytesPerSecond: 1_600_000 / 8 };

/** A tap on any work, answered by hand. */
const PLAIN_ANSWER = `<script>
  for (const work of document.querySelectorAll('#panel-home [data-work-id]')) {
    work.onclick = () => {
      document.getElementById('mini-title').textContent = work.querySelector('h3').textContent;
      document.getElementById('mini-player').hidden = false;
    };
  }
</script>`;

interface Times {
  shown: number;
  /** A finger that went for the first work as soon as it showed has its answer on the screen. */
  answered: number;
  /** All scripts of the page have run. */
  parsed: number;
}

async function slowDown(page: Page): Promise<void> {
  const device = await page.context().newCDPSession(page);
  await device.send('Emulation.setCPUThrottlingRate', { rate: SLOW.processor });
  await device.send('Network.enable');
  await device.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: SLOW.latency,
    downloadThroughput: SLOW.bytesPerSecond,
    uploadThroughput: SLOW.bytesPerSecond,
  });
}

export async function start(context: BrowserContext, url: string, isSlow = false): Promise<Times> {
  const page = await context.newPage();
  if (isSlow) await slowDown(page);
  await page.goto(url, { waitUntil: 'commit' });
  await page.waitForFunction(() => window.__stopwatch.firstWorkMs);
  const { x, y } = await page.evaluate(() => window.__stopwatch.firstWorkAt!);
  await page.touchscreen.tap(x, y);
  await page.waitForFunction(() => window.__stopwatch.answerMs);
  await page.waitForLoadState('domcontentloaded');
  const times = await page.evaluate(() => ({
    shown: window.__stopwatch.firstWorkMs!,
    answered: window.__stopwatch.answerMs!,
    parsed: (performance.getEntriesByType('navigation')[0] as PerformanceNavigationTiming).domInteractive,
  }));
  await page.close();
  return times;
}

/** The home page as it looks at last, as plain markup with the same styles and pictures. */
async function stillHome({ server }: Bench, page: Page): Promise<string> {
  const markup = await page.evaluate(() => {
    const copy = document.documentElement.cloneNode(true) as HTMLElement;
    for (const script of copy.querySelectorAll('script')) script.remove();
    return `<!doctype html>${copy.outerHTML}`;
  });
  server.on.get(STILL_PAGE, () => new Reply(markup + PLAIN_ANSWER, { type: 'text/html; charset=utf-8' }));
  return `${server.url}/lumora/${STILL_PAGE}`;
}

/** From the navigation to the answer to a first tap, on a new phone, on one that knows the app, and on a slow one. */
export async function measureStart(bench: Bench): Promise<Figure[]> {
  const home = `${bench.server.url}/lumora/`;
  const known = await newPhone(bench, { user: 'demo' });
  const page = await known.newPage();
  await page.goto(home);
  await waitForWorks(page);
  const still = await stillHome(bench, page);
  await page.close();

  const onNewPhone = (isSlow: boolean) => async (url: string) => {
    const context = await newPhone(bench, { user: 'demo' });
    const times = await start(context, url, isSlow);
    await context.close();
    return times;
  };
  const compare = async (what: string, goal: number, open: (url: string) => Promise<Times>) => {
    const app: Times[] = [];
    const plain: Times[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      app.push(await open(home));
      plain.push(await open(still));
    }
    const times = (name: keyof Times) =>
      [app, plain].map(side => side.map(all => all[name])) as [number[], number[]];
    const shown = ratio(what, ...times('shown'), goal);
    const figure = ratio(what, ...times('answered'), goal);
    const parsed = median(times('parsed')[0]);
    const late = parsed / median(times('shown')[1]);
    const scripts = `scripts ran by ${parsed.toFixed()} ms, ${late.toFixed(2)} × its first work`;
    return { ...figure, from: `${figure.from}; first work ${shown.from}; ${scripts}` };
  };
  const figures = [
    await compare('first tap on a new phone', 1.1, onNewPhone(false)),
    await compare('first tap on a phone that knows the app', 1.1, url => start(known, url)),
    await compare('first tap on a slow new phone', 1.5, onNewPhone(true)),
  ];
  await known.close();
  return figures;
}
