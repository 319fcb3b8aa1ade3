import type { BrowserContext, Page } from 'playwright-core';
import { Reply } from '../../dev/server/exchange';
import type { LoggedRequest } from '../../dev/server/server';
import { type Bench, type Figure, median, newPhone, ratio, waitForWorks } from './bench';

const ROUNDS = 7;
/** Each lies free under a finger, unlike the slides that wait behind the one on show. */
const CELL = '#home-work-grid [data-work-id]';
/** How long a finger rests on the glass. */
const PRESS_MS = 80;
/** The page readies its first works unasked; a tap on any other is the common case. */
const SKIPPED = 2;
/** The player's page has risen, and has its words. */
const SETTLE_MS = 1500;

const PLAIN_PAGE = 'plain-sound.html';
const PLAIN_MARKUP = `<!doctype html>
<button data-work-id style="position: fixed; inset: 0">Play</button><audio></audio>
<script>
  document.querySelector('button').onclick = () => {
    const audio = document.querySelector('audio');
    audio.src = decodeURIComponent(location.hash.slice(1));
    audio.play();
  };
</script>`;

async function press(page: Page, selector: string): Promise<void> {
  const target = page.locator(selector).first();
  await target.scrollIntoViewIfNeeded();
  const { x, y, width, height } = (await target.boundingBox())!;
  const finger = await page.context().newCDPSession(page);
  const touchPoints = [{ x: x + width / 2, y: y + height / 2 }];
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
  await page.waitForTimeout(PRESS_MS);
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

async function untilSound(page: Page, selector: string): Promise<number> {
  await press(page, selector);
  const time = await page.waitForFunction(() => window.__stopwatch.soundMs);
  return (await time.jsonValue()) as number;
}

async function worksOnPage(page: Page): Promise<string[]> {
  const ids = await page
    .locator(CELL)
    .evaluateAll(cells => cells.map(cell => cell.getAttribute('data-work-id')!));
  return [...new Set(ids)].slice(SKIPPED, SKIPPED + ROUNDS);
}

/** Signs a work's address, and has it spoken, so that no figure holds the making of the sound. */
async function signedAddress(context: BrowserContext, server: string, id: string): Promise<string> {
  const answer = await context.request.get(`${server}/lumora/api/get_audio.php?id=${id}`);
  const { url } = await answer.json();
  await (await context.request.get(url)).body();
  return url;
}

function signs({ path, query }: LoggedRequest, id: string): boolean {
  return path === 'api/get_audio.php' && query['id'] === id;
}

/** From the lifted finger to the sound, against an audio element that holds the address already. */
export async function measureSound(bench: Bench): Promise<Figure[]> {
  const { server } = bench;
  server.on.get(PLAIN_PAGE, () => new Reply(PLAIN_MARKUP, { type: 'text/html' }));
  const context = await newPhone(bench, { user: 'demo' });
  const page = await context.newPage();
  // A phone of its own: the other one has heard each work already.
  const plainContext = await newPhone(bench);
  const plainPage = await plainContext.newPage();
  const openHome = async () => {
    await page.goto(`${server.url}/lumora/`);
    await waitForWorks(page);
  };

  await openHome();
  const app: number[] = [];
  const plain: number[] = [];
  const signings: number[] = [];
  for (const id of await worksOnPage(page)) {
    const address = await signedAddress(context, server.url, id);
    await openHome();
    const before = server.log.length;
    app.push(await untilSound(page, `${CELL}[data-work-id="${id}"]`));
    signings.push(server.log.slice(before).filter(request => signs(request, id)).length);
    await plainPage.goto('about:blank');
    await plainPage.goto(`${server.url}/lumora/${PLAIN_PAGE}#${encodeURIComponent(address)}`);
    plain.push(await untilSound(plainPage, 'button'));
  }
  await context.close();
  await plainContext.close();
  return [
    ratio('sound', app, plain, 1.1),
    {
      what: 'sound: requests for its address',
      value: median(signings),
      goal: 1,
      unit: 'requests',
      from: 'a tap',
    },
  ];
}

/** From the tap on 随机, with its first works at hand, and from the tap on "next". */
export async function measureRandomSound(bench: Bench): Promise<Figure[]> {
  const { server } = bench;
  server.on.get(PLAIN_PAGE, () => new Reply(PLAIN_MARKUP, { type: 'text/html' }));
  const context = await newPhone(bench, { user: 'demo' });
  const plainContext = await newPhone(bench);
  const [page, plainPage] = [await context.newPage(), await plainContext.newPage()];
  const [opening, next, plain]: [number[], number[], number[]] = [[], [], []];
  for (let round = 0; round < ROUNDS; round++) {
    await page.goto(`${server.url}/lumora/`);
    await page.waitForFunction(() => window.LmrPlaySlots?.slotRandom().items.some(row => row.playback_url));
    const ids = await page.evaluate(() =>
      window.LmrPlaySlots!.slotRandom().items.map(({ id }) => String(id)),
    );
    const [address] = await Promise.all(ids.map(id => signedAddress(context, server.url, id)));
    opening.push(await untilSound(page, '[data-action="random"]'));
    await page.waitForFunction(() => window.__lmrMiniCore!.queue[1]?.playback_url);
    await page.waitForTimeout(SETTLE_MS);
    await page.evaluate(() => Object.assign(window.__stopwatch, { soundMs: undefined }));
    next.push(await untilSound(page, '#full-btn-next'));
    await page.goto('about:blank');
    await plainPage.goto('about:blank');
    await plainPage.goto(`${server.url}/lumora/${PLAIN_PAGE}#${encodeURIComponent(address!)}`);
    plain.push(await untilSound(plainPage, 'button'));
  }
  await context.close();
  await plainContext.close();
  return [ratio('random: sound', opening, plain, 1.3), ratio('random: next', next, plain, 1.3)];
}
