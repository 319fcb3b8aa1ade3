import type { Locator, Page } from 'playwright-core';

/** The control with this id as the user sees it: the classic one, or what an island draws in its place. */
export const control = (page: Page, id: string): Locator =>
  page.locator(`:is(#${id}, [data-row="${id}"]):visible`);

/** A tap that has found the classic control just before its island came would wait for it for ever. */
export async function islandsSettled(page: Page, timeout?: number): Promise<void> {
  await page.waitForFunction(() => !window.__lmrIslandFeeds?.size, undefined, { timeout });
}

export async function tapControl(page: Page, id: string): Promise<void> {
  await control(page, id).waitFor();
  await islandsSettled(page);
  await control(page, id).tap();
}

/** For a control that no finger could reach yet. Its room may still be on the way, and would miss it. */
export async function press(page: Page, ...ids: string[]): Promise<void> {
  await page.waitForFunction(() => window.__lmrProfilePages);
  for (const id of ids) await page.evaluate(at => document.getElementById(at)!.click(), id);
}
