/** Conversations and messages as the app uses them, made from whatever the server or the storage holds. */

import { rowsOf, textOf } from '../kernel/text/ragged';
import { parseTime } from '../kernel/text/relative-time';
import { wholeNumber } from '../kernel/text/whole-number';

export interface ConversationRow {
  conversation_id: number;
  /** The peer. */
  user_id: number;
  username: string;
  avatar: string;
  last_message: string;
  updated_at: string;
  self_unread_count: number;
  other_unread: number;
}

export interface PrivateMessage {
  /** 0 for a sent message whose id the server did not tell. */
  id: number;
  sender_id: number;
  receiver_id: number;
  content: string | null;
  created_at: string;
  is_read: 0 | 1;
  avatar: string;
}

export const timeOf = (time: string): number => parseTime(time)?.getTime() ?? 0;

/** How many messages the viewer and the peer have not read. */
function countsOf(row: Record<string, unknown>, viewer: number): [own: unknown, peer: unknown] {
  const { user1_id, user2_id, user1_unread_count: first, user2_unread_count: second } = row;
  if (!wholeNumber(user1_id) || !wholeNumber(user2_id) || first === undefined || second === undefined)
    return [row['self_unread_count'] ?? row['unread_count'], row['other_unread']];
  if (wholeNumber(user1_id) === viewer) return [first, second];
  return wholeNumber(user2_id) === viewer ? [second, first] : [0, row['unread_count']];
}

export function toRows(list: unknown, viewer: number): ConversationRow[] {
  return rowsOf(list)
    .map(row => {
      const [own, peer] = countsOf(row, viewer);
      return {
        // Old conversations are named by their two users, "3_12", and go by the first number.
        conversation_id: wholeNumber(row['conversation_id']),
        user_id: wholeNumber(row['user_id']),
        username: textOf(row['username']),
        avatar: textOf(row['avatar']),
        last_message: textOf(row['last_message']),
        updated_at: textOf(row['updated_at'] || row['last_message_time']),
        self_unread_count: wholeNumber(own),
        other_unread: wholeNumber(peer),
      };
    })
    .filter(row => row.conversation_id && row.user_id);
}

/** The newest first. A text that a changed row lacks stays as it was. */
export function mergeRows(known: ConversationRow[], changed: ConversationRow[]): ConversationRow[] {
  const byId = new Map(known.map(row => [row.conversation_id, row]));
  for (const row of changed) {
    const given = Object.fromEntries(Object.entries(row).filter(([, value]) => value !== ''));
    byId.set(row.conversation_id, { ...row, ...byId.get(row.conversation_id), ...given });
  }
  const rows = [...byId.values()];
  const times = new Map(rows.map(row => [row, timeOf(row.updated_at)]));
  return rows.sort((a, b) => times.get(b)! - times.get(a)! || a.conversation_id - b.conversation_id);
}

/** Only what the two have written to each other. */
export function toMessages(list: unknown, viewer: number, peer: number): PrivateMessage[] {
  return rowsOf(list)
    .map(
      ({ id, sender_id, receiver_id, content, created_at, is_read, avatar }): PrivateMessage => ({
        id: wholeNumber(id),
        sender_id: wholeNumber(sender_id),
        receiver_id: wholeNumber(receiver_id),
        content: content === null || content === undefined ? null : textOf(content),
        created_at: textOf(created_at),
        is_read: is_read === 0 || is_read === '0' ? 0 : 1,
        avatar: textOf(avatar),
      }),
    )
    .filter(
      ({ sender_id: from, receiver_id: to }) =>
        (from === viewer && to === peer) || (from === peer && to === viewer),
    );
}

export const greatestId = (messages: PrivateMessage[]) =>
  messages.reduce((greatest, { id }) => Math.max(greatest, id), 0);

/** Each message once, in the order of the ids: the phone's clock may be wrong. What was read stays read. */
export function mergeMessages(known: PrivateMessage[], incoming: PrivateMessage[]): PrivateMessage[] {
  const byId = new Map(known.filter(({ id }) => id).map(message => [message.id, message]));
  const withoutId = known.filter(({ id }) => !id);
  for (const message of incoming) {
    const old = byId.get(message.id);
    if (!old) {
      const twin = withoutId.findIndex(
        ({ sender_id, content }) => sender_id === message.sender_id && content === message.content,
      );
      if (twin >= 0) withoutId.splice(twin, 1);
    }
    if (!message.id) withoutId.push(message);
    else
      byId.set(message.id, {
        ...message,
        content: message.content ?? old?.content ?? null,
        created_at: message.created_at || (old?.created_at ?? ''),
        is_read: old?.is_read || message.is_read,
      });
  }
  return [...[...byId.values()].sort((a, b) => a.id - b.id), ...withoutId];
}
