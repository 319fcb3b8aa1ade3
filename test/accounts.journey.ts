/*
 * Drives the app through signing in and out, switching and deleting accounts, against a server of
 * the test's own. The tests open the app, act through the page and then compare what the page, its
 * records and the server say. Slow or broken connections are staged by holding a request, aborting
 * it or setting the server's weather, and a hold has to be in place before the action that sends
 * the request. The same goes for waiting on a load or a response: the wait is begun first and
 * awaited after the action.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { SESSION_KEY } from '../src/kernel/storage/stored-keys.ts';
import { press } from './control.ts';
import { hold } from './hold.ts';
import { type App, listenTo, openApp } from './journey.ts';
import { takeNotices, told } from './notices.ts';
import { signIn } from './users.ts';

/** On the server, as by another phone. The page still looks signed in. */
async function endSession({ page, server }: App): Promise<void> {
  // Sent from the test rather than the page, which therefore doesn't learn that its stored session
  // is no longer valid.
  const session = await page.evaluate(key => localStorage.getItem(key)!, SESSION_KEY);
  const headers = { 'X-Lumora-Session': session };
  await fetch(`${server.url}/lumora/api/logout.php`, { method: 'POST', headers });
}

/**
 * The newest message, so a code has to have been asked for, and sent, before this is called.
 */
const lastCode = ({ server }: App) => server.sms[server.sms.length - 1]!.code;

/** Whom the page, its records and the phone's list of accounts name. */
const state = (page: Page) =>
  page.evaluate(() => ({
    user: window.LmrNativeAuth!.currentUser().username,
    page: window.LMR_SERVER_BOOT!.userId,
    list: window.LmrNativeAccounts!.readDeviceAccounts().map(row => [row.username, row.session !== '']),
    layers: window.LmrOverlayStack!.isOpen(),
  }));

test('two accounts on one phone, and a connection lost between them', async () => {
  const { page, server, errors } = await openApp({ shell: true });
  errors.expect(/ERR_EMPTY_RESPONSE/);
  await page.evaluate(() => window.LumoraLoginModal!.show());
  await signIn(page, 'demo');
  await page.getByRole('button', { name: '同意' }).click();
  await page.locator('#loginModal').waitFor({ state: 'hidden' });

  const addAccount = async () => {
    await press(page, 'btn-profile-settings', 'btn-switch-account');
    await page.getByText('添加账号').click();
  };
  const isDemo = () => expect.poll(async () => (await state(page)).user).toBe('demo');
  await addAccount();
  await page.locator('#loginModal').waitFor();
  // Opening the dialog for a second account must not sign the first one out, even if the page is
  // loaded anew before anyone signs in.
  await page.reload();
  await isDemo();
  await addAccount();
  // Whoever closes the dialog while the server is slow doesn't become someone else later.
  const login = await hold(page, /api\/login\.php/, { unsent: true });
  // Begun before the sign-in that leads to it, so that a quick answer isn't missed.
  const ended = page.waitForResponse(/api\/logout\.php/);
  await signIn(page, 'demo2');
  await page.getByRole('button', { name: '同意' }).click();
  await login.held;
  await page.evaluate(() => window.LmrOverlayStack!.closeTop());
  await login.release();
  await isDemo();
  // Their work waits again, though the home page isn't in view.
  await page.waitForFunction(() => window.LmrContentApp!.getCurrentTrack());
  // The abandoned sign-in still ends with a sign-out on the server. That must leave demo's session
  // alone, so demo is asked for once more.
  await ended;
  await isDemo();
  await page.getByText('添加账号').click();
  await signIn(page, 'demo2');
  await page.getByRole('button', { name: 'demo2 当前' }).waitFor();

  server.weather.set('api/app-state.php', 'vanish');
  const demo = page.locator('[data-user-id="1"]');
  await demo.click();
  // The row is busy while the switch is tried. Once it no longer is, the failed switch must have
  // left demo2 in place.
  await expect.poll(() => demo.getAttribute('aria-busy')).toBeNull();
  expect(await state(page)).toMatchObject({ user: 'demo2', page: 2 });
  server.weather.clear();
  await demo.click();
  await page.locator('#profile-settings-overlay').waitFor({ state: 'hidden' });
  expect(await state(page)).toEqual({
    user: 'demo',
    page: 1,
    list: [
      ['demo', true],
      ['demo2', true],
    ],
    layers: false,
  });
});

