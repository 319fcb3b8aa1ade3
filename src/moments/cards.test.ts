/** The feed and a personal home while they renew themselves under the user's hands. */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { becomeUser, setUser } from '../../test/become-user';
import { fakeServer, type SentRequest } from '../../test/fake-server';
import { mountMarkup } from '../../test/page';
import { onPageEvent } from '../kernel/page-events';
import { createFetchLane } from '../lanes/fetch-lane';
import type { PullRefresh } from '../lanes/pull-refresh';
import { installNativeConfig } from '../native/native-config';
import { installDeletedMoments } from '../personal-home/deleted-moments';
import { setShown } from '../personal-home/set-shown';
import { installSocialPages } from '../personal-home/social-pages';

/**
 * Serves both as the server's refusal and as the text that the user is expected to see.
 */
const GONE = '动态不存在或已被删除';

/**
 * Only the id is needed; `toMoment` fills in the author and the text.
 */
type Row = {
  id: number;
  user_id?: number;
  content?: string;
  created_at?: string;
  like_count?: number;
  is_liked?: boolean;
  comment_count?: number;
};

/** What the server has; a test changes it, or holds an answer back. */
let rows: Row[];
let comments: object[];
/**
 * While this is empty, the answers wrapped in `unlessGone` succeed. Any other text makes them fail
 * with it.
 */
let refusal: string;
/**
 * Lists and posts wait for this before they are answered. A promise that rejects stands for a lost
 * connection.
 */
let underWay: Promise<void> | undefined;
let sent: SentRequest[];

/**
 * Newest first, both ends included: `moments(3, 1)` gives the ids 3, 2, 1.
 */
const moments = (from: number, to: number): Row[] =>
  Array.from({ length: from - to + 1 }, (_, at) => ({ id: from - at }));

const text = (id: number) => `第${id}条`;
/**
 * The row is spread last, so what a test states wins over the defaults. The default author is 7,
 * while the viewer is 1.
 */
const toMoment = (row: Row) => ({ user_id: 7, username: '林深', content: text(row.id), ...row });

/**
 * The feed comes in pages of ten, so page 2 gives the rows 10 to 19, counted from 0. Whatever asks
 * without `action=list` gets all rows at once.
 */
function pageOf(url: string): Row[] {
  const query = new URL(url).searchParams;
  const from = (Number(query.get('page') ?? 1) - 1) * 10;
  return query.get('action') === 'list' ? rows.slice(from, from + 10) : rows;
}

const places = {
  list: { host: 'momentsList', open: () => window.__lmrSocialPages!.openFeed() },
  home: { host: 'userMomentsBody', open: () => window.__lmrSocialPages!.openHome(1) },
};
type Place = keyof typeof places;

let host: HTMLElement;
const cards = () => [...host.querySelectorAll<HTMLElement>('article')];
const shownIds = () => cards().map(card => Number(card.dataset['momentId']));
/**
 * Looks inside `host` and not in the whole document, because the other place may hold a card of
 * the same moment.
 */
const cardOf = (id: number) => host.querySelector<HTMLElement>(`[data-moment-id="${id}"]`)!;
const buttonOf = (id: number, action: string) =>
  cardOf(id).querySelector<HTMLElement>(`[data-do=${action}]`)!;
/** In toasts and alerts. */
const told: string[] = [];
const said = () => told.join();

/**
 * Sets `host` for the helpers above, then waits until the cards match the server's rows: the first
 * ten in the feed, all of them at home.
 */
async function openAt(place: Place): Promise<void> {
  host = document.getElementById(places[place].host)!;
  places[place].open();
  await expect.poll(shownIds).toEqual(rows.slice(0, place === 'list' ? 10 : undefined).map(({ id }) => id));
}

async function typeUnder(id: number, typed: string): Promise<HTMLInputElement> {
  buttonOf(id, 'comments').click();
  // The note shown while loading has the class `empty-state` too, so this waits for the section to
  // be built, not for the comments to arrive.
  await expect
    .poll(() => cardOf(id).querySelector('.comment-item, .comments-section .empty-state'))
    .toBeTruthy();
  const field = cardOf(id).querySelector<HTMLInputElement>('.comment-input')!;
  field.focus();
  field.value = typed;
  return field;
}

