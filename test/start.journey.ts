/*
 * Covers the way from a cold start to a usable home page: consent, splash, failing or silent
 * shells, and taps that come before the scripts. The early tests begin at `boot.html` and steer
 * the phone through `window.__shell`. The later ones begin on the terms page, so that holds and
 * storage can be set up before the home page loads. They then delay a script, tap what is already
 * drawn, let the script come, and check that the tap had its effect.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { SESSION_KEY } from '../src/kernel/storage/stored-keys.ts';
import { hold } from './hold.ts';
import { type AppOptions, openApp } from './journey.ts';

const gate = (page: Page) => page.getByRole('dialog', { name: '使用条款和隐私政策' });
/**
 * The spread makes a plain copy that can be handed from the page to the test.
 */
const phoneState = (page: Page) => page.evaluate(() => ({ ...window.__shell!.phone.state }));

/** The splash is gone and the page is drawn under white status icons. */
async function seeHome(page: Page): Promise<void> {
  await page.waitForURL('**/index.html');
  await page.getByRole('button', { name: '首页' }).waitFor();
  await page.waitForFunction(() => window.__lmrSplashClosed);
  // The phone's state is changed by calls from the page and may lag behind it, so it is polled.
  await expect.poll(() => phoneState(page)).toMatchObject({ splash: false, overlay: true, lightIcons: true });
}

test('the first start asks for consent, later ones go straight to the home page', async () => {
  const { page, server, picture } = await openApp({ shell: true, path: 'boot.html' });
  await gate(page).waitFor();
  await picture('consent');
  await page.getByRole('button', { name: '暂不使用' }).click();
  // Declining must not open the app. The gate stays usable, as the tap on `我同意` right after it
  // shows.
  await expect.poll(async () => (await phoneState(page)).outside).toContain('退出');
  await page.getByRole('button', { name: '我同意' }).click();
  await seeHome(page);
  await picture('home-in-shell');

  // The phone's own store remembers it when the page's storage is emptied.
  await page.evaluate(() => localStorage.clear());
  // The gate is not answered this time. If consent were asked for again, `seeHome` would run out
  // of time waiting for the address.
  await page.goto(`${server.url}/lumora/boot.html`);
  await seeHome(page);
});

test('a plain browser leaves the first page at once', async () => {
  const { page, server } = await openApp({ path: 'boot.html' });
  await page.waitForURL(`${server.url}/lumora/`);
  await page.getByRole('button', { name: '首页' }).waitFor();
});

test('a shell that cannot open the app says so, and a second try does it', async () => {
  const { page } = await openApp({ shell: true, path: 'boot.html' });
  await gate(page).waitFor();
  // The failure is set after the gate is up, so it strikes the call that follows consent and not
  // the start itself.
  await page.evaluate(() => window.__shell!.fail('LumoraBoot.openLivingRoom'));
  await page.getByRole('button', { name: '我同意' }).click();
  await page.getByText('进入应用失败，请完全退出后再打开').waitFor();
  await page.evaluate(() => window.__shell!.mend());
  await page.getByRole('button', { name: '重试' }).click();
  await seeHome(page);
});

test('a shell that never answers does not leave the user on the splash', async () => {
  const { page } = await openApp({ shell: true, path: 'boot.html' });
  await gate(page).waitFor();
  // From here on time moves by `runFor`, which lets the test pass 16 seconds without waiting for
  // them.
  await page.clock.install();
  // Unlike a failing call, a silent one gives the page nothing to react to, so a timer has to end
  // the wait.
  await page.evaluate(() => window.__shell!.silence('LumoraBoot.openLivingRoom'));
  await page.getByRole('button', { name: '我同意' }).click();
  await page.clock.runFor(16_000);
  await page.getByRole('button', { name: '重试' }).waitFor();
  expect((await phoneState(page)).splash).toBe(false);
});