test('a guest finds in the settings what needs no account', async () => {
  const { page, picture } = await openApp({ shell: true });
  await page.getByRole('button', { name: '我的', exact: true }).tap();
  await page.locator('#btn-login-open').waitFor();
  await picture('guest');
  await page.locator('#btn-profile-settings').tap();
  const settings = page.locator('#profile-settings-overlay');
  // Without this wait the counts below could be zero merely because nothing had been drawn yet.
  await settings.getByText('检查更新').filter({ visible: true }).waitFor();
  await picture('guest-settings');
  for (const row of ['账号与安全', '隐私', '切换账号', '退出登录'])
    expect(await settings.getByText(row).filter({ visible: true }).count(), row).toBe(0);
  await settings.getByText('关于Lumora').filter({ visible: true }).tap();
  await page.getByRole('button', { name: '隐私政策' }).waitFor();
});

test('what a guest wanted to hear plays once they have signed in, not after they closed the dialog', async () => {
  const { page } = await openApp({ path: '?id=311' });
  const work = page.locator('#home-work-grid .home-work-item').first();
  await signIn(page, 'demo');
  await page.getByRole('button', { name: '同意' }).click();
  await page.locator('#full-player-title:text("静夜思")').waitFor();
  await page.getByRole('button', { name: '返回', exact: true }).tap();
  // The address leads to the work no longer, so that the page after signing out doesn't ask for it.
  await page.waitForURL(({ searchParams }) => !searchParams.has('id'));

  // In a browser the page loads anew, and may do so before its notice was seen.
  const reloaded = page.waitForEvent('load');
  await page.evaluate(() => window.LumoraLoginModal!.confirmLogout());
  await reloaded;
  await page.locator('#btn-login-open').waitFor();
  const isHome = async () => {
    await page.getByRole('button', { name: '首页' }).tap();
    return work.isVisible();
  };
  await expect.poll(isHome, { timeout: 10_000 }).toBe(true);
  // Asks for a work as a guest, then turns the offer to sign in down. The later login must not
  // bring this work back.
  await work.tap();
  await page.locator('#loginModal').getByRole('button', { name: '关闭' }).click();
  await page.locator('#loginModal').waitFor({ state: 'hidden' });
  await page.evaluate(() => window.LumoraLoginModal!.show());
  takeNotices(page);
  await signIn(page, 'demo2');
  await page.getByRole('button', { name: '同意' }).click();
  await told(page, '登录成功');
  expect(await page.evaluate(() => window.__lmrMiniCore!.wantsPlaying())).toBe(false);
});

test.each([{ shell: false }, { shell: true }])(
  'who presses a work when the session has ended signs in, and hears it, %o',
  async options => {
    const app = await openApp({ user: 'demo', ...options });
    const { page } = app;
    const works = page.locator('#home-work-grid .home-work-item');
    // A title only once time has moved on, for a player can say that it plays before anything is
    // heard. Until then an empty string, which keeps the poll waiting.
    const sounding = () =>
      page.evaluate(() => {
        const { track, playing, currentTime } = window.__lmrMiniCore!.getState();
        return playing && currentTime > 0 ? track!.title : '';
      });
    await works.first().waitFor();
    await endSession(app);
    const title = await works.nth(2).locator('.home-work-title').innerText();
    await works.nth(2).tap();
    await signIn(page, 'demo');
    await page.getByRole('button', { name: '同意' }).click();
    await expect.poll(sounding, { timeout: 15_000 }).toBe(title);
    expect(await page.locator('#loginModal').isVisible()).toBe(false);
  },
);

test.each(['the work that waits', 'another work', 'the work that sounds'])(
  'who presses an own recording of %s when the session has ended is asked to sign in',
  async work => {
    // The work that sounds is reached through its open player, the other two through the list of
    // recordings, where index 1 is another work than the one waiting.
    const isSounding = work === 'the work that sounds';
    const app = isSounding ? await listenTo(311) : await openApp({ user: 'demo' });
    const { page } = app;
    const row = page.locator('#profile-my-read-list .work-row-btn').nth(work === 'another work' ? 1 : 0);
    const recording = isSounding ? page.getByRole('button', { name: '我的跟读' }) : row;
    if (!isSounding) await press(page, 'btn-profile-my-read');
    await recording.waitFor();
    await endSession(app);
    takeNotices(page);
    await recording.tap();
    await page.locator('#loginModal').waitFor();
    // From the player the dialog comes without a notice, from the list with one.
    expect(takeNotices(page)).toEqual(isSounding ? [] : ['请先登录']);
  },
);

