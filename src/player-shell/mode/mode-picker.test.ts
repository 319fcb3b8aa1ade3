/*
 * Plays the user's way through the picker: open the sheet, tap a card, turn the pictures in the
 * preview and press the button to take one. openSheet mounts fresh markup and hands the sheet a
 * small registry, whose setMode only records the call and remembers the id. The theme store is a
 * fake on window that has to be in place before openSheet, as the picker subscribes to it when
 * created. Tests without such a store get the four plain looks alone.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { mountMarkup } from '../../../test/page';
import { installLayers } from '../../native/layers/overlay-stack';
import { installPlayerSheets } from '../sheets/player-sheets';
import type { PlayerModeController } from './mode-controller';
import { installModeSheet } from './mode-sheet';
import type { PlayerVisualMode } from './mode-spec';

const el = (id: string) => document.getElementById(`full-player-mode-${id}`)!;
const LABELS: Record<string, string> = {
  color: '纯色模式',
  image: '古风背景',
  starfield: '静谧星空',
  wave: '水墨丹青',
};

let current: string;
/**
 * Moves current along with the call, so that getModeId answers like a registry whose change has
 * succeeded.
 */
const setMode = vi.fn(async (id: string) => {
  current = id;
  return true;
});

async function openSheet(): Promise<void> {
  await mountMarkup('player-shell/mode/mode-picker.html');
  const modes = Object.entries(LABELS).map(
    ([id, label]): PlayerVisualMode => ({ id, label, available: true }),
  );
  // Just the three members these tests need, hence the cast below.
  const registry = { listModes: () => modes, getModeId: () => current, setMode };
  window
    .LmrPlayerModeSheet!.create({
      registry: registry as unknown as PlayerModeController,
      fabEl: document.createElement('button'),
      sheetEl: el('sheet'),
      overlayEl: el('overlay'),
      listEl: el('list'),
      closeBtn: el('close'),
    })
    .show();
}

const card = (id: string) => el('list').querySelector<HTMLElement>(`[data-mode="${id}"]`)!;

function swipe(dx: number): void {
  const viewport = el('preview-viewport');
  // The browser throws for a pointer id that belongs to no active pointer, and events made by hand
  // have none.
  viewport.setPointerCapture = () => {};
  // Presses at 200, moves by dx and lets go there, so swipe(60) ends at 260 and a negative dx goes
  // to the left.
  const steps: [string, number][] = [
    ['pointerdown', 200],
    ['pointermove', 200 + dx],
    ['pointerup', 200 + dx],
  ];
  for (const [type, clientX] of steps) {
    viewport.dispatchEvent(new PointerEvent(type, { clientX, pointerId: 1 }));
  }
}

beforeEach(() => {
  current = 'color';
  setMode.mockClear();
  // Deleted before the installs, so a store left by an earlier test isn't found.
  delete window.LmrThemeEngine;
  installLayers();
  installModeSheet();
  installPlayerSheets();
});

test('cards stand by category, and the present look is marked', async () => {
  await openSheet();
  const names = [...el('list').querySelectorAll('.full-player-mode-card__name')].map(
    name => name.textContent,
  );
  expect(names).toEqual(Object.values(LABELS));
  expect([...el('list').querySelectorAll('.is-active')]).toEqual([card('color')]);
});

test('pictures turn with the finger, the last one comes before the first, and the one in sight is taken', async () => {
  await openSheet();
  card('color').click();
  // In turn: 4 and 60 pixels are too short and leave the first picture. 200 goes back from the
  // first to the last, a further 200 to the one before it, and -200 forward to the last again.
  const seen = [4, 60, 200, 200, -200].map(dx => {
    swipe(dx);
    return el('preview-name').textContent;
  });
  expect(seen).toEqual(['纯色模式', '纯色模式', '水墨丹青', '静谧星空', '水墨丹青']);
  el('preview-use').click();
  await vi.waitFor(() => expect(el('sheet').hidden).toBe(true));
  // The last argument forces the drawing. Sheet and preview are both closed after the choice.
  expect([setMode.mock.calls, el('preview').hidden]).toEqual([[['wave', false, true]], true]);
});