/** Keeps back the lists and posts that are sent from now on. Gives the function that lets them go. */
function holdAnswers(): () => void {
  let answer = () => {};
  // The promise runs its function at once, so `answer` is already the real `resolve` when the
  // caller gets the function below. Likes and comments do not wait for it and are answered
  // meanwhile.
  underWay = new Promise(resolve => (answer = resolve));
  return () => answer();
}

/**
 * The last matching request counts, as a test may send several. Without one it throws.
 */
const bodyOf = (action: string) => sent.filter(({ url }) => url.includes(action)).at(-1)!.body;

beforeEach(async () => {
  rows = moments(3, 1);
  comments = [];
  refusal = '';
  underWay = undefined;
  told.length = 0;
  setUser(1);
  for (const page of [
    'moments/moments.html',
    'moments/detail/moment-detail.html',
    'personal-home/personal-home.html',
    'personal-home/page/social-dialogs.html',
  ]) {
    await mountMarkup(page);
  }
  for (const id of ['panel-moments', 'personal-home-container']) setShown(document.getElementById(id), true);
  installNativeConfig();
  installDeletedMoments();
  // The same ids come back in test after test, so none may still count as deleted.
  window.LmrDeletedMomentIds = {};
  window.LmrFetchLane = createFetchLane();
  installSocialPages();
  onPageEvent('lmr-toast', text => void told.push(text));
  window.alert = text => void told.push(text);
  // `refusal` is read when the request is answered, not when the server is set up, so a test can
  // change it halfway.
  const unlessGone = (answer: () => object) => () =>
    refusal ? { success: false, error: refusal } : { success: true, ...answer() };
  sent = fakeServer({
    'action=get_users': { success: true, users: [{ id: 7, username: '林深' }] },
    'action=publish': async () => {
      await underWay;
      return { success: true };
    },
    'action=get_comments': unlessGone(() => ({ comments })),
    'action=like': unlessGone(() => ({ is_liked: true, like_count: 5 })),
    'action=comment': unlessGone(() => ({})),
    'get-moment-detail': unlessGone(() => ({ moment: toMoment({ id: 2 }) })),
    'get-moment-likes': { success: true, likes: [] },
    'moment-replies': { success: true, replies: [{ username: '林深', content: '全文' }] },
    'action=delete_comment': () => {
      // Takes the last comment, whichever was asked for. A test that deletes one has to put it at
      // the end.
      comments.pop();
      return { success: true };
    },
    'api/moments.php': async ({ url }) => {
      // The page is picked before the wait. An answer that is held back thus tells what the server
      // had when it was asked, not what it has when it is let go.
      const found = pageOf(url).map(toMoment);
      await underWay;
      return { success: true, moments: found };
    },
    'get-title-suggestions': ({ url }) => {
      const isFound = new URL(url).searchParams.get('keyword') === '离骚';
      return { status: 'success', results: isFound ? [{ id: 9, title: '离骚' }] : [] };
    },
    'get-target-user-info': { success: true, data: { username: '我', level: '会员' } },
    'follow/counts': { follower_count: 1, following_count: 1 },
    api: { success: true },
  });
});

// First, since the pages of earlier tests would hear of the change too.
test('the next account finds nothing that the last one saw or typed', async () => {
  await openAt('home');
  await openAt('list');
  await typeUnder(2, '只是我的');
  const answer = holdAnswers();
  becomeUser(2);
  // Checked without waiting, while the new lists are still held back: the old cards and fields
  // must go at the change itself, not when the next answer replaces them.
  expect(document.querySelectorAll('article, .comment-input').length).toBe(0);
  answer();
  const home = document.getElementById('personal-home-container')!;
  await expect.poll(() => home.textContent).not.toMatch(/加载中|--/);
});

