/** What others see or the server keeps goes out once, whatever becomes of its answer. */
import type { Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { hold } from './hold.ts';
import { type App, openApp } from './journey.ts';
import { takeNotices, told } from './notices.ts';
import { switchAccount } from './users.ts';
import { WAYS } from './ways.ts';

/**
 * One thing that a user sends out, described so that both tests below can run it without knowing
 * which it is. `begin` stops just short of the button, because the tests set up their routes
 * between it and `go`.
 */
interface Action {
  /** Where the app is opened, and what leads from there to the button. */
  path?: string;
  begin(page: Page): Promise<void>;
  /** One try of the user's. */
  go(page: Page): Promise<void>;
  /** The request that the server must get once. */
  post: RegExp;
  /** What stands on the page when it is through, or else what the user is told. */
  shows?: string;
  says?: string;
}

const PLAYER = '?id=101';
const ZHOU = 7;
const shown = (page: Page, selector: string) => page.locator(selector).filter({ visible: true });
/**
 * A header that isn't there yet counts as not signed in, so this also waits for the script that
 * brings it.
 */
const member = (page: Page) => page.waitForFunction(() => window.UserHeader?.isLoggedIn());

/**
 * Taps one after the other, each on the first visible match. A tap waits for its element, so a
 * step may open the sheet that holds the next one.
 */
async function walk(page: Page, steps: string[]): Promise<void> {
  for (const step of steps) await page.locator(step).filter({ visible: true }).first().tap();
}

const ACTIONS: Record<string, Action> = {
  'a comment on a work': {
    path: PLAYER,
    async begin(page) {
      await walk(page, ['#full-btn-comment']);
      // Either a comment or the empty state will do: both show that the list has loaded before
      // anything is written.
      await page.locator('.full-cmt-item, #full-comment-overlay .lmr-empty').first().waitFor();
      await page.locator('#full-cmt-textarea').fill('只说一次');
    },
    go: page => page.locator('#full-cmt-send').tap(),
    post: /library\/comments\.php$/,
    shows: '.full-cmt-body:has-text("只说一次")',
  },
  'a work shared to the moments': {
    path: PLAYER,
    begin: async page => void (await member(page)),
    go: page => walk(page, ['#full-btn-share', '#full-share-sheet [data-act="square"]']),
    post: /action=publish/,
    says: '已发到动态',
  },
  'a new list': {
    async begin(page) {
      // Playwright dismisses a dialog that nobody listens for. The listener stays, so a second try
      // gets the same name.
      page.on('dialog', dialog => dialog.accept('只建一次'));
      await walk(page, WAYS['library']!.steps);
      await page.locator('#library-created li').first().waitFor();
    },
    go: page => page.locator('#btn-library-new').tap(),
    post: /library\/playlists\.php$/,
    shows: '#library-created li:has-text("只建一次")',
  },
  'a message in a thread that still loads': {
    async begin(page) {
      await member(page);
      // The first request for the messages is left without an answer, so the thread is still
      // loading when the message goes out. `times: 1` lets later requests through.
      await page.route('**/get-messages.php', () => {}, { times: 1 });
      await page.evaluate(id => window.switchToMessageDetailPage!(id), ZHOU);
      await page.locator('#messageInputExpanded').fill('只写一次');
    },
    go: page => page.locator('#sendButton').tap(),
    post: /send-message\.php$/,
    shows: '.message-bubble:has-text("只写一次")',
  },
  'a like': {
    path: '?tab=moments',
    begin: async page => void (await page.locator('#momentsList .moment-item').first().waitFor()),
    go: page => walk(page, ['#momentsList [data-do="like"]']),
    post: /action=like$/,
    shows: '#momentsList .moment-item:first-child [data-do="like"][aria-pressed="true"]',
  },
  'following somebody': {
    path: '?tab=moments',
    async begin(page) {
      await page.locator('.filter-item', { hasText: '林深' }).tap();
      await walk(page, ['#momentsList .moment-author:has-text("林深")']);
    },
    // `:enabled` makes the tap wait while the button is locked, as it may be between two tries.
    go: page => page.locator('#followToggleBtn:enabled').tap(),
    post: /follow\/toggle\.php$/,
    shows: '#followToggleBtn.is-on',
  },
};

async function begin({ path = '', begin }: Action): Promise<App> {
  const app = await openApp({ user: 'demo', path });
  // An aborted route shows up in the page as ERR_FAILED, which would otherwise count as an error
  // of the app.
  app.errors.expect(/ERR_FAILED/);
  await begin(app.page);
  return app;
}

/** Takes such a post's way in hand, and counts what reaches the server. */
async function onPost(page: Page, { post }: Action, take: (route: Route) => Promise<void>) {
  // An object and not a number, so the caller sees the count rise after this function has
  // returned.
  const arrived = { times: 0 };
  await page.route(post, async route => {
    // Reading from the same address is neither counted nor touched, and goes on to the routes that
    // were set before.
    if (route.request().method() !== 'POST') return route.fallback();
    // Counted before `take` runs, so `take` sees 1 for the first post.
    arrived.times++;
    await take(route);
  });
  return arrived;
}

test.for(Object.entries(ACTIONS))(
  '%s, whose answer is lost with the network, is there once after a second try',
  async ([, action]) => {
    const { page } = await begin(action);
    let isAway = false;
    // Playwright asks the route that was set last first. This one has to be set before that of
    // `onPost`, whose `fallback` then ends here.
    await page.route('**/api/**', route => (isAway ? route.abort() : route.fallback()));
    // The first post is fetched, so the server has it; then the network goes and the page gets no
    // answer. Later posts fall back to the route above, and are counted even if they are aborted
    // there.
    const arrived = await onPost(page, action, async route => {
      if (isAway || arrived.times > 1) return route.fallback();
      await route.fetch();
      isAway = true;
      await route.abort();
    });
    await action.go(page);
    // The second try must wait for this notice, or it would fall into the first one.
    await told(page, /失败|网络/);
    isAway = false;
    await action.go(page);
    if (action.says) await told(page, action.says);
    if (action.shows) {
      await shown(page, action.shows).first().waitFor();
      expect(await shown(page, action.shows).count()).toBe(1);
    }
    // Still 1 after two tries: the second has sent no further post, but found out that the first
    // had arrived.
    expect(arrived.times).toBe(1);
  },
);

test.for(Object.entries(ACTIONS))(
  '%s that is answered after the account has changed tells the next user nothing',
  async ([, action]) => {
    const { page, server } = await begin(action);
    // What was said while the action was prepared is no concern of this test.
    takeNotices(page);
    const slow = await hold(page, action.post);
    await action.go(page);
    // The account may change only once the post is under way, or there would be no late answer to
    // test.
    await slow.held;
    await switchAccount(page, 2, server.signIn('demo2'));
    await slow.release();
    await page.waitForTimeout(500);
    // These notices can come up in between without telling the next user how the action went.
    const others = ['正在发到动态…', '登录成功', '浏览器限制自动播放，请点击播放'];
    expect(takeNotices(page).filter(text => !others.includes(text))).toEqual([]);
    if (action.shows) expect(await shown(page, action.shows).count()).toBe(0);
  },
);
