/*
 * Drives the mode registry and its controller on the mounted markup of the player, with fakes for
 * the immersive rooms, the background runner, the theme store and the phone. setUp builds the page
 * and hands back a log in which the fakes note their calls, so a test can check the order as well
 * as the result. Opening takes two steps: setOpen marks the page as open, and then onOpen lets the
 * controller draw. The fakes of the phone and the store live on window, and beforeEach removes
 * them so that they don't reach the next test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { mountMarkup } from '../../../test/page';
import { QUIET_APP } from '../../../test/quiet-app';
import { createPartRegistry } from '../../kernel/part-registry';
import { pause } from '../../kernel/pause';
import { playerPhases } from '../../kernel/player-phase';
import { setUpPlayer, works } from '../core/player-fixture';
import { findPageElements } from '../full/page-elements';
import { installLyricChrome } from './lyric-chrome';
import { installModeRegistry } from './mode-registry';
import type { PlayerVisualMode } from './mode-spec';
import { installCoverColour } from './queue-colour';

const { body } = document;
/**
 * Joins every mode class on the body, so one left behind by an earlier look would spoil the
 * comparison.
 */
const looks = () => [...body.classList].filter(name => name.startsWith('lmr-mode-')).join();

/** A page whose immersive rooms only note what they are told. */
async function setUp(stored = '') {
  const { core } = setUpPlayer();
  window.LMR_CONTENT_CONFIG = {
    mediaBase: location.origin,
    apiUrl: (name: string) => `${location.origin}/none/${name}`,
  } as Window['LMR_CONTENT_CONFIG'];
  window.LmrPlayerWebDoor = createPartRegistry();
  const log: string[] = [];
  const note = (text: string) => void log.push(text);
  const immersive = (id: string): PlayerVisualMode => ({
    id,
    label: id,
    available: true,
    immersive: true,
    activate() {
      note(`dress ${id}`);
      // The real class is set here so that the parking test can see it taken off again.
      body.classList.add('lmr-immersive-active');
    },
    deactivate: () => note(`undress ${id}`),
  });
  // Registered before the registry creates the controller, which asks for the immersive modes
  // once, at its creation, and would otherwise do without them.
  window.LmrPlayerWebDoor.register('web.immersiveModes', {
    buildAll: () => ['cloud', 'starfield', 'wave'].map(immersive),
  });
  window.LmrPlayerWebDoor.register('web.immersiveBase', {
    create: ({ id }: { id: string }) => immersive(id),
  });
  window.LmrPlayerWebDoor.register('web.runner', {
    async switchBackground(id: string, { stillWanted }: { stillWanted(): boolean }) {
      note(`run ${id}`);
      // Answers with the caller's own wish at that moment, so a background counts as shown just
      // when it is still wanted.
      return stillWanted();
    },
    leaveBackgrounds: async () => note('stop'),
  });
  installCoverColour();
  installLyricChrome();
  installModeRegistry();
  await mountMarkup('player-shell/full/full-player.html');
  await mountMarkup('player-shell/mode/mode-picker.html');
  const els = findPageElements();
  els.panel.hidden = false;
  core.setQueue(works(1, 2), 0);
  // Written before create, because the controller reads the stored choice while it is being made.
  if (stored) localStorage.setItem('lumora_player_visual_mode_v1', stored);
  const onModeChanged = vi.fn();
  const modes = window.LmrPlayerModeRegistry!.create({ elements: els, onViewChange() {}, onModeChanged });
  return { core, els, log, modes, onModeChanged };
}

/** The store, with a download that never ends unless the test says so. */
function openStore(store: Partial<NonNullable<Window['LmrThemeEngine']>>): void {
  window.LmrThemeEngine = {
    isStoreId: () => true,
    specOf: () => null,
    itemOf: () => ({}),
    canWebRemote: () => false,
    apply: () => true,
    // This promise doesn't settle, so an opening that waited for the font without a limit would
    // hang.
    ensureFont: () => new Promise(() => {}),
    onChange() {},
    ...store,
  } as NonNullable<Window['LmrThemeEngine']>;
}

/**
 * Class and phase change together, so that code reading either of them sees the same page.
 */
function setOpen(open: boolean): void {
  body.classList.toggle('lmr-full-player-open', open);
  playerPhases().page = open ? 'open' : 'closed';
}

beforeEach(() => {
  setOpen(false);
  body.className = '';
  delete window.LumoraNativeApp;
  delete window.LmrThemeEngine;
});

test('changes asked for at once end in the last one, which alone is told of', async () => {
  const { log, modes, onModeChanged } = await setUp();
  setOpen(true);
  await modes.onOpen();
  // Both calls are made before the queued run starts. It therefore finds "image" as the wanted
  // look, and "cloud" is skipped without being dressed, which is why the log stays empty. Both
  // callers share one run and get its true.
  expect(await Promise.all([modes.setMode('cloud'), modes.setMode('image')])).toEqual([true, true]);
  expect([modes.getModeId(), looks(), localStorage.getItem('backgroundMode')]).toEqual([
    'image',
    'lmr-mode-image',
    'image',
  ]);
  expect(onModeChanged.mock.calls.map(([mode]) => mode.id)).toEqual(['image']);
  expect(log).toEqual([]);
});

test('a closed page keeps the choice, and draws it when it opens', async () => {
  const { els, log, modes } = await setUp();
  expect(await modes.setMode('starfield')).toBe(true);
  // The choice is stored at once, yet the empty log shows that nothing was dressed or run on the
  // closed page.
  expect([localStorage.getItem('lumora_player_visual_mode_v1'), log]).toEqual(['starfield', []]);
  setOpen(true);
  await modes.onOpen();
  expect([log, els.immersiveHost.hidden]).toEqual([['dress starfield', 'run starfield'], false]);
});

