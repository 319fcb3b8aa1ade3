/** The works of the recommend page, and the mark on the one that plays. */
import { neededElement } from '../kernel/element';
import { createLatest } from '../kernel/latest';
import { pause } from '../kernel/pause';
import { renewChildren } from '../kernel/renew-children';
import type { WorkTrack } from '../kernel/work';
import type { Home } from './home-state';
import { markCell, workCell } from './work-cell';

export interface WorkGrid {
  show(works: readonly WorkTrack[]): void;
  append(works: readonly WorkTrack[]): void;
  isEmpty(): boolean;
  syncPlaying(track: WorkTrack | null, playing: boolean): void;
  /** Says that there are no works. */
  showEmpty(): void;
}

/** Works of a new page whose play addresses are signed before anyone touches them. */
const SIGNED_AHEAD = 2;
/** Between the answer with a further page and its cells, so that scrolling gets its frames. */
const BREATH_MS = 50;

export function createWorkGrid({ state }: Home): WorkGrid {
  const grid = neededElement('home-work-grid');
  let signedAhead = new Set<string>();
  let playingId = '';
  const latest = createLatest();
  /** Whether the works that the grid shows now are still wanted. */
  let isShown = latest.begin();

  function signAhead(works: readonly WorkTrack[]): void {
    if (!window.LMR_BOOTSTRAP?.user.logged_in) return;
    for (const work of works) {
      if (signedAhead.size >= SIGNED_AHEAD) return;
      if (!work.id || signedAhead.has(String(work.id))) continue;
      signedAhead.add(String(work.id));
      window.__lmrHomePrefetchClaimed = 1;
      state.ctx.prefetchWork(work, { armEngine: 0 });
    }
  }

  function markPlaying(): void {
    for (const cell of grid.querySelectorAll<HTMLElement>('.home-work-item')) {
      markCell(cell, playingId !== '' && cell.dataset['workId'] === playingId);
    }
  }

  return {
    show(works) {
      isShown = latest.begin();
      signedAhead = new Set();
      signAhead(works);
      renewChildren(grid, works.map(workCell));
      markPlaying();
    },
    append(works) {
      signAhead(works);
      const isCurrent = isShown;
      const cells = works.map(workCell);
      void pause(BREATH_MS).then(() => {
        if (!isCurrent()) return;
        grid.append(...cells);
        markPlaying();
      });
    },
    isEmpty: () => grid.querySelector('.home-work-item') === null,
    syncPlaying(track, playing) {
      playingId = playing ? String(track?.id ?? '') : '';
      markPlaying();
    },
    showEmpty: () => window.LmrHomeChromeReady?.paintEmpty(grid, 'grid'),
  };
}
