/*
 * Lets an answer trickle in for longer than several poll intervals, on fake timers. The polls must
 * not add a request while it lasts, and the one that follows must ask only for what is newer than
 * the message received.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { setUser } from '../../test/become-user';
import { fakeServer } from '../../test/fake-server';
import { mountMarkup } from '../../test/page';
import { tellOfReading } from '../messages/read-marks';
import { setCurrentThread, type Thread } from '../messages/thread-state';
import { installNativeConfig } from '../native/native-config';
import { loadMessages } from './thread-load';
import { startMessagePolling, stopMessagePolling } from './thread-updates';

test('a long thread on a slow network is asked for once, and then for what came meanwhile', async () => {
  setUser(1);
  installNativeConfig();
  const AvatarHelper = { getValidAvatarUrl: () => '', DEFAULT_AVATAR: '' };
  // With the socket connected, the polls call for a load only because the thread isn't up to date
  // yet.
  const LmrMessageSocket = { isConnected: () => true };
  Object.assign(window, { AvatarHelper, LmrSocialAvatar: String, LmrMessageSocket });
  await mountMarkup('messages/message-root.html');
  tellOfReading({ rowOf: () => undefined, updateConversationItem() {}, distrustRows() {} });
  vi.useFakeTimers();
  const thread = {
    viewer: 1,
    peer: 2,
    conversationId: 3,
    readUpTo: 0,
    completeUpTo: 0,
    messages: [] as object[],
  } as Thread;
  setCurrentThread(thread);
  onTestFinished(() => {
    stopMessagePolling();
    setCurrentThread(null);
    vi.useRealTimers();
  });
  // Five parts at six seconds each, and six more until the close, make about 36 seconds: still
  // under way at 28, over at 40.
  const parts = ['{"success":true,', '"messages":', '[{"id":7,"sender_id":1,', '"receiver_id":2}]', '}'];
  const sent = fakeServer({
    'get-messages': () =>
      new Response(
        new ReadableStream({
          async pull(controller) {
            await new Promise(resolve => setTimeout(resolve, 6000));
            const part = parts.shift();
            if (part) controller.enqueue(new TextEncoder().encode(part));
            else controller.close();
          },
        }),
      ),
    api: { success: true },
  });
  const asked = () => sent.filter(({ url }) => url.includes('get-messages')).map(({ body }) => body);

  startMessagePolling();
  void loadMessages(thread);
  await vi.advanceTimersByTimeAsync(28_000);
  // The polls at 5, 10, 15, 20 and 25 seconds all got the same waiting load, which begins when the
  // first is through and completeUpTo is 7.
  expect(asked()).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(12_000);
  await vi.waitFor(() => expect(asked().slice(1)).toEqual([expect.objectContaining({ after_id: 7 })]));
});
