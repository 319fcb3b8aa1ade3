import type { BrowserContext, Page } from 'playwright-core';
import { expect } from 'vitest';

/** As long as a journey waits for an element. */
const PATIENCE = { timeout: 30_000 };

/** By page, over its reloads: what it has told its user and no test has taken yet. */
const untaken = new WeakMap<Page, string[]>();

function noticesOf(page: Page): string[] {
  if (!untaken.has(page)) untaken.set(page, []);
  return untaken.get(page)!;
}

/** A notice shows for two seconds, and a busy machine may look later. So each one is kept. */
export async function keepNotices(context: BrowserContext): Promise<void> {
  await context.exposeBinding('keepNotice', ({ page }, text: string, isInstead: boolean) => {
    const notices = noticesOf(page);
    if (isInstead) notices.pop();
    notices.push(text);
  });
  await context.addInitScript(() => {
    const { keepNotice } = window as unknown as { keepNotice(text: string, isInstead: boolean): void };
    let last = -Infinity;
    document.addEventListener('lmr-toast', event => {
      // What is said before anything can show it, nobody reads.
      queueMicrotask(() => {
        const isShown = document.getElementById('toast')?.hidden === false || window.View?.lmrNotify;
        if (!isShown) return;
        // Nor what another notice replaces at once.
        keepNotice((event as CustomEvent<string>).detail, event.timeStamp - last < 10);
        last = event.timeStamp;
      });
    });
  });
}

/** All that the page has told its user and no test has taken yet. */
export const takeNotices = (page: Page): string[] => noticesOf(page).splice(0);

/**
 * Waits until the page tells its user this, and answers all that it has told until then. Each notice can be
 * taken once, so one that a `told` has found, and those before it, can't stand for a later one. Where a step
 * says the same as the one before, and nobody has waited for that, `takeNotices` comes between them.
 */
export async function told(page: Page, text: string | RegExp): Promise<string[]> {
  const notices = noticesOf(page);
  const words = new RegExp(text);
  await expect.poll(() => notices, PATIENCE).toContainEqual(expect.stringMatching(words));
  return notices.splice(0, notices.findIndex(notice => words.test(notice)) + 1);
}
