/*
 * Runs the prefetch against a fake server with 440 rows, 400 of which are saved as threads
 * beforehand, and counts the writes of the stored record while the other 40 are fetched. Writes
 * made by the setup are taken off.
 */
import { expect, test, vi } from 'vitest';
import { setUser } from '../../test/become-user';
import { fakeServer } from '../../test/fake-server';
import { createFetchLane } from '../lanes/fetch-lane';
import { installNativeConfig } from '../native/native-config';
import { prefetchListed } from './conversation-prefetch';
import { cachedThreads, saveThreads } from './message-cache';
import { toRows } from './records';

const VIEWER = 5;
const TIME = '2026-01-02 03:04:05';
const STORED = 400;
const NEW = 40;

const messageOf = (peer: number) => ({ id: peer, sender_id: peer, receiver_id: VIEWER, created_at: TIME });

test('the record of hundreds of threads is not written anew for each that is fetched', async () => {
  setUser(VIEWER);
  installNativeConfig();
  window.LmrFetchLane = createFetchLane();
  fakeServer({
    'get-messages': ({ body }) => ({
      success: true,
      messages: [messageOf((body as { target_id: number }).target_id)],
    }),
  });
  const peers = Array.from({ length: STORED + NEW }, (_, at) => at + 100);
  const rows = toRows(
    peers.map(peer => ({ conversation_id: peer, user_id: peer, updated_at: TIME })),
    VIEWER,
  );
  const lacking = () => {
    const { find } = cachedThreads(VIEWER);
    return peers.filter(peer => !find(peer, peer));
  };
  const write = vi.spyOn(Storage.prototype, 'setItem');
  const writes = () => write.mock.calls.filter(([key]) => key.startsWith('messageCache')).length;

  // The first is there at once.
  prefetchListed(VIEWER, rows.slice(0, 1));
  // With nothing held yet, 1 × 20 is not below 0, so a batch of one is stored without waiting for
  // more.
  await expect.poll(lacking).not.toContain(100);
  const messages = (peer: number) => [{ ...messageOf(peer), content: '', is_read: 1 as const, avatar: '' }];
  // Each thread is complete up to a message as old as its row's last change, so the second run
  // passes it over.
  saveThreads(
    VIEWER,
    peers.slice(0, STORED).map(peer => ({
      viewer: VIEWER,
      peer,
      conversationId: peer,
      messages: messages(peer),
      completeUpTo: peer,
    })),
  );
  const before = writes();
  prefetchListed(VIEWER, rows);
  await expect.poll(lacking).toEqual([]);
  // With 400 held, a batch is stored at 20 threads and the rest when the queue has run out: about
  // two writes for the 40.
  expect(writes() - before).toBeLessThan(NEW / 10);
});
