/** The works of the recommend page, and the mark on the one that plays. */
import { isMember } from '../kernel/account';
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { oncePageParsed } from '../kernel/once-page-parsed';
import { declareIsland, feedIsland } from '../kernel/open-island';
import { pause } from '../kernel/pause';
import { renewChildren } from '../kernel/renew-children';
import { createLatest } from '../kernel/request/latest';
import type { WorkTrack } from '../kernel/work';
import type { Home } from './home-state';
import { markCell, workCell } from './work-cell';

export interface WorkGrid {
  /** Draws nothing before: the works stand below the first screen. */
  start(): void;
  show(works: readonly WorkTrack[]): void;
  append(works: readonly WorkTrack[]): void;
  isEmpty(): boolean;
  syncPlaying(track: WorkTrack | null, playing: boolean): void;
  /** Says that there are no works. */
  showEmpty(): void;
  /** Takes that back: another part of the page has some. */
  hideEmpty(): void;
}

/** Draws the grid in the shell. */
export interface HomeGridIsland {
  active(): boolean;
  setItems(items: readonly WorkTrack[]): void;
  /** Empty for none. */
  setPlaying(id: string): void;
  setEmpty(copy: string): void;
  /** Called when the island has come or gone. */
  setRepaint(repaint: () => void): void;
}

declare global {
  interface Window {
    LmrViewHomeBridge?: { forHome(): HomeGridIsland };
  }
}

const ISLAND = { key: 'lmr-view-home', script: 'home-host', host: 'LmrViewHomeHost' };

/** Works of a new page whose play addresses are signed before anyone touches them. */
const SIGNED_AHEAD = 2;
/** Between the answer with a further page and its cells, so that scrolling gets its frames. */
const BREATH_MS = 50;

export function createWorkGrid({ state }: Home): WorkGrid {
  const grid = neededElement('home-work-grid');
  let signedAhead = new Set<string>();
  let shown: readonly WorkTrack[] = [];
  let emptyCopy = '';
  let playingId = '';
  let hasStarted = false;
  const latest = createLatest();
  /** Whether the works that the grid shows now are still wanted. */
  let isShown = latest.begin();

  function signAhead(works: readonly WorkTrack[]): void {
    if (!isMember()) return;
    for (const work of works) {
      if (signedAhead.size >= SIGNED_AHEAD) return;
      if (!work.id || signedAhead.has(String(work.id))) continue;
      signedAhead.add(String(work.id));
      window.__lmrHomePrefetchClaimed = 1;
      state.ctx.prefetchWork(work, { armEngine: 0 });
    }
  }

  function island(): HomeGridIsland | undefined {
    const bridge = window.LmrViewHomeBridge?.forHome();
    return bridge?.active() ? bridge : undefined;
  }

  function markPlaying(): void {
    island()?.setPlaying(playingId);
    for (const cell of grid.querySelectorAll<HTMLElement>('.home-work-item')) {
      markCell(cell, playingId !== '' && cell.dataset['workId'] === playingId);
    }
  }

  /** The classic grid is empty while the island stands. */
  function paint(): void {
    if (!hasStarted) return;
    island()?.setItems(shown);
    island()?.setEmpty(emptyCopy);
    const note = emptyCopy ? [toElement(html`<p class="home-empty-inline">${emptyCopy}</p>`)] : [];
    renewChildren(grid, island() ? [] : [...shown.map(workCell), ...note]);
    markPlaying();
  }

  function handOver(): void {
    window.LmrViewHomeBridge?.forHome().setRepaint(paint);
    paint();
  }

  declareIsland({ key: ISLAND.key, label: '首页推荐', file: 'home-island', defaultOn: true });
  oncePageParsed(() => void feedIsland(ISLAND, handOver));

  return {
    start() {
      hasStarted = true;
      paint();
    },
    show(works) {
      isShown = latest.begin();
      signedAhead = new Set();
      signAhead(works);
      shown = [...works];
      emptyCopy = '';
      paint();
    },
    append(works) {
      signAhead(works);
      const isCurrent = isShown;
      const cells = island() ? null : works.map(workCell);
      void pause(BREATH_MS).then(() => {
        if (!isCurrent()) return;
        shown = [...shown, ...works];
        if (island() || !cells) return paint();
        grid.append(...cells);
        markPlaying();
      });
    },
    isEmpty: () => shown.length === 0,
    syncPlaying(track, playing) {
      playingId = playing ? String(track?.id ?? '') : '';
      markPlaying();
    },
    showEmpty() {
      window.LmrHomeChromeReady?.paintEmpty(grid, 'grid');
      emptyCopy = grid.textContent ?? '';
      if (island()) paint();
    },
    hideEmpty() {
      if (!emptyCopy) return;
      emptyCopy = '';
      paint();
    },
  };
}
