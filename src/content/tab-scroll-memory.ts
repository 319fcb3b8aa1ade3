import type { ScrollRow } from '../player-shell/full/scroll-hold';
import type { Tab } from './hub-box';

/** Where each tab was scrolled to when it was left. The home tab keeps its own places. */
export interface TabScrollMemory {
  /** Must run while the tab is still on screen. */
  remember(tab: Tab): void;
  restore(tab: Tab): void;
}

/** Less than that is no place to come back to. */
const LEAST_PX = 8;

export function createTabScrollMemory(): TabScrollMemory {
  const places = new Map<Tab, [row: ScrollRow, top: number][]>();

  return {
    remember(tab) {
      const io = window.LmrScrollHoldIo;
      if (tab === 'home' || !io) return;
      const rows = io.pickRoots().map(row => [row, io.readY(row)] as [ScrollRow, number]);
      places.set(tab, rows.some(([, top]) => top > LEAST_PX) ? rows : []);
    },
    restore(tab) {
      const io = window.LmrScrollHoldIo;
      const place = places.get(tab);
      if (!place || !io) return;
      for (const [row, top] of place) io.writeY(row, top);
      // What has just been shown may get its height only now.
      requestAnimationFrame(() => {
        if (places.get(tab) !== place) return;
        for (const [row, top] of place) {
          if (top > LEAST_PX && io.readY(row) <= LEAST_PX) io.writeY(row, top);
        }
      });
    },
  };
}
