/*
 * Plays works on a phone and compares what the player core reports with what the page shows,
 * through quick taps, lost networks, restarts and recordings. Nearly all checks rest on `heard`,
 * which tells sound from silence by the title and gives the place by the second. What must come
 * about is polled; what must not happen is looked at after a fixed pause. Several tests run once
 * in the browser and once in the shell, with the same steps and the same outcome.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { islandsSettled, tapControl } from './control.ts';
import { listenTo, openApp } from './journey.ts';
import { takeNotices, told } from './notices.ts';
import { disagreement, hearAll } from './storm.ts';

const PATIENCE = { timeout: 15_000, interval: 100 };
const works = (page: Page) => page.locator('#home-work-grid .home-work-item');
const titleOf = (page: Page, index: number) => works(page).nth(index).locator('.home-work-title').innerText();

/** Title and second of what sounds. */
const heard = (page: Page) =>
  page.evaluate(() => {
    // An empty title stands for silence, even when a work is loaded. The second is given for a
    // paused work as well, so a check for sound needs the title and a check for the place needs
    // the second.
    const { track, playing, currentTime } = window.__lmrMiniCore!.getState();
    return { title: playing ? track!.title : '', second: currentTime };
  });

test.each([{ shell: false }, { shell: true }])(
  'of works tapped one after the other only the last sounds, %o',
  async ({ shell }) => {
    const { page, server } = await openApp({ user: 'demo', shell });
    await page.evaluate(hearAll);
    await works(page).first().waitFor();
    // The first address arrives when the last work sounds already.
    server.weather.set('api/get_audio.php', 'slow', { ms: 1500, times: 1 });
    // Only the first request for an address is slow. The three later works overtake it, and its
    // answer comes back to a player that has moved on.
    for (const index of [0, 1, 2, 3]) await works(page).nth(index).tap();
    const last = await titleOf(page, 3);
    await expect.poll(async () => (await heard(page)).title, PATIENCE).toBe(last);
    // As long as the delay of the first address, so that it has arrived before the second look.
    await page.waitForTimeout(1500);
    expect(await disagreement(page)).toBe('');
    expect((await heard(page)).title).toBe(last);

    await page.locator('#mini-track-info').tap();
    // The presses don't wait for each other. Page and player may differ for a moment, which is why
    // the agreement is polled here.
    for (let press = 0; press < 3; press++) await page.getByRole('button', { name: '下一首' }).tap();
    await expect.poll(() => disagreement(page), PATIENCE).toBe('');
  },
);

test('the line that is read is lit, wherever the reading goes on', async () => {
  const { page, picture } = await listenTo(12);
  const line = page.locator('#full-lyrics-body .lyric-line.is-active:not(.translation)');
  await line.waitFor();
  const last = (await page.locator('#full-lyrics-body .lyric-line:not(.translation)').count()) - 1;
  // With a single line, both rounds below would seek to the same place and prove nothing.
  expect(last).toBeGreaterThan(0);
  // A line lasts two seconds, and a busy machine may look later.
  await page.evaluate(() => window.__lmrMiniCore!.pause());
  // To the last line and then back to the first, so the light has to follow a jump in either
  // direction.
  for (const index of [last, 0]) {
    const wanted = page.locator(`#full-lyrics-body .lyric-line[data-index="${index}"]`).first();
    const start = Number(await wanted.getAttribute('data-start'));
    // A tenth of a second past the start lies within the line and not on the border to the one
    // before.
    await page.evaluate(second => window.__lmrMiniCore!.seek(second), start + 0.1);
    await expect.poll(() => line.getAttribute('data-index'), PATIENCE).toBe(String(index));
    const { second } = await heard(page);
    // The seek must have moved the sound too, not just the light: a place beyond the end of the
    // line would show that it did not.
    expect(second).toBeLessThan(Number(await wanted.getAttribute('data-end')) + 0.2);
  }
  await page.evaluate(() => window.__lmrMiniCore!.toggle());
  await expect.poll(() => line.getAttribute('data-index'), PATIENCE).not.toBe('0');
  const pinyin = page.getByRole('button', { name: '拼音', exact: true });
  const before = await pinyin.getAttribute('aria-pressed');
  await pinyin.tap();
  // The button may start in either state, so the test asks for a change and not for a fixed value.
  await expect.poll(() => pinyin.getAttribute('aria-pressed')).not.toBe(before);
  await picture('lyrics in time');
});

