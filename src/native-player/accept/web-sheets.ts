/** A raised sheet must show above the screen with nothing around it, and leave nothing behind. */
import { isScreenOpen } from '../../kernel/player-phase';
import { flag, probe } from '../../kernel/probe';
import { wholeNumber } from '../../kernel/text/whole-number';
import {
  afterFrame,
  currentFullModeId,
  find,
  isOverlayGone,
  layerFacts,
  layoutWithFog,
  nativeChromeState,
  nativeUsesFog,
  playerPanel,
  type Report,
  styleOf,
} from '../screen/screen-reads';
import type { ScreenState } from '../screen/screen-state';
import {
  nativeHomeHidden,
  nativeWebSheetKind,
  panelSheetDiag,
  sheetAccept,
  sheetOfKind,
} from '../screen/sheet-kinds';
import { check, each, first, type Row } from './check-frame';
import { showsFog } from './fog-background';

const OPEN = 'native-sheet.open';
/**
 * Layers that can darken the page behind a sheet. One that is shown with a filled background is
 * enough to set dimOn.
 */
const DIMS = [
  '#full-player-dim',
  '#mini-queue-overlay',
  '#full-player-mode-overlay',
  '.sleep-timer-backdrop',
  '#add-playlist-modal',
];

const fillOf = (selector: string) => styleOf(selector, 'background-color');
/**
 * The empty string and both spellings of full transparency count as unfilled. A faint colour such
 * as rgba(0, 0, 0, 0.1) is filled.
 */
const isFilled = (colour: string) => !['', 'rgba(0, 0, 0, 0)', 'transparent'].includes(colour);
/**
 * Any one of the three is enough: a layer that is visible but takes no taps counts as dead too.
 */
const isDead = (selector: string) =>
  styleOf(selector, 'display') === 'none' ||
  styleOf(selector, 'visibility') === 'hidden' ||
  styleOf(selector, 'pointer-events') === 'none';

/**
 * In a mode with fog the first row holds whatever the fog does, so a record is written either way
 * and its reason tells whether the fog runs. The second row can be reached only in a mode without
 * fog, where minimal should show none.
 */
function judgeFogBelow(report: Report, kind: string): void {
  const facts = { kind, ...report.numbers('fogShown fogRun glOn'), ...report.texts('glParent') };
  const rows: Row[] = [
    [nativeUsesFog(), report.on('fogRun') ? 'fog-run' : 'fog-stopped', 'fog-sheet'],
    [currentFullModeId() === 'minimal' && showsFog(report), 'fog-on-sheet'],
  ];
  first('native-sheet.fog', rows, facts);
}

function judgeSheet(report: Report, kind: string): void {
  // The kind found on the page wins over the one asked for, so the sheet measured below is the one
  // that is up. Both kinds are logged.
  const sheetKind = nativeWebSheetKind() || kind;
  const element = sheetOfKind(sheetKind)?.[1];
  const dismiss = sheetOfKind(sheetKind)?.[2];
  const seen = {
    kind,
    key: kind,
    sheetKind,
    vis: 1,
    ...layerFacts(report),
    z: element ? wholeNumber(styleOf(element, 'z-index')) : 0,
    playerZ: wholeNumber(styleOf('#panel-player', 'z-index')),
    pageFill: fillOf('html'),
    panelFill: playerPanel()?.style.backgroundColor ?? '',
    fpFill: fillOf('#panel-player .full-player'),
    dimOn: flag(DIMS.some(dim => !isDead(dim) && isFilled(fillOf(dim)))),
    maskDead: flag(dismiss && isDead(dismiss)),
    lyricVis: styleOf('#panel-player .full-player-shell', 'visibility'),
    modeBg: kind === 'mode' ? fillOf('#full-player-mode-sheet') : '',
  };
  // Of the sheets, the mode sheet is the one that must have a background of its own.
  const isClear = kind === 'mode' && !isFilled(seen.modeBg);
  each(OPEN, [[isClear, 'mode-sheet-clear', 'mode-clear']], seen);
  const searchTop = find('#player-search-container.active')?.getBoundingClientRect().top ?? 0;
  const sat = Number.parseFloat(styleOf('html', '--lmr-sat')) || 0;
  // The allowance of 1 absorbs rounding. With `sat` at 24, a top of 22 is in the status area and a
  // top of 23 is not. An unreadable `sat` becomes 0, which a top of 0 or more passes.
  const isInStatus = sheetKind === 'search' && searchTop + 1 < sat;
  each('native-sheet.search', [[isInStatus, 'search-in-status', 'search-pin', { searchTop, sat }]], seen);
  // The screen's own layers come first, then what the page paints around the sheet. The last row
  // is not a plain true: a clear mode sheet or a search under the status bar has its own record
  // above, and an ok here would contradict it.
  const rows: Row[] = [
    [isOverlayGone(report), 'overlay-gone'],
    [!report.on('webAbove'), 'overlay-covers'],
    [seen.panelFill, 'sheet-opaque'],
    [isFilled(seen.fpFill), 'sheet-fp-fill'],
    [isFilled(seen.pageFill), 'sheet-page-fill'],
    [seen.dimOn, 'sheet-dim'],
    [seen.maskDead, 'mask-dead'],
    [seen.lyricVis === 'visible', 'sheet-lyrics-flash'],
    [!nativeHomeHidden(), 'sheet-home-flash', '', { homeVis: 'visible' }],
    [!isClear && !isInStatus, 'ok'],
  ];
  first(OPEN, rows, seen);
}

async function judgeRelease(env: ScreenState): Promise<void> {
  await afterFrame(env);
  const { kind, panelHid, host, classOn } = panelSheetDiag(env);
  const npOpen = flag(isScreenOpen());
  // The screen is asked only while the player is open and no sheet is left on the page. Otherwise
  // the report is null and the web-above row can't hold.
  const report = npOpen && !kind ? await nativeChromeState() : null;
  const rows: Row[] = [
    [!npOpen, 'np-closed'],
    [kind, 'still-open'],
    [!panelHid, 'panel-left'],
    [host, 'host-left'],
    [classOn, 'class-left'],
    [report?.on('webAbove'), 'web-above'],
  ];
  const reason = rows.find(([holds]) => holds)?.[1] ?? 'ok';
  sheetAccept(env, 'native-sheet.release', { reason, npOpen, ...layerFacts(report) });
}

export const sheetChecks = (env: ScreenState) => ({
  settleNativeSheetAccept(kind: string): void {
    // Minimal has no fog of its own to report, yet judgeFogBelow must see whether some shows
    // there, so the fog is read for it as well.
    const read = () => layoutWithFog(nativeUsesFog() || currentFullModeId() === 'minimal');
    check(env, { frames: 2, read }, report => {
      // A quick hand has closed it already.
      if (!nativeWebSheetKind()) return probe(OPEN, { reason: 'hidden', kind, key: kind, vis: 0 });
      judgeFogBelow(report, kind);
      judgeSheet(report, kind);
    });
  },
  settleNativeSheetReleaseAccept(): void {
    // Nothing waits for this check, so the catch keeps a failed read from becoming an unhandled
    // rejection. judgeRelease looks at the screen again after its frame, because it may have
    // closed by then.
    if (isScreenOpen()) judgeRelease(env).catch(() => {});
  },
});
