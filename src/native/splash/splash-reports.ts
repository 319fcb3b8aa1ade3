/** What the splash tells the server of a start: how long it took, what it waited for, what the user saw then. */
import { BAR_HIDERS } from '../../kernel/history/covering-screens';
import { flag, probe } from '../../kernel/probe';
import { readNumber, readText, writeText } from '../../kernel/storage/storage';
import { ENTRY_KEY } from '../../kernel/storage/stored-keys';
import { animationMayEnd } from './splash-animation';
import { bootPlugin, homeReady, type SplashFacts } from './splash-facts';

/**
 * Session storage outlives a reload, so a page that is loaded again in the same session goes on
 * counting from the number before.
 */
const DOCUMENTS_KEY = 'lmrSplashDocN';
const ADDRESS_LENGTH = 80;
/** What shows where no page is drawn: the shell's own green and that of the boot page. */
const GREENS = ['rgb(186, 214, 111)', 'rgb(142, 224, 207)'];
/**
 * Body classes that readPage joins into navHide. The full player's class alone doesn't match the
 * overlay pattern in judgePage, so an open player isn't by itself reported as "overlay".
 */
const LAYERS = ['lmr-full-player-open', ...BAR_HIDERS];

const byId = (id: string) => document.getElementById(id);

function sizeOf(node: Element | null | undefined) {
  // A missing node gives width 0, height 0 and top -1, so callers need no check of their own.
  // Sizes are rounded: a height of 7.6 becomes 8 and passes the checks for less than 8 in
  // judgePage.
  const { width = 0, height = 0, top = -1 } = node?.getBoundingClientRect() ?? {};
  return { width: Math.round(width), height: Math.round(height), top: Math.round(top) };
}

/** How far the home page is. */
function homeSnap(facts: SplashFacts) {
  const grid = byId('home-work-grid');
  const item = grid?.querySelector('.home-work-item');
  const { width, height } = sizeOf(item);
  // The native side may leave these out, and then they count as 0.
  const { splashGifN = 0, splashGifDone = 0, splashGifDl = 0 } = facts.animation;
  return {
    appN: flag(byId('app')),
    appHid: flag(byId('app')?.hidden),
    panelN: flag(byId('panel-home')),
    panelHid: flag(byId('panel-home')?.hidden),
    homeCls: flag(document.body.classList.contains('lmr-tab-home')),
    tab: activeTab(),
    gridN: flag(grid),
    itemN: flag(item),
    itemW: width,
    itemH: height,
    ready: flag(homeReady()),
    mods: flag(window.LmrHomeShell?.homeModulesSettled?.()),
    gifMay: flag(animationMayEnd(facts)),
    gifN: splashGifN,
    gifDone: splashGifDone,
    gifDl: splashGifDl,
    ...window.LmrHomeChromeReady?.snap(),
  };
}

export function activeTab(): string {
  // Empty while no tab is marked active. The scheduler goes on looking then, as it does for
  // "home"; another name ends its looking.
  return document.querySelector<HTMLElement>('.bottom-nav-item.is-active')?.dataset.tab ?? '';
}

/** Time since the shell itself started, as far as it tells. */
async function readBootClock(): Promise<{ ms: number; segs: string } | null> {
  // A plugin that is absent and a call that fails both end as no clock, so the reveal is still
  // reported, with the page's own time.
  const clock = await bootPlugin('getBootClock')
    ?.getBootClock()
    .catch(() => null);
  // NaN stands in for a missing time because Number(null) would be 0, which the next line accepts
  // as a real reading.
  const ms = Number(clock?.elapsedMs ?? Number.NaN);
  return Number.isFinite(ms) && ms >= 0 ? { ms, segs: String(clock?.segs ?? '') } : null;
}

export async function reportReveal(facts: SplashFacts): Promise<void> {
  // Taken before the wait below, so that the time the shell needs to answer isn't counted. Without
  // livingAtMs both terms are the current time and the result is about 0.
  const pageMs = Date.now() - (window.LmrNativeConfig?.livingAtMs ?? Date.now());
  const clock = await readBootClock();
  // The shell's clock goes first. With 1800 from the shell and 1200 from the page, ms is 1800 and
  // clock is "java"; without the shell's answer, ms is 1200, clock is "page" and the two load
  // fields are left out.
  probe('ota.boot.reveal', {
    reason: facts.hideFrom,
    key: 'reveal',
    ms: clock?.ms ?? pageMs,
    pageMs,
    clock: clock ? 'java' : 'page',
    hideFrom: facts.hideFrom,
    ...(clock && { bootLoadMs: clock.ms, loadSegs: clock.segs }),
    ...homeSnap(facts),
  });
}

/** Why the splash is still there after so many looks. */
export function reportWait(facts: SplashFacts, tries: number): void {
  const snap = homeSnap(facts);
  // A home page that is laid out can still be waiting for its animation, which is "gif"; "ready"
  // means that neither holds the splash back.
  const home = snap.ready ? (snap.gifMay ? 'ready' : 'gif') : 'no-home';
  // A negative splashGifN goes before the state of the home page and gives "gif-wait" even when
  // that page isn't laid out.
  probe('ota.boot.gate', {
    reason: facts.animation.splashGifN < 0 ? 'gif-wait' : home,
    key: `gate-${tries}`,
    tries,
    hideFrom: facts.hideFrom,
    local: window.LmrNativeApk?.apkGate?.localCode ?? 0,
    ...snap,
  });
}

