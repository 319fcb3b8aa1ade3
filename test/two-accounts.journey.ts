/** Nothing of one account is left for the next. A room with a member's data adds a row to SCREENS. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { press } from './control.ts';
import { openApp } from './journey.ts';
import { enterSession, switchAccount } from './users.ts';

interface Screen {
  /** Ids of what is pressed, from the profile tab on; or the way there. */
  open: string[] | ((page: Page) => Promise<unknown>);
  /** What shows when the screen has the first account's data. Its texts must be gone afterwards. */
  own: string;
  /** Where to look for those texts, if others may rightly show them too, as titles of works. */
  within?: string;
}

/** Goes into every field of every screen. */
const TYPED = '13579';
const ACCOUNT = ['btn-profile-settings', 'btn-settings-account'];
const list = (name: string): Screen => ({
  open: [`btn-profile-${name}`],
  own: `#profile-${name}-list .work-title`,
  within: `#profile-${name}-overlay`,
});
/**
 * The hint counts as loaded once it holds the stars of a masked value. Without `within`, that
 * masked text is later looked for in the whole body.
 */
const form = (opener: string, hint: string): Screen => ({
  open: [...ACCOUNT, opener],
  own: `#${hint}:has-text("****")`,
});
/**
 * Here `page` is a selector, not a Playwright page. It both narrows `own` and bounds the later
 * search for its texts.
 */
const staff = (page: string, own: string, ...open: string[]): Screen => ({
  open,
  own: `${page} ${own}`,
  within: page,
});
/**
 * A cell with `colspan` is no entry of the table, so it must not pass for the account's data.
 */
const staffTable = (name: string): Screen =>
  staff(`#profile-${name}-overlay`, 'td:first-child:not([colspan])', `btn-${name}`);
/**
 * The opener goes into the page as a string and is looked up on `window` there, since a function
 * of the page can't be handed over from here.
 */
const notifications = (opener: `switchTo${'Comment' | 'Like'}NotificationsPage`, kind: string): Screen => ({
  open: page => page.evaluate(name => window[name]!(), opener),
  own: `#${kind}-notifications-container .notification-who`,
  within: `#${kind}-notifications-container`,
});

/**
 * The keys name the screen in a failure. Each `own` has to match something for the first account,
 * or the wait for it runs out and the test fails before any change of account.
 */
const SCREENS: Record<string, Screen> = {
  favourites: list('favorites'),
  recordings: list('my-read'),
  history: list('history'),
  playlists: {
    open: ['btn-profile-library'],
    own: '#library-created .library-card-title',
    within: '#panel-library',
  },
  'add to a playlist': {
    open: page => page.evaluate(() => window.LumoraLibrary!.showAddSheet(12, '乐游原')),
    own: '.library-pick-btn',
  },
  account: { open: ACCOUNT, own: '#account-signature-value:not(:empty), #account-phone-mask:not(:empty)' },
  signature: { open: [...ACCOUNT, 'btn-edit-signature'], own: '#account-signature-value:not(:empty)' },
  phone: form('btn-change-phone', 'change-phone-old-hint'),
  email: form('btn-change-email', 'change-email-old-hint'),
  password: form('change-password-link', 'pwd-sms-phone-hint'),
  deletion: form('btn-delete-account', 'delete-account-phone-hint'),
  privacy: {
    open: ['btn-profile-settings', 'btn-settings-privacy'],
    own: '#dm-allow-state:not(:empty)',
    within: '#btn-dm-allow',
  },
  'listening times': staff('#userStatsCard', '#listeningRankTitle:not(:has-text("--"))'),
  ranking: staff('#userRankOverlay', 'button[data-id]', 'listeningRankBadge'),
  preferences: staff('#profile-likes-overlay', '.lmr-likes-name', 'btn-settings-likes'),
  promoters: staffTable('promoters'),
  applicants: staffTable('promoter-applies'),
  wechat: { open: [...ACCOUNT, 'btn-wx-bind'], own: '#wxBindManageStatus:not(:empty)' },
  users: {
    open: ['btn-profile-settings', 'btn-settings-admin', 'btn-app-users'],
    own: '#profile-app-users-overlay tbody tr:has(td + td)',
  },
  applications: { open: ['btn-profile-applies'], own: '.apply-share-row' },
  'a moment in the making': {
    // `void` keeps `evaluate` from waiting for whatever `switchTab` returns.
    open: page => page.evaluate(() => void window.LmrContentApp!.switchTab('moments')),
    own: '#publishTextarea',
  },
  'a comment in the making': {
    open: page =>
      page
        .evaluate(() => window.switchToMomentDetailPage!(1))
        .then(() => page.locator('#bottomInputCompact').dispatchEvent('click')),
    own: '#bottomInputBar.is-expanded textarea',
  },
  'behaviour log': {
    async open(page) {
      await page.evaluate(() => window.switchToPersonalHomePage!(9));
      await page.locator('#userBehaviorLogBtn').dispatchEvent('click');
    },
    own: '#ubBody li',
  },
  conversations: {
    open: ['message-bubble'],
    own: '#message-list-container .message-preview',
  },
  thread: {
    open: page => page.evaluate(() => window.switchToMessageDetailPage!(3)),
    own: '#message-detail-container .message-row',
  },
  'comments on my moments': notifications('switchToCommentNotificationsPage', 'comment'),
  'likes of my moments': notifications('switchToLikeNotificationsPage', 'like'),
};

