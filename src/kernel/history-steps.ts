/**
 * The app's own steps through the page's history, one after the other. A step back completes later
 * than its call, and an entry added meanwhile would be lost, so whatever follows waits for it.
 * No other listener hears the pops that these steps cause: a pop that arrives is the user's.
 */
declare global {
  interface Window {
    /** Every script list carries its own copy of this file; they share one queue. */
    __lmrHistorySteps?: Queue;
  }
}

interface Queue {
  waiting: (() => void)[];
  /** The timer of the step back that is under way, 0 for none. */
  timer: number;
}

/** A step beyond the first entry causes no pop; after this time nobody waits for it any longer. */
const POP_LIMIT_MS = 1000;

function queue(): Queue {
  if (window.__lmrHistorySteps) return window.__lmrHistorySteps;
  const made: Queue = { waiting: [], timer: 0 };
  window.__lmrHistorySteps = made;
  window.addEventListener('popstate', event => {
    if (!made.timer) return;
    event.stopImmediatePropagation();
    goOn(made);
  });
  return made;
}

/**
 * Comes before every module that hears pops: listeners of the window run in the order in
 * which they were added, capturing or not.
 */
export function installHistorySteps(): void {
  queue();
}

/** Ends the step under way and does what waited for it, up to the next step back. */
function goOn(steps: Queue): void {
  clearTimeout(steps.timer);
  steps.timer = 0;
  while (!steps.timer && steps.waiting.length) steps.waiting.shift()!();
}

/** Runs when no own step is under way, at once when none is: for whatever writes to the history. */
export function onceHistoryRests(run: () => void): void {
  const steps = queue();
  steps.waiting.push(() => {
    try {
      run();
    } catch {
      // The browser refuses entries when there are too many at a time; the page goes on without one.
    }
  });
  if (!steps.timer) goOn(steps);
}

/** Goes back over `count` entries at once. */
export function stepBack(count = 1): void {
  if (!Number.isInteger(count) || count < 1) return;
  onceHistoryRests(() => {
    history.go(-count);
    const steps = queue();
    steps.timer = window.setTimeout(goOn, POP_LIMIT_MS, steps);
  });
}

/** Adds an entry at the page's current address. */
export function pushEntry(state: object): void {
  onceHistoryRests(() => history.pushState(state, ''));
}
