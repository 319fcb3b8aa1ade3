/*
 * Plays one long work in the full player and switches immersive looks on and off, checking what
 * they add to the page and that they leave nothing behind. `openPlayer` brings the player up,
 * `pick` applies a look, and `traces` lists the remains, so an empty list means a clean return to
 * plain text. Several tests fail or delay the script behind these looks to see what happens when
 * it comes late. The last test does the same kind of check on a page outside the player.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { listenTo, openApp } from './journey.ts';

/** Long enough not to end on the way. */
const WORK = 564;
/**
 * Serves as the path in the server log, as the key for the server's weather and, between
 * wildcards, as a route pattern.
 */
const STACK = 'js/divineModeEarlyInit.js';
const CHARACTERS = '#full-lyrics-body .active .divine-char';
const PATIENT = { timeout: 20_000 };

/** Backgrounds that stand still cost a machine without a graphics card much less. */
async function openPlayer(reducedMotion: 'reduce' | 'no-preference' = 'reduce') {
  const app = await listenTo(WORK);
  await app.page.emulateMedia({ reducedMotion });
  // The tests tap the lyrics and the player's keys straight away, so the player must be expanded
  // and its lines drawn first.
  await app.page.waitForSelector('#panel-player.is-expanded #full-lyrics-body .lyric-line');
  return app;
}

/**
 * Returns once the choice is confirmed, not once the look is drawn. Callers wait for the sign of
 * it that they need.
 */
async function pick(page: Page, look: string): Promise<void> {
  await page.tap('#full-btn-player-mode');
  await page.tap(`#full-player-mode-sheet >> text=${look}`);
  await page.tap('text=立即使用');
}

/** The key shows for three seconds. A busy machine may tap later, so the page does, where a finger could. */
async function unlock(page: Page): Promise<void> {
  await page.waitForFunction(() => {
    const key = document.querySelector<HTMLElement>('#divine-lock-btn[aria-label="解锁"]')!;
    const { x, y, width, height } = key.getBoundingClientRect();
    // Tests the middle of the key: one at x 300 that is 40 wide is probed at 320. If something
    // else lies on top, the result is false and the check runs again. Returning true ends the
    // polling, so the key is clicked once.
    const isInReach = key.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    if (isInReach) key.click();
    return isInReach;
  });
}

/** Whatever of an immersive look is on the page. */
const traces = (page: Page) =>
  page.evaluate(() => {
    const marks = `.divine-char, [data-divine-wrapped], [data-background-mode], [data-screen-locked], .translation-btn,
      .lmr-immersive-corner-btn, .lmr-immersive-active, .divine-screen-rotated, .long-mode, .is-bg-divine,
      #lmr-divine-lyric-styles, #full-immersive-host > *`;
    // Before the script has run there is no manager; the fallbacks below then add nothing to the
    // list instead of throwing.
    const manager = window.DivineModeManagerEarly;
    return [
      ...[...document.querySelectorAll(marks)].map(element => element.id || element.className),
      ...(manager?.PluginManager.getActivePlugins() ?? []),
      ...Object.values(manager?.timers ?? {}).flat(),
    ].filter(Boolean);
  });

