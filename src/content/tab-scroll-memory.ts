import type { ScrollRow } from '../player-shell/full/scroll-hold';
import type { Tab } from './hub-box';

/** Where each tab was scrolled to when it was left. The home tab keeps its own places. */
export interface TabScrollMemory {
  /** Must run while the tab is still on screen. */
  remember(tab: Tab): void;
  /** A tab that is new begins at its top, wherever the last one stood. */
  restore(tab: Tab): void;
}

/** Less than that is no place to come back to. */
const LEAST_PX = 8;

export function createTabScrollMemory(): TabScrollMemory {
  const places = new Map<Tab, [row: ScrollRow, top: number][]>();
  const io = () => window.LmrScrollHoldIo!;

  return {
    remember(tab) {
      const rows = io().pickRoots();
      places.set(
        tab,
        rows.map(row => [row, io().readY(row)]),
      );
    },
    restore(tab) {
      const place =
        places.get(tab) ??
        io()
          .pickRoots()
          .map(row => [row, 0] as const);
      // Needless scrolling would keep the browser from finding the place after a reload.
      for (const [row, top] of place) if (io().readY(row) !== top) io().writeY(row, top);
      // What has just been shown may get its height only now.
      requestAnimationFrame(() => {
        if (places.get(tab) !== place) return;
        for (const [row, top] of place) {
          if (top > LEAST_PX && io().readY(row) <= LEAST_PX) io().writeY(row, top);
        }
      });
    },
  };
}
