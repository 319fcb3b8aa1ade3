/*
 * Measures what the player's backgrounds cost: script time per frame in each mode, what fifty
 * switches leave behind, and the work that goes on while the page is hidden or the player closed.
 * One page goes through all of it, so the order counts. The timing comes first, on a slowed
 * processor and without the counting wrappers, which would add to it. After that `WATCH` sets up
 * `window.spent`, which the later steps read.
 */
import type { Page } from 'playwright-core';
import { type Bench, type Figure, newPhone } from './bench';
import { longestText } from './lyrics';

export const MODES = ['cloud', 'starfield', 'wave', 'fireplace', 'pond'];
const WATCH_MS = 3000;

/**
 * Counts the frames and timers that the backgrounds' script asks for, and the contexts. When the crash log sends
 * what they report is its own affair.
 */
export const WATCH = `{
  const spent = (window.spent = { requestAnimationFrame: 0, setTimeout: 0, contexts: new Set() });
  let inside = false;
  for (const name of ['requestAnimationFrame', 'setTimeout']) {
    const ask = window[name];
    window[name] = (run, ...rest) => {
      const { stack } = new Error();
      const isTheirs = (inside || stack.includes('divineModeEarlyInit.js')) && !stack.includes('lumora-crash-log.js');
      return !isTheirs ? ask(run, ...rest) : ask(now => {
        inside = true;
        try { run(now); } finally { inside = false; }
        spent[name]++;
      }, ...rest);
    };
  }
  const { getContext } = HTMLCanvasElement.prototype;
  HTMLCanvasElement.prototype.getContext = function (kind, options) {
    const context = getContext.call(this, kind, options);
    if (kind === 'webgl') spent.contexts.add(context);
    return context;
  };
}`;

/**
 * The fields used here of an event in Chromium's trace. Times are in microseconds.
 */
interface TraceEvent {
  name: string;
  ts: number;
  dur?: number;
  /** Microseconds of the thread's own time, which other programs on the machine don't lengthen. */
  tdur?: number;
  args: { data?: { url?: string } };
}

/**
 * Every call into the backgrounds' script, that of the words too. Timers come no less often
 * where the machine draws few frames, so they are shared among a phone's sixty a second.
 */
async function scriptPerFrame({ browser }: Bench, page: Page) {
  // Gives the switch time to settle, so that its setup isn't counted as the cost of a frame.
  await page.waitForTimeout(3000);
  await browser.startTracing(page, { categories: ['devtools.timeline'] });
  // Counts the frames the page really gets in the three seconds, since a slowed machine may draw
  // fewer than sixty a second.
  const frames = await page.evaluate<number>(`(async () => {
    let frames = 0;
    for (const end = performance.now() + ${WATCH_MS}; performance.now() < end; frames++) await new Promise(requestAnimationFrame);
    return frames;
  })()`);
  const events: TraceEvent[] = JSON.parse(String(await browser.stopTracing())).traceEvents;
  const calls = events.filter(
    ({ name, args }) => name === 'FunctionCall' && args.data?.url?.includes('divineModeEarlyInit.js'),
  );
  // A call that starts within one of these belongs to a frame, and the others come from timers or
  // events.
  const drawn = events.filter(({ name }) => name === 'FireAnimationFrame');
  let ms = 0;
  for (const { ts, tdur = 0 } of calls) {
    const inFrame = drawn.some(frame => frame.ts <= ts && ts < frame.ts + (frame.dur ?? 0));
    // With 90 frames drawn, a call of 1800 µs within a frame adds 1.8 / 90 = 0.02 ms, while the
    // same call from a timer adds 1.8 / 180 = 0.01 ms.
    ms += tdur / 1000 / (inFrame ? frames : (60 * WATCH_MS) / 1000);
  }
  return { ms, frames };
}