test('who types the next number while a sign-out is still on its way keeps the dialog', async () => {
  const { page } = await openApp({ user: 'demo' });
  const signOut = await hold(page, /api\/logout\.php/);
  await page.evaluate(() => window.LumoraLoginModal!.confirmLogout());
  await signOut.held;
  await page.locator('#btn-login-open').tap();
  // Typed while the sign-out is held. Its late answer must neither close the dialog nor empty the
  // field.
  await page.locator('#loginPhone').fill('13800000002');
  await signOut.release();
  // The selector asks for visibility too, so a closed dialog fails here and not just an emptied
  // field.
  expect(await page.locator('#loginPhone:visible').inputValue()).toBe('13800000002');
});

test('a guest may ask for the login dialog before its script has come', async () => {
  const { page, errors } = await openApp();
  errors.expect(/ERR_FAILED/);
  const works = page.locator('#home-work-grid .home-work-item');
  const dialog = page.locator('#loginModal');
  // First the script can't be loaded at all: the press must be answered with a notice, and a later
  // one must be able to try again.
  await page.route('**/sign-in.js*', route => route.abort());
  await page.reload();
  await works.nth(0).tap();
  await told(page, '加载失败，请重试');

  const script = await hold(page, /sign-in\.js/);
  const tapped = await works.nth(1).textContent();
  await works.nth(0).tap();
  await script.held;
  // Two works are pressed while the script is held. The second is the one to play after signing
  // in, as its text is compared with the current title below.
  await works.nth(1).tap();
  await script.release();
  await dialog.waitFor();
  await expect.poll(() => page.evaluate(() => document.activeElement!.id)).toBe('loginPhone');
  await signIn(page, 'demo');
  await page.getByRole('button', { name: '同意' }).click();
  await page.waitForFunction(() => window.__lmrMiniCore!.wantsPlaying());
  expect(tapped).toContain(await page.evaluate(() => window.LmrContentApp!.getCurrentTrack()!.title));

  // Cookies and stored records both go, so that the next load is a guest's.
  await page.context().clearCookies();
  await page.evaluate(() => localStorage.clear());
  const again = await hold(page, /sign-in\.js/);
  // Without the query, so that the address doesn't ask for a work.
  await page.goto(page.url().split('?')[0]!);
  // Shown and hidden again before the script has come, the dialog must stay closed when it does.
  await page.evaluate(() => {
    window.LumoraLoginModal!.show();
    window.LumoraLoginModal!.hide();
  });
  await again.release();
  await page.waitForFunction(() => !window.LmrOverlayStack!.isOpen());
  expect(await dialog.isVisible()).toBe(false);
  await page.unrouteAll();
  await page.goto(`${page.url()}#register`);
  // Going to an address that differs only in its hash doesn't load the page, so it takes a reload
  // to start with #register.
  await page.reload();
  await page.getByRole('heading', { name: '用户注册' }).waitFor();
});

test.each([
  { name: 'does not open over what the guest has gone on to', asksAgain: false },
  { name: 'forgets the work that the guest has gone on from', asksAgain: true },
])('a login dialog whose script is late $name', async ({ asksAgain }) => {
  // Starts on a page of legal text, so that the script is held before the app itself first loads.
  const { page, server } = await openApp({ path: 'legal/terms.html' });
  const script = await hold(page, /sign-in\.js/);
  await page.goto(`${server.url}/lumora/`);
  await page.locator('#home-work-grid .home-work-item').first().tap();
  await script.held;
  // The object that stands in until the script has come. The wait below ends when another has
  // taken its place, which shows that the late script has run.
  const entry = await page.evaluateHandle(() => window.LumoraLoginModal);
  await page.locator('[data-tab="profile"]').tap();
  // Asking again makes the dialog wanted, but for its own sake: the work pressed earlier is
  // forgotten in both cases.
  if (asksAgain) await page.locator('#btn-login-open').tap();
  await script.release();
  await page.waitForFunction(early => window.LumoraLoginModal !== early, entry);
  expect(await page.locator('#loginModal').isVisible()).toBe(asksAgain);
  if (!asksAgain) await page.locator('#btn-login-open').tap();
  await signIn(page, 'demo');
  await page.getByRole('button', { name: '同意' }).click();
  await told(page, '登录成功');
  expect(await page.evaluate(() => window.__lmrMiniCore!.wantsPlaying())).toBe(false);
});

