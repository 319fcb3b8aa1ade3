/*
 * Paints a thread of 40 bubbles, adds a 41st, and measures where the view ends up. A reader at the
 * end is carried along to the new bubble, while one who has text selected finds the selected
 * bubble at the same height as before.
 */
import { expect, test, vi } from 'vitest';
import { setUser } from '../../test/become-user';
import { mountMarkup } from '../../test/page';
import { toMessages } from '../messages/records';
import type { Thread } from '../messages/thread-state';
import { content, distanceToEnd, renderMessages, updateMessages } from './message-rows';

const message = (id: number) => ({ id, sender_id: 2, receiver_id: 1, content: `第${id}条`, is_read: 1 });

test.each([
  ['follows the talk', false],
  ['who is selecting a text keeps it in place', true],
])('a new message: %s', async (_, selects) => {
  setUser(1);
  const AvatarHelper = { getValidAvatarUrl: () => '', DEFAULT_AVATAR: '' };
  Object.assign(window, { AvatarHelper, LmrSocialAvatar: String });
  await mountMarkup('messages/message-root.html');
  const root = document.getElementById('lmr-message-root')!;
  const pane = document.getElementById('message-detail-container')!;
  root.hidden = pane.hidden = false;
  root.classList.add('is-open');
  pane.classList.remove('hidden');
  const messages = (count: number) =>
    toMessages(
      Array.from({ length: count }, (_, at) => message(at + 1)),
      1,
      2,
    );
  const thread = { viewer: 1, peer: 2, avatar: '', messages: messages(40) } as Thread;
  renderMessages(thread);
  expect(distanceToEnd()).toBeLessThan(2);

  const words = content().querySelector('.message-row:last-child .message-bubble')!;
  // Both cases start at the end of the thread, so the selection alone decides whether the view
  // follows.
  if (selects) getSelection()!.selectAllChildren(words);
  const place = () => Math.round(words.getBoundingClientRect().top);
  const before = place();
  thread.messages = messages(41);
  updateMessages(thread);
  if (!selects) return void (await vi.waitFor(() => expect(distanceToEnd()).toBeLessThan(2)));
  // A bubble that stays put would pass at once, so half a second goes by first, in which an
  // unwanted glide would have moved it.
  await new Promise(resolve => setTimeout(resolve, 500));
  expect(place()).toBe(before);
});