test('the user listens line by line, turns and locks the page, and finds the plain text as it was', async () => {
  const { page, server, picture } = await openPlayer('no-preference');
  // Switched on before the lines are recorded, so the markup compared at the end includes this
  // setting.
  await page.tap('#full-btn-pinyin');
  const words = () =>
    page.locator('#full-lyrics-body .full-lyric-text').evaluateAll(all => all.map(line => line.innerHTML));
  const plain = await words();
  // The script is fetched for an immersive look, not with the player. The other tests count on
  // this to fail or hold it after the player is open.
  expect(server.log.filter(({ path }) => path === STACK)).toEqual([]);

  await pick(page, '云雾升腾');
  await page.waitForSelector(`${CHARACTERS} .py-top`);
  expect(await page.locator('.lyric-line:not(.translation):visible').count()).toBe(1);
  await page.waitForSelector('.active .char-fade-out');
  await picture('immersive-short');
  await page.tap('#full-btn-play');

  await page.tap('#full-lyrics-panel');
  await page.getByRole('button', { name: '横竖屏切换' }).tap();
  const stage = () => page.evaluate(() => window.getDivineStageSize!());
  // Wider than high means the page is turned. Polled, because the new size need not be there right
  // after the tap.
  await expect.poll(stage).toEqual({ width: 844, height: 390 });
  await page.getByRole('button', { name: '锁屏' }).tap();
  await page.locator('#divine-lock-btn').waitFor({ state: 'hidden' });
  // Counted after the key has hidden itself, since until then it would be a visible button too.
  expect(await page.locator('#panel-player button:visible').count()).toBe(0);
  // This tap brings the key back; `unlock` has to follow while it shows.
  await page.tap('#full-lyrics-panel');
  await unlock(page);
  await page.getByRole('button', { name: '横竖屏切换' }).tap();

  await page.tap('#full-player-close');
  await page.waitForSelector('body:not([data-background-mode], .lmr-immersive-active)');
  // The player is opened again without picking a look, so the earlier choice must return by
  // itself.
  await page.evaluate(() => window.LmrContentApp!.openFullPlayer());
  await page.waitForSelector(`.lmr-immersive-active ${CHARACTERS}`);

  await pick(page, '纯色模式');
  await expect.poll(() => traces(page), PATIENT).toEqual([]);
  // Compares markup rather than text, so a leftover wrapper around a character would show.
  expect(await words()).toEqual(plain);
});

test('a script that is slow holds up no other look, and one that failed is asked for again', async () => {
  const { page, server, errors } = await openPlayer();
  errors.expect(/divineModeEarlyInit/);
  // Set before the look is picked, because picking it is what sends the request.
  server.weather.set(STACK, 'fail');
  await pick(page, '云雾升腾');
  // Makes sure the failing request has gone out before the look changes; otherwise the test could
  // pass without a failure.
  await expect.poll(() => server.log.some(({ path }) => path === STACK), PATIENT).toBe(true);
  await page.locator('.lmr-immersive-active .lyric-line.active').first().waitFor();
  await pick(page, '纯色模式');
  await expect.poll(() => traces(page), PATIENT).toEqual([]);

  server.weather.clear();
  let letThrough = () => {};
  // The routed request waits on this promise, so the script stays on its way until `letThrough` is
  // called. The empty function above merely gives the variable a value before the promise replaces
  // it.
  const held = new Promise<void>(resolve => (letThrough = resolve));
  await page.route(`**/${STACK}*`, route => held.then(() => route.continue()));
  await pick(page, '云雾升腾');
  await page.waitForSelector('.lmr-immersive-active');
  await page.locator('#full-player-mode-preview').waitFor({ state: 'hidden', timeout: 10_000 });
  await pick(page, '纯色模式');
  // Reached while the script is still held, which shows that the plain look does not wait for it.
  await page.waitForSelector('.is-bg-color', { timeout: 10_000 });
  letThrough();
  // A style element is not visible, so the wait asks for its presence. It tells that the late
  // script has run; one more frame gives it the chance to draw before the traces are read.
  await page.waitForSelector('#divine-mode-styles', { state: 'attached' });
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await traces(page)).toEqual([]);
});

test('the background follows a script that comes late, and its loop ends with the sleep timer', async () => {
  const { page, server, errors } = await openPlayer();
  errors.expect(/divineModeEarlyInit/);
  server.weather.set(STACK, 'fail');
  await pick(page, '静谧星空');
  await page.locator('#full-player-mode-preview').waitFor({ state: 'hidden' });
  // False means that the load has failed and settled. Clearing the weather earlier could let the
  // first attempt succeed.
  await expect.poll(() => page.evaluate(() => window.LmrZanferDivineLoader!.ensureReady())).toBe(false);
  server.weather.clear();
  await page.getByRole('button', { name: '音效：开启' }).waitFor();
  const loop = () => page.evaluate(() => window.LmrZanferPluginRunner!.getLeftoverBgAudio());
  await expect.poll(loop, PATIENT).toBe('starfield-background');
  // One second is enough to let the timer run out within the patience of the next poll.
  await page.evaluate(() => window.LmrSleepTimer!.active!.setSeconds(1));
  await expect.poll(loop, PATIENT).toBe('');
});