test('a work that the network kept away sounds by itself when it is back', async () => {
  const { page, errors } = await openApp({ user: 'demo' });
  errors.expect(/Failed to load resource/);
  await works(page).nth(0).tap();
  await expect.poll(async () => (await heard(page)).second, PATIENCE).toBeGreaterThan(0);
  await page.context().setOffline(true);
  await works(page).nth(4).tap();
  await told(page, '网络异常，请检查网络后重试');
  const title = await titleOf(page, 4);
  await page.context().setOffline(false);
  // Nobody taps after the line is back: the player itself has to try the wanted work again.
  await expect.poll(async () => (await heard(page)).title, PATIENCE).toBe(title);
  await page.locator('#mini-play-icon[alt="暂停"]').waitFor();
});

test.each([{ shell: false }, { shell: true }])(
  'who comes back finds the work where they left it, silent until they press, %o',
  async ({ shell }) => {
    const { page, server } = await listenTo(540, { shell });
    const { title } = await heard(page);
    // The place must be stored before the page is left, so the test waits for an entry above 59
    // and doesn't trust the seek alone.
    await page.evaluate(() => window.__lmrMiniCore!.seek(60));
    await expect
      .poll(() => page.evaluate(() => window.LmrPlayProgressRepo!.readMap()[540]?.t), PATIENCE)
      .toBeGreaterThan(59);

    await page.goto(`${server.url}/lumora/`);
    await page.locator('#mini-title', { hasText: title }).waitFor();
    await expect.poll(async () => (await heard(page)).second, PATIENCE).toBeGreaterThan(59);
    // The place is back although nothing sounds: `second` is above 59 while `title` is empty.
    expect((await heard(page)).title).toBe('');
    await page.locator('#mini-play').tap();
    await expect.poll(async () => (await heard(page)).title, PATIENCE).toBe(title);
    // A work that began anew on the press would stand near 0 here.
    expect((await heard(page)).second).toBeGreaterThan(59);
    await page.locator('#mini-track-info').tap();
    await page.getByRole('button', { name: '下一首' }).tap();
    // Both silence and the old title count as not yet, so this ends only when another work sounds.
    await expect.poll(async () => ['', title].includes((await heard(page)).title), PATIENCE).toBe(false);
  },
);

test('a guest in WeChat hears the one work that they were sent, as often as they like', async () => {
  // The terms come first because the two settings for the browser's name have to be made before
  // the app itself is loaded.
  const { page, server, errors } = await openApp({ path: 'legal/terms.php' });
  errors.expect(/Failed to load resource/);
  const agent = 'Mozilla/5.0 (Linux; Android 14) MicroMessenger/8.0';
  await page.context().setExtraHTTPHeaders({ 'User-Agent': agent });
  // The header tells the server, and this tells the scripts in the page. It takes effect with the
  // next navigation.
  await page.addInitScript(own => Object.defineProperty(navigator, 'userAgent', { get: () => own }), agent);
  await page.goto(`${server.url}/lumora/?id=311`);
  await page.locator('#panel-player.is-expanded #full-btn-play').tap();
  await expect.poll(async () => (await heard(page)).second, PATIENCE).toBeGreaterThan(0);
  const { title } = await heard(page);
  // The second round shows that the first hearing has not used up the work.
  for (let hearing = 0; hearing < 2; hearing++) {
    // Near the end, so that the work runs out while the test looks on and the sign-in appears.
    await page.evaluate(() => window.__lmrMiniCore!.seekRatio(0.95));
    await page.locator('#loginModal.show').waitFor();
    await page.evaluate(() => window.LumoraLoginModal!.hide());
    await page.waitForTimeout(1000);
    expect((await heard(page)).title).toBe('');
    await page.evaluate(() => window.__lmrMiniCore!.toggle());
    await expect.poll(async () => (await heard(page)).title, PATIENCE).toBe(title);
  }
});

