/** Short poems end while somebody chooses, seeks or reads. What they are busy with stays until they go on. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { DEADLINE_MS } from '../src/kernel/request/abort-fetch.ts';
import { hold } from './hold.ts';
import { listenTo, openApp } from './journey.ts';
import { told } from './notices.ts';
import { retime } from './retime.ts';
import { study } from './study.ts';

const SOON = { timeout: 15_000 };
/** 湘夫人 and those after it last long enough not to end before the test ends them. */
const POEM = 541;

const titleOf = (page: Page) => page.evaluate(() => window.__lmrMiniCore!.track!.title);
const placeIn = (page: Page) => page.evaluate(() => window.__lmrMiniCore!.getState().currentTime);

/** As if somebody had listened that long. */
async function toItsEnd(page: Page): Promise<void> {
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().duration > 0);
  const ended = page.evaluate(
    () =>
      new Promise<void>(done =>
        window.__lmrMiniCore!.audio.addEventListener('ended', () => done(), { once: true }),
      ),
  );
  await page.evaluate(() => {
    const core = window.__lmrMiniCore!;
    core.seek(core.getState().duration - 0.5);
  });
  await ended;
}

test.each([
  ['a member', { user: 'demo', path: '?id=311' }],
  ['a guest in WeChat', { weChat: true, path: 'share/?id=311' }],
])('who opens a shared link finds its poem, which sounds at the first tap: %s', async (name, options) => {
  const { page, server, picture } = await openApp({ ...options, path: 'legal/terms.html' });
  const address = await hold(page, /get_audio\.php\?id=311&/);
  // The player waits for an address no longer than that, and a busy machine may need more to draw the page.
  await page.addInitScript(retime, { from: DEADLINE_MS, to: 10 * DEADLINE_MS });
  await page.goto(`${server.url}/lumora/${options.path}`);
  await page.locator('#panel-player.is-expanded #full-player-title', { hasText: '静夜思' }).waitFor();
  // Nobody looks at the home page until the sound has its address.
  expect(await page.evaluate(() => window.__lmrMiniCore!.inFlight)).toBeGreaterThan(0);
  await address.release();
  await told(page, '浏览器限制自动播放');
  // Who taps something else, or comes back from another app, hasn't asked for sound.
  await page.locator('#full-player-title').tap();
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.waitForTimeout(1000);
  expect(await page.evaluate(() => window.__lmrMiniCore!.getState().playing)).toBe(false);
  await page.locator('#full-time-duration', { hasText: '0:12' }).waitFor();
  await picture(`a link opened by ${name}`);
  await page.getByRole('button', { name: '播放', exact: true }).filter({ visible: true }).tap();
  await page.waitForFunction(() => window.__lmrMiniCore!.getState().currentTime > 0);
});

test('a poem that ends under a sheet is still the one that is shared, and the one that is learnt', async () => {
  const { page } = await listenTo(POEM);
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.locator('#full-btn-share').tap();
  await toItsEnd(page);
  await expect.poll(() => titleOf(page), SOON).not.toBe('湘夫人');
  await page.getByText('复制链接').tap();
  await told(page, '链接已复制');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain(`id=${POEM}`);

  const next = await titleOf(page);
  await page.locator('#full-btn-study').tap();
  await toItsEnd(page);
  await page.waitForTimeout(1000);
  expect(await titleOf(page)).toBe(next);
  await page.locator('#full-study-sheet').getByText('跟读', { exact: true }).tap();
  await page.getByText('不录音').tap();
  await page.getByText('请点击播放，开始跟读').first().waitFor();
  expect(await titleOf(page)).toBe(next);
});

test('a poem waits neither for a phone that was put away nor for a script that never comes', async () => {
  const { page } = await listenTo(POEM);
  await page.waitForFunction(() => window.__lmrMiniCore!.queue.length > 3);
  await hold(page, /player-follow-read/, { unsent: true });
  const show = (isSeen: boolean) =>
    page.evaluate(hidden => {
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }, !isSeen);
  await page.locator('#full-btn-study').tap();
  await page.locator('#full-study-sheet').waitFor();
  await show(false);
  await toItsEnd(page);
  await expect.poll(() => titleOf(page), SOON).not.toBe('湘夫人');
  await show(true);
  await page.locator('#full-study-sheet').waitFor({ state: 'hidden' });

  const next = await titleOf(page);
  await study(page, '跟读');
  await page.locator('#full-player-close').tap();
  await toItsEnd(page);
  await expect.poll(() => titleOf(page), SOON).not.toBe(next);
});

test.each([{ shell: false }, { shell: true }])(
  'a thumb that is drawn over the end and back stays in its work, and one that is left there leads one work on, %o',
  async options => {
    const { page } = await listenTo(POEM, options);
    const queue = () => page.evaluate(() => window.__lmrMiniCore!.queue.map(({ title }) => title));
    await expect.poll(async () => (await queue()).length, SOON).toBeGreaterThan(3);
    const works = await queue();
    const at = works.indexOf('湘夫人');
    const bar = (await page.locator('#full-seek-bar').boundingBox())!;
    const touch = await page.context().newCDPSession(page);
    const finger = (type: 'touchStart' | 'touchMove' | 'touchEnd', part = 0) =>
      touch.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: type === 'touchEnd' ? [] : [{ x: bar.x + part * bar.width, y: bar.y + bar.height / 2 }],
      });
    const drag = async (...parts: number[]) => {
      const from = await page.evaluate(() => {
        const { currentTime, duration } = window.__lmrMiniCore!.getState();
        return currentTime / duration;
      });
      await finger('touchStart', from);
      for (const part of parts) {
        await finger('touchMove', part);
        await page.waitForTimeout(700);
      }
      await finger('touchEnd');
    };
    await drag(0.6, 1, 0.4);
    await page.waitForTimeout(500);
    expect(await titleOf(page)).toBe('湘夫人');
    expect(await placeIn(page)).toBeGreaterThan(30);
    await page.waitForFunction(() => window.__lmrMiniCore!.getState().playing);

    await drag(0.8, 1);
    await expect.poll(() => titleOf(page), SOON).toBe(works[at + 1]);
    await page.waitForTimeout(1500);
    expect(await titleOf(page)).toBe(works[at + 1]);
  },
);