test.each<Place>(['list', 'home'])(
  'whoever types under a card of the %s goes on typing when it renews itself, and the card has the new numbers',
  async place => {
    rows = moments(7, 1);
    await openAt(place);
    const field = await typeUnder(6, '说到一半');
    const like = buttonOf(6, 'like');
    const { top } = field.getBoundingClientRect();
    comments = [{ id: 1, user_id: 7, username: '林深', content: '抢先一步' }];
    // The cards 9 and 8 come in above, and 6 gets new numbers while its field is in use.
    rows = [...moments(9, 7), { id: 6, like_count: 8, comment_count: 1 }, ...moments(5, 1)];
    places[place].open();
    await expect.poll(shownIds).toEqual(rows.map(({ id }) => id));
    expect(document.activeElement === field).toBe(true);
    expect(field.value).toBe('说到一半');
    // Compares the elements themselves: a new button with the same number would not do.
    expect(buttonOf(6, 'like') === like).toBe(true);
    expect([like, buttonOf(6, 'comments')].map(button => button.textContent)).toEqual(['8', '1']);
    // The comment was added after the section had opened, so it can only come from a load that the
    // renewal set off.
    await expect.poll(() => cardOf(6).textContent).toContain('抢先一步');
    expect(field.getBoundingClientRect().top).toBeCloseTo(top, 0);
  },
);

test.each<Place>(['list', 'home'])(
  'a moment of the %s that is gone stays while somebody writes under it, and goes when the server says so',
  async place => {
    await openAt(place);
    const field = await typeUnder(2, '晚了一步');
    // Both 2 and 1 are gone from the server, but just 2 is being written under, so 1 leaves and 2
    // stays.
    rows = [{ id: 3 }];
    places[place].open();
    await expect.poll(shownIds).toEqual([3, 2]);
    expect(document.activeElement === field).toBe(true);
    refusal = GONE;
    buttonOf(2, 'send').click();
    await expect.poll(shownIds).toEqual([3]);
    await expect.poll(said).toContain(GONE);
  },
);

test.each(['like', 'comments'])(
  'a moment that is gone leaves feed and home when somebody taps its button "%s"',
  async action => {
    await openAt('home');
    await openAt('list');
    refusal = GONE;
    buttonOf(2, action).click();
    await expect.poll(said).toContain(GONE);
    // Searches the whole document, since the home that was opened first has a card of moment 2 as
    // well.
    expect(document.querySelectorAll('[data-moment-id="2"]').length).toBe(0);
    expect(shownIds()).toEqual([3, 1]);
  },
);

test("a moment's own page that finds it gone takes its card away", async () => {
  await openAt('list');
  refusal = GONE;
  window.__lmrSocialPages!.openMoment(2);
  await expect.poll(shownIds).toEqual([3, 1]);
  expect(document.getElementById('momentContentArea')!.textContent).toBe(GONE);
});

test('a list that was asked for before a like or a comment does not take them back', async () => {
  await openAt('list');
  const field = await typeUnder(2, '好');
  const answer = holdAnswers();
  // Set before the list is asked for, so the answer held back carries it. The like and the comment
  // on moment 2 come later and are missing from that answer.
  rows[0]!.like_count = 9;
  places.list.open();
  buttonOf(2, 'like').click();
  buttonOf(2, 'send').click();
  await expect.poll(() => [field.value, buttonOf(2, 'like').textContent]).toEqual(['', '5']);
  answer();
  // The 9 on moment 3 proves that the late list has been painted. Only then do the checks on
  // moment 2 mean something.
  await expect.poll(() => buttonOf(3, 'like').textContent).toBe('9');
  expect(buttonOf(2, 'like').getAttribute('aria-pressed')).toBe('true');
  expect(buttonOf(2, 'comments').textContent).toBe('1');
});

test('who reads far down stays there when the feed renews itself, and gets what has changed', async () => {
  rows = moments(34, 1);
  await openAt('list');
  // Each poll scrolls to the end again, which makes the feed ask for its next page until all are
  // there.
  const scrolled = () => {
    document.getElementById('momentsEnd')!.scrollIntoView();
    return cards().length;
  };
  await expect.poll(scrolled).toBe(34);
  cardOf(15).scrollIntoView();
  const { top } = cardOf(15).getBoundingClientRect();
  // One new moment and two fewer: 34 + 1 - 2 = 33.
  rows = moments(35, 1).filter(({ id }) => id !== 30 && id !== 18);
  rows.find(({ id }) => id === 14)!.like_count = 3;
  places.list.open();
  // In the new list 14 is the twentieth row, the last of the second page. Its new number shows
  // that the renewal got past the first page.
  await expect.poll(() => buttonOf(14, 'like').textContent).toBe('3');
  await expect.poll(() => Math.round(cardOf(15).getBoundingClientRect().top - top)).toBe(0);
  await expect.poll(scrolled).toBe(33);
  expect(shownIds()).toEqual(rows.map(({ id }) => id));
});

