import type { BrowserContext, Page } from 'playwright-core';
import { Reply } from '../../dev/server/exchange';
import { type Bench, type Figure, newPhone, ratio, waitForWorks } from './bench';

const ROUNDS = 7;
const STILL_PAGE = 'still-home.html';

export async function firstWork(context: BrowserContext, url: string): Promise<number> {
  const page = await context.newPage();
  await page.goto(url);
  const time = await page.waitForFunction(() => window.__stopwatch.firstWorkMs);
  const ms = (await time.jsonValue()) as number;
  await page.close();
  return ms;
}

/** The home page as it looks at last, as plain markup with the same styles and pictures. */
async function stillHome({ server }: Bench, page: Page): Promise<string> {
  const markup = await page.evaluate(() => {
    const copy = document.documentElement.cloneNode(true) as HTMLElement;
    for (const script of copy.querySelectorAll('script')) script.remove();
    return `<!doctype html>${copy.outerHTML}`;
  });
  server.on.get(STILL_PAGE, () => new Reply(markup, { type: 'text/html; charset=utf-8' }));
  return `${server.url}/lumora/${STILL_PAGE}`;
}

/** From the navigation to the first painted work, on a new phone and on one that knows the app. */
export async function measureStart(bench: Bench): Promise<Figure[]> {
  const home = `${bench.server.url}/lumora/`;
  const known = await newPhone(bench, { user: 'demo' });
  const page = await known.newPage();
  await page.goto(home);
  await waitForWorks(page);
  const still = await stillHome(bench, page);
  await page.close();

  const times = {
    first: [] as number[],
    firstStill: [] as number[],
    later: [] as number[],
    laterStill: [] as number[],
  };
  const onNewPhone = async (url: string) => {
    const context = await newPhone(bench, { user: 'demo' });
    const ms = await firstWork(context, url);
    await context.close();
    return ms;
  };
  for (let round = 0; round < ROUNDS; round++) {
    times.first.push(await onNewPhone(home));
    times.firstStill.push(await onNewPhone(still));
    times.later.push(await firstWork(known, home));
    times.laterStill.push(await firstWork(known, still));
  }
  await known.close();
  return [
    ratio('start on a new phone', times.first, times.firstStill, 1.5),
    ratio('start', times.later, times.laterStill, 1.5),
  ];
}
