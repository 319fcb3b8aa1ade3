/** What is written and not sent waits for its account, and for what it is about. A field that publishes adds a row. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { SESSION_KEY } from '../src/kernel/storage/stored-keys.ts';
import { press } from './control.ts';
import { openApp } from './journey.ts';
import { enterSession, signIn, switchAccount } from './users.ts';

interface Field {
  input: string;
  /**
   * `show` and `found` take an index into `places` and not an id: for a message, 0 opens peer 7
   * and 1 opens peer 2.
   */
  send: string;
  /** The first place is the one that is written for. A field that has only one is opened at it. */
  open(page: Page, place: number): Promise<unknown>;
  places: [number, number?];
}

async function openFeed(page: Page): Promise<void> {
  await page.evaluate(() => void window.LmrContentApp!.switchTab('moments'));
  await page.locator('.moment-item').first().waitFor({ state: 'attached' });
}

const FIELDS: Record<string, Field> = {
  message: {
    input: '#messageInputExpanded',
    send: '#sendButton',
    open: (page, peer) => page.evaluate(id => window.switchToMessageDetailPage!(id), peer),
    places: [7, 2],
  },
  moment: { input: '#publishTextarea', send: '#sendBtn', open: openFeed, places: [0] },
  'title of a moment': { input: '#publishTitleInput', send: '#sendBtn', open: openFeed, places: [0] },
  'comment on a moment': {
    input: '#bottomInputExpanded',
    send: '#bottomSendBtn',
    open: (page, moment) => page.evaluate(id => window.switchToMomentDetailPage!(id), moment),
    places: [1, 2],
  },
  'comment under a card': {
    input: '.moment-item .comment-input',
    send: '.moment-item .comment-send-btn',
    async open(page) {
      await openFeed(page);
      // A card without comments is picked by its label. Its field may be there from an earlier
      // visit, so the click is sent only when none is found.
      const card = page.locator('.moment-item', { has: page.locator('[aria-label="评论 0"]') }).first();
      if (!(await card.locator('.comment-input').count()))
        await card.locator('[data-do=comments]').dispatchEvent('click');
    },
    places: [0],
  },
  'comment on a work': {
    // The field is there before the script that opens its page, and fills it in the same step.
    input: '.is-open #full-cmt-textarea',
    send: '#full-cmt-send',
    open: (page, work) =>
      page.evaluate(id => window.LmrFullPlayerView!.active!.openCommentsForWork(id, '乐游原'), work),
    places: [12, 13],
  },
};

/**
 * These two keys lead to the account page; a third one then opens the editor of a single text.
 */
const ACCOUNT = ['btn-profile-settings', 'btn-settings-account'];

const profileText = (name: string): Field => ({
  input: `#edit-${name}-input`,
  send: `#edit-${name}-submit`,
  open: page => press(page, ...ACCOUNT, `btn-edit-${name}`),
  places: [0],
});

/** Whoever closes their page has given them up. */
const SETTINGS: Record<string, Field> = {
  nickname: profileText('nickname'),
  signature: profileText('signature'),
};

/**
 * Brings the app back to a bare screen before it opens the field, so that fields can be visited in
 * any order and straight after a reload.
 */
async function show(page: Page, { open, input, places }: Field, at = 0): Promise<void> {
  await page.waitForFunction(() => window.LmrFullPlayerView?.active && window.LmrContentApp);
  await page.evaluate(() => {
    window.LmrSocialOverlay!.hideSocialOverlays();
    // `closeTop` is called until it returns something falsy, so a stack of any depth is emptied.
    while (window.LmrOverlayStack!.closeTop());
  });
  await open(page, places[at]!);
  await page.locator(input).first().waitFor({ state: 'attached' });
}

const write = (page: Page, { input }: Field, text: string) =>
  page
    .locator(input)
    .first()
    .evaluate((field: HTMLInputElement, typed) => {
      field.value = typed;
      // A value set by a script fires no event, so the page would not learn of the text without
      // this one.
      field.dispatchEvent(new Event('input', { bubbles: true }));
    }, text);

/** What the fields hold when each is opened again. */
async function found(page: Page, at = 0): Promise<Record<string, string>> {
  const texts: Record<string, string> = {};
  for (const [name, field] of Object.entries(FIELDS)) {
    // With `at` 1 the message, the comment on a moment and the comment on a work remain; the other
    // fields have one place.
    if (at >= field.places.length) continue;
    await show(page, field, at);
    texts[name] = await page.locator(field.input).first().inputValue();
  }
  return texts;
}