test('the splash goes even when a script list does not load', async () => {
  const { page, errors } = await openApp({ shell: true });
  errors.expect(/js-03-app-shell|Failed to load resource/);
  await page.clock.install();
  await page.route('**/js-03-app-shell.js', route => route.abort());
  // Opening the app has already gone through one start. Putting the splash back up makes sure that
  // its absence at the end is due to the reload.
  await page.evaluate(() => window.__shell!.phone.change({ splash: true }));
  await page.reload();
  await page.clock.runFor(16_000);
  await expect.poll(async () => (await phoneState(page)).splash).toBe(false);
});

const PHONES: Record<string, AppOptions> = {
  'in a browser by day': {},
  'in a browser by night': { dark: true },
  'in the shell': { shell: true, user: 'demo' },
};

test.each(Object.entries(PHONES))('the home page fits the phone, %s', async (name, options) => {
  const { page, picture } = await openApp(options);
  await page.getByRole('button', { name: '首页' }).waitFor();
  // Anything that stuck out to the side would push this above 390.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(390);
  await picture(`home ${name}`);
});

test('on a slow line the first slide shows before the scripts, and a tap on it is not lost', async () => {
  const { page, server } = await openApp({ user: 'demo', path: 'legal/terms.html' });
  const slide = page.locator('.home-slide.is-active');
  // Before the last script the page knows who is signed in, but has no player yet.
  for (const [visit, late] of Object.entries({ first: 'js-01', later: 'js-01', third: 'js-12' })) {
    // The promise runs its function at once, so `arrive` is the real resolver before the route can
    // be asked for the script.
    let arrive = () => {};
    const arrived = new Promise<void>(resolve => (arrive = resolve));
    await page.route(`**/${late}-*.js`, route => arrived.then(() => route.continue()), { times: 1 });
    // The default is to wait for the load event, which cannot come while a script is held. With
    // `commit` the test goes on as soon as the answer begins.
    await page.goto(`${server.url}/lumora/?visit=${visit}`, { waitUntil: 'commit' });
    const title = await slide.locator('h3').innerText();
    await slide.tap();
    await page.locator('#mini-title:not(:empty)').waitFor();
    // The heading of the slide may say more than the title, so the title has to be contained in
    // it, not equal to it.
    expect(title).toContain(await page.locator('#mini-title').innerText());
    arrive();
    // While there is no audio element the expression is undefined, not false, so the wait goes on.
    await page.waitForFunction(() => document.querySelector('audio')?.paused === false);
    expect(title).toContain(await page.locator('#mini-title').innerText());
    // A second active slide would mean that the scripts drew theirs beside the first one.
    expect(await slide.count()).toBe(1);
  }
});

test.each([/js-01-/, /js-12-/])(
  'a tap on the bars before %s has come is not lost, the last one counts, and the bars stand still',
  async late => {
    const { page, server } = await openApp({ user: 'demo', path: 'legal/terms.html' });
    const script = await hold(page, late);
    await page.goto(`${server.url}/lumora/`, { waitUntil: 'commit' });
    await script.held;
    // Left edges of the buttons in both bars, taken before and after the script to show that
    // nothing moved under the finger.
    const places = () =>
      page
        .locator(':is(#bottom-nav, #home-category-nav) button')
        .evaluateAll(all => all.map(button => (button as HTMLElement).offsetLeft));
    await page.locator('#bottom-nav').getByText('我的').waitFor();
    const early = await places();
    // The last of the three is `首页`, and the category is tapped after it. The author page becomes
    // active only if the order is kept to the end.
    for (const tab of ['发现', '我的', '首页']) await page.locator('#bottom-nav').getByText(tab).tap();
    await page.locator('#home-category-nav').getByText('作者').tap();
    await script.release();
    await page.locator('#home-page-author.is-active').waitFor();
    expect(await places()).toEqual(early);
  },
);