test('a downloaded work is heard and read without a network, also after a restart', async () => {
  const { page, server, errors, picture } = await openApp({ user: 'demo', shell: true });
  errors.expect(/Failed to load resource/);
  await works(page).first().tap();
  await page.locator('#mini-track-info').tap();
  await page.locator('#full-lyrics-body .lyric-line.is-active').first().waitFor();
  const title = await page.locator('#full-player-title').innerText();
  await page.getByRole('button', { name: '下载到本地' }).tap();
  await told(page, '下载完成');

  // The app lies on the phone; all that the server would have to answer is out of reach.
  for (const route of ['api/*', 'sync/*']) server.weather.set(route, 'vanish');
  // The reload stands for the restart. Pages and scripts still load, since only the addresses
  // under `api` and `sync` are out of reach.
  await page.evaluate(() => window.__shell!.phone.engine.stop());
  await page.reload();
  await page.locator('[data-tab="profile"]').tap();
  await page.locator('#btn-profile-settings').tap();
  await tapControl(page, 'btn-settings-playback');
  // The settings have to count the download, which shows that it outlived the reload.
  await page.getByText('已缓存 1 首').waitFor();
  await page.locator('#profile-playback-close').tap();
  await page.locator('#profile-settings-close').tap();
  await page.getByRole('button', { name: '浏览历史' }).tap();
  await islandsSettled(page);
  await page.locator('#profile-history-overlay li:visible').getByText(title).tap();
  await expect.poll(async () => (await heard(page)).second, PATIENCE).toBeGreaterThan(0);
  expect((await heard(page)).title).toBe(title);
  await page.locator('#mini-track-info').tap();
  // The text has to come from the phone as well as the sound.
  await page.locator('#full-lyrics-body .lyric-line.is-active').first().waitFor();
  await picture('downloaded work');
});

test('an own recording leaves the place in the reading alone', async () => {
  const { page } = await listenTo(311);
  const place = () => page.evaluate(() => window.LmrPlayProgressRepo!.readMap()[311]?.t ?? 0);
  // The work is short: on a slow machine it would reach its end, and begin anew by right.
  await page.evaluate(async () => {
    await window.__lmrMiniCore!.pause();
    window.__lmrMiniCore!.seek(4);
  });
  await expect.poll(place, PATIENCE).toBeGreaterThan(3);
  const left = await place();
  const own = page.getByRole('button', { name: '我的跟读' });
  await own.tap();
  // Until the player has switched to the recording, the seek below would move the work itself and
  // spoil the comparison.
  await page.waitForFunction(() => window.__lmrMiniCore!._playUrlKind === 'myRead');
  await page.evaluate(() => window.__lmrMiniCore!.seek(9));
  // Time enough for a wrong position to be stored, if one were going to be.
  await page.waitForTimeout(1500);
  // With 0 digits the two may differ by less than half a second. The 9 of the recording in place
  // of the 4 of the work would be far outside.
  expect(await place()).toBeCloseTo(left, 0);
});

test('a recording that the network keeps away is not said to be missing', async () => {
  const { page, server, errors } = await listenTo(311);
  errors.expect(/Failed to load resource/);
  server.weather.set('api/follow-read/audio.php', 'vanish');
  await page.getByRole('button', { name: '我的跟读' }).tap();
  const said = await told(page, '网络异常，请检查网络后重试');
  // A second, wrong notice could follow the right one. The notices seen so far and those that came
  // in the pause are searched together.
  await page.waitForTimeout(500);
  expect([...said, ...takeNotices(page)].join()).not.toContain('还没有录音');
});