/**
 * Starts from the profile tab with all layers closed, so the screens can be opened in any order
 * and more than once.
 */
async function visit(page: Page, { open }: Screen): Promise<void> {
  await page.evaluate(() => {
    window.LmrSocialOverlay!.hideSocialOverlays();
    // The body is empty on purpose: `closeTop` does the work and ends the loop with a falsy
    // result.
    while (window.LmrOverlayStack!.closeTop());
    void window.LmrContentApp!.switchTab('profile');
  });
  if (typeof open === 'function') await open(page);
  else await press(page, ...open);
}

/**
 * Runs inside the page, so it can use nothing from this module but its argument.
 */
function typeEverywhere(typed: string): void {
  const fields = document.querySelectorAll<HTMLInputElement>(
    'textarea, input:not([type=checkbox], [type=radio], [type=range], [type=file])',
  );
  for (const field of fields) {
    const { x, y, width, height } = field.getBoundingClientRect();
    // A field is filled if its centre is what a finger would hit, which leaves out covered and
    // hidden ones. The search field is skipped here; a test of its own follows below.
    if (document.elementFromPoint(x + width / 2, y + height / 2) !== field || field.id === 'search-input')
      continue;
    field.value = typed;
    // Setting `value` from a script fires no event, so the page's listeners would otherwise not
    // learn of the text.
    field.dispatchEvent(new Event('input', { bubbles: true }));
  }
}

/** All that stands in the element, hidden or not, and in its fields. */
function contentOf(root: Element): string {
  const fields = [...root.querySelectorAll<HTMLInputElement>('input, textarea')];
  // `textContent` leaves out what was typed into fields, so their values are added as `id=value`.
  return [root.textContent, ...fields.map(({ id, value }) => `${id}=${value}`)].join('\n');
}

