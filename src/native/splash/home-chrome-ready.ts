/** Tells how far the home page's first screen is, and turns a ring there while it is blank. */
import { element } from '../../kernel/element';
import { html, paint } from '../../kernel/html';
import { flag, probe } from '../../kernel/probe';

export interface HomeChrome {
  /** The page's frame is laid out. Its content may still be on the way. */
  shellReady(): boolean;
  /** Something of the first screen shows. */
  firstScreenShown(): boolean;
  /** Turns the ring on, unless something shows already. It goes by itself as soon as something does. */
  setShellLoading(on: boolean): void;
  paintEmpty(grid: Element | null, writer: string): void;
  /** The state of the first screen, for reports. */
  snap(): Record<string, 0 | 1>;
}

declare global {
  interface Window {
    LmrHomeChromeReady?: HomeChrome;
  }
}

const FRAME = ['app', 'panel-home', 'bottom-nav'];
const WAITING_LINE = 'home-recommend-loading';
/** The classic grid and the place of its island: content only once they hold something. */
const GRIDS = '#home-work-grid, .home-work-grid, #home-view-host';
const GRID_CONTENT = '.home-work-item, .home-empty-inline, img, a, button';

const byId = (id: string) => document.getElementById(id);
const isShown = (node: HTMLElement | null) => node !== null && !node.hidden;

function shellReady(): boolean {
  const topBar = document.querySelector<HTMLElement>('.topbar');
  return FRAME.every(id => isShown(byId(id))) && byId('home-work-grid') !== null && !topBar?.hidden;
}

function hasContent(block: HTMLElement): boolean {
  if (block.hidden || block.id === WAITING_LINE) return false;
  return !block.matches(GRIDS) || block.querySelector(GRID_CONTENT) !== null;
}

function firstScreenShown(): boolean {
  const blocks = byId('home-ptr-shift')?.children ?? [];
  return ([...blocks] as HTMLElement[]).some(hasContent);
}

function paintEmpty(grid: Element | null, writer: string): void {
  if (grid) paint(grid, html`<p class="home-empty-inline">暂无带字幕的作品</p>`);
  probe('home.empty-copy', {
    reason: 'empty-copy',
    key: 'empty-copy',
    writer,
    gridN: grid?.querySelectorAll('.home-work-item').length ?? 0,
    foryouN: byId('home-foryou-scroller')?.children.length ?? 0,
  });
}

/** Whether the line "loading" of the feed has been seen, and seen to go. */
function watchLoadingLine(): { kicked: 0 | 1; settled: 0 | 1 } {
  const seen = { kicked: 0 as 0 | 1, settled: 0 as 0 | 1 };
  const line = element(WAITING_LINE);
  const look = () => {
    if (isShown(line)) seen.kicked = 1;
    else if (seen.kicked) seen.settled = 1;
  };
  look();
  if (line) new MutationObserver(look).observe(line, { attributeFilter: ['hidden'] });
  return seen;
}

export function createHomeChrome(): HomeChrome {
  const root = document.documentElement;
  const feed = watchLoadingLine();
  const watch = new MutationObserver(() => {
    if (firstScreenShown()) setShellLoading(false);
  });

  function setShellLoading(wanted: boolean): void {
    const on = wanted && !firstScreenShown();
    const slot = byId('home-ptr-slot');
    root.classList.toggle('lmr-home-shell-loading', on);
    slot?.setAttribute('aria-hidden', String(!on));
    if (on) slot?.setAttribute('aria-busy', 'true');
    else slot?.removeAttribute('aria-busy');
    watch.disconnect();
    if (!on) {
      byId('home-work-grid')?.classList.remove('lmr-home-grid-boot');
      return;
    }
    const line = byId(WAITING_LINE);
    if (line) line.hidden = true;
    const blocks = byId('home-ptr-shift');
    if (blocks) watch.observe(blocks, { subtree: true, childList: true, attributeFilter: ['hidden'] });
  }

  return {
    shellReady,
    firstScreenShown,
    setShellLoading,
    paintEmpty,
    snap: () => ({
      emptyCopy: flag(document.querySelector('#home-work-grid .home-empty-inline')),
      loadOn: flag(isShown(byId(WAITING_LINE))),
      recSettled: feed.settled,
      recKicked: feed.kicked,
      shellLoad: flag(root.classList.contains('lmr-home-shell-loading')),
    }),
  };
}

export function installHomeChrome(): void {
  window.LmrHomeChromeReady = createHomeChrome();
}
