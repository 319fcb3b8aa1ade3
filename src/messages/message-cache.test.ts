/*
 * Puts raw rows through cleaning and merging, and saves one user's threads to localStorage to find
 * them again. Cases about the record save and look up through the cache's own functions, or write
 * the JSON under messageCache_v1_5 by hand where the stored state itself matters. The clock and
 * the storage are mocked where age or a failed write decides what is kept.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import {
  cachedThreads,
  getCachedConversationList,
  resolveCachedMessages,
  saveMessagesToCache,
} from './message-cache';
import { mergeMessages, type PrivateMessage, toMessages, toRows } from './records';

/**
 * Viewer and peer match the sender 5 and receiver 9 of message(), since reading back drops
 * messages that aren't between these two.
 */
const KEY = { viewer: 5, peer: 9, conversationId: 12 };

const message = (id: number, more: Partial<PrivateMessage> = {}): PrivateMessage => ({
  id,
  sender_id: 5,
  receiver_id: 9,
  content: `第${id}条`,
  created_at: '',
  is_read: 0,
  avatar: '',
  ...more,
});

test('ragged rows cost themselves only, and each party gets its own count', () => {
  // Viewer 9 is user2 here, so their own count is 4 and the other party's is 2.
  const parties = { user1_id: '5', user2_id: 9, user1_unread_count: '2', user2_unread_count: 4 };
  const rows = [null, { user_id: 3 }, { conversation_id: '3_12', user_id: '5', username: null, ...parties }];
  expect(toRows(rows, 9)).toMatchObject([
    { conversation_id: 3, user_id: 5, username: '', self_unread_count: 4, other_unread: 2 },
  ]);
  const messages = [7, { id: '1', sender_id: '9', receiver_id: '5' }, message(2, { receiver_id: 8 })];
  expect(toMessages(messages, 5, 9)).toMatchObject([{ id: 1, content: null }]);
});

test('a message sent without an id gives way to the copy of the server, and what was read stays read', () => {
  // Id 0 marks a message without an id. The server's copy with the same content takes its place as
  // id 2, and the is_read of 1 outlives the incoming 0.
  const known = [message(1, { is_read: 1 }), message(0, { content: '好' })];
  expect(mergeMessages(known, [message(2, { content: '好' }), message(1)])).toMatchObject([
    { id: 1, is_read: 1 },
    { id: 2, content: '好' },
  ]);
});

test('a thread keeps its newest 500 messages, for its user alone, and is found by its peer', () => {
  const messages = Array.from({ length: 503 }, (_, at) => message(at + 1));
  saveMessagesToCache(KEY, { messages, completeUpTo: 503 });
  // Nothing is stored under conversation_0, so the lookup falls back to the newest thread with
  // peer 9.
  const found = resolveCachedMessages({ ...KEY, conversationId: 0 })!;
  expect([found.messages.length, found.messages[0]!.id]).toEqual([500, 4]);
  expect(resolveCachedMessages({ ...KEY, viewer: 6 })).toBeNull();
  expect(resolveCachedMessages({ ...KEY, peer: 8 })).toBeNull();
});

test('hundreds of stored threads are looked up without a stop', () => {
  const numbers = Array.from({ length: 800 }, (_, at) => at + 1);
  const threads = numbers.map(id => {
    const messages = [message(id, { receiver_id: id })];
    return [`conversation_${id}`, { conversationId: id, targetUserId: id, messages, lastUpdateTime: id }];
  });
  const record = { cacheVersion: '1.0', conversations: Object.fromEntries(threads) };
  localStorage.setItem('messageCache_v1_5', JSON.stringify(record));
  const lookUp = () => {
    const start = performance.now();
    // One parse serves all 800 lookups. Calling resolveCachedMessages for each id would parse the
    // whole record 800 times.
    const { find } = cachedThreads(5);
    expect(numbers.filter(id => find(id, id)?.conversationId !== id)).toEqual([]);
    return performance.now() - start;
  };
  // The best of several rounds, for a busy machine.
  expect(Math.min(...Array.from({ length: 5 }, lookUp))).toBeLessThan(100);
});

test.each(['{', '7', '{"cacheVersion":"1.0","conversations":{"a":null},"list":{"rows":3}}'])(
  'the damaged record %s counts as none',
  stored => {
    localStorage.setItem('messageCache_v1_5', stored);
    expect(getCachedConversationList(5).rows).toEqual([]);
    expect(saveMessagesToCache(KEY, { messages: [message(1)], completeUpTo: 1 })).toBe(true);
  },
);

test('in a full storage idle threads make room', () => {
  // The idle thread gets a lastUpdateTime of 1, far more than thirty days before the real clock
  // that is back for the second save.
  const now = vi.spyOn(Date, 'now').mockReturnValue(1);
  const idle = { ...KEY, peer: 8, conversationId: 11 };
  saveMessagesToCache(idle, { messages: [message(1, { receiver_id: 8 })], completeUpTo: 1 });
  now.mockRestore();
  // Fails once: the first write throws, and the second, without the idle thread, reaches the real
  // setItem.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  onTestFinished(() => full.mockRestore());
  expect(saveMessagesToCache(KEY, { messages: [message(2)], completeUpTo: 2 })).toBe(true);
  expect(resolveCachedMessages(idle)).toBeNull();
});

test('the record leaves room for the rest of the app, and loses what was used longest ago', () => {
  const threadWith = (peer: number, usedAt?: number) => {
    // 500 messages of 500 characters make over 250,000 for each thread, so three fit into the
    // budget of 1,000,000 and a fourth doesn't.
    const content = '字'.repeat(500);
    const messages = Array.from({ length: 500 }, (_, at) => message(at + 1, { receiver_id: peer, content }));
    return saveMessagesToCache(
      { viewer: 5, peer, conversationId: peer },
      { messages, completeUpTo: 500, usedAt },
    );
  };
  const isKept = (peer: number) => resolveCachedMessages({ viewer: 5, peer, conversationId: peer }) !== null;
  expect([4, 3, 2, 1].map(usedAt => threadWith(usedAt, usedAt))).toEqual([true, true, true, false]);
  // Saved without a time, so it counts as used now and goes first. Then 4 and 3 still fit, and 2
  // falls out.
  expect(threadWith(9)).toBe(true);
  expect([4, 3, 2, 1, 9].map(isKept)).toEqual([true, true, false, false, true]);
  expect(localStorage.getItem('messageCache_v1_5')!.length).toBeLessThan(1.1e6);
});
