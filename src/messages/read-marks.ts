/** What has been read: the mark on the server, the dots of notifications, and the phone's own tally. */
import { accountId, watchAccount } from '../kernel/account';
import { neededElement } from '../kernel/element';
import { isPlainObject } from '../kernel/is-plain-object';
import { probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import { readJson, readText, removeStored, writeJson, writeText } from '../kernel/storage/storage';
import { wholeNumber } from '../kernel/text/whole-number';
import { ask, refusalOf, succeeded } from './message-api';
import { tellOtherPages } from './other-pages';
import type { ConversationRow } from './records';

export type NotificationKind = 'comment' | 'like';

const READ_COUNTS_CACHE_VERSION = '2.0';
const LEGACY_KEYS = ['comment_rows_affected', 'like_rows_affected'];

/** The conversations, which ask this module in their turn. */
interface Rows {
  rowOf(conversationId: number): ConversationRow | undefined;
  updateConversationItem(conversationId: number, patch: Partial<ConversationRow>): void;
  /** For the server something is otherwise than the rows say: the next load asks for all. */
  distrustRows(): void;
}

const latestCounts = createLatest();
let rows: Rows;

export function tellOfReading(given: Rows): void {
  rows = given;
}

export const refreshUnreadCount = () => window.LmrSocialMessage!.pollUnread();

export async function markAsRead(conversationId: number): Promise<boolean> {
  if (!accountId()) return false;
  const body = { conversation_id: conversationId };
  const isMarked = succeeded(await ask('api/mark-messages-read.php', { body }));
  if (isMarked) {
    tellOtherPages('messageReadUpdated');
    void refreshUnreadCount();
  }
  return isMarked;
}

/** Takes the dot away at once, then tells the server. */
export async function readConversation(conversationId: number): Promise<boolean> {
  const sameAccount = watchAccount();
  ownMessagesRead(conversationId);
  const isMarked = await markAsRead(conversationId);
  if (!isMarked && sameAccount()) rows.distrustRows();
  return isMarked && sameAccount();
}

/** The viewer has read them, here or on another phone. */
export function ownMessagesRead(conversationId: number): void {
  const count = rows.rowOf(conversationId)?.self_unread_count;
  if (!count) return;
  setConversationRead(accountId(), conversationId, true);
  countReadMessages(accountId(), count);
  rows.updateConversationItem(conversationId, { self_unread_count: 0 });
  probe('message.list.self-dot', { reason: 'cleared', n: count, key: conversationId });
}

/** No list of the server's tells it, only the thread. */
export function peerMessagesRead(conversationId: number): void {
  if (rows.rowOf(conversationId)?.other_unread)
    rows.updateConversationItem(conversationId, { other_unread: 0 });
}

export const hasNotificationDot = (kind: NotificationKind) => !neededElement(`${kind}Badge`).hidden;

export function setNotificationDot(kind: NotificationKind, count: number): void {
  const dot = neededElement(`${kind}Badge`);
  dot.hidden = count <= 0;
  dot.classList.toggle('show', count > 0);
}

export async function loadNotificationCounts(): Promise<void> {
  const [sameAccount, isLatest] = [watchAccount(), latestCounts.begin()];
  if (!accountId()) return;
  const outcome = await ask('api/get-notification-counts.php');
  if (!isLatest() || !sameAccount()) return;
  const key = 'ml-notif';
  if (!succeeded(outcome)) return probe('message-list.notif', { reason: refusalOf(outcome) || 'fail', key });
  const commentN = wholeNumber(outcome.answer['comment_count']);
  const likeN = wholeNumber(outcome.answer['like_count']);
  setNotificationDot('comment', commentN);
  setNotificationDot('like', likeN);
  probe('message-list.notif', { reason: commentN + likeN > 0 ? 'dot' : 'none', commentN, likeN, key });
  void refreshUnreadCount();
}

/** Keeps the set of conversations that were read on this phone. It hides no dot: the server decides. */
export function setConversationRead(user: number, conversationId: number, isRead: boolean): void {
  const key = `read_conversations_${user}`;
  const id = String(conversationId);
  const ids = readJson<unknown[]>(key, [], Array.isArray);
  if (ids.includes(id) !== isRead) writeJson(key, isRead ? [...ids, id] : ids.filter(other => other !== id));
}

function countReadMessages(user: number, count: number): void {
  const [key, versionKey] = [`read_counts_${user}`, `read_counts_version_${user}`];
  if (readText(versionKey) !== READ_COUNTS_CACHE_VERSION) {
    for (const old of [key, ...LEGACY_KEYS]) removeStored(old);
    writeText(versionKey, READ_COUNTS_CACHE_VERSION);
  }
  const counts = readJson(key, { messages: 0, comments: 0, likes: 0 }, isPlainObject);
  writeJson(key, { ...counts, messages: wholeNumber(counts.messages) + count });
  tellOtherPages('messageBadgeUpdated');
}