test.each([
  [true, '已下载，立即使用', []],
  [false, '立即使用', ['下载失败，请重试']],
])('a look fetches its font first, and the next press puts it on (%s)', async (comes, label, said) => {
  // Both are filled in by ensureFont below, which lets the test move the download along and end
  // it.
  let progress = (_: number) => {};
  let end = (_: boolean) => {};
  const toasts: string[] = [];
  const hear = (event: Event) => toasts.push((event as CustomEvent<string>).detail);
  document.addEventListener('lmr-toast', hear);
  onTestFinished(() => document.removeEventListener('lmr-toast', hear));
  window.LmrThemeEngine = {
    isStoreId: () => false,
    specOf: () => null,
    itemOf: () => null,
    catalog: () => null,
    refreshCatalog: async () => false,
    onChange() {},
    cardState: () => 'idle',
    fontState: () => 'idle',
    ensureFont: (_: string, { onProgress }: { onProgress: typeof progress }) => {
      progress = onProgress;
      return new Promise<boolean>(resolve => (end = resolve));
    },
  } as unknown as Window['LmrThemeEngine'];
  await openSheet();
  card('wave').click();
  const use = el('preview-use');
  const looks = () => [use.textContent, use.querySelector('span')!.style.width];
  use.click();
  progress(0.456);
  // The share is rounded to whole percents, so 0.456 shows as 46%.
  expect(looks()).toEqual(['下载中', '46%']);
  // A press during the download must not put the look on; the empty list of setMode calls below
  // proves it.
  use.click();
  end(comes);
  await vi.waitFor(() => expect(looks()).toEqual([label, '0%']));
  // Neither outcome puts the look on by itself, and a toast is shown for the failure alone.
  expect([toasts, setMode.mock.calls]).toEqual([said, []]);
  // Holds for both rows: after a failed download, too, the next press takes the look, without its
  // font.
  use.click();
  expect(setMode).toHaveBeenCalledWith('wave', false, true);
});

test('a theme whose files are gone comes down in sight, once, and the focus returns to its card', async () => {
  const plum = { id: 'plum', name: '梅', desc: '', cat: 'sleep', minEngine: 1 };
  let state = 'ready-need-shell';
  let notify = () => {};
  // Acts like a download that stops halfway: it changes the state, tells the listener, reports 0.5
  // and then doesn't end.
  const ensurePack = vi.fn((_: string, { onProgress }: { onProgress(share: number): void }) => {
    state = 'downloading';
    notify();
    onProgress(0.5);
    return new Promise(() => {});
  });
  window.LmrThemeEngine = {
    isStoreId: (id: string) => id === 'plum',
    specOf: () => null,
    itemOf: () => plum,
    itemNeedUpdate: () => false,
    catalog: () => ({ items: [plum] }),
    refreshCatalog: async () => false,
    onChange: (listener: () => void) => (notify = listener),
    cardState: (id: string) => (id === 'plum' ? state : 'need-update'),
    thumbUrl: () => '',
    previewUrl: () => '',
    canWebRemote: () => false,
    apply: () => false,
    ensurePack,
  } as unknown as Window['LmrThemeEngine'];
  await openSheet();
  expect(document.activeElement).toBe(el('sheet'));
  // Looked up anew each time, because a notice of the store repaints the list and an element kept
  // from before would no longer be in it.
  const plumCard = () => el('list').querySelector<HTMLElement>('[data-mode-block] [data-store-id]')!;
  plumCard().click();
  expect(document.activeElement).toBe(el('preview'));
  el('preview-use').click();
  el('preview-back').click();
  // The card was repainted while the preview was open, so the focus has to find the new element
  // and not the one that was clicked.
  await vi.waitFor(() => expect(document.activeElement).toBe(plumCard()));
  plumCard().click();
  // Opening the preview again shows the download where it stands, at 50%, and doesn't start a
  // second one.
  expect([ensurePack.mock.calls.length, el('preview-use').querySelector('span')!.style.width]).toEqual([
    1,
    '50%',
  ]);
});
