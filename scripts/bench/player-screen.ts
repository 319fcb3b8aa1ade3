import { shellScript } from '../../dev/shell/routes';
import { type Bench, type Figure, median, newPhone, waitForWorks } from './bench';

const ROUNDS = 7;
const FRAME_MS = 16.7;
const STEADY_MS = 60_000;
/** By then the whole text has gone out and was read back. */
const SETTLED_MS = 3000;

/** From the tap on the mini player to the call that opens the phone's own screen, and what is sent while it plays. */
export async function measurePlayerScreen(bench: Bench): Promise<Figure[]> {
  const context = await newPhone(bench, { user: 'demo' });
  await context.addInitScript(
    `if (window === top && origin !== 'null') { ${await shellScript({ screen: true })} }`,
  );
  const page = await context.newPage();
  await page.goto(`${bench.server.url}/lumora/`);
  await waitForWorks(page);
  await page.locator('#home-work-grid [data-work-id]').first().tap();
  await page.waitForFunction(() => window.__shell!.phone.engine.state().isPlaying);

  const times: number[] = [];
  for (let round = 1; round <= ROUNDS; round++) {
    const tap = await page.evaluateHandle(() => {
      const tap = { at: 0 };
      addEventListener('click', () => (tap.at = performance.now()), { capture: true, once: true });
      return tap;
    });
    await page.locator('#mini-track-info').tap();
    await page.locator('html.lmr-player-sheet-settled').waitFor({ state: 'attached' });
    times.push(await page.evaluate(({ at }) => window.__shell!.screen!.heard.openAt - at, tap));
    if (round < ROUNDS) await page.evaluate(() => window.__shell!.back());
  }

  const pushes = () =>
    page.evaluate(() => window.__shell!.screen!.heard.tracks + window.__shell!.screen!.heard.visuals);
  // The sample readings are shorter than a minute, so the engine is sent back before the end.
  await page.evaluate(() => {
    const { engine } = window.__shell!.phone;
    setInterval(() => engine.state().currentTime > engine.state().duration / 2 && engine.seek(1), 500);
  });
  await page.waitForTimeout(SETTLED_MS);
  const before = await pushes();
  await page.waitForTimeout(STEADY_MS);
  const value = (await pushes()) - before;
  await context.close();
  return [
    {
      what: 'player screen: tap to open',
      value: median(times),
      goal: FRAME_MS,
      unit: 'ms',
      from: `first ${times[0]!.toFixed(1)} ms`,
    },
    { what: 'player screen: sent again', value, goal: 0, unit: 'pushes', from: 'a minute of playing' },
  ];
}
