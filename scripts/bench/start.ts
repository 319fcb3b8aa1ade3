import type { BrowserContext, Page } from 'playwright-core';
import { Reply } from '../../dev/server/exchange.ts';
import { phone } from '../../test/phone.ts';
import { type Bench, type Figure, ratio, WORK, waitForWorks } from './bench.ts';

const ROUNDS = 11;
const STILL_PAGE = 'still-home.html';

declare global {
  interface Window {
    __firstWorkMs?: number;
  }
}

/** Runs in the page: notes when the frame that shows the first work has been painted. */
function watchFirstWork(selector: string): void {
  const look = () => {
    if (!document.querySelector(selector)?.getClientRects().length) return requestAnimationFrame(look);
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      window.__firstWorkMs = performance.now();
    };
    port2.postMessage(0);
  };
  requestAnimationFrame(look);
}

async function firstWork(context: BrowserContext, url: string): Promise<number> {
  const page = await context.newPage();
  await page.goto(url);
  const time = await page.waitForFunction(() => window.__firstWorkMs);
  const ms = (await time.jsonValue()) as number;
  await page.close();
  return ms;
}

/** The home page as it looks at last, as plain markup with the same styles and pictures. */
export async function stillHome({ server }: Bench, page: Page): Promise<string> {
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
  const { server, browser } = bench;
  const home = `${server.url}/lumora/`;
  const known = await browser.newContext(phone(server, { user: 'demo' }));
  const page = await known.newPage();
  await page.goto(home);
  await waitForWorks(page);
  const still = await stillHome(bench, page);
  await page.close();
  await known.addInitScript(watchFirstWork, WORK);

  const times = {
    first: [] as number[],
    firstStill: [] as number[],
    later: [] as number[],
    laterStill: [] as number[],
  };
  const onNewPhone = async (url: string) => {
    const context = await browser.newContext(phone(server, { user: 'demo' }));
    await context.addInitScript(watchFirstWork, WORK);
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
