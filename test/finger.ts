import type { Page } from 'playwright-core';

export interface Spot {
  x: number;
  y: number;
}

export interface Taps {
  times?: number;
  /** From one finger's coming down to the next one's. */
  apart?: number;
}

const STAYS_MS = 50;

const until = (time: number) => new Promise(resolve => setTimeout(resolve, time - Date.now()));

/**
 * A finger that stays down as people's do, and comes down again whether or not the page has answered. The
 * phone notes when that was, however late a busy machine passes it on.
 */
export async function fingerOf(page: Page): Promise<(at: Spot, taps?: Taps) => Promise<void>> {
  const touch = await page.context().newCDPSession(page);
  const send = (type: 'touchStart' | 'touchEnd', touchPoints: Spot[], time: number) =>
    touch.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp: time / 1000 });
  return async (at, { times = 1, apart = 0 } = {}) => {
    const begun = Date.now();
    const sent: Promise<unknown>[] = [];
    for (let tap = 0; tap < times; tap++) {
      const down = begun + tap * apart;
      await until(down);
      sent.push(send('touchStart', [at], down));
      await until(down + STAYS_MS);
      sent.push(send('touchEnd', [], down + STAYS_MS));
    }
    await Promise.all(sent);
  };
}
