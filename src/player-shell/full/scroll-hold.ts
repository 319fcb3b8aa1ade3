/** Keeps the place in the list below while the player lies over it: the locked page may lose it. */
import { probe } from '../../kernel/probe';

/** One thing on the screen that scrolls. */
export interface ScrollRow {
  tag: string;
  /** None for the window itself. */
  el: Element | null;
}

interface ScrollHoldIo {
  tabName(): string;
  /** Whatever scrolls on the present tab. The home tab keeps its own places. */
  pickRoots(): ScrollRow[];
  readY(row: ScrollRow): number;
  writeY(row: ScrollRow, top: number): void;
}

export interface ScrollHold {
  stash(): void;
  /** False when there is nothing to write back. */
  pin(): boolean;
  /** Nothing is painted between the release of the page and its return to the place. */
  settlePin(release: () => void): void;
  restore(): void;
}

declare global {
  interface Window {
    LmrScrollHoldIo?: ScrollHoldIo;
    LmrScrollHold?: ScrollHold;
  }
}

const TAB_ROOTS: Record<string, [tag: string, selector: string][]> = {
  moments: [['moments-panel', '#panel-moments']],
  discover: [
    ['discover-scroll', '#panel-discover .catalog-page-scroll'],
    ['discover', '#panel-discover'],
  ],
  profile: [['profile', '#panel-profile']],
  library: [['library', '.playlist-page-scroll']],
};
const PAGE_TAGS = ['doc', 'body', 'win'];
/** Less than that is no place to come back to. */
const LEAST_PX = 8;

const pageScroller = () => document.scrollingElement ?? document.documentElement;

function tabName(): string {
  if (document.body.classList.contains('lmr-tab-home')) return 'home';
  return document.querySelector<HTMLElement>('.bottom-nav-item.is-active')?.dataset['tab'] ?? '';
}

function pickRoots(): ScrollRow[] {
  const tab = tabName();
  if (tab === 'home') return [];
  const own = (TAB_ROOTS[tab] ?? []).map(([tag, selector]) => ({
    tag,
    el: document.querySelector(selector),
  }));
  return [
    ...own.filter(({ el }) => el),
    { tag: 'doc', el: pageScroller() },
    { tag: 'body', el: document.body },
    { tag: 'win', el: null },
  ];
}

const readY = ({ el }: ScrollRow) => Math.round(el ? el.scrollTop : window.scrollY);

function writeY({ el }: ScrollRow, top: number): void {
  const target = el ?? pageScroller();
  // What has no height yet takes the place as it is.
  const most = target.scrollHeight > 0 ? target.scrollHeight - target.clientHeight : top;
  const wanted = Math.max(0, Math.min(top, most));
  if (el) el.scrollTop = wanted;
  else window.scrollTo(0, wanted);
}

interface Held {
  tab: string;
  rows: (ScrollRow & { y: number })[];
}

const report = (reason: string, facts: object) =>
  probe('scroll.hold', { reason, ...facts, key: 'scroll-hold' });

/** Everything at the top: either the user was there, or nothing that scrolls was found. */
function reportTop({ tab, rows }: Held): void {
  const own = rows.filter(({ tag }) => !PAGE_TAGS.includes(tag));
  const shown = own.find(({ el }) => !(el as HTMLElement).hidden);
  const facts = { tab, rootN: rows.length, y0: 0 };
  if (shown) return report('stash-zero', { ...facts, root: shown.tag, why: 'at-top' });
  const why = own.length ? 'all-hidden' : 'no-root';
  report('stash-miss', { ...facts, mineN: own.length, root: own[0]?.tag ?? '', why });
}

export function createScrollHold(): ScrollHold {
  let held: Held | null = null;

  function pin(): boolean {
    for (const row of held?.rows ?? []) writeY(row, row.y);
    return held !== null;
  }

  return {
    stash() {
      const tab = tabName();
      held = tab === 'home' ? null : { tab, rows: pickRoots().map(row => ({ ...row, y: readY(row) })) };
      if (held && tab && held.rows.every(({ y }) => y === 0)) reportTop(held);
    },
    pin,
    settlePin(release) {
      pin();
      release();
      pin();
    },
    restore() {
      if (!held) return;
      const { tab, rows } = held;
      const main = rows.reduce((deepest, row) => (row.y > deepest.y ? row : deepest));
      const facts = { tab, root: main.tag, y0: main.y };
      const isLost = () => main.y > LEAST_PX && readY(main) <= LEAST_PX;

      const preY = readY(main);
      if (isLost()) report('flashed', { ...facts, y1: preY, maxY: main.y, phase: 'pre-write' });
      pin();
      held = null;
      if (Math.abs(readY(main) - main.y) > LEAST_PX) report('ui-miss', { ...facts, y1: readY(main), preY });
      requestAnimationFrame(() => {
        if (!isLost()) return;
        report('post-raf-zero', { ...facts, y1: readY(main) });
        writeY(main, main.y);
      });
    },
  };
}

export function installScrollHold(): void {
  window.LmrScrollHoldIo = { tabName, pickRoots, readY, writeY };
  window.LmrScrollHold = createScrollHold();
}