test('the top bar keeps a tap that came before the scripts, and the search box its words', async () => {
  const { page, server } = await openApp({ user: 'demo', path: 'legal/terms.html' });
  // Loads the home page, runs `early` while the last script is held back, and then lets the script
  // go. The caller checks the outcome after that.
  const visit = async (early: () => Promise<void>) => {
    const last = await hold(page, /js-13-/);
    await page.goto(`${server.url}/lumora/`, { waitUntil: 'commit' });
    await last.held;
    // The grid has to be in the document before the early taps begin, though it need not be
    // visible yet.
    await page.locator('#home-work-grid').waitFor({ state: 'attached' });
    await early();
    await last.release();
  };
  const messages = page.getByRole('button', { name: '消息' });
  const search = page.locator('#search-input');

  await visit(() => messages.tap());
  await page.locator('#message-list-container').waitFor();
  // Two taps in a row: the messages must not open over the page that was asked for later.
  await visit(async () => {
    await messages.tap();
    await page.locator('#bottom-nav').getByText('发现').tap();
  });
  await page.locator('#panel-discover').waitFor();
  expect(await page.locator('#message-list-container').isVisible()).toBe(false);

  await visit(async () => {
    await messages.tap();
    await search.tap();
  });
  await page.locator('#panel-search').waitFor();
  expect(await page.locator('#message-list-container').isVisible()).toBe(false);

  await visit(() => page.locator('#lmr-home-logo').tap());
  // A tap on the logo before the scripts must not lead away from the home page.
  expect(page.url()).toBe(`${server.url}/lumora/`);
  await visit(() => search.fill('李白'));
  expect(await search.inputValue()).toBe('李白');
});

test('taps made again keep their order, and come before what the user does once the app answers', async () => {
  const { page, server } = await openApp({ user: 'demo', path: 'legal/terms.html' });
  // Two scripts are held apart, so that between the two releases the app already answers while the
  // last script is still to come.
  const [tail, last] = [await hold(page, /js-12-/), await hold(page, /js-13-/)];
  const tab = (name: string) => page.locator('#bottom-nav').getByText(name);
  await page.goto(`${server.url}/lumora/`, { waitUntil: 'commit' });
  await tail.held;
  await page.locator('.home-slide.is-active').tap();
  await tab('发现').tap();
  // The handle keeps the array alive in the page. The listener is added after the two early taps,
  // so a slide click found in it must be one that was made again.
  const taps = await page.evaluateHandle(() => {
    const seen: string[] = [];
    addEventListener('click', ({ target }) => seen.push((target as Element).className), true);
    return seen;
  });
  await tail.release();
  await page.locator('#panel-discover').waitFor();
  // This tap is made after `发现` has opened. If an early tap were repeated after it, the profile
  // would not stay in sight.
  await tab('我的').tap();
  await last.release();
  await page.waitForLoadState();
  expect((await taps.jsonValue())[0]).toContain('home-slide');
  expect(await page.locator('#panel-profile').isVisible()).toBe(true);
});

test('who goes on to the queue before the last script has come sees it when it has', async () => {
  const { page, server } = await openApp({ user: 'demo', path: 'legal/terms.html' });
  const last = await hold(page, /js-12-/);
  await page.goto(`${server.url}/lumora/`, { waitUntil: 'commit' });
  await last.held;
  await page.locator('.home-slide.is-active').tap();
  await page.locator('#mini-playlist').tap();
  // Leaves half a second in which the tap on the queue button stays unanswered by the held script.
  await page.waitForTimeout(500);
  await last.release();
  await page.locator('#mini-queue-sheet').waitFor();
});

test('who taps the first slide with a session that has run out is asked to sign in, and no work seems to play', async () => {
  const { page, server } = await openApp({ path: 'legal/terms.html' });
  // Written on the terms page, so the home page finds a session that looks signed in when it
  // starts.
  await page.evaluate(key => localStorage.setItem(key, 'run-out'), SESSION_KEY);
  let arrive = () => {};
  const arrived = new Promise<void>(resolve => (arrive = resolve));
  await page.route('**/js-01-boot.js', route => arrived.then(() => route.continue()), { times: 1 });
  await page.goto(`${server.url}/lumora/`, { waitUntil: 'commit' });
  await page.locator('.home-slide.is-active').tap();
  // The early tap does name the work at first. Once the script has come, the sign-in must take its
  // place and the mini player must go.
  await page.locator('#mini-title:not(:empty)').waitFor();
  arrive();
  await page.locator('#loginModal').waitFor();
  expect(await page.locator('#mini-player').isVisible()).toBe(false);
});