test('the second account finds nothing of the first, however slow the server is', async () => {
  const { page, server } = await openApp({ user: 'demo', shell: true });
  await page.waitForFunction(() => window.LmrNativeAccounts?.readDeviceAccounts().length);
  // The equals sign ties the trace to a field: `contentOf` writes a filled one as `id=13579`,
  // while the same digits in plain text don't count.
  const traces = [{ name: 'typed', within: 'body', text: `=${TYPED}` }];
  for (const [name, screen] of Object.entries(SCREENS)) {
    await visit(page, screen);
    const own = page.locator(screen.own);
    // Attached is enough, as data that is hidden could be left behind just as well.
    await own.first().waitFor({ state: 'attached' });
    const { within = 'body' } = screen;
    for (const text of await own.allTextContents()) traces.push({ name, within, text: text.trim() });
    await page.evaluate(typeEverywhere, TYPED);
  }

  // The first account's answers come after the change, and the second's never.
  const session = server.signIn('demo2');
  // `changed` stays pending until `release` is called, and holds back the answers collected in
  // `late`.
  let release = () => {};
  const changed = new Promise<void>(resolve => (release = resolve));
  const late: Promise<unknown>[] = [];
  // The lookahead lets the calls named in it pass untouched; the other API calls are caught.
  await page.route(/\/api\/(?!app-state|crash-log|log-user)/, async route => {
    // Returning without an answer leaves the request hanging. The second account's data thus can't
    // paint over a remnant and hide it.
    if (route.request().headers()['x-lumora-session'] === session) return;
    // The server is asked at once, while the first account is signed in; just the delivery waits
    // for the change.
    const answering = route.fetch().then(response => changed.then(() => route.fulfill({ response })));
    // A request that the page has given up meanwhile must not fail the test.
    late.push(answering.catch(() => {}));
  });
  // This round puts the first account's requests on their way, so that they are open when the
  // account changes.
  for (const screen of Object.values(SCREENS)) await visit(page, screen);
  await switchAccount(page, 2, session);
  release();
  await Promise.all(late);
  // A question asked now is answered after them.
  await page.evaluate(() => window.LumoraNativeApp!.bootstrap(true));

  const left = async () => {
    const found: string[] = [];
    for (const within of new Set(traces.map(trace => trace.within))) {
      const content = await page.locator(within).evaluate(contentOf);
      // Empty texts are dropped, because `indexOf('')` gives 0 and would report a find everywhere.
      for (const trace of traces.filter(other => other.within === within && other.text)) {
        const at = content.indexOf(trace.text);
        // Up to 30 characters before the find help to place it. With a find at 12 the start would
        // be -18, which `slice` counts from the end, hence the 0.
        if (at >= 0)
          found.push(`${trace.name}: ${content.slice(Math.max(at - 30, 0), at + trace.text.length)}`);
      }
    }
    return found;
  };
  expect(await left()).toEqual([]);
  // Opening a screen may draw from memory what wasn't in the document before, so the search is
  // repeated after another round.
  for (const screen of Object.values(SCREENS)) await visit(page, screen);
  expect(await left()).toEqual([]);
});

test("the next account finds nothing of the last one's searches", async () => {
  const { page, server } = await openApp({ user: 'demo', shell: true });
  const input = page.locator('#search-input');
  const recent = page.locator('#search-recent-tags', { hasText: '失眠' });
  await input.tap();
  await input.fill('失眠');
  await input.press('Enter');
  await page.locator('#search-results-wrap').waitFor();
  await page.locator('#btn-search-back').tap();
  // Leaving the search keeps the text, so the empty field further down is the work of the account
  // change.
  expect(await input.inputValue()).toBe('失眠');
  await enterSession(page, server.signIn('demo2'));
  expect(await input.inputValue()).toBe('');
  await input.tap();
  // `count` doesn't wait, so the search screen has to stand before the recent tags are counted.
  await page.locator('#search-hot-wrap').waitFor();
  expect(await recent.count()).toBe(0);
});

