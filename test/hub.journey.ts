/*
 * Drives the running app by taps and reloads and checks which panel, dialog or sound results. A
 * test opens its own page, so nothing carries over between tests. The small locator helpers are
 * looked up afresh at each use, which lets them survive a reload. Where timing matters, a slow
 * server or a held request is arranged before the step that depends on it.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { tapControl } from './control.ts';
import { hold } from './hold.ts';
import { openApp, serve } from './journey.ts';
import { told } from './notices.ts';

const tab = (page: Page, name: string) => page.locator('#bottom-nav').getByText(name);
const shown = (page: Page, panel: string) => page.locator(`#panel-${panel}`).waitFor();
const firstWork = (page: Page) => page.locator('#home-work-grid .home-work-item').first();

test('Back and a reload lead to the tab that was open', async () => {
  const { page } = await openApp({ user: 'demo' });
  await tab(page, '我的').tap();
  // The reload drops what the page held in memory, so the open tab has to come back from something
  // that outlives it.
  await page.reload();
  await shown(page, 'profile');

  // Both rounds start and end on the profile panel; the second relies on the first having returned
  // there.
  for (const goBack of [() => page.goBack(), () => page.locator('#btn-search-back').tap()]) {
    await page.locator('#search-input').tap();
    await shown(page, 'search');
    await goBack();
    await shown(page, 'profile');
  }
  await page.locator('#btn-profile-library').tap();
  await shown(page, 'library');
  await page.goBack();
  await shown(page, 'profile');

  await tab(page, '首页').tap();
  await page.reload();
  await shown(page, 'home');
});

// The third column is the signed-in user and is undefined where a row omits it. A search term wins
// over a tab in the same link, and `moments` ends on the home panel.
test.each([
  ['?tab=categories', '.home-category-item.is-active:text("体裁")'],
  ['?q=春晓&tab=discover', '#panel-search'],
  ['?need_login=1', '#loginModal'],
  ['?tab=moments', '#panel-home'],
  ['?tab=library', '#panel-library', 'demo'],
  ['?id=311', '#full-player-title:text("静夜思")', 'demo'],
])('the link %s leads to %s', async (path, place, user?: string) => {
  const { page } = await openApp({ path, user });
  await page.locator(place).waitFor();
});

test('a link to a work that is gone says so', async () => {
  const { page } = await openApp({ path: '?id=99999999' });
  await told(page, '打开失败：作品不存在');
});

test('a link whose work comes late leaves what the user has chosen meanwhile', async () => {
  const { page } = await openApp({ user: 'demo' });
  // The hold must be in place before `goto`, or the request could slip past it. Waiting for `held`
  // puts the tap between request and answer.
  const late = await hold(page, /work\.php\?id=311/);
  await page.goto(`${page.url().split('?')[0]}?id=311`);
  await late.held;
  await firstWork(page).tap();
  const current = () => page.evaluate(() => window.LmrContentApp!.getCurrentTrack()?.id);
  await page.waitForFunction(() => window.__lmrMiniCore!.wantsPlaying());
  const chosen = await current();
  await late.release();
  expect([await current(), await page.locator('#panel-player').isVisible()]).toEqual([chosen, false]);
});

test('nothing of the user sounds on after signing out', async () => {
  const { page } = await openApp({ user: 'demo', shell: true });
  const isSounding = () => page.evaluate(() => window.__shell!.phone.engine.state().isPlaying);
  await firstWork(page).tap();
  // Sound must first be heard, or the later check for silence would pass without proving anything.
  await expect.poll(isSounding, { timeout: 15_000 }).toBe(true);
  await tab(page, '我的').tap();
  await page.getByRole('button', { name: '设置', exact: true }).tap();
  await tapControl(page, 'btn-logout');
  await page.getByRole('button', { name: '确定' }).tap();
  await page.getByRole('button', { name: '立即登录' }).waitFor();
  await expect.poll(isSounding).toBe(false);
  await page.locator('#mini-player').waitFor({ state: 'hidden' });
  expect(await page.evaluate(() => window.LmrOverlayStack!.isOpen())).toBe(false);
});

test('a tapped work gets its address in one round trip while the home page still loads', async () => {
  const server = await serve();
  // One trip takes about 5000 ms and two in a row at least 10000, so an address that waited for
  // another answer first would miss the limit below.
  const roundTrip = 5000;
  server.weather.set('api/*', 'slow', { ms: roundTrip });
  const { page } = await openApp({ user: 'demo', server });
  await firstWork(page).waitFor();
  await page.evaluate(() => {
    // Capturing on the window sets the mark before the work's own handlers can send a request.
    addEventListener('pointerdown', () => performance.mark('tap'), { capture: true });
  });
  await firstWork(page).tap();
  const waited = await page.waitForFunction(() => {
    const id = window.LmrContentApp!.getCurrentTrack()?.id;
    const answers = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
    // The closing `&` keeps id 31 from matching a request for 311.
    const address = answers.find(({ name }) => name.includes(`get_audio.php?id=${id}&`));
    return address && address.responseStart - performance.getEntriesByName('tap')[0]!.startTime;
  });
  expect(await waited.jsonValue()).toBeLessThan(2 * roundTrip);
});

test('a phone that can keep nothing plays all the same', async () => {
  const { page } = await openApp({ user: 'demo' });
  // An init script takes effect at the next navigation, hence the reload after it.
  await page.addInitScript(() => {
    Storage.prototype.setItem = () => {
      throw new DOMException('full', 'QuotaExceededError');
    };
    Object.defineProperty(window, 'indexedDB', { value: undefined });
  });
  await page.reload();
  await firstWork(page).tap();
  await page.waitForFunction(() => window.LmrPlayerCore!.getCore().getState().currentTime > 0);
  await tab(page, '我的').tap();
  await shown(page, 'profile');
});