test('the feed goes on although the card at which it would have is gone', async () => {
  rows = moments(34, 1);
  await openAt('list');
  const scrolled = () => {
    document.getElementById('momentsEnd')!.scrollIntoView();
    return cards().length;
  };
  // More than 19 means that the second page is there, down to id 15 at least.
  await expect.poll(scrolled).toBeGreaterThan(19);
  scrollTo(0, 0);
  const count = cards().length;
  places.list.open();
  // Time for the first page to be answered. It names 34 to 25, so 24 is the first card that still
  // waits for its page, and that is the one taken away next.
  await new Promise(resolve => setTimeout(resolve, 300));
  rows = rows.filter(({ id }) => id !== 24);
  window.LmrMarkMomentDeleted!(24);
  expect(cards()).toHaveLength(count - 1);
  // The 34 moments without 24 make 33, so no page was skipped or left out.
  await expect.poll(scrolled).toBe(33);
});

test("on a moment's own page, what is being read stays when a comment goes", async () => {
  const reply = { username: '林深', content: '最新' };
  // The viewer may delete their own comment, and it stands last because the fake server removes
  // the last one.
  comments = [
    { id: 1, user_id: 7, content: '有回复', reply_count: 2, latest_reply: reply },
    { id: 2, user_id: 1, content: '删掉我' },
  ];
  window.__lmrSocialPages!.openMoment(2);
  const area = document.getElementById('momentContentArea')!;
  const button = (action: string) => area.querySelector<HTMLElement>(`[data-do=${action}]`)!;
  await expect.poll(() => button('replies')).toBeTruthy();
  button('replies').click();
  // The card first has just the latest reply. This other text comes from the request for all
  // replies, so it shows that they were unfolded.
  await expect.poll(() => button('replies').textContent).toContain('全文');
  button('delete-comment').click();
  document.getElementById('confirmDialogConfirm')!.click();
  // Changes to the likes while the deletion is under way. The repaint that follows must keep this
  // tab as well as the unfolded replies.
  area.querySelectorAll<HTMLElement>('[data-do=tab]')[1]!.click();
  await expect.poll(() => area.textContent).not.toContain('删掉我');
  expect(button('replies').textContent).toContain('全文');
  expect(area.querySelector('.moment-tab.is-active')!.textContent).toContain('点赞');
});

test("what is being written on a moment's own page comes back after a reply", async () => {
  comments = [1, 2].map(id => ({ id, user_id: 7, username: `读者${id}`, content: '好' }));
  window.__lmrSocialPages!.openMoment(2);
  const area = document.getElementById('momentContentArea')!;
  const reply = (at: number) => area.querySelectorAll<HTMLElement>('[data-do=reply]')[at]!;
  await expect.poll(() => reply(1)).toBeTruthy();
  const field = document.getElementById('bottomInputExpanded') as HTMLTextAreaElement;
  // Setting `value` from a script fires no event, so it is sent by hand.
  const type = (words: string) => {
    field.value = words;
    field.dispatchEvent(new Event('input'));
  };
  document.getElementById('bottomInputCompact')!.click();
  type('说到一半');
  reply(0).click();
  // A reply has a draft of its own, so the comment begun before is out of sight but not lost.
  expect([field.value, field.placeholder]).toEqual(['', '回复 读者1：']);
  type('谢谢');
  reply(0).click();
  expect(field.value).toBe('谢谢');
  reply(1).click();
  expect(field.value).toBe('');
  // Nothing was written to the second reader, so a tap beside the field goes back to the reply
  // that has words in it.
  area.click();
  expect(field.value).toBe('谢谢');
  document.getElementById('bottomInputCompact')!.click();
  document.getElementById('bottomSendBtn')!.click();
  await expect.poll(() => field.value).toBe('说到一半');

  reply(0).click();
  // Leaves the moment while an empty reply is open. On return the field must hold the comment, not
  // that reply, as its placeholder shows.
  window.__lmrSocialPages!.openMoment(3);
  expect(field.value).toBe('');
  window.__lmrSocialPages!.openMoment(2);
  expect([field.value, field.placeholder]).toEqual(['说到一半', '写评论...']);
  await expect.poll(() => area.textContent).toContain('读者1');
});

