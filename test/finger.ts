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

const until = (time: number) => new Promise(resolve => setTimeout(resolve, time - performance.now()));

/** A finger that stays down as people's do, and comes down again whether or not the page has answered. */
export async function fingerOf(page: Page): Promise<(at: Spot, taps?: Taps) => Promise<void>> {
  const touch = await page.context().newCDPSession(page);
  const send = (type: 'touchStart' | 'touchEnd', touchPoints: Spot[]) =>
    touch.send('Input.dispatchTouchEvent', { type, touchPoints });
  return async (at, { times = 1, apart = 0 } = {}) => {
    const begun = performance.now();
    const sent: Promise<unknown>[] = [];
    for (let tap = 0; tap < times; tap++) {
      await until(begun + tap * apart);
      sent.push(send('touchStart', [at]));
      await until(begun + tap * apart + STAYS_MS);
      sent.push(send('touchEnd', []));
    }
    await Promise.all(sent);
  };
}
