/** Each user's conversations and threads on the phone. Every call names the user whose they are. */

import { isPlainObject } from '../kernel/is-plain-object';
import { readJson, writeJson } from '../kernel/storage/storage';
import { rowsOf, textOf } from '../kernel/text/ragged';
import { wholeNumber } from '../kernel/text/whole-number';
import type { ThreadKey } from './message-api';
import { type ConversationRow, mergeMessages, type PrivateMessage, toMessages, toRows } from './records';

interface CachedConversation {
  conversationId: number;
  targetUserId: number;
  targetUsername: string | null;
  targetAvatar: string | null;
  messages: PrivateMessage[];
  /** Up to this id the server has told every message. Later ones were sent or pushed, and may have gaps. */
  completeUpTo: number;
  /** The phone keeps the newest only, and there may be older ones. */
  isCut: boolean;
  lastUpdateTime: number;
}

export interface CachedList {
  rows: ConversationRow[];
  /** The newest time that the server has told in a list. Row patches don't move it. */
  since: string;
}

interface MessageCache {
  conversations: Record<string, unknown>;
  list?: Record<string, unknown>;
}

const CACHE_VERSION = '1.0';
const MAX_CACHE_AGE = 30 * 24 * 3_600_000;
const MAX_CACHED_MESSAGES = 500;
/** Characters of one user's record. The storage holds some five million, for the whole app. */
const BUDGET = 1_000_000;
const MOST_ROWS = 1000;

const storageKey = (user: number) => `messageCache_v1_${user}`;
const threadKey = (conversationId: number) => `conversation_${conversationId}`;

export function getCachedConversationList(user: number): CachedList {
  const { list } = getCache(user);
  const rows = toRows(list?.['rows'], user);
  return { rows, since: rows.length ? textOf(list?.['since']) : '' };
}

export function saveConversationList(user: number, { rows, since }: CachedList): void {
  // With rows left out, the next start has to ask for all.
  const isWhole = rows.length <= MOST_ROWS;
  const list = { rows: rows.slice(0, MOST_ROWS), since: isWhole ? since : '', lastSync: Date.now() };
  saveCache({ ...getCache(user), list }, user);
}

/** Reads the storage once, for any number of lookups: by conversation, else the peer's newest thread. */
export function cachedThreads(user: number) {
  const { conversations } = getCache(user);
  const peerOf = (thread: Record<string, unknown>) => wholeNumber(thread['targetUserId']);
  const oldestFirst = rowsOf(Object.values(conversations)).sort((a, b) => usedAt(a) - usedAt(b));
  const newest = new Map(oldestFirst.map(thread => [peerOf(thread), thread]));
  const find = (conversationId: number, peer: number): CachedConversation | null => {
    const [named] = rowsOf([conversations[threadKey(conversationId)]]);
    const stored = named && peerOf(named) === peer ? named : newest.get(peer);
    return stored ? toThread(stored, user) : null;
  };
  return { find, count: oldestFirst.length };
}

export const resolveCachedMessages = ({ viewer, peer, conversationId }: ThreadKey) =>
  cachedThreads(viewer).find(conversationId, peer);

interface GivenThread {
  messages: PrivateMessage[];
  completeUpTo: number;
  name?: string;
  avatar?: string;
  /** When the user last had to do with it; now, unless told. */
  usedAt?: number;
}

export type ThreadToKeep = ThreadKey & GivenThread;

/** Adds to what is stored. False when the thread was not kept. */
export const saveMessagesToCache = (key: ThreadKey, given: GivenThread): boolean =>
  saveThreads(key.viewer, [{ ...key, ...given }]).length === 0;

/** However little is added, the whole record is written. Gives those that were not kept. */
export function saveThreads(viewer: number, threads: ThreadToKeep[]): ThreadToKeep[] {
  const known = threads.filter(({ conversationId, messages }) => conversationId && messages.length);
  if (!known.length) return threads;
  const cache = getCache(viewer);
  for (const thread of known) {
    const key = threadKey(thread.conversationId);
    cache.conversations[key] = addTo(cache.conversations[key], thread);
  }
  const kept = saveCache(cache, viewer);
  return threads.filter(({ conversationId }) => !(threadKey(conversationId) in kept));
}

function addTo(stored: unknown, given: ThreadToKeep): object {
  const old = isPlainObject(stored) ? toThread(stored, given.viewer) : null;
  // Who saves a whole thread knows best which of its messages still lack an id.
  const known = old?.messages.filter(({ id }) => id) ?? [];
  const messages = [
    ...mergeMessages(
      known,
      given.messages.filter(({ id }) => id),
    ),
    ...given.messages.filter(({ id }) => !id),
  ];
  return {
    conversationId: given.conversationId,
    targetUserId: given.peer,
    targetUsername: given.name || old?.targetUsername || null,
    targetAvatar: given.avatar || old?.targetAvatar || null,
    messages: messages.slice(-MAX_CACHED_MESSAGES),
    completeUpTo: Math.max(given.completeUpTo, old?.completeUpTo ?? 0),
    lastUpdateTime: Math.max(given.usedAt ?? Date.now(), old?.lastUpdateTime ?? 0),
    version: 1,
    lastNewMessageCount: messages.length - known.length,
  };
}

function toThread(stored: Record<string, unknown>, user: number): CachedConversation | null {
  const targetUserId = wholeNumber(stored['targetUserId']);
  const messages = toMessages(stored['messages'], user, targetUserId);
  if (!messages.length) return null;
  return {
    conversationId: wholeNumber(stored['conversationId']),
    targetUserId,
    targetUsername: textOf(stored['targetUsername']) || null,
    targetAvatar: textOf(stored['targetAvatar']) || null,
    messages,
    completeUpTo: wholeNumber(stored['completeUpTo']),
    isCut: messages.length >= MAX_CACHED_MESSAGES,
    lastUpdateTime: wholeNumber(stored['lastUpdateTime']),
  };
}

function getCache(user: number): MessageCache {
  const isCurrent = (value: unknown) => isPlainObject(value) && value['cacheVersion'] === CACHE_VERSION;
  const { conversations, list } = readJson<Record<string, unknown>>(storageKey(user), {}, isCurrent);
  return {
    conversations: isPlainObject(conversations) ? conversations : {},
    list: isPlainObject(list) ? list : undefined,
  };
}

const usedAt = (thread: unknown) => (isPlainObject(thread) ? wholeNumber(thread['lastUpdateTime']) : 0);

/** Gives the threads that were kept: those used last, as far as the budget goes. */
function saveCache({ conversations, list }: MessageCache, user: number): Record<string, unknown> {
  const head = { userId: user, cacheVersion: CACHE_VERSION, lastSyncTime: Date.now() };
  const write = (kept: object) => writeJson(storageKey(user), { ...head, conversations: kept, list });
  let room = BUDGET - JSON.stringify(list ?? {}).length;
  const entries = Object.entries(conversations)
    .sort(([, a], [, b]) => usedAt(b) - usedAt(a))
    .filter(([, thread]) => {
      const { length } = JSON.stringify(thread);
      if (length > room) return false;
      room -= length;
      return true;
    });
  const kept = Object.fromEntries(entries);
  if (write(kept)) return kept;
  // The storage is full: threads that nobody has looked at for a month make room.
  const inUse = Object.fromEntries(
    entries.filter(([, thread]) => Date.now() - usedAt(thread) <= MAX_CACHE_AGE),
  );
  return write(inUse) ? inUse : {};
}