/**
 * The text names its field, so a draft that turns up in another one is noticed. The cut is at 20
 * characters: "message" gives 12 and stays whole, while "comment on a work" would give 22 and ends
 * after 说到.
 */
const written = (name: string) => `${name} 说到一半`.slice(0, 20);
const all = (textOf: (name: string) => unknown) =>
  Object.fromEntries(Object.keys(FIELDS).map(name => [name, textOf(name)]));

test('what is written waits for its account and its place, also when the app ends', async () => {
  const { page, server } = await openApp({ user: 'demo', shell: true });
  for (const [name, field] of Object.entries(FIELDS)) {
    await show(page, field);
    await write(page, field, written(name));
  }
  // The texts went to the first places, so the three fields with a second place must be empty
  // there.
  expect(Object.values(await found(page, 1))).toEqual(['', '', '']);
  await page.reload();
  expect(await found(page)).toEqual(all(written));

  // The other account must see none of the texts, and they must be back when the first one
  // returns.
  await switchAccount(page, 2, server.signIn('demo2'));
  expect(Object.values(await found(page)).join()).not.toContain('说到一半');
  await switchAccount(page, 1, server.signIn('demo'));
  expect(await found(page)).toEqual(all(written));
});

test.for(Object.entries(SETTINGS))(
  'a new %s waits for its account when the app ends, and goes with its page',
  async ([name, field]) => {
    const { page, server } = await openApp({ user: 'demo', shell: true });
    const found = async () => {
      await show(page, field);
      return page.locator(field.input).inputValue();
    };
    const leave = () => page.locator(`#profile-edit-${name}-close`).tap();
    await show(page, field);
    await write(page, field, written(name));
    await page.reload();
    await switchAccount(page, 2, server.signIn('demo2'));
    expect(await found()).not.toBe(written(name));
    // Closing the page under the second account must not cost the first one its draft.
    await leave();
    await switchAccount(page, 1, server.signIn('demo'));
    expect(await found()).toBe(written(name));
    await leave();
    // This time the account that wrote the text has closed the page, so the draft is gone.
    expect(await found()).not.toBe(written(name));
  },
);

test('a guest goes on with all that they have written when they sign in, and nobody after them', async () => {
  const { page, server } = await openApp({ shell: true });
  const comment = FIELDS['comment on a work']!;
  const text = () => page.locator(comment.input).inputValue();
  for (const at of [0, 1]) {
    await show(page, comment, at);
    await write(page, comment, `${at} 说到一半`);
  }
  await enterSession(page, server.signIn('demo'));
  await show(page, comment);
  expect(await text()).toBe('0 说到一半');

  // What is typed while a private talk closes is for nobody's eyes.
  const message = FIELDS['message']!;
  await show(page, message);
  // The sign-out is not waited for, so the typing that follows can fall into it.
  await page.evaluate(() => void window.LmrNativeAuth!.logout());
  await write(page, message, '说到一半');
  await enterSession(page, server.signIn('demo2'));
  await show(page, message);
  await expect.poll(() => page.locator(message.input).inputValue()).toBe('');
  // The guest wrote here too, but that text went to demo, so demo2 finds nothing.
  await show(page, comment, 1);
  await expect.poll(text).toBe('');
});

test('whoever sends when the session has ended signs in, and goes on with the same text', async () => {
  const { page, server } = await openApp({ user: 'demo', shell: true });
  // One of each kind of request.
  for (const name of ['message', 'moment', 'comment on a moment', 'comment on a work', 'signature']) {
    const field = FIELDS[name] ?? SETTINGS[name]!;
    await show(page, field);
    await write(page, field, written(name));
    // Read anew in each round, as the session of the round before has been ended.
    const session = await page.evaluate(key => localStorage.getItem(key)!, SESSION_KEY);
    // The sign-out is sent from the test and not from the page, which still holds the ended
    // session when it sends.
    await fetch(`${server.url}/lumora/api/logout.php`, {
      method: 'POST',
      headers: { 'X-Lumora-Session': session },
    });
    await page.locator(field.send).first().dispatchEvent('click');
    await page.locator('#loginModal').waitFor();
    await page.locator('#loginAgreeCheck').check();
    await signIn(page, 'demo');
    await page.waitForFunction(() => window.UserHeader!.isLoggedIn());
    await page.locator('#loginModal').waitFor({ state: 'hidden' });
    // The page of a setting stays open and is read as it is: `show` would close it first, and that
    // gives the text up.
    if (name in FIELDS) await show(page, field);
    expect(await page.locator(field.input).first().inputValue(), name).toBe(written(name));
  }
});