// A tag that matches no work remains part of the text. One that does is cut from it, together with
// the space before it.
test.each([
  ['今天读了离骚 #打卡', '今天读了离骚 #打卡', '没有找到相关作品'],
  ['今天读了 #离骚', '今天读了', '离骚'],
])('"%s" is published as "%s"', async (typed, published, found) => {
  await openAt('list');
  const post = document.querySelector<HTMLTextAreaElement>('#publishTextarea')!;
  post.value = typed;
  post.dispatchEvent(new Event('input'));
  // The search has to be answered before the post is sent, for its result decides what happens to
  // the tag.
  await expect.poll(() => document.getElementById('trackSearchDropdown')!.textContent).toBe(found);
  document.getElementById('sendBtn')!.click();
  await expect.poll(() => post.value).toBe('');
  expect((bodyOf('action=publish') as FormData).get('content')).toBe(published);
});

test.each([
  ['goes to whom the bar names', false, '回复 读者：', '5'],
  ['is a comment of its own once theirs is deleted', true, '', null],
])('a reply whose writer has read on in between %s', async (_, isDeleted, named, parent) => {
  comments = [{ id: 5, user_id: 7, username: '读者', content: '好' }];
  window.__lmrSocialPages!.openMoment(3);
  const area = document.getElementById('momentContentArea')!;
  await expect.poll(() => area.querySelector('[data-do=reply]')).toBeTruthy();
  area.querySelector<HTMLElement>('[data-do=reply]')!.click();
  const field = document.getElementById('bottomInputExpanded') as HTMLTextAreaElement;
  field.value = '谢谢';
  field.dispatchEvent(new Event('input'));
  area.click();
  if (isDeleted) comments = [];
  // Opening the moment again reads its comments anew, so the page learns whether the one replied
  // to still exists.
  window.__lmrSocialPages!.openMoment(3);
  await expect.poll(() => area.textContent).toContain(isDeleted ? '暂无评论' : '读者');
  document.getElementById('bottomInputCompact')!.click();
  const line = document.getElementById('bottomReplyTo')!;
  // The line that names the reader is hidden exactly when their comment was deleted, so
  // `isDeleted` is also the expected value of `hidden`.
  expect([line.textContent, line.hidden]).toEqual([named, isDeleted]);
  document.getElementById('bottomSendBtn')!.click();
  await expect.poll(() => field.value).toBe('');
  // `get` gives null for a field that the form lacks, so the second case expects no `parent_id` at
  // all.
  expect((bodyOf('action=comment') as FormData).get('parent_id')).toBe(parent);
});

// The first case sends the leftover words again untouched, and the one request from before remains
// the only one. The second empties the field and types the same words, which makes a new post and
// a second request.
test.each([
  ['what a lost answer has left in the field is no second one', [], 1],
  ['what is written anew is a second one', ['', '打卡'], 2],
])('once the feed shows that a moment has arrived after all, %s', async (_, typed, posts) => {
  await openAt('list');
  const post = document.querySelector<HTMLTextAreaElement>('#publishTextarea')!;
  const write = (words: string) => {
    post.value = words;
    post.dispatchEvent(new Event('input'));
  };
  const send = () => document.getElementById('sendBtn')!.click();
  write('打卡');
  // The request reaches the server and is counted in `sent`, but its answer fails like a broken
  // connection.
  underWay = Promise.reject(new TypeError('Failed to fetch'));
  send();
  await expect.poll(said).toContain('发布失败');
  underWay = undefined;
  // Greater than any that the page has heard of.
  rows = [{ id: 1000 + posts, user_id: 1, content: '打卡', created_at: new Date().toISOString() }, ...rows];
  await openAt('list');
  for (const words of typed) write(words);
  send();
  await expect.poll(() => post.value).toBe('');
  expect(sent.filter(({ url }) => url.includes('action=publish'))).toHaveLength(posts);
});

test('a post that takes its time leaves the user where they write by then', async () => {
  await openAt('list');
  await expect.poll(() => document.querySelector('.filter-item[data-user-id="7"]')).toBeTruthy();
  document.querySelector<HTMLElement>('.filter-item[data-user-id="7"]')!.click();
  // The fake server pays no heed to the chosen author, so the same three moments come back.
  await expect.poll(shownIds).toEqual([3, 2, 1]);
  const post = document.querySelector<HTMLTextAreaElement>('#publishTextarea')!;
  post.value = '新的';
  post.dispatchEvent(new Event('input'));
  const answer = holdAnswers();
  document.getElementById('sendBtn')!.click();
  const field = await typeUnder(2, '说到一半');
  answer();
  // The empty field tells that the post's answer has been dealt with. Before that, the focus would
  // prove nothing.
  await expect.poll(() => post.value).toBe('');
  expect(document.activeElement === field).toBe(true);
});

