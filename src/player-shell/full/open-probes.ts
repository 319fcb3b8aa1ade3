/** What the log hears of the page's opening and of its sheets. Nothing here changes what the user sees. */
import { isNativeApp } from '../../kernel/native-bridge';
import { painted } from '../../kernel/painted';
import { probe } from '../../kernel/probe';
import type { ProbeExtra } from '../../kernel/telemetry/probe-channel';
import { wholeNumber } from '../../kernel/text/whole-number';

declare global {
  interface Window {
    /** Where the time went when the phone's own player page opened last, in ms and counts. */
    __lmrOpenSplit?: Record<string, number>;
    /** When the player was last opened. */
    __lmrOpenQueueAt?: number;
  }
}

const SLOW_OPEN_MS = 2000;
const SLOW_LYRICS_MS = 500;
const LOWEST_BAR_PX = 12;
const UNDER_BAR_PX = 4;
const OPEN_TIMES = [
  ...['openPlugMs', 'afterMs', 'primeMs', 'bindMs', 'visualMs', 'chromeMs', 'showMs', 'hintMs'],
  ...['bgMs', 'pinMs', 'settleMs', 'cueMs', 'lyricMs', 'colorAttachMs', 'imageAttachMs'],
];
const LYRIC_TIMES = [
  ...['cueN', 'richN', 'pairN', 'pairChars', 'blockMs', 'pyMs'],
  ...['heitiMs', 'heitiN', 'zhuokaiMs', 'zhuokaiN', 'lyricMs'],
];

const split = (names: string[]) =>
  Object.fromEntries(names.map(name => [name, window.__lmrOpenSplit?.[name] ?? 0]));

const rootHas = (name: string) => Number(document.documentElement.classList.contains(name));

export interface OpenOutcome {
  openMs: number;
  /** The mode that was to be shown. */
  want: string;
  owner: 'native' | 'web';
  /** The phone's own player page was to take over, and has done so. */
  takeover: boolean;
  overlay: boolean;
}

/** `tap` is the tap on the mini player that asked for the page. */
export function reportOpen(outcome: OpenOutcome, tap: ProbeExtra | null | undefined): void {
  const { openMs, want, owner, takeover, overlay } = outcome;
  // A browser has no other page to show.
  const isLost = isNativeApp() && !overlay && (takeover || owner === 'native');
  const slow = openMs >= SLOW_OPEN_MS;
  const facts = {
    via: 'overlay',
    want,
    owner,
    takeover: Number(takeover),
    overlay: Number(overlay),
    panelHidden: Number(isLost || overlay),
    hasNp: Number(Boolean(window.LumoraNativePlayer)),
  };
  const place = overlay ? 'overlay' : isLost ? 'blank' : 'web';
  const seen = { settled: rootHas('lmr-player-sheet-settled'), sheetOut: rootHas('lmr-native-sheet-out') };
  const reason = slow ? 'slow' : place;
  probe('full-player.open', { ...facts, reason, openMs, ...split(OPEN_TIMES), ...seen, key: 'open' });
  if (isLost && tap) {
    probe('mini-bar.expand', { ...tap, ...facts, reason: 'blank', blankRecovered: 1, key: 'expand' });
  }
  reportTimes(slow, openMs, overlay, want);
}

function reportTimes(slow: boolean, queueMs: number, overlay: boolean, kind: string): void {
  const times = split([...OPEN_TIMES, ...LYRIC_TIMES]);
  if (slow) {
    const facts = { queueMs, step: 'onOpen', overlay: Number(overlay) };
    probe('full-player.open', { reason: 'slow', ...facts, ...times, key: 'queue' });
  }
  const { cueN, blockMs, lyricMs } = times;
  if (cueN! > 0 && Math.max(blockMs!, lyricMs!) >= SLOW_LYRICS_MS) {
    probe('lyric.bind', { reason: 'slow', kind, ...split(LYRIC_TIMES) });
  }
}

/** Whether the home page has slid under the top bar while the player rose over it. */
export async function reportHomeLift(phase: 'open' | 'settled' | 'open-retry'): Promise<void> {
  // Measuring within the tap would lay the page out once more.
  await painted();
  const grid = document.getElementById('home-work-grid')?.getBoundingClientRect();
  const bar = document.querySelector('.topbar')?.getBoundingClientRect();
  if (!grid || !bar) return;
  const [gridTop, barTop, barH] = [Math.round(grid.top), Math.round(bar.top), Math.round(bar.height)];
  if (!gridTop && !barTop) return phase === 'open-retry' ? undefined : reportHomeLift('open-retry');
  if (barH <= LOWEST_BAR_PX || gridTop >= barTop + UNDER_BAR_PX) return;
  const settled = rootHas('lmr-player-sheet-settled');
  probe('player-sheet.home-lift', { reason: 'under', phase, key: phase, gridTop, barTop, barH, settled });
}

/** The sinking page has to uncover the app whole. */
export function reportHiddenTopBar(): void {
  const bar = document.querySelector('.topbar');
  if (!bar || getComputedStyle(bar).visibility !== 'hidden') return;
  probe('player-sheet.close', { reason: 'topbar-hidden', key: 'close-topbar' });
}

const layerOf = (element: Element | null) => (element ? wholeNumber(getComputedStyle(element).zIndex) : 0);

/** Whether a sheet that has just opened can really be seen. */
export async function reportSheet(name: string, sheet: HTMLElement, kind: string): Promise<void> {
  await painted();
  const shown = !sheet.hidden && getComputedStyle(sheet).visibility !== 'hidden';
  const slidIn = !['comments', 'queue'].includes(kind) || sheet.classList.contains('is-open');
  const vis = Number(shown && slidIn);
  probe(name, {
    reason: vis ? 'ok' : 'hidden',
    via: 'overlay',
    sheetKind: kind,
    vis,
    z: layerOf(sheet),
    playerZ: layerOf(document.getElementById('panel-player')),
    gate: kind,
    key: kind,
  });
}
