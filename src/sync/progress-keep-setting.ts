/** "播放进度": how long the phone remembers where the user stopped. */
import { element } from '../kernel/element';
import { oncePageParsed } from '../kernel/once-page-parsed';
import { declareIsland, feedIsland } from '../kernel/open-island';
import { probe } from '../kernel/probe';
import { writeText } from '../kernel/storage/storage';
import { bindBackButton, closeOverlay, showOverlay } from '../native/layers/profile-pages';
import { claimLibrary } from './library-owner';
import { KEEP_KEY, type KeepMode, keepMode, purge } from './play-progress';

declare global {
  interface Window {
    LmrProgressKeep?: { pin(): void };
    LmrViewPlaybackBridge?: { setState(label: string): unknown };
  }
}

const PICKER = 'profile-progress-keep';
const ISLAND = { key: 'lmr-view-playback', script: 'playback-host', host: 'LmrViewPlaybackHost' };
const LABELS: Record<KeepMode, string> = {
  '0': '不保留',
  '1': '1天',
  '7': '7天',
  '30': '30天',
  forever: '永久',
};

const row = () => element('progress-keep-row')!;

/**
 * Takes no mode: it comes from `keepMode()`, so a new choice has to be stored before this runs.
 */
function paint(): void {
  const mode = keepMode();
  const label = LABELS[mode];
  element('progress-keep-state')!.textContent = label;
  for (const check of document.querySelectorAll<HTMLElement>('[data-keep-check]')) {
    check.hidden = check.dataset['keepCheck'] !== mode;
  }
  // The island shows the same label through its bridge. With no bridge on the window nothing is
  // set.
  void feedIsland(ISLAND, () => window.LmrViewPlaybackBridge?.setState(label));
}

/** Shows the setting to a signed-in user. Its island shows when the row does. */
function pin(): void {
  row().hidden = !claimLibrary();
  paint();
}

function openPicker(): void {
  paint();
  showOverlay(PICKER);
  probe('settings.progress-keep', { via: 'overlay', reason: 'ok', pickV: 1, rowV: 1, key: 'progress-keep' });
}

/**
 * One listener serves the whole overlay: `closest()` finds the choice from whichever inner element
 * was tapped, and a tap beside the choices leaves the picker open.
 */
function pick({ target }: Event): void {
  const choice = (target as Element).closest<HTMLElement>('[data-keep]');
  if (!choice) return;
  const mode = choice.dataset['keep']!;
  // Stored first, as neither `purge()` nor `paint()` is handed the mode. A tap on the choice "7"
  // stores "7", labels the row "7天" and leaves only the checks marked "7" visible.
  writeText(KEEP_KEY, mode);
  void purge();
  paint();
  closeOverlay(PICKER);
  probe('settings.progress-keep', { via: 'click', reason: 'ok', mode, key: 'progress-keep' });
}

export function installProgressKeep(): void {
  declareIsland({ key: ISLAND.key, label: '播放设置', file: 'playback-island', defaultOn: true });
  window.LmrProgressKeep = { pin };
  // `row()` and the overlay lookup assert that their elements exist, so the listeners wait for the
  // parsed page.
  oncePageParsed(() => {
    row().addEventListener('click', openPicker);
    bindBackButton(PICKER);
    element(`${PICKER}-overlay`)!.addEventListener('click', pick);
    pin();
  });
}