test('a moving background is parked with the page, and ends when another look is chosen', async () => {
  const { els, log, modes } = await setUp('cloud');
  setOpen(true);
  await modes.onOpen();
  await modes.onClose();
  setOpen(false);
  expect(els.immersiveHost.classList.contains('is-parked')).toBe(true);
  expect(body.classList.contains('lmr-immersive-active')).toBe(false);
  // Silent and forced. The log then shows the order of leaving: the runner stops first, and the
  // mode is undressed after it.
  await modes.setMode('color', true, true);
  expect(log).toEqual(['dress cloud', 'run cloud', 'stop', 'undress cloud']);
  expect(els.immersiveHost.hidden).toBe(true);
});

test.each([
  ['classic', 'color'],
  ['cover', 'image'],
  ['divine', 'cloud'],
  ['random', 'color'],
  ['minimal', 'color'],
  ['gone-theme', 'color'],
])('a stored "%s" comes back as "%s"', async (stored, id) => {
  const { modes } = await setUp(stored);
  expect(modes.getModeId()).toBe(id);
});

test('where the phone refuses to draw the page, the page draws itself until it opens again', async () => {
  const { els, modes } = await setUp();
  const enterNativeSurface = vi.fn(async () => false);
  window.LumoraNativeApp = {
    ...QUIET_APP,
    nativeOverlayCapable: () => true,
    enterNativeSurface,
  } as unknown as Window['LumoraNativeApp'];
  expect(modes.surfaceOwner()).toBe('native-color');
  setOpen(true);
  // The phone's refusal doesn't make the opening fail: the page draws the look itself and still
  // reports true.
  expect(await modes.onOpen()).toBe(true);
  expect([modes.surfaceOwner(), els.panel.classList.contains('is-bg-color')]).toEqual(['web-shell', true]);
  await modes.setMode('image');
  // Still the one call from the opening: after a refusal, a change of look doesn't ask the phone
  // again.
  expect(enterNativeSurface).toHaveBeenCalledTimes(1);
  enterNativeSurface.mockResolvedValue(true);
  // Only onOpen clears the refusal, so the page has to close and open before the phone, now
  // willing, is asked a second time.
  await modes.onClose();
  await modes.onOpen();
  expect([modes.surfaceOwner(), els.panel.hidden]).toEqual(['native-image', true]);
});

test("a look that changes while the page leaves doesn't bring the phone's screen back", async () => {
  const { modes } = await setUp();
  const enterNativeSurface = vi.fn(async () => true);
  window.LumoraNativeApp = {
    ...QUIET_APP,
    nativeOverlayCapable: () => true,
    enterNativeSurface,
  } as unknown as Window['LumoraNativeApp'];
  setOpen(true);
  await modes.onOpen();
  expect(enterNativeSurface).toHaveBeenCalledTimes(1);
  // Neither open nor closed: the look may still change in this phase, but the count of calls has
  // to stay at 1.
  playerPhases().page = 'leaving';
  await modes.setMode('image');
  expect([modes.getModeId(), enterNativeSurface.mock.calls.length]).toEqual(['image', 1]);
});

test('a theme that arrives late gives way to what was picked meanwhile', async () => {
  const { modes } = await setUp();
  const downloads: ((has: boolean) => void)[] = [];
  // Each call adds its own resolver, so the test decides when the first and the second download
  // end.
  openStore({ ensurePack: () => new Promise(resolve => downloads.push(resolve)) });
  setOpen(true);
  const theme = modes.setMode('fireplace');
  await modes.setMode('image');
  // The first download ends after "image" was picked. The theme gets prepared, but its request is
  // no longer the newest, so setMode answers false.
  downloads[0]!(true);
  expect([await theme, modes.getModeId()]).toEqual([false, 'image']);

  const again = modes.setMode('fireplace');
  // The second resolver is there at once, because setMode reaches ensurePack before it waits for
  // anything.
  downloads[1]!(true);
  expect([await again, modes.getModeId()]).toEqual([true, 'fireplace']);
});

test('an opening waits no longer than a second for a font', async () => {
  openStore({});
  const { log, modes } = await setUp('wave');
  setOpen(true);
  // The font doesn't arrive, so the opening goes on after its 1000 ms of patience. The race allows
  // 1500 ms before it answers "late".
  expect(await Promise.race([modes.onOpen(), pause(1500).then(() => 'late')])).toBe(true);
  expect(log).toEqual(['dress wave', 'run wave']);
});

test('a landscape shows once it has loaded, and is gone when it comes after its look', async () => {
  const { els, modes } = await setUp();
  const picture = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="3" height="4"/>';
  // Replaced on each request for a picture, so load() always settles the latest one.
  let load = () => {};
  window.LmrDurableCache = {
    getObjectUrl: () => new Promise<string>(resolve => (load = () => resolve(picture))),
  } as unknown as Window['LmrDurableCache'];
  setOpen(true);
  await modes.onOpen();
  await modes.setMode('image');
  // Until the picture has come, the plain colour stays in sight instead of an empty page.
  expect([els.colorBg.hidden, els.coverBg.hidden]).toEqual([false, true]);
  load();
  await vi.waitFor(() => expect([els.colorBg.hidden, els.coverBg.hidden]).toEqual([true, false]));

  await modes.setMode('color');
  await modes.setMode('image');
  await modes.setMode('color');
  load();
  // That nothing happens can't be waited for, so a short fixed pause gives a late picture the time
  // to show up wrongly.
  await pause(50);
  expect([els.colorBg.hidden, els.coverBg.hidden]).toEqual([false, true]);
});
