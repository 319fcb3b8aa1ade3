/**
 * Reveals the upper blocks of the home page in one frame, so that one that comes late doesn't push
 * the others down. It loads before the home page does, for its patience counts from then.
 */
import { runList } from '../kernel/run-list';

export interface HomeLaneHold {
  /** The block's data is there. */
  markFirstPaint(name: string): void;
  /** Runs `reveal` together with those of the other blocks, or at once when they are revealed already. */
  holdFirstPaint(name: string, reveal: () => void): void;
  ready(name: string, reveal: () => void): void;
  firstPaintState(): { done: boolean; ready: string[] };
  firstPaintMetrics(): {
    done: boolean;
    flushAt: number;
    waitExtraMs: number;
    budgetMs: number;
    readyAt: Record<string, number>;
  };
  /** The strip of listening lists has settled. */
  markTingdan(): void;
  afterTingdan(run: () => void): void;
  /** Whether the home page's requests may be cancelled when the user goes to another tab. */
  shouldRelease(nextTab: string): boolean;
  /** Whether the playlist sheet may load ahead: not while the home page still does. */
  allowSilentWarm(): boolean;
}

declare global {
  interface Window {
    LmrHomeLaneHold?: HomeLaneHold;
  }
}

/** Of the parts in `first-screen.ts` those that open the gate. Their names are also those of performance marks. */
const FIRST_SCREEN = ['slideshow', 'recommend', 'tingdan', 'guji'];
const BUDGET_MS = 2500;

const isShown = (id: string) => document.getElementById(id)?.hidden === false;

export function createFirstPaintGate(): HomeLaneHold {
  const armedAt = Date.now();
  const readyAt: Record<string, number> = {};
  let held: (() => void)[] = [];
  let flushAt = 0;
  let waitExtraMs = 0;
  let afterLists: (() => void)[] | null = [];

  function open(): void {
    if (flushAt) return;
    flushAt = Date.now();
    requestAnimationFrame(() => {
      runList(held);
      held = [];
    });
  }

  function markFirstPaint(name: string): void {
    if (readyAt[name]) return;
    readyAt[name] = Date.now();
    performance.mark(`lmr-home-fp-ready-${name}`);
    if (FIRST_SCREEN.every(block => readyAt[block])) open();
  }

  function holdFirstPaint(name: string, reveal: () => void): void {
    if (flushAt) return reveal();
    held.push(reveal);
    if (readyAt[name]) open();
  }

  setTimeout(() => {
    if (!flushAt) waitExtraMs = Date.now() - armedAt;
    open();
  }, BUDGET_MS);

  return {
    markFirstPaint,
    holdFirstPaint,
    ready(name, reveal) {
      markFirstPaint(name);
      holdFirstPaint(name, reveal);
    },
    firstPaintState: () => ({ done: flushAt > 0, ready: Object.keys(readyAt) }),
    firstPaintMetrics: () => ({
      done: flushAt > 0,
      flushAt,
      waitExtraMs,
      budgetMs: BUDGET_MS,
      readyAt: { ...readyAt },
    }),
    markTingdan() {
      const waiting = afterLists ?? [];
      afterLists = null;
      runList(waiting);
    },
    afterTingdan(run) {
      if (afterLists) afterLists.push(run);
      else run();
    },
    shouldRelease: nextTab => nextTab !== 'home' && window.LmrHomeShell?.homeModulesSettled?.() !== false,
    allowSilentWarm: () => isShown('panel-home') && !isShown('home-recommend-loading'),
  };
}

export function installFirstPaintGate(): void {
  window.LmrHomeLaneHold = createFirstPaintGate();
}
