import { afterEach, expect, test, vi } from 'vitest';
import { DivineModeUtils } from './colours';
import { mountDivine, notingPlugin } from './divine-fixture';
import { DivineModePlugin } from './plugin';

const POND = 'pond-background';

afterEach(() => {
  // Activating a plugin saves its settings, which the next mount would otherwise load.
  vi.restoreAllMocks();
  localStorage.clear();
});

test('overlapping calls on one plugin start it once, and the last one holds', async () => {
  const log: string[] = [];
  const plugins = mountDivine({ PondBackgroundPlugin: notingPlugin(POND, log) }).PluginManager;
  // None of the calls waits for the one before. The second activation finds the plugin active and
  // only updates it, hence a single start in the log, and the stop comes last.
  await Promise.all([plugins.activate(POND), plugins.activate(POND), plugins.deactivateAll()]);
  expect([log, plugins.getActivePlugins()]).toEqual([[`start ${POND}`, `stop ${POND}`], []]);
});

test('a plugin that fails to start is not active, and can be tried again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Rejects the first time and succeeds from then on, so the second activation shows that the
  // failure left nothing in the way.
  const ready = vi.fn().mockRejectedValueOnce(new Error('no context'));
  const plugins = mountDivine({ PondBackgroundPlugin: notingPlugin(POND, [], ready) }).PluginManager;
  expect([await plugins.activate(POND), plugins.isActive(POND)]).toEqual([false, false]);
  expect(await plugins.activate(POND)).toBe(true);
});

// In the first row depth 2 stays, opacity 1 gives way to 0.8 from the address, and the number
// under "other" does no harm. In the second the broken text counts as no settings at all. Numbers
// in the address arrive as numbers, words as text.
test.each([
  ['{"pond-background":{"depth":2,"opacity":1},"other":7}', { depth: 2, opacity: 0.8, 'wave-kind': 'soft' }],
  ['{broken', { opacity: 0.8, 'wave-kind': 'soft' }],
])('the address goes over the stored settings %s', (stored, expected) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  localStorage['divineModePluginConfigs'] = stored;
  const address = location.href;
  history.replaceState(null, '', `?plugin-${POND}-opacity=0.8&plugin-${POND}-wave-kind=soft`);
  const plugins = mountDivine({ PondBackgroundPlugin: notingPlugin(POND, []) }).PluginManager;
  // Put back straight after mounting, so the expected values hold only if the settings were read
  // during the mount.
  history.replaceState(null, '', address);
  expect(plugins.getPluginConfig(POND)).toEqual(expected);
});

test('a sound and an effect get their buttons, which go with the plugin', async () => {
  const sound = new Audio();
  const pause = vi.spyOn(sound, 'pause');
  const onClick = vi.fn();
  class Pond extends DivineModePlugin {
    static override meta = { name: POND, version: '1.0.0', type: 'background' as const };
    override backgroundAudio = sound;
    override specialEffectConfig = { onClick };
  }
  const plugins = mountDivine({ PondBackgroundPlugin: Pond }).PluginManager;
  const buttons = () => [...document.querySelectorAll<HTMLElement>('.translation-btn')];
  await plugins.activate(POND);
  // The sound button follows on a timer, so the count is polled.
  await expect.poll(() => buttons().length).toBe(2);
  for (const button of buttons()) button.click();
  expect(buttons().map(({ title }) => title)).toEqual(['特效', '音效：关闭']);
  expect([onClick.mock.calls.length, pause.mock.calls.length]).toEqual([1, 1]);

  await plugins.deactivate(POND);
  // Stops the plugin again before the sound button's timer has fired. Running the timers
  // afterwards must not put up a button for a plugin that is no longer active.
  vi.useFakeTimers();
  await plugins.activate(POND);
  await plugins.deactivate(POND);
  vi.runAllTimers();
  vi.useRealTimers();
  expect(buttons()).toEqual([]);
});

// Darkening and lightening round down: 199 × 0.25 = 49.75 gives 49, or 31 in hex, and 199 + 56 ×
// 0.3 = 215.8 gives 215, or d7. Mixing black and white gives 127.5 and ends at 128, or 80.
test('colours round the way that each sum asks for', () => {
  const { darkenColor, lightenColor, mixColor, saturateColor, getContrastRatio } = DivineModeUtils;
  expect([
    darkenColor('#bbc7a4', 0.75),
    lightenColor('BBC7A4', 0.3),
    mixColor('#000000', '#ffffff', 0.5),
    saturateColor('#bbc7a4'),
    saturateColor('#ff0000'),
    getContrastRatio('#000000', '#bbc7a4').toFixed(2),
  ]).toEqual(['#2e3129', '#cfd7bf', '#808080', '#bac99c', '#ff0000', '11.82']);
});