test('no button still says what the last account has done or may do, though the server fails', async () => {
  const { page, server, errors } = await openApp({ user: 'demo', shell: true });
  errors.expect(/status of 500/);
  // `wait` matches a button that counts down, such as "42s", even while it is hidden.
  const marks = {
    recommend: page.locator('#btn-catalog-recommend:not([hidden])'),
    wait: page.getByRole('button', { name: /^\d+s$/, includeHidden: true }),
    thumb: page.locator('#full-btn-like.is-on'),
  };
  const openAuthor = () => page.evaluate(() => window.LmrHomeShell!.openCatalog!('author', 1));
  await page.locator('#home-work-grid .home-work-item').first().tap();
  await page.waitForFunction(() => window.__lmrMiniCore!.track);
  await page.locator('#full-btn-like').dispatchEvent('click');
  await marks.thumb.waitFor({ state: 'attached' });
  await openAuthor();
  await marks.recommend.waitFor();
  await visit(page, form('change-password-link', 'pwd-sms-phone-hint'));
  await page.locator('#pwd-sms-phone-hint:has-text("****")').waitFor({ state: 'attached' });
  await page.locator('#pwd-sms-btn').dispatchEvent('click');
  await marks.wait.waitFor({ state: 'attached' });

  // With both answers failing, the page can't correct the marks from the second account's data and
  // has to clear them itself.
  server.weather.set('api/work-like-get.php', 'fail');
  server.weather.set('api/content/catalog.php', 'fail');
  await enterSession(page, server.signIn('demo2'));
  await openAuthor();
  for (const [name, mark] of Object.entries(marks)) expect(await mark.count(), name).toBe(0);
});

test('a tab follows the account that another tab has switched to', async () => {
  const { page, server } = await openApp({ user: 'demo' });
  const other = await page.context().newPage();
  await other.goto(page.url());
  // The other tab must first have started as user 1, or it could simply load as the second account
  // and follow nothing.
  await other.waitForFunction(() => window.LMR_BOOTSTRAP?.user.id === 1);
  await enterSession(page, server.signIn('demo2'));
  await other.waitForFunction(() => window.LMR_SERVER_BOOT?.userId === 2);
});

test('a guest whose session has run out sees nothing that was chosen for the member', async () => {
  const { page } = await openApp({ user: 'demo' });
  const chosen = page.locator('.home-foryou-row');
  await chosen.first().waitFor();
  await page.context().clearCookies();
  // The handler does nothing, so the request stays open and no answer can replace rows drawn from
  // storage.
  await page.route(/home-foryou/, () => {});
  await page.reload();
  // The works show that the page has drawn, which gives the count of 0 its meaning.
  await page.locator('#home-work-grid .home-work-item').first().waitFor();
  expect(await chosen.count()).toBe(0);
});

test("the phone's own player screen shows nobody the marks of the account before", async () => {
  const { page, server } = await openApp({ user: 'demo', screen: true, path: '?id=540' });
  const keys = ['like', 'favorite'].map(name =>
    page.frameLocator('#phone-player').locator(`[data-key="${name}"]`),
  );
  const marks = () => Promise.all(keys.map(key => key.getAttribute('aria-pressed')));
  // A key that is already on is left alone, since another tap could turn it off.
  for (const key of keys) if ((await key.getAttribute('aria-pressed')) !== 'true') await key.tap();
  await expect.poll(marks, { timeout: 20_000 }).toEqual(['true', 'true']);
  await enterSession(page, server.signIn('demo2'));
  // The work has left with its member.
  await page.waitForFunction(() => !window.__shell!.screen!.model.showing);
  // The same work is played again, so that marks kept for it would show.
  await page.evaluate(() => void window.LmrContentApp!.playQueue([{ id: 540, title: '离骚' }], 0));
  await page.locator('#mini-track-info').tap();
  await expect.poll(marks, { timeout: 20_000 }).toEqual(['false', 'false']);
});

test('what is chosen for a session of an unknown user is not kept for guests', async () => {
  // Starting on the terms page leaves time to set the failure and drop the cookies before the
  // app's main page loads.
  const { page, server, errors } = await openApp({ user: 'demo', path: 'legal/terms.php' });
  errors.expect(/status of 500/);
  server.weather.set('api/app-state.php', 'fail');
  await page.context().clearCookies();
  await page.goto(`${server.url}/lumora/`);
  await page.locator('.home-foryou-row').first().waitFor();
  // A missing key of `localStorage` reads as undefined. The rows were awaited first, so there was
  // something that could have been stored.
  expect(await page.evaluate(() => localStorage['lmr_foryou_paint_v1'])).toBeUndefined();
});
