/*
 * Drives the comment thread through its real markup, with a stubbed native app standing for the
 * server. `openThread` brings a thread to the point where an answer to the first comment has just
 * been sent, and the tests differ in how that post ends: at once, when the test lets it, or with
 * an error. The tests of `addComment` call it directly and count the requests that carry a body.
 * Some of these reuse the `window.LumoraNativeApp` left by an earlier `openThread`, so they depend
 * on running after one.
 */
import { expect, test, vi } from 'vitest';
import { becomeUser, setUser } from '../../../test/become-user';
import { mountMarkup } from '../../../test/page';
import { QUIET_APP } from '../../../test/quiet-app';
import type { NativeApp } from '../../native/native-app';
import { createCommentThread } from './comment-thread';
import { addComment } from './comments-api';

/**
 * The first writer has an empty nickname, the second a real one, so both forms of the reply
 * placeholder can be seen. Neither uid is 1, the user's, so nothing here counts as the user's own
 * comment.
 */
const THREAD = {
  success: true,
  comments: [
    { sjid: 5, uid: 9, nicheng: '', time: '', neirong: '好' },
    { sjid: 6, uid: 8, nicheng: '老周', time: '', neirong: '妙' },
  ],
};

/** `post` answers for the server. */
async function openThread(post: (body: string) => unknown) {
  window.LumoraNativeApp = {
    ...QUIET_APP,
    currentUser: () => ({ logged_in: true, id: 1 }),
    // A request with a body is a post, and one without is a reading of the thread. Awaiting `post`
    // lets a test hold the send open with a pending promise or fail it with a rejected one.
    async fetchJson(_: string, request?: { body?: unknown }) {
      if (request?.body) await post(String(request.body));
      return THREAD;
    },
  } as unknown as NativeApp;
  const page = await mountMarkup('player-shell/sheets/work-comments.html');
  const list = page.querySelector<HTMLElement>('#full-comment-list')!;
  const quiet = () => {};
  const toasts: string[] = [];
  const onToast = (text: string) => void toasts.push(text);
  const thread = createCommentThread({ list, onCount: quiet, onToast, onNeedLogin: quiet });
  thread.turnTo({ id: 7, title: '' });
  // `waitFor` repeats the callback while it throws, and the `!` on a missing button does throw
  // until the thread has been painted. The click then chooses comment 5 as the one to answer.
  await vi.waitFor(() => list.querySelector('button')!.click());
  const field = page.querySelector('textarea')!;
  const send = page.querySelector<HTMLButtonElement>('#full-cmt-send')!;
  field.value = '是啊';
  send.click();
  return { field, send, list, thread, toasts };
}

test('an answer to somebody without a nickname makes none up', async () => {
  const posts: string[] = [];
  await openThread(body => posts.push(body));
  await vi.waitFor(() => expect(posts).toHaveLength(1));
  const sent = new URLSearchParams(posts[0]);
  // `parent_id` carries the uid of the writer, 9, and not the comment's own number, 5. The name
  // goes out empty, although the page shows '用户' in its place.
  expect([sent.get('re_name'), sent.get('parent_id')]).toEqual(['', '9']);
});

test.each([
  ['是啊', ''],
  ['还有', '还有'],
])('"%s" in the field when a comment has been sent leaves "%s"', async (typed, left) => {
  let arrive = () => {};
  const { field, send } = await openThread(() => new Promise<void>(resolve => (arrive = resolve)));
  // Typed while the post is still held open. Text equal to what was sent is cleared on arrival;
  // anything else is a new draft and stays.
  field.value = typed;
  arrive();
  await vi.waitFor(() => expect(send.disabled).toBe(false));
  expect(field.value).toBe(left);
});

test('whom the user has chosen to answer while a comment is on its way stays chosen', async () => {
  let arrive = () => {};
  const { field, send, list } = await openThread(() => new Promise<void>(resolve => (arrive = resolve)));
  // The comments here have no replies and each row has one button, so index 1 belongs to 老周.
  list.querySelectorAll('button')[1]!.click();
  arrive();
  await vi.waitFor(() => expect(send.disabled).toBe(false));
  expect([field.value, field.placeholder]).toEqual(['', '回复 @老周']);
});

test('a comment that is too long stays whole, and its writer hears of it', async () => {
  const posts: string[] = [];
  const { field, send, toasts } = await openThread(body => posts.push(body));
  // An empty field shows that the first comment has gone through. That one accounts for the single
  // post expected at the end.
  await vi.waitFor(() => expect(field.value).toBe(''));
  field.value = '长'.repeat(1200);
  send.click();
  // 1200 characters exceed the limit of 1000, so the send is refused before a request is made. A
  // `maxLength` of -1 means that the field has no limit of its own, which would cut pasted text
  // silently.
  expect([toasts.at(-1), field.maxLength]).toEqual(['评论内容不能超过1000字', -1]);
  expect([posts.length, field.value.length]).toEqual([1, 1200]);
});

test('a comment that waits for its thread to load goes out in nobody else’s name', async () => {
  const posts: unknown[] = [];
  setUser(1);
  window.LumoraNativeApp!.fetchJson = async (_: string, request?: { body?: unknown }) => {
    if (request?.body) posts.push(request.body);
    return THREAD as never;
  };
  // With `null` for the known thread, `addComment` must first wait for a reading. The account
  // changes during that wait, so the text of user 1 must not be posted as user 2.
  const adding = addComment({ work: { id: 7, title: '' }, text: '是啊' }, null);
  becomeUser(2);
  await expect(adding).rejects.toThrow();
  expect(posts).toEqual([]);
});

// The columns are the comment's text, the milliseconds added to the writing time, and the posts
// expected in total. A `later` of 0 passes 0 on as `writtenAt`; 1 passes a time just after now.
test.each([
  ['what a lost answer has left in the field is no second comment', 0, 1],
  ['what is written anew is one', 1, 2],
])('once the first is seen to have arrived, %s', async (text, later, times) => {
  setUser(1);
  const comment = { work: { id: 7, title: '' }, text };
  const held = { success: true, comments: [{ sjid: 9, uid: 1, time: '', neirong: text }] };
  let posts = 0;
  let isAway = true;
  window.LumoraNativeApp!.fetchJson = async (_: string, request?: { body?: unknown }) => {
    if (request?.body) posts++;
    // The post is counted before it fails, as when the server has received a comment and its
    // answer is lost. Readings fail as well while `isAway` holds.
    if (isAway) throw new TypeError('Failed to fetch');
    return held as never;
  };
  await expect(addComment(comment, THREAD)).rejects.toThrow();
  isAway = false;
  // `held` has one such comment by user 1 where THREAD had none, so the count rises from 0 to 1
  // and the first send is seen to have arrived.
  await addComment({ ...comment, writtenAt: later && Date.now() + later }, held);
  expect(posts).toBe(times);
});

test('each work keeps its own text, and whom it answers', async () => {
  // The rejected post leaves the draft of work 7 in place, so there is something to find again
  // after the visit to work 8.
  const { field, thread } = await openThread(() => Promise.reject(new Error('太快了')));
  thread.turnTo({ id: 8, title: '' });
  expect([field.value, field.placeholder]).toEqual(['', '写下你的评论…']);
  thread.turnTo({ id: 7, title: '' });
  expect([field.value, field.placeholder]).toEqual(['是啊', '回复 @用户']);
});
