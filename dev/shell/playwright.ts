import type { BrowserContext, Page } from 'playwright-core';
import { shellScript } from './routes';

let script: Promise<string> | undefined;

/**
 * Puts the stand-in shell into every page that this browser context opens from now on, without
 * the phone around it. The hand on it is `page.evaluate(() => window.__shell!.phone.sleep())`.
 */
export async function carryShell(context: BrowserContext): Promise<void> {
  script ??= shellScript();
  await context.addInitScript({ content: await script });
}

/** Cuts the network off, for the page as for the phone. */
export async function setOnline(page: Page, online: boolean): Promise<void> {
  await page.context().setOffline(!online);
  await page.evaluate(on => window.__shell?.phone.setOnline(on), online);
}
