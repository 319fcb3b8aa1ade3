import { type Bench, type Figure, newPhone } from './bench';
import { longestText } from './lyrics';

const MODES = ['cloud', 'starfield', 'wave', 'fireplace', 'pond'];
const WATCH_MS = 3000;

/** Counts the frames and timers that the backgrounds' script asks for, their time, and the contexts. */
const WATCH = `{
  const spent = (window.spent = { calls: 0, frames: 0, ms: 0, contexts: new Set() });
  let inside = false;
  for (const name of ['requestAnimationFrame', 'setTimeout']) {
    const ask = window[name];
    window[name] = (run, ...rest) => !inside && !new Error().stack.includes('divineModeEarlyInit.js') ? ask(run, ...rest) : ask(now => {
      const start = performance.now();
      inside = true;
      try { run(now); } finally { inside = false; }
      spent.ms += performance.now() - start;
      spent.calls++;
    }, ...rest);
  }
  requestAnimationFrame(function count() { spent.frames++; requestAnimationFrame(count); });
  const { getContext } = HTMLCanvasElement.prototype;
  HTMLCanvasElement.prototype.getContext = function (kind, options) {
    const context = getContext.call(this, kind, options);
    if (kind === 'webgl') spent.contexts.add(context);
    return context;
  };
}`;

export async function measureBackgrounds(bench: Bench): Promise<Figure[]> {
  const context = await newPhone(bench, { user: 'demo' });
  await context.addInitScript(`localStorage.setItem('lumora_player_visual_mode_v1', 'cloud'); ${WATCH}`);
  const page = await context.newPage();
  await page.goto(`${bench.server.url}/lumora/?id=${await longestText()}`);
  await page.waitForSelector('#volumetric-cloud-webgl-container');
  const session = await context.newCDPSession(page);
  const show = (mode: string) =>
    page.evaluate(id => window.LmrZanferPluginRunner!.switchBackground(id), mode);
  const watch = async () => {
    await page.waitForTimeout(1000);
    await page.evaluate('spent.calls = spent.frames = spent.ms = 0');
    await page.waitForTimeout(WATCH_MS);
    return page.evaluate<Record<'calls' | 'frames' | 'ms', number>>('({ ...spent, contexts: 0 })');
  };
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
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  for (const mode of MODES) {
    await show(mode);
    const { ms, frames } = await watch();
    figures.push({
      what: `${mode}: script per frame`,
      value: ms / frames,
      goal: 4,
      unit: 'ms',
      from: `${frames} frames`,
    });
  }
  await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  await show('cloud');
  const before = await held();
  for (let turn = 1; turn <= 50; turn++) await show(MODES[turn % MODES.length]!);
  figures.push({
    what: 'left by fifty switches',
    value: (await held()) - before,
    goal: 0,
    unit: 'left',
    from: 'canvases, contexts, listeners',
  });
  await page.evaluate(() => document.getElementById('full-player-close')!.click());
  figures.push({
    what: 'backgrounds, player closed',
    value: (await watch()).calls,
    goal: 0,
    unit: 'left',
    from: 'frames and timers',
  });
  await context.close();
  return figures;
}
