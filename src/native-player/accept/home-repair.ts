/** The app's bars must be back when the player has gone, and only be hidden while something covers them. */

import { BAR_HIDERS } from '../../kernel/history/covering-screens';
import { pause } from '../../kernel/pause';
import { isScreenOpen } from '../../kernel/player-phase';
import { flag, probe } from '../../kernel/probe';
import {
  bodyHas,
  find,
  fullPlayerApi,
  layerFacts,
  nativeChromeState,
  rootHas,
  styleOf,
} from '../screen/screen-reads';

/**
 * Looks at the app's header, category row and bottom bar shortly after the player opens or closes.
 * On closing it first repairs, by showing the bars and taking off the open class, and then
 * measures, so a record tells what the repair didn't mend. On opening, a missing bar is told only
 * if the screen that should cover it isn't showing or can't be asked. Both paths share one reading
 * of the page and one list of faults.
 */
const WAIT_MS = { open: 280, close: 360 };
/** Lower than that a bar is as good as gone. */
const LEAST_HEIGHT = 8;

const heightOf = (selector: string) => Math.round(find(selector)?.getBoundingClientRect().height ?? 0);
/**
 * -1 means there is no such element, which keeps it apart from 0 for one that isn't marked hidden.
 */
const hiddenOf = (selector: string) => (find(selector) ? flag(find(selector)!.hidden) : -1);

function readHomeTopChrome() {
  const [bar, categories, bottom] = ['#lmr-header, .topbar', '#home-category-nav', '#bottom-nav'] as const;
  const settled = flag(rootHas('lmr-player-sheet-settled'));
  const nativeUi = flag(rootHas('lmr-native-player-ui'));
  const hiders = [
    ...['lmr-full-player-open', ...BAR_HIDERS].filter(bodyHas),
    settled && 'settled',
    nativeUi && 'native-ui',
  ];
  return {
    barVis: styleOf(bar, 'visibility'),
    barDisp: styleOf(bar, 'display'),
    barH: heightOf(bar),
    catVis: styleOf(categories, 'visibility'),
    catH: heightOf(categories),
    botN: flag(find(bottom)),
    botVis: styleOf(bottom, 'visibility'),
    botDisp: styleOf(bottom, 'display'),
    botH: heightOf(bottom),
    botY: Math.round(find(bottom)?.getBoundingClientRect().top ?? -1),
    navHide: hiders.filter(Boolean).join(),
    pvHid: hiddenOf('#full-player-mode-preview'),
    ovHid: hiddenOf('#full-player-mode-overlay'),
    sat: Math.round(Number.parseFloat(styleOf('html', '--lmr-sat')) || 0),
    bodyOpen: flag(bodyHas('lmr-full-player-open')),
    htmlOpen: flag(rootHas('lmr-full-player-open')),
    settled,
    sheetOut: flag(rootHas('lmr-native-sheet-out')),
    nativeUi,
    npOpen: flag(isScreenOpen()),
    webOpen: flag(fullPlayerApi()?.isOpen()),
    tabHome: flag(bodyHas('lmr-tab-home')),
  };
}

/**
 * The first fault wins, so a bottom bar that doesn't exist is 'bot-missing' and not 'bot-short',
 * though its height reads 0. The category row is asked for on the home tab alone.
 */
function missingBar(seen: ReturnType<typeof readHomeTopChrome>): string | undefined {
  const faults: [unknown, string][] = [
    [!seen.botN, 'bot-missing'],
    [seen.botVis === 'hidden', 'bot-hidden'],
    [seen.botDisp === 'none', 'bot-none'],
    [seen.botH < LEAST_HEIGHT, 'bot-short'],
    [seen.barVis === 'hidden', 'topbar-hidden'],
    [seen.tabHome && seen.catVis === 'hidden', 'catnav-hidden'],
    [seen.barH < LEAST_HEIGHT, 'topbar-short'],
    [seen.tabHome && seen.catH < LEAST_HEIGHT, 'catnav-short'],
  ];
  return faults.find(([holds]) => holds)?.[1];
}

export function showHomeBars(): void {
  if (bodyHas('lmr-tab-home') && !BAR_HIDERS.some(bodyHas)) window.LmrHomeShell?.showNav?.(true);
}

export async function settleHomeTopChromeAccept(phase: 'open' | 'close'): Promise<void> {
  await pause(WAIT_MS[phase]);
  const isOpen = isScreenOpen() || Boolean(fullPlayerApi()?.isOpen());
  // The player may have changed state during the wait; this call then drops out before it touches
  // or records anything.
  if (isOpen !== (phase === 'open')) return;
  if (phase === 'close') {
    showHomeBars();
    for (const { classList } of [document.body, document.documentElement])
      classList.remove('lmr-full-player-open');
  }
  const seen = readHomeTopChrome();
  const record = (reason: string, more = {}) =>
    probe(`home-chrome.${phase}`, { ...seen, ...more, reason, phase, key: phase });
  if (phase === 'close') {
    const stuck = seen.settled ? 'settled-stuck' : seen.nativeUi && 'native-ui-stuck';
    const reason = missingBar(seen) ?? stuck;
    // While one of BAR_HIDERS is on the body the bars are meant to be away, so neither a missing
    // bar nor a stuck class is told.
    if (reason && !BAR_HIDERS.some(bodyHas)) record(reason);
  } else if (missingBar(seen) && isScreenOpen()) {
    const report = await nativeChromeState().catch(() => record('hide-no-chrome'));
    // A failed call has already left its record and comes through as undefined. A null report goes
    // on and is recorded with statusHidden -1 and an empty layout.
    if (report === undefined || report?.on('showing')) return;
    const screen = {
      statusHidden: report?.n('statusHidden') ?? -1,
      layout: report?.text('chromeLayout') ?? '',
    };
    record('hide-no-overlay', { ...layerFacts(report), ...screen });
  }
}