export async function measureBackgrounds(bench: Bench): Promise<Figure[]> {
  const context = await newPhone(bench, { user: 'demo' });
  // Runs before the page's own scripts, so the player already finds this mode saved when it opens.
  await context.addInitScript(`localStorage.setItem('lumora_player_visual_mode_v1', 'cloud')`);
  const page = await context.newPage();
  await page.goto(`${bench.server.url}/lumora/?id=${await longestText()}`);
  await page.waitForSelector('#volumetric-cloud-webgl-container');
  // Playwright has no calls of its own for slowing the processor, forcing a collection or listing
  // listeners, so they go through the DevTools protocol.
  const session = await context.newCDPSession(page);
  const show = (mode: string) =>
    page.evaluate(id => window.LmrZanferPluginRunner!.switchBackground(id), mode);
  // Work that was already under way gets a second to end before the counters go back to zero. The
  // set of contexts isn't reset, because `held` still needs it.
  const watch = async () => {
    await page.waitForTimeout(1000);
    await page.evaluate('spent.requestAnimationFrame = spent.setTimeout = 0');
    await page.waitForTimeout(WATCH_MS);
    return page.evaluate<Record<'frames' | 'timers', number>>(
      '({ frames: spent.requestAnimationFrame, timers: spent.setTimeout })',
    );
  };
  // Adds up listeners on the window and the document, canvases in the page and living WebGL
  // contexts. The set keeps contexts whose canvas has left the page, so one that was never
  // released still counts. `getEventListeners` exists only with the command line API switched on.
  const held = async () => {
    await session.send('HeapProfiler.collectGarbage');
    const { result } = await session.send('Runtime.evaluate', {
      includeCommandLineAPI: true,
      expression: `[window, document].flatMap(target => Object.values(getEventListeners(target)).flat()).length
        + document.querySelectorAll('canvas').length + [...spent.contexts].filter(gl => !gl.isContextLost()).length`,
    });
    return result.value as number;
  };

  const figures: Figure[] = [];
  // Makes the processor four times slower, nearer to a phone. It must be set back before the later
  // steps, which count things rather than time.
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  for (const mode of MODES) {
    await show(mode);
    const { ms, frames } = await scriptPerFrame(bench, page);
    figures.push({
      what: `${mode}: script per frame`,
      value: ms,
      goal: 4,
      unit: 'ms',
      from: `${frames} frames`,
    });
  }
  await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  // What is left behind doesn't depend on the size, and a machine without a graphics card draws less.
  await page.setViewportSize({ width: 200, height: 400 });
  // The wrappers see only what is asked for from now on, so the following switch to `cloud` comes
  // before the first count.
  await page.evaluate(WATCH);
  await show('cloud');
  const before = await held();
  // The index wraps around the five modes: turn 1 shows `starfield` and turn 50 `cloud` again.
  // Both counts are thus taken in the same mode, and the difference is what was left behind.
  for (let turn = 1; turn <= 50; turn++) await show(MODES[turn % MODES.length]!);
  figures.push({
    what: 'left by fifty switches',
    value: (await held()) - before,
    goal: 0,
    unit: 'left',
    from: 'canvases, contexts, listeners',
  });
  // An own property hides the browser's `hidden`, and the event tells the page to look at it.
  // Deleting the property later uncovers the real value again.
  await page.evaluate(`Object.defineProperty(document, 'hidden', { value: true, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'))`);
  figures.push({
    what: 'backgrounds, page hidden',
    value: (await watch()).frames,
    goal: 0,
    unit: 'left',
    from: 'frames',
  });
  await page.evaluate(`delete document.hidden; document.dispatchEvent(new Event('visibilitychange'))`);
  await page.evaluate(() => document.getElementById('full-player-close')!.click());
  // Timers count here as well as frames, while the figure for the hidden page takes frames alone.
  const closed = await watch();
  figures.push({
    what: 'backgrounds, player closed',
    value: closed.frames + closed.timers,
    goal: 0,
    unit: 'left',
    from: 'frames and timers',
  });
  await context.close();
  return figures;
}
