/*
 * Tries the island host, the frame around a single island and the switches in the address, all on
 * a small demo element. The first tests mount views directly and look at what shows after success,
 * failure and unmounting. Those in the middle go through run, which loads scripts, heeds the
 * switch and waits for a finger to leave before it mounts. The last ones open an island through
 * the installed runtime and switch islands by the query string.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installIslands } from './install-islands';
import { createIsland } from './island-frame';
import { createIslandHost } from './island-host';
import { applyRescueSwitch, isIslandWanted } from './island-switches';
import { installViewRuntime } from './view-runtime';

/**
 * Carries its code in the address itself, so a script can be loaded without a server.
 */
const script = (code: string) => `data:text/javascript,${encodeURIComponent(code)}`;

beforeEach(() => {
  window.LmrNativeConfig = { isNative: () => true } as Window['LmrNativeConfig'];
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  document.body.innerHTML = '<div id="demo-view-host" hidden></div>';
});

const el = () => document.getElementById('demo-view-host')!;

test('an island mounts once, shows its element and gives it back', () => {
  const host = createIslandHost();
  // The view copies the bridge's snapshot into its result, so the a: 1 found in app proves that
  // the bridge reached it.
  const mount = vi.fn((_el: Element, { snapshot }: { snapshot(): object }) => ({
    ...snapshot(),
    unmount() {},
  }));
  const options = { id: 'demo', factory: () => ({ mount }), bridge: () => ({ snapshot: () => ({ a: 1 }) }) };
  const app = host.mount(options);
  expect(app).toMatchObject({ a: 1 });
  expect(host.mount(options)).toBe(app);
  expect(mount).toHaveBeenCalledTimes(1);
  expect(el().hidden).toBe(false);
  // The entries run in order: the first unmount finds the view, the second finds none, and the
  // element is hidden after both.
  expect([host.unmount('demo'), host.unmount('demo'), el().hidden]).toEqual([true, false, true]);
});

test.each([
  ['draws nothing', () => ({ mount: () => null })],
  [
    'throws',
    () => ({
      mount: () => {
        throw new Error('no');
      },
    }),
  ],
  ['is missing', () => null],
])('the classic piece stays when a view %s', (_name, factory) => {
  // An empty result, an exception and a missing factory all end the same way: mount answers null
  // instead of throwing, and the element stays hidden.
  expect(createIslandHost().mount({ id: 'demo', factory })).toBeNull();
  expect(el().hidden).toBe(true);
});

test('scripts load in order, and a failed one is asked for again', async () => {
  const host = createIslandHost();
  const scripts = [
    { name: 'DemoBridge', src: script('window.DemoBridge = 1') },
    { name: 'DemoView', src: script('window.DemoView = window.DemoBridge + 1') },
  ];
  // Gives 2, which is 1 + 1, only if the bridge script ran first; in the other order it would be
  // NaN.
  const seen = () => (window as unknown as { DemoView: number }).DemoView;
  const broken = [{ name: 'Nowhere', src: '/lumora/js/islands/nowhere.js' }];
  expect(await host.run({ key: 'lmr-view-demo', defaultOn: true, scripts: broken, mount: () => {} })).toBe(
    false,
  );
  // The switch is off by default here, so run answers false although these scripts could load.
  expect(await host.run({ key: 'lmr-view-demo', defaultOn: false, scripts, mount: seen })).toBe(false);
  // The mount is asynchronous, and run answers with what it resolves to.
  expect(await host.run({ key: 'lmr-view-demo', defaultOn: true, scripts, mount: async () => seen() })).toBe(
    2,
  );
});

test.each(['pointerup', 'pointercancel'])(
  'a screen is not swapped under a finger, until its %s',
  async end => {
    const mount = vi.fn();
    const touch = (type: string) => document.body.dispatchEvent(new PointerEvent(type, { bubbles: true }));
    const host = createIslandHost();
    touch('pointerdown');
    const running = host.run({ key: 'lmr-view-demo', defaultOn: true, scripts: [], mount });
    // Leaves time for a mount that does not wait for the finger to show itself.
    await new Promise(resolve => setTimeout(resolve, 50));
    touch(end);
    // The tap itself comes after the finger has left.
    expect(mount).not.toHaveBeenCalled();
    await running;
    expect(mount).toHaveBeenCalledTimes(1);
  },
);

test('an island that is opened twice while a finger lies on the page draws once, and stays', async () => {
  // The runtime comes first, because installIslands adds its helpers to window.View. The island
  // then opens through the host that is published there.
  installViewRuntime();
  installIslands();
  const onOpen = vi.fn();
  const island = createIsland({ id: 'demo', draw: () => '岛', onOpen });
  const touch = (type: string) => document.body.dispatchEvent(new PointerEvent(type, { bubbles: true }));
  touch('pointerdown');
  const openings = [island.open(), island.open()];
  touch('pointerup');
  // A mount that finds the island standing returns early, and open answers by whether it stands,
  // so both calls say true after one drawing.
  expect(await Promise.all(openings)).toEqual([true, true]);
  expect(onOpen).toHaveBeenCalledTimes(1);
  expect(el().textContent).toBe('岛');
});

test('the address can turn all islands off and on', () => {
  localStorage.setItem('lmr-view-own', 'island');
  // The address outweighs both the default and the choice stored just before.
  applyRescueSwitch('?id=3&islands=0');
  expect([isIslandWanted('lmr-view-home', true), isIslandWanted('lmr-view-own', true)]).toEqual([
    false,
    false,
  ]);
  // The value has to match as a whole: 10 is not read as 1, and the islands stay off.
  applyRescueSwitch('?islands=10');
  expect(isIslandWanted('lmr-view-home', true)).toBe(false);
  // This turns on even an island that is off by default.
  applyRescueSwitch('?islands=1');
  expect(isIslandWanted('lmr-view-about', false)).toBe(true);
});
