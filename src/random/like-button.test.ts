/*
 * Runs the like button and the count badges together on the real player markup, with a faked phone
 * app in place of the server. Reading a like is answered at once, while each sent like stays open
 * in `posts` until the test settles it, so a test can put taps, account changes and answers in any
 * order. `play` makes a work current, `settled` lets the waiting promises run, and `shown` reads
 * the outcome from the button. Every test starts with user 1, fresh markup and empty lists.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { becomeUser } from '../../test/become-user';
import { mountMarkup } from '../../test/page';
import { QUIET_APP } from '../../test/quiet-app';
import type { WorkTrack } from '../kernel/work';
import type { NativeApp } from '../native/native-app';
import type { PlayerCore } from '../player-shell/core/player-core';
import { setUpPlayer } from '../player-shell/core/player-fixture';
import { installActCounts } from './act-count';
import { installLikeButton } from './like-button';

/**
 * An Error makes the request fail; any other object is the server's answer.
 */
type Settle = (answer: object | Error) => void;

let core: PlayerCore;
let asked: string[];
/**
 * In the order of sending, so `posts[0]` is the first like that went out.
 */
let posts: { liked: string | null; settle: Settle }[];
const overlayToast = vi.fn();
const button = () => document.getElementById('full-btn-like')!;
/**
 * The button's text is its count badge, capped and empty at zero.
 */
const shown = () => [button().classList.contains('is-on'), button().textContent!.trim()];
/**
 * A timer fires only after the promise callbacks already queued, and those they queue in turn,
 * have run.
 */
const settled = () => new Promise(resolve => setTimeout(resolve));

function play(id: number): WorkTrack {
  const track: WorkTrack = { id, title: `第${id}篇` };
  core.track = track;
  core.emit('trackchange', track);
  return track;
}

beforeEach(async () => {
  await mountMarkup('player-shell/full/full-player.html');
  ({ core } = setUpPlayer());
  asked = [];
  posts = [];
  overlayToast.mockClear();
  window.LumoraNativeApp = {
    ...QUIET_APP,
    currentUser: () => ({ logged_in: true, id: 1 }),
    overlayToast,
    fetchJson(path: string, request?: { body: URLSearchParams }) {
      // A request without a body is the question about a work, and it gets the same answer for
      // every id.
      if (!request) {
        asked.push(path);
        return Promise.resolve({ success: true, liked: false, like_count: 5, fav_count: 0 });
      }
      return new Promise((resolve, reject) => {
        const settle: Settle = answer => (answer instanceof Error ? reject(answer) : resolve(answer));
        posts.push({ liked: request.body.get('liked'), settle });
      });
    },
  } as unknown as NativeApp;
  installActCounts();
  installLikeButton();
});

test('one question tells thumb and counts; another user asks again', async () => {
  const track = play(7);
  // The same track object and the same user: no second question may go out.
  core.emit('trackchange', track);
  await settled();
  expect([asked, shown()]).toEqual([['api/work-like-get.php?id=7'], [false, '5']]);
  becomeUser(2);
  await settled();
  expect(asked).toHaveLength(2);
});

test("the next account never sees the last one's like, though the server keeps silent", async () => {
  const track = play(7);
  // An account change clears the likes of the works in the queue, so the work has to be in it.
  core.queue = [track];
  await settled();
  button().click();
  await settled();
  // With the server silent, only the clearing itself can switch the thumb off.
  window.LumoraNativeApp!.fetchJson = () => new Promise(() => {});
  becomeUser(2);
  expect(shown()[0]).toBe(false);
  posts[0]!.settle({ success: true, liked: true, like_count: 6 });
  await settled();
  expect(shown()[0]).toBe(false);
});

test('a second tap that waits for the first does not go out in the name of the next account', async () => {
  play(7);
  await settled();
  button().click();
  await settled();
  // This tap waits behind the open first one; its key still names user 1 when its turn comes.
  button().click();
  becomeUser(2);
  posts[0]!.settle({ success: true, liked: true, like_count: 6 });
  await settled();
  expect(posts).toHaveLength(1);
  expect(overlayToast).not.toHaveBeenCalled();
});

test('a thumb that was tapped before the server has told stays', async () => {
  play(7);
  button().click();
  await settled();
  // The tap came before the count was known, so it counts from 0 to 1, and the answer's 5 doesn't
  // replace it.
  expect([asked.length, shown()]).toEqual([1, [true, '1']]);
});

test('of a burst of taps the first and the newest are sent, and the thumb never jumps back', async () => {
  play(7);
  await settled();
  for (const expected of [
    [true, '6'],
    [false, '5'],
    [true, '6'],
  ]) {
    button().click();
    expect(shown()).toEqual(expected);
    await settled();
  }
  posts[0]!.settle({ success: true, liked: true, like_count: 6 });
  await settled();
  // On, off, on: the middle wish was overtaken while it waited, so no "0" was sent.
  expect(posts.map(({ liked }) => liked)).toEqual(['1', '1']);
  // 9 differs from the 6 that the tap had reckoned, which shows that the server's count wins.
  posts[1]!.settle({ success: true, liked: true, like_count: 9 });
  await settled();
  expect(shown()).toEqual([true, '9']);
});

test('a refusal goes back to what the server holds, and tells why', async () => {
  play(7);
  await settled();
  button().click();
  await settled();
  button().click();
  posts[0]!.settle({ success: true, liked: true, like_count: 6 });
  await settled();
  posts[1]!.settle({ success: false, message: '请先登录' });
  await settled();
  // The refused second tap goes back to what the first one achieved, on with 6, not to the 5 from
  // before both.
  expect([shown(), overlayToast.mock.calls]).toEqual([[true, '6'], [['请先登录']]]);

  play(8);
  await settled();
  button().click();
  await settled();
  // An error without a message brings out the button's own text.
  posts[2]!.settle(new Error(''));
  await settled();
  expect([shown(), overlayToast.mock.lastCall]).toEqual([[false, '5'], ['赞失败']]);
});
