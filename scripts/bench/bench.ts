import type { Browser, BrowserContext, Page } from 'playwright-core';
import type { DevServer } from '../../dev/server/server';
import { type PhoneOptions, phone } from '../../test/phone';

/** What a measure works with. */
export interface Bench {
  server: DevServer;
  /** The folder of the built app. */
  dist: string;
  browser: Browser;
  /** The compiled `stopwatch.ts`. */
  stopwatch: string;
}

export interface Figure {
  what: string;
  value: number;
  /** The goal is to stay at or below it. */
  goal: number;
  unit: '×' | '%' | 'points' | 'KB' | 'requests' | 'ms' | 'pushes' | 'left';
  /** What the figure is made of: "412 ms over 300 ms". */
  from: string;
}

/** A work on the home page, in a strip or in the grid. */
export const WORK = '#panel-home [data-work-id]';
const IDLE_MS = 8000;

/** A phone that nobody has used yet. */
export async function newPhone(bench: Bench, options?: PhoneOptions): Promise<BrowserContext> {
  const context = await bench.browser.newContext(phone(bench.server, options));
  await context.addInitScript(bench.stopwatch);
  return context;
}

export async function waitForWorks(page: Page): Promise<void> {
  await page.waitForSelector(WORK);
  // The request for a long reading that is made ready stays open, since the browser reads only its beginning.
  await page.waitForLoadState('networkidle', { timeout: IDLE_MS }).catch(() => {});
}

export function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[sorted.length >> 1]!;
}

/** How many times as long as the plain page the app takes, median over median. */
export function ratio(what: string, app: number[], plain: number[], goal: number): Figure {
  const from = `${median(app).toFixed(1)} ms over ${median(plain).toFixed(1)} ms`;
  return { what, value: median(app) / median(plain), goal, unit: '×', from };
}
