/*
 * Runs the background runner against a mounted plugin manager whose three plugins note into a
 * shared log. The tests compare the running plugins, the runner's mode and the window globals
 * after looks are switched, left or overtaken by each other. A promise held open by the test
 * decides when a start or a picture is finished.
 */
import { expect, test, vi } from 'vitest';
import { mountDivine, notingPlugin } from '../../divine-mode/divine-fixture';
import { pause } from '../../kernel/pause';
import { createBackgroundRunner } from './background-runner';

/**
 * fogReady holds back the start of the cloud plugin alone; the other two have nothing to wait for.
 */
function setUp(fogReady?: () => Promise<unknown>) {
  const log: string[] = [];
  const host = document.body.appendChild(document.createElement('div'));
  const { PluginManager: plugins } = mountDivine({
    VolumetricCloudWebGLPlugin: notingPlugin('volumetric-cloud-webgl', log, fogReady),
    FloatingLightPointsPlugin: notingPlugin('floating-light-points', log),
    StarfieldBackgroundPlugin: notingPlugin('starfield-background', log),
  });
  const runner = createBackgroundRunner();
  const show = (id: string) => runner.switchBackground(id, { host });
  return { log, host, runner, show, running: () => plugins.getActivePlugins() };
}

test('each look runs its own plugins and no others', async () => {
  const paintWebGif = async () => true;
  vi.stubGlobal('LmrThemeEngine', { isStoreId: (id: string) => id === 'plum', paintWebGif });
  const { runner, show, running } = setUp();
  const looks = {
    cloud: ['volumetric-cloud-webgl', 'floating-light-points'],
    random: ['volumetric-cloud-webgl'],
    starfield: ['starfield-background'],
    plum: [],
  };
  // One runner goes through all looks in turn, so each step also shows that the plugins of the
  // look before are gone.
  for (const [id, plugins] of Object.entries(looks)) {
    expect([await show(id), runner.getMode(), running()]).toEqual([true, id, plugins]);
  }
  expect([window.__lmrActiveBgPlugin, await show('color')]).toEqual([null, false]);
  vi.unstubAllGlobals();
});

test('a leave stops a background that is still starting', async () => {
  let start = () => {};
  const { log, runner, show, running } = setUp(() => new Promise<void>(resolve => (start = resolve)));
  const shown = show('random');
  // Once the plugin has noted something its start is under way, so the leave falls into the middle
  // of it.
  await expect.poll(() => log).toHaveLength(1);
  // Not awaited yet: the stop waits for the start to end, and that happens only after start()
  // below.
  const left = runner.leaveBackgrounds();
  start();
  await left;
  expect([await shown, running(), runner.getMode(), window.__divineMountParent]).toEqual([
    false,
    [],
    '',
    null,
  ]);
});

test('a leave spares the look that follows it, whatever the shell answers', async () => {
  vi.stubGlobal('LumoraNativeApp', { setNativeGlBg: () => Promise.reject(new Error('gone')) });
  const { host, runner, show, running } = setUp();
  await show('random');
  // The leave begins first, so the switch is the newer call and its host must stay mounted.
  await Promise.all([runner.leaveBackgrounds(), show('starfield')]);
  expect([running(), window.__divineMountParent]).toEqual([['starfield-background'], host]);
  vi.unstubAllGlobals();
});

test('of looks that overtake each other only the last one stays', async () => {
  let arrive = () => {};
  const arrived = new Promise<void>(resolve => (arrive = resolve));
  const paintWebGif = async (host: HTMLElement, _id: string, stillWanted: () => boolean) => {
    await arrived;
    if (stillWanted()) host.style.backgroundImage = 'linear-gradient(red, blue)';
    return stillWanted();
  };
  vi.stubGlobal('LmrThemeEngine', { isStoreId: (id: string) => id === 'plum', paintWebGif });
  const { host, runner, show, running } = setUp(() => pause(5));
  const looks = ['starfield', '', 'plum', 'cloud', 'starfield', 'random'];
  // The cloud plugin takes 5 ms to start: gaps of 0 and 1 ms tend to overtake it, 7 ms tends to
  // let it finish.
  for (const gap of [0, 1, 7]) {
    const calls: Promise<unknown>[] = [];
    for (const id of looks) {
      // The empty id stands for a leave.
      calls.push(id ? show(id) : runner.leaveBackgrounds());
      await pause(gap);
    }
    arrive();
    await Promise.all(calls);
    const seen = [running(), runner.getMode(), host.style.backgroundImage, window.__divineMountParent];
    expect(seen).toEqual([['volumetric-cloud-webgl'], 'random', '', host]);
  }
  vi.unstubAllGlobals();
});
