/*
 * Compares one shell in two browser contexts, one with islands and one without, by the time to a
 * first answer and by the thread's work while scrolling. The shell function prepares each context
 * once, and both stay open through all rounds, so every measure runs on a phone that has seen the
 * home page. The two measures share a signature, which lets one compare function alternate between
 * the contexts and hand both lists to ratio.
 */
import type { BrowserContext } from 'playwright-core';
import { PACKAGED_COOKIE } from '../../dev/server/site-page';
import { shellScript } from '../../dev/shell/routes';
import { type Bench, type Figure, newPhone, ratio, waitForWorks } from './bench';
import { swipeUpAndDown } from './scrolling';
import { start } from './start';

const STARTS = 9;
const SCROLLS = 7;
const GOAL = 1.1;

async function shell(bench: Bench, home: string, islands: 0 | 1): Promise<BrowserContext> {
  const context = await newPhone(bench, { user: 'demo' });
  await context.addCookies([{ name: PACKAGED_COOKIE, value: '1', url: bench.server.url }]);
  // Init scripts run in every frame; the condition keeps the shell to the top one, and out of
  // pages with an opaque origin such as about:blank.
  await context.addInitScript(`if (window === top && origin !== 'null') { ${await shellScript()} }`);
  const page = await context.newPage();
  // The measures later open the bare home address in both contexts, so the choice made by this
  // visit has to last in the context after its page closes.
  await page.goto(islands ? home : `${home}?islands=0`);
  await waitForWorks(page);
  const drawn = await page.locator('#home-view-host .home-work-item').count();
  // Any count above zero becomes 1, so 12 drawn works match islands = 1, and none match 0. A
  // mismatch stops the run rather than comparing two equal sides.
  if (Math.sign(drawn) !== islands) throw new Error('The home grid does not follow its switch');
  await page.close();
  return context;
}

async function startTime(context: BrowserContext, home: string): Promise<number> {
  return (await start(context, home)).answered;
}

/** How long the page's thread works while further pages are swiped in. Late frames are too few to compare. */
async function scrollingWork(context: BrowserContext, home: string): Promise<number> {
  const page = await context.newPage();
  await page.goto(home);
  await waitForWorks(page);
  const device = await context.newCDPSession(page);
  await device.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async () => {
    const { metrics } = await device.send('Performance.getMetrics');
    // The metric is a running total in seconds, so only a difference of two readings means
    // anything: 1.2 before and 1.75 after give 550 ms.
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value;
  };
  const before = await worked();
  await swipeUpAndDown(device);
  const ms = (await worked()) - before;
  await page.close();
  return ms;
}

/** The shell with its islands, over the same with all of them off. */
export async function measureIslands(bench: Bench): Promise<Figure[]> {
  const home = `${bench.server.url}/lumora/`;
  const [on, off] = [await shell(bench, home, 1), await shell(bench, home, 0)];
  async function compare(what: string, rounds: number, measure: typeof startTime): Promise<Figure> {
    const times = { on: [] as number[], off: [] as number[] };
    for (let round = 0; round < rounds; round++) {
      // Whoever always went first would warm the browser up for the other.
      const pair = [
        async () => times.on.push(await measure(on, home)),
        async () => times.off.push(await measure(off, home)),
      ];
      // The pair is built anew each round, so reversing it does not carry over: even rounds begin
      // with on, odd ones with off. Each side is awaited before the other starts.
      for (const side of round % 2 ? pair.reverse() : pair) await side();
    }
    return ratio(what, times.on, times.off, GOAL);
  }
  const figures = [
    await compare('start with islands', STARTS, startTime),
    await compare('scrolling home with islands', SCROLLS, scrollingWork),
  ];
  await Promise.all([on.close(), off.close()]);
  return figures;
}