test('a page stays turned and locked for the next work, whose first line waits for the voice', async () => {
  const { page } = await openPlayer();
  await pick(page, '静谧星空');
  await page.tap('#full-lyrics-panel');
  await page.getByRole('button', { name: '横竖屏切换' }).tap();
  await page.getByRole('button', { name: '锁屏' }).tap();
  // Fetches the real answer and replaces just its subtitles, with a first line at ten minutes, or
  // 600 seconds. The line awaited below is thus active long before its time. The route must stand
  // before the queue starts.
  await page.route(/work\.php\?.*\bid=540\b/, async route => {
    const answer = await (await route.fetch()).json();
    answer.work.srt = '1\n00:10:00,000 --> 00:10:05,000\n帝高阳之苗裔兮\n';
    await route.fulfill({ json: answer });
  });
  await page.evaluate(() => window.LmrContentApp!.playQueue([{ id: 540, title: '离骚' }], 0));
  await page.waitForSelector('.active[data-start="600"] .divine-char');
  expect(await page.locator('body.divine-screen-rotated[data-screen-locked]').count()).toBe(1);
});

test('a learner sees the line that it is their turn to say, and records no loop with it', async () => {
  const { page } = await openPlayer();
  await pick(page, '静谧星空');
  await page.getByRole('button', { name: '音效：开启' }).waitFor();
  await page.tap('#full-btn-study');
  await page.locator('#full-study-sheet').getByText('跟读', { exact: true }).tap();
  await page.getByText('开始录音').tap();
  await page.getByText('请点击播放，开始跟读录制').first().waitFor();
  // A handle keeps the array in the page, where the observer goes on filling it. A plain
  // `evaluate` would return a copy taken before playback began.
  const fades = await page.evaluateHandle(() => {
    const seen: MutationRecord[] = [];
    const watched = { subtree: true, attributeFilter: ['data-early-fade-triggered'] };
    new MutationObserver(records => seen.push(...records)).observe(document.body, watched);
    return seen;
  });
  await page.tap('#full-btn-play');
  await page.waitForSelector('#full-btn-play.is-rec-dot');
  expect(await fades.evaluate(seen => seen.length)).toBe(0);
  expect(await page.evaluate(() => window.LmrZanferPluginRunner!.getLeftoverBgAudio())).toBe('');
});

test('a page of the site hosts the mode: dialog, colours, turn and lock', async () => {
  const { page, picture } = await openApp({ path: 'dev/page-mode' });
  const colour = (list: string) =>
    page
      .locator(`${list} .active .divine-char`)
      .first()
      .evaluate(sign => getComputedStyle(sign).color);
  const stored = (key: string) => page.evaluate(name => JSON.parse(localStorage[name]), key);
  await page.tap('#play-btn');
  // Waits for a line after the first, so playback has demonstrably moved on.
  await page.waitForSelector('#lyrics-container .active:not(:first-child) .divine-char');

  await page.getByRole('button', { name: '插件选择' }).tap();
  await page.getByRole('radio', { name: '温暖壁炉' }).tap();
  await expect.poll(() => colour('#lyrics-container'), PATIENT).toBe('rgb(255, 232, 160)');
  // Choosing one background must also switch the other off in storage; further keys there are
  // ignored.
  expect(await stored('divineModePluginSelections')).toMatchObject({
    'fireplace-background': true,
    'starfield-background': false,
  });
  await page.getByRole('radio', { name: '草绿' }).tap();
  await picture('page-mode-dialog');
  await page.getByRole('button', { name: '关闭', exact: true }).tap();
  await page.reload();
  // The colour was picked before the reload, so finding it now shows that it was stored and
  // applied again.
  await expect.poll(() => colour('#lyrics-container'), PATIENT).toBe('rgb(165, 209, 119)');

  await page.tap('#lyrics-container');
  await page.waitForSelector('#lyric-content .active .divine-char');
  await page.getByRole('button', { name: '横竖屏切换' }).tap();
  await page.getByRole('button', { name: '锁屏' }).tap();
  await page.locator('#divine-lock-btn').waitFor({ state: 'hidden' });
  await picture('page-mode-turned');
  await page.tap('#lyric-content');
  await unlock(page);
  await page.getByRole('button', { name: '恢复竖屏' }).tap();
  // Turning the page back must not leave the long view; the next tap does that.
  expect(await page.evaluate(() => window.isLongMode)).toBe(true);

  await page.tap('#lyric-content');
  await page.waitForSelector('#lyrics-container .active .divine-char');
  await page.tap('#background-mode-toggle');
  await page.locator('#album-art').waitFor();
  await expect.poll(() => traces(page), PATIENT).toEqual([]);
});
