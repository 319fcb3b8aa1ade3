import type { Page } from 'playwright-core';

/** Holds the next such request: its answer, or with `unsent` the request itself. */
export async function hold(page: Page, url: RegExp, { unsent = false } = {}) {
  let letGo = () => {};
  let onHeld = () => {};
  let onDone = () => {};
  const free = new Promise<void>(resolve => (letGo = resolve));
  const held = new Promise<void>(resolve => (onHeld = resolve));
  const done = new Promise<void>(resolve => (onDone = resolve));
  let isTaken = false;
  await page.route(url, async route => {
    if (isTaken) return route.fallback();
    isTaken = true;
    const early = unsent ? null : await route.fetch();
    onHeld();
    await free;
    await route.fulfill({ response: early ?? (await route.fetch()) });
    onDone();
  });
  async function release(): Promise<void> {
    letGo();
    await done;
    await page.waitForFunction(() => window.LumoraNativeApp);
    // A question asked now is answered after it.
    await page.evaluate(() => window.LumoraNativeApp!.bootstrap(true));
  }
  return { held, release };
}
