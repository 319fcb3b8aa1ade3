/** Measures how long a tab takes to show something after the tap. */
import { probe } from '../kernel/probe';
import { byId, type Tab } from './hub-box';

const STEP_MS = 100;
/**
 * With STEP_MS this ends the watch after about six seconds, content or not.
 */
const MOST_STEPS = 60;
const STILL_MS = 300;
const LEAST_HEIGHT = 160;

const ROWS = [
  '[data-id]',
  'li',
  '.moment-item',
  '.user-moment-item',
  '.work-row',
  '.work-row-btn',
  '.home-work-item',
  '.home-foryou-row',
  '.catalog-work-row',
].join();
const LOADING = '.home-page-loading:not([hidden]), .loading-more:not([style*="display: none"])';

/**
 * askedAt is the time of the tap in Date.now() milliseconds; firstMs and settleMs count from it,
 * and stay -1 if nothing shows.
 */
export function trackFirstContent(tab: Tab, askedAt: number): void {
  const waitMs = Math.max(0, Date.now() - askedAt);
  let firstMs = -1;
  let settleMs = -1;
  let changedAt = 0;
  let n = 0;
  let tries = 0;

  function step(): void {
    const panel = byId(`panel-${tab}`);
    const rows = panel?.querySelectorAll(ROWS).length ?? -1;
    // Asking for it lays the page out: only when rows don't tell enough.
    const height = () => panel?.scrollHeight ?? -1;
    const isLoading = Boolean(panel?.querySelector(LOADING));
    const now = Date.now();
    tries++;
    // Rows count even while more is loading. Without rows, the panel must have finished loading
    // and be at least LEAST_HEIGHT tall.
    if (panel && (rows > 0 || (!isLoading && height() >= LEAST_HEIGHT))) {
      // Has to stand before the next line, which sets firstMs and would hide the first sighting.
      if (firstMs < 0 || rows !== n) changedAt = now;
      if (firstMs < 0) firstMs = now - askedAt;
      settleMs = now - askedAt;
      n = rows;
    }
    // Rows first seen at 200 ms and growing at 400 ms end the watch at about 700 ms. firstMs is
    // then 200, while settleMs is 700, as it moves on with each step that finds content.
    const isStill = firstMs >= 0 && now - changedAt >= STILL_MS;
    if (!isStill && tries < MOST_STEPS) return void setTimeout(step, STEP_MS);

    const isEmpty = Boolean(panel?.querySelector('.empty-state'));
    const silence = isEmpty ? 'empty' : isLoading ? 'still-loading' : 'no-content';
    probe('tab.data-first', {
      reason: !panel ? 'no-panel' : firstMs >= 0 ? 'ok' : silence,
      key: `tab-${tab}`,
      tab,
      home: tab === 'home' ? 1 : 0,
      waitMs,
      reqMs: firstMs,
      firstMs,
      settleMs,
      empty: firstMs >= 0 ? 0 : isEmpty ? 1 : -1,
      n: Math.max(n, 0),
      sh: height(),
      pending: isLoading ? 1 : 0,
      tries,
    });
  }

  setTimeout(step, STEP_MS);
}