function readPage() {
  const background = (node: Element) => getComputedStyle(node).backgroundColor;
  const grid = byId('home-work-grid');
  const bar = byId('bottom-nav');
  // Stays null without a bar, so botVis and botDisp become empty and judgePage gets past both of
  // its style checks.
  const barStyle = bar && getComputedStyle(bar);
  const { width: gridW, height: gridH } = sizeOf(grid);
  const { height: botH, top: botY } = sizeOf(bar);
  const root = document.documentElement.classList;
  // Tells an element that isn't in the page, -1, from one that is there and shown or hidden.
  const hiddenFlag = (id: string) => (byId(id) ? flag(byId(id)!.hidden) : -1);
  return {
    htmlBg: background(document.documentElement),
    bodyBg: background(document.body),
    hasApp: Boolean(byId('app')),
    hasGrid: Boolean(grid),
    gridW,
    gridH,
    gridN: grid?.querySelectorAll('.home-work-item').length ?? 0,
    botN: flag(bar),
    botVis: barStyle?.visibility ?? '',
    botDisp: barStyle?.display ?? '',
    botH,
    botY,
    navHide: [
      ...LAYERS.filter(name => document.body.classList.contains(name)),
      ...(root.contains('lmr-player-sheet-settled') ? ['settled'] : []),
      ...(root.contains('lmr-native-player-ui') ? ['native-ui'] : []),
    ].join(','),
    pvHid: hiddenFlag('full-player-mode-preview'),
    ovHid: hiddenFlag('full-player-mode-overlay'),
  };
}

/** The first fault that the user sees, or "ok". */
function judgePage(page: ReturnType<typeof readPage>, isHomeReady: boolean): string {
  // The order decides, since the first match is returned: a page with a green background and an
  // empty grid is reported as "green-bg". The colours are compared as text and so must be written
  // just as getComputedStyle writes them.
  if (GREENS.includes(page.htmlBg) || GREENS.includes(page.bodyBg)) return 'green-bg';
  if (/overlay|lmr-profile|lmr-square-more-open/.test(page.navHide)) return 'overlay';
  if (!isHomeReady) return 'no-home';
  if (page.gridH < 8) return 'empty-grid';
  if (page.botVis === 'hidden') return 'bot-hidden';
  if (page.botDisp === 'none') return 'bot-none';
  // A bar that doesn't exist has height 0 and ends here as "bot-short".
  return page.botH < 8 ? 'bot-short' : 'ok';
}

function animationFields({ animation }: SplashFacts) {
  const number = (name: string, missing = 0) => [name, animation[name] ?? missing];
  const text = (name: string) => [name, animation[name] ?? ''];
  // Builds the field names from their endings, so "N" becomes splashGifN. What the animation
  // didn't tell is sent as 0 or as empty text, but the host's position as -1, since 0 is a
  // possible position.
  return Object.fromEntries([
    ...['N', 'Done', 'On', 'Cutout', 'OtaN', 'DiskN', 'BundledN', 'Open', 'AssetN', 'Dl'].map(name =>
      number(`splashGif${name}`),
    ),
    ...['Asset', 'OpenErr', 'AssetHead', 'Pick'].map(name => text(`splashGif${name}`)),
    number('splashGifHostY', -1),
  ]);
}

function countDocument(): number {
  const count = readNumber(DOCUMENTS_KEY, 0, 'session') + 1;
  // A count that can't be stored would start at 1 again on the next page, so -1 is reported
  // instead. The first stored count is 1.
  return writeText(DOCUMENTS_KEY, String(count), 'session') ? count : -1;
}

/** What the user sees once the splash is gone. A start that ran into the time limit gives its own reason. */
export async function reportSettled(facts: SplashFacts, givenReason?: string): Promise<void> {
  // Read before anything is awaited, so the report tells of the page at the moment of the call.
  const page = readPage();
  const reason = givenReason ?? judgePage(page, homeReady());
  const [navigation] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  // Keeps the end of the address, where the path and query are, and drops the beginning when it is
  // longer.
  const webHref = location.href.slice(-ADDRESS_LENGTH);
  // Complete before the wait for getEntry, so later changes to the facts don't reach the report. A
  // hideMs of -1 means that the splash was never shown here. The home page's state is added only
  // with a given reason, because judgePage was skipped then.
  const fields = {
    reason,
    key: 'settle',
    ...page,
    empty: flag(page.gridN === 0),
    local: window.LmrNativeApk?.apkGate?.localCode ?? 0,
    showN: facts.showN,
    skipN: facts.skipN,
    hideN: flag(facts.hidden),
    pageShowN: facts.pageShowN,
    visHidN: facts.visHidN,
    navType: navigation?.type ?? '',
    pluginN: window.__lmrSplashPluginN ?? 0,
    inline: window.__lmrSplashInline ?? 0,
    skipShow: window.__lmrSplashSkipShow ?? 0,
    hideFrom: facts.hideFrom,
    docN: countDocument(),
    hideMs: facts.shownAt ? Date.now() - facts.shownAt : -1,
    splashGifPlayN: facts.animationPlayN,
    splashUncoverN: facts.uncoverN,
    ...animationFields(facts),
    navMs: Math.round(performance.now()),
    sat: window.LmrStatusBar?.satPx() ?? -1,
    bootFrom: readText(ENTRY_KEY, '', 'session') || 'direct',
    webHref,
    ...(givenReason && homeSnap(facts)),
  };
  const entry = await bootPlugin('getEntry')
    ?.getEntry()
    .catch(() => null);
  // Without an answer from the shell the end of the page's address serves as the entry, and source
  // and revision stay empty.
  const { localPath = webHref, source = '', revision = '' } = entry ?? {};
  probe('native-ui.splash', { ...fields, entry: localPath, source, rev: String(revision) });
}
