import type { CDPSession, Page } from 'playwright-core';
import { type Bench, type Figure, newPhone, waitForWorks } from './bench';

const SLOWDOWN = 4;
const SWIPES = 6;
const DOWN_PX = 1200;
/** Less than down: a pull at the top would load the page anew, and the plain page has nothing to load. */
const UP_PX = 900;
const SPEED_PX_PER_SECOND = 1600;
const FRAME_MS = 1000 / 60;

/** The share of the screen's frames that came too late to be shown. */
function shareMissed(frames: number[]): number {
  const steps = frames
    .slice(1)
    .map((time, index) => Math.max(1, Math.round((time - frames[index]!) / FRAME_MS)));
  const due = steps.reduce((sum, step) => sum + step, 0);
  return (100 * (due - steps.length)) / due;
}

/** Like a hurried reader. */
export async function swipeUpAndDown(device: CDPSession): Promise<void> {
  for (let swipe = 0; swipe < SWIPES; swipe++) {
    await device.send('Input.synthesizeScrollGesture', {
      x: 195,
      y: 500,
      yDistance: swipe < SWIPES / 2 ? -DOWN_PX : UP_PX,
      speed: SPEED_PX_PER_SECOND,
      gestureSourceType: 'mouse',
    });
  }
}

/** On a phone with a quarter of this processor. */
export async function lateFrames(page: Page, meanwhile = swipeUpAndDown): Promise<number> {
  const device = await page.context().newCDPSession(page);
  await device.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
  await page.evaluate(() => window.__stopwatch.startFrames());
  await meanwhile(device);
  const frames = await page.evaluate(() => window.__stopwatch.stopFrames());
  await device.detach();
  return shareMissed(frames);
}

/** The same markup without its listeners tells what this machine can do at all. */
export async function swipeThrough(what: string, page: Page): Promise<Figure> {
  const app = await lateFrames(page);
  await page.evaluate(() => document.body.replaceWith(document.body.cloneNode(true)));
  const plain = await lateFrames(page);
  const from = `${app.toFixed(1)} % against ${plain.toFixed(1)} % without the app's scripts`;
  return { what: `${what}: late frames`, value: app - plain, goal: 1, unit: 'points', from };
}

export async function measureHomeScrolling(bench: Bench): Promise<Figure[]> {
  const context = await newPhone(bench, { user: 'demo' });
  const page = await context.newPage();
  await page.goto(`${bench.server.url}/lumora/`);
  await waitForWorks(page);
  const figure = await swipeThrough('scrolling the home page', page);
  await context.close();
  return [figure];
}

export async function measureMomentsScrolling(bench: Bench): Promise<Figure[]> {
  const context = await newPhone(bench, { user: 'demo' });
  const page = await context.newPage();
  await page.goto(`${bench.server.url}/lumora/?tab=moments`);
  await page.waitForSelector('.moment-item');
  await page.waitForLoadState('networkidle');
  const figure = await swipeThrough('scrolling the moments', page);
  await context.close();
  return [figure];
}
