/** The page's sheets that can show over the screen, by their elements; of other layers only the stack knows. */
import { flag, probe } from '../../kernel/probe';
import type { ProbeExtra } from '../../kernel/telemetry/probe-channel';
import { find, panelHas, playerPanel, rootHas, styleOf } from './screen-reads';
import type { ScreenState } from './screen-state';

const DIM = '#full-player-dim';
/**
 * Matches the text of the style attribute, so the space after the colon counts: "display:block"
 * written without it would not be found.
 */
const SLID_IN = ':is(.is-open, [style*="display: block"])';

/** Kind, the element while it shows, and what a tap beside it lands on. The first that shows counts. */
const SHEETS: [kind: string, showing: string, dismiss?: string][] = [
  ['extras', '#study-extras-overlay:not([hidden])'],
  ['mode', '#full-player-mode-sheet:not([hidden])', '#full-player-mode-overlay'],
  ['study', '#full-study-sheet:not([hidden])', DIM],
  ['follow-rec', ':is(#full-follow-rec-sheet, #full-follow-save-sheet):not([hidden])', DIM],
  ['share', '#full-share-sheet:not([hidden])', DIM],
  ['doc', '#lmr-doc-export:not([hidden])'],
  ['comments', '#full-comment-overlay.is-open', DIM],
  ['queue', '#mini-queue-sheet.is-open:not([hidden])', '#mini-queue-overlay'],
  ['search', '#player-search-container.active'],
  ['tingdan', '#add-playlist-modal:not([hidden])', '#add-playlist-modal'],
  ['login', '#loginModal.show'],
  ['sleep', `.sleep-timer-menu${SLID_IN}`, '.sleep-timer-backdrop'],
  ['sleep-pick', `.sleep-timer-custom-picker${SLID_IN}`],
  ['plugin', '#divine-plugin-selector-mask[style*="display"]:not([style*="display: none"])'],
];

/**
 * Gives the whole row, or undefined for a kind that isn't in the table, such as the general
 * 'sheet' that nativeWebSheetKind can return.
 */
export const sheetOfKind = (kind: string) => SHEETS.find(([name]) => name === kind);

/** Empty while none shows. */
export function nativeWebSheetKind(): string {
  // The order of the table decides: with both the mode sheet and the queue showing, the answer is
  // 'mode'.
  const kind = SHEETS.find(([, showing]) => find(showing))?.[0] ?? '';
  const picker = window.LmrRandomPick;
  if (kind === 'extras') return kind;
  // The random picker's own kind goes before the table, except over extras, which returned above.
  // 'sheet' is the last resort, for a layer that covers the player but has no row in the table.
  return picker?.sheetKind() || kind || (window.LmrLayers!.coversPlayer() ? 'sheet' : '');
}

/**
 * Without the element styleOf gives an empty string, so a missing home panel counts as hidden.
 */
export const nativeHomeHidden = () => styleOf('#panel-home', 'visibility') !== 'visible';

export const panelSheetDiag = (env: ScreenState) => ({
  panelHid: flag(playerPanel()?.hidden ?? true),
  host: flag(panelHas('lmr-native-sheet-host')),
  classOn: flag(rootHas('lmr-native-sheet-open')),
  kind: nativeWebSheetKind(),
  sus: [...env.nativeSuspendKeys].join(),
});

/**
 * The caller's fields override the diagnostic ones of the same name. Without a key the record gets
 * a running number, n1, then n2, so that each has its own; a given key leaves the counter alone.
 */
export function sheetAccept(env: ScreenState, name: string, fields: ProbeExtra): void {
  probe(name, { ...panelSheetDiag(env), ...fields, key: fields.key ?? `n${++env.sheetRecords}` });
}