test('fresh cards do not push another one under the finger', async () => {
  rows = moments(7, 1);
  await openAt('list');
  const like = buttonOf(7, 'like');
  const { top } = like.getBoundingClientRect();
  // The list listens on its host, so the event has to bubble up from the button. No `pointerup`
  // follows, so the finger stays down during the renewal.
  like.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  rows = moments(9, 1);
  places.list.open();
  await expect.poll(shownIds).toContain(9);
  expect(like.getBoundingClientRect().top).toBeCloseTo(top, 0);
});

test('fresh cards push nothing down that is being read, and at the very top they show', async () => {
  rows = moments(7, 1);
  await openAt('list');
  const topOf = (id: number) => Math.round(cardOf(id).getBoundingClientRect().top);
  const renew = async (newest: number) => {
    rows = moments(newest, 1);
    places.list.open();
    await expect.poll(shownIds).toContain(newest);
  };
  const top = topOf(7);
  await renew(8);
  // The new card stands exactly where 7 stood, so at the top nothing was held in place.
  expect(topOf(8)).toBe(top);

  // Not every browser keeps the place by itself, and none does while something above the cards is in view.
  document.documentElement.style.overflowAnchor = 'none';
  // Registered here rather than undone at the end, so that the style goes even when an expectation
  // fails.
  onTestFinished(() => document.documentElement.removeAttribute('style'));
  for (const [newest, read] of [
    [9, 8],
    [10, 5],
  ] as const) {
    // From the very top, `topOf` equals the distance to scroll. Less 80, the card ends up 80 px
    // below the upper edge.
    scrollTo(0, 0);
    scrollTo(0, topOf(read) - 80);
    const before = topOf(read);
    await renew(newest);
    expect(topOf(read), `card ${read}`).toBe(before);
  }
  const post = document.querySelector<HTMLElement>('#publishTextarea')!;
  scrollTo(0, 20);
  // Focusing would otherwise scroll the field into view and spoil the 20 px set before.
  post.focus({ preventScroll: true });
  const { top: typedAt } = post.getBoundingClientRect();
  await renew(11);
  expect(post.getBoundingClientRect().top, 'a post that is being written').toBe(typedAt);
  // The page is already scrolled here, so `scrollY` has to be added to get the place in the
  // document. The post keeps the focus although it is now out of view, and the card being read
  // must hold still all the same.
  scrollTo(0, scrollY + topOf(5) - 80);
  const readAt = topOf(5);
  await renew(12);
  expect(topOf(5), 'who reads on before the post is written').toBe(readAt);
});

test('who has published finds the new moment in the first place', async () => {
  rows = moments(7, 1);
  await openAt('list');
  const { top } = cardOf(7).getBoundingClientRect();
  // Away from the very top, where a plain renewal would hold the cards in place.
  scrollTo(0, 20);
  const post = document.querySelector<HTMLTextAreaElement>('#publishTextarea')!;
  post.value = '新的';
  post.dispatchEvent(new Event('input'));
  rows = moments(8, 1);
  document.getElementById('sendBtn')!.click();
  await expect.poll(shownIds).toContain(8);
  // `top` was measured before the scroll by 20 px, so the new card can match it only if the page
  // is back at the top.
  expect(cardOf(8).getBoundingClientRect().top).toBe(top);
});

test('a pull on the feed lasts until the answer is there', async () => {
  let refresh: () => unknown = () => {};
  // Stands in for the real gesture and keeps the function that the feed registers, so that the
  // test can pull by calling it.
  window.LmrPullRefresh = { register: area => void (refresh = area.refresh!) } as PullRefresh;
  await openAt('list');
  const answer = holdAnswers();
  let hasEnded = false;
  void Promise.resolve(refresh()).then(() => (hasEnded = true));
  // A refresh that returned nothing, or a promise already settled, would have set `hasEnded`
  // within this time.
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(hasEnded).toBe(false);
  answer();
  await expect.poll(() => hasEnded).toBe(true);
});
