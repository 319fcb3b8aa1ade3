/*
 * Checks the insets and icon colours of the status bar in a real layout, through a fake plugin.
 * One bar serves the whole run, so its insets and its last icon colour carry over from test to
 * test, and the first test relies on a top inset that is still 0. Some tests go through the bar
 * and look at what reaches the plugin; the tables call the deciding functions directly on a page
 * built from classes, styles and markup.
 */
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import type { Insets } from '../../kernel/native-plugins';
import { createStatusBar, type StatusBar } from './status-bar';
import { overlayLightIcons, wantDecision } from './status-bar-icons';

const root = document.documentElement;
const inset = (name: string) => root.style.getPropertyValue(name);
const pushed: boolean[] = [];
/**
 * The listener that the bar registers; calling it plays the part of the system sending new insets.
 */
let tell: (insets: Partial<Insets>) => void;
let bar: StatusBar;

beforeAll(async () => {
  const LumoraStatusBar = {
    overlay: async () => ({ top: 0, bottom: 0, ime: 0 }),
    setLightIcons: async ({ light }: { light: boolean }) => void pushed.push(light),
    addListener: (_: string, listener: typeof tell) => void (tell = listener),
  };
  window.LumoraBridge = { isNative: () => true, plugins: { LumoraStatusBar } };
  bar = createStatusBar();
  // The bar looks for its plugin and registers its listener asynchronously, so tell is unset until
  // this wait is over.
  await bar.whenInsetsReady();
});
beforeEach(() => {
  // On the emptied page the decision is dark icons. Setting them here and then clearing the list
  // gives each test the same start, and only its own changes are recorded.
  bar.syncNow();
  pushed.length = 0;
});
afterEach(() => {
  document.body.removeAttribute('style');
  document.body.className = root.className = '';
  document.body.replaceChildren();
});

test('the page makes room for the bars, and keeps it while the system tells of none', async () => {
  expect(inset('--lmr-sat')).toBe('0px');
  tell({ top: 24.5, bottom: 16 });
  // A top of 0 after 24.5 is taken for a passing state and ignored, the negative bottom becomes 0,
  // and the keyboard's height is taken as it is.
  tell({ top: 0, bottom: -3, ime: 280 });
  expect([inset('--lmr-sat'), inset('--lmr-sab'), bar.imePx()]).toEqual(['24.5px', '0px', 280]);
  expect(sessionStorage.getItem('lmr-sat-px')).toBe('24.5');
  // An open player holds the layout, so the next insets are kept aside and the old values stay.
  root.className = 'lmr-full-player-open';
  tell({ top: 50, ime: 0 });
  expect([bar.satPx(), bar.imePx()]).toEqual([24.5, 280]);
  root.className = '';
  // The bar watches the classes of the body, not those of the root, so this change is what makes
  // it look again and take the insets it held back.
  document.body.className = 'player-has-closed';
  // Polled because the change passes through a 60 ms debounce and an animation frame first.
  await expect.poll(() => [bar.satPx(), bar.imePx()]).toEqual([50, 0]);
});

test('icons are set when what lies under them changes, and only then', () => {
  document.body.className = 'lmr-immersive-active';
  bar.syncNow();
  // The same decision a second time sends nothing to the plugin.
  bar.syncNow();
  document.body.className = 'show-personal-home';
  bar.syncNow();
  expect(pushed).toEqual([true, false]);
  // After a reset the bar no longer knows what it set, so the unchanged dark value is sent once
  // more.
  bar.reset();
  bar.syncNow();
  expect(pushed).toEqual([true, false, false]);
});

/**
 * Fixed to all four edges, so that the layer has a box even without content; a layer without one
 * counts as closed.
 */
const layer = (style: string, more = '') =>
  `<div class="lmr-bar-layer" style="position: fixed; inset: 0; ${style}" ${more}></div>`;
const topBar = '<header class="topbar">Lumora</header>';

// Each row gives body classes, body style, markup and the expected decision. A light background
// calls for dark icons: #eee gives light false, #234 light true. A picture that can't be sampled
// counts as light. Among layers the higher z-index wins, 2 over 1, and a layer at 1 is passed over
// when the open player's panel is at 2.
test.each([
  ['nothing', '', '', '', { light: false, why: 'default' }],
  ['the home page', '', '', topBar, { light: true, why: 'topbar' }],
  ['the profile over it', 'lmr-profile-overlay-open', '', topBar, { light: false, why: 'profile' }],
  [
    'a dark player',
    'lmr-full-player-open lmr-mode-color',
    '--lmr-mode-accent: #234',
    topBar,
    { light: true, why: 'player-color' },
  ],
  [
    'a light player',
    'lmr-full-player-open lmr-mode-minimal',
    '--dominant-color: #eee',
    topBar,
    { light: false, why: 'player-minimal' },
  ],
  [
    'a player whose picture has not loaded',
    'lmr-full-player-open lmr-mode-image',
    '',
    '',
    { light: false, why: 'player-image' },
  ],
  [
    'a dark layer over a light one',
    'lmr-profile-overlay-open',
    '',
    layer('z-index: 2; background: #123', 'id="upper"') + layer('z-index: 1; background: #fff'),
    { light: true, why: 'layer:upper' },
  ],
  [
    'a light layer that asks for white icons',
    '',
    '',
    layer('background: #fff', 'id="own" data-lmr-bar="light"'),
    { light: true, why: 'layer:own' },
  ],
  [
    'a dark player over a light page',
    'lmr-full-player-open lmr-mode-color',
    '--lmr-mode-accent: #234',
    `${layer('z-index: 1; background: #fff')}<div id="panel-player" style="position: fixed; z-index: 2">Lumora</div>`,
    { light: true, why: 'player-color' },
  ],
  ['a closed layer', '', '', layer('background: #123', 'hidden') + topBar, { light: true, why: 'topbar' }],
])('icons over %s', (_, classes, style, content, decision) => {
  document.body.className = classes;
  document.body.style.cssText = style;
  document.body.innerHTML = content;
  expect(wantDecision()).toEqual(decision);
});

test('paper is dark by night, and the icons on it light', () => {
  // The clean-up after each test leaves the theme alone, so it is removed here, or later rows
  // would be judged as by night.
  onTestFinished(() => void delete document.documentElement.dataset['theme']);
  document.documentElement.dataset['theme'] = 'dark';
  document.body.className = 'lmr-profile-overlay-open';
  expect(wantDecision()).toEqual({ light: true, why: 'profile' });
});

test.each([
  ['a look on paper', 'lmr-mode-ink', false],
  ['a look of the page', 'lmr-mode-plain', false],
  ['a dark look that nobody here knows by name', 'lmr-mode-night', true],
  ['random listening over any of them', 'lmr-mode-ink lmr-mode-random', true],
])("icons over the phone's own player: %s", (_, classes, light) => {
  // "ink" is dark by nativePaperInk, "plain" by its kind "shell", which is one of the paper kinds.
  // "night" falls back to "immersive" and gets light icons. With both "ink" and "random" on the
  // body, "random" is chosen although it stands second.
  const kinds: Record<string, string> = { plain: 'shell', random: 'random' };
  window.LmrPlayerWebDoor!.register('web.registry', {
    nativePaperInk: (id: string) => id === 'ink',
    nativeChromeKind: (id: string) => kinds[id] ?? 'immersive',
  });
  // The registry belongs to the window and would otherwise stay after this row.
  onTestFinished(() => window.LmrPlayerWebDoor!.register('web.registry', undefined));
  document.body.className = classes;
  expect(overlayLightIcons()).toBe(light);
});
