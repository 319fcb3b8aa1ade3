/**
 * The app's own steps through the page's history, one after the other. A step back completes later
 * than its call, and an entry added meanwhile would be lost, so whatever follows waits for it.
 * No other listener hears the pops that these steps cause: a pop that arrives is the user's.
 */
declare global {
  interface Window {
    /** Scripts that load on demand carry their own copies of this file; all share one queue. */
    __lmrHistorySteps?: Queue;
  }
}

interface Queue {
  waiting: (() => void)[];
  /** The timer of the step back that is under way, 0 for none. */
  timer: number;
  /** The user asked for that step, so others hear its pop. */
  isPress: boolean;
  /** The entry that the page began with. Nothing that it added lies before it. */
  first: string;
}

/**
 * A step that the browser gives up causes no pop; after this time nobody waits for it any longer.
 * Busy phones take more than a second, and a step that follows too early leads too far.
 */
const POP_LIMIT_MS = 5000;

/** Where the history stands, counted from its first entry; NaN where the web view doesn't tell. */
const historyIndex = () => window.navigation?.currentEntry?.index ?? Number.NaN;

/** Names the current entry for good. Its index sinks when a full history lets its oldest entries go. */
export const historyKey = () => window.navigation?.currentEntry?.key ?? '';

/** How many steps the entry lies behind the current one; below 0 when ahead. One that is gone counts as the oldest. */
export function stepsSince(key: string): number {
  const entries = window.navigation?.entries() ?? [];
  return historyIndex() - (entries.find(entry => entry.key === key)?.index ?? 0);
}

function queue(): Queue {
  if (window.__lmrHistorySteps) return window.__lmrHistorySteps;
  const made: Queue = { waiting: [], timer: 0, isPress: false, first: historyKey() };
  window.__lmrHistorySteps = made;
  window.addEventListener('popstate', event => {
    if (made.timer && !made.isPress) event.stopImmediatePropagation();
    else if (stepsSince(made.first) < 0) made.first = historyKey();
    if (made.timer) goOn(made);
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

function go(count: number, isPress: boolean): void {
  const steps = queue();
  history.go(-count);
  steps.isPress = isPress;
  steps.timer = window.setTimeout(goOn, POP_LIMIT_MS, steps);
}

/** Goes back over `count` entries at once, but never out of the page: Back may have taken some of them. */
export function stepBack(count = 1): void {
  if (!Number.isInteger(count) || count < 1) return;
  onceHistoryRests(() => {
    const own = stepsSince(queue().first);
    const reach = Number.isNaN(own) ? count : Math.min(count, own);
    if (reach > 0) go(reach, false);
  });
}

/** The user's own step back. Quick presses outrun the history, which may rest on its first entry by now. */
export function pressBack(): void {
  onceHistoryRests(() => {
    if (window.navigation?.canGoBack !== false) go(1, true);
  });
}

/** Adds an entry at the page's current address. */
export function pushEntry(state: object): void {
  onceHistoryRests(() => history.pushState(state, ''));
}