test('a WeChat user gets an account by phone, and is known the next time', async () => {
  const app = await openApp({ shell: true });
  const { page } = app;
  const throughWechat = async () => {
    await page.evaluate(() => window.LumoraLoginModal!.show());
    await page.getByRole('tab', { name: '微信' }).click();
    await page.getByRole('button', { name: '微信一键登录' }).click();
  };
  await throughWechat();
  await page.getByRole('button', { name: '同意' }).click();
  const sheet = page.locator('#wx-bind-overlay');
  await sheet.getByPlaceholder('11位手机号').fill('13900000077');
  await sheet.getByRole('button', { name: '获取验证码' }).click();
  await sheet.getByText('验证码已发送').waitFor();
  await sheet.getByPlaceholder('6位验证码').fill(lastCode(app));
  await sheet.getByRole('button', { name: '绑定并登录' }).click();
  await sheet.waitFor({ state: 'hidden' });
  const { user } = await state(page);
  expect(user).toMatch(/0077$/);

  await page.evaluate(() => new Promise<void>(done => window.LumoraLoginModal!.confirmLogout(done)));
  expect((await state(page)).user).toBeUndefined();
  // This time no phone number is asked for: the dialog closes by itself, and the name is the one
  // from before.
  await throughWechat();
  await page.locator('#loginModal').waitFor({ state: 'hidden' });
  expect(await state(page)).toMatchObject({ user, list: [[user, true]], layers: false });
});

test.each([true, false])('a deleted account leaves nothing behind, in the shell: %s', async shell => {
  const app = await openApp({ user: 'demo2', shell });
  const { page } = app;
  await page.evaluate(() => window.LumoraNativeApp!.bootstrap(true));
  await press(page, 'btn-profile-settings', 'btn-settings-account', 'btn-delete-account');
  const sheet = page.locator('#profile-delete-account-overlay');
  await sheet.getByText('+86 138****0002').waitFor();
  await sheet.getByRole('button', { name: '获取验证码' }).click();
  // The button counts seconds once a code has been asked for, so lastCode then finds the code for
  // this sheet.
  await sheet.getByRole('button', { name: /^\d+s$/ }).waitFor();
  await sheet.getByPlaceholder('6位验证码').fill(lastCode(app));
  const reloaded = shell ? undefined : page.waitForEvent('load');
  await sheet.getByRole('button', { name: '确认注销' }).click();
  await sheet.waitFor({ state: 'hidden' });
  await told(page, '账号已注销');
  // A browser's page loads anew, and says it again for who has not read it yet.
  if (reloaded) await reloaded.then(() => told(page, '账号已注销'));
  await expect.poll(() => state(page)).toEqual({ user: undefined, page: 0, list: [], layers: false });
});

/** Loads the page anew. The script of the profile pages waits until the answered function is called. */
async function reloadWithoutPages(page: Page): Promise<() => void> {
  // Replaced at once, as a promise runs its function while it is being made. The caller thus gets
  // the real resolver.
  let arrive = () => {};
  const arrived = new Promise<void>(resolve => (arrive = resolve));
  await page.route('**/js/profile-pages.js*', route => arrived.then(() => route.continue()));
  // The load event may wait for the script that is held back, so the test goes on before it.
  await page.reload({ waitUntil: 'domcontentloaded' });
  return arrive;
}

test('who starts on the profile tab gets its numbers and the settings, though their script is late', async () => {
  const { page } = await openApp({ user: 'demo' });
  await page.getByRole('button', { name: '我的', exact: true }).tap();
  await page.getByText(/收听第\d+名/).waitFor();
  const arrive = await reloadWithoutPages(page);
  // Two presses before the script has come must open the settings once: a single press on close
  // has to hide them.
  await page.locator('#btn-profile-settings').tap();
  await page.locator('#btn-profile-settings').tap();
  arrive();
  await page.locator('#profile-settings-close').tap();
  await page.locator('#profile-settings-overlay').waitFor({ state: 'hidden' });
  await page.getByText(/收听第\d+名/).waitFor();

  // The script may also come before the page has been parsed.
  const lastList = await hold(page, /js-13/);
  // Goes on as soon as the server's answer begins, while the rest of the page is still being read.
  await page.reload({ waitUntil: 'commit' });
  await page.waitForFunction(() => window.__lmrProfilePages);
  await page.locator('#btn-profile-settings').tap();
  await lastList.release();
  await page.locator('#profile-settings-overlay').waitFor();
});

test("the phone's answer from WeChat waits for whoever can read it", async () => {
  const { page } = await openApp({ shell: true });
  const arrive = await reloadWithoutPages(page);
  // The answer comes while the script is held, and must be kept until the sheet for the phone
  // number can be shown.
  await page.evaluate(() => void window.LmrWxBind!.onNativeResult({ needBind: true, ticket: 't' }));
  arrive();
  await page.locator('#wx-bind-overlay').getByPlaceholder('11位手机号').waitFor();
});
