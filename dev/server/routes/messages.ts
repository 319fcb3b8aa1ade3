/*
 * Lets two members write to each other and tells open clients of it. Requests find their
 * conversation through `find`, which searches the caller's own conversations first, so another
 * pair's id opens nothing. Sending checks the peer, the text and the peer's wishes, then stores
 * the letter and only then notifies. Unread counts are worked out from the letters for whichever
 * side is asked about.
 */
import { type Account, isAdmin } from '../accounts';
import { type Conversation, lastOf, unreadBy } from '../community/conversations';
import { type Exchange, Refusal } from '../exchange';
import type { Server } from '../server';

const LONGEST = 2000;

/** Private messages. Who writes and reads is known from the session alone. */
export function messageRoutes({ on, accounts, letters, notifications, relations }: Server): void {
  // Gives the side that isn't `me`. It also finds a letter's receiver when handed the sender.
  const peerOf = ({ between: [one, other] }: Conversation, me: number) => (one === me ? other : one);

  const unreadTotal = (me: number) => letters.of(me).reduce((total, one) => total + unreadBy(one, me), 0);

  // The card shows the peer, so it differs by reader, while `user1` and `user2` follow the stored
  // pair and are the same for both.
  const conversationRow = (conversation: Conversation, me: number) => {
    const [one, other] = conversation.between;
    const { text, time } = lastOf(conversation);
    return {
      conversation_id: conversation.id,
      ...accounts.card(peerOf(conversation, me)),
      last_message: text,
      last_message_time: time,
      updated_at: time,
      user1_id: one,
      user2_id: other,
      user1_unread_count: unreadBy(conversation, one),
      user2_unread_count: unreadBy(conversation, other),
    };
  };

  /** By its own id, else by the peer's. */
  const find = ({ body }: Exchange, { id }: Account) =>
    letters.of(id).find(conversation => conversation.id === body.number('conversation_id')) ??
    letters.between(id, body.number('target_id'));

  on.get('api/get-unread-messages.php', ({ user }) => ({
    success: true,
    unread_count: user ? unreadTotal(user.id) : 0,
  }));

  on.post('api/get-conversations.php', exchange => {
    const { id } = exchange.needUser();
    const since = exchange.body.text('since');
    // Times are compared as text, so `since` must have the stored format; an empty one lets all
    // through. Equality counts as changed: a conversation may be sent twice, but a change at that
    // very moment isn't missed.
    const changed = letters.of(id).filter(conversation => conversation.changed >= since);
    return { success: true, conversations: changed.map(conversation => conversationRow(conversation, id)) };
  });

  on.post('api/query-conversation.php', exchange => {
    const conversation = find(exchange, exchange.needUser());
    // 0 stands for no conversation yet, as in the answer of `get-messages`.
    return { success: true, conversation_id: conversation?.id ?? 0 };
  });

  on.post('api/get-messages.php', exchange => {
    const conversation = find(exchange, exchange.needUser());
    const after = exchange.body.number('after_id');
    // Only letters above `after_id` are sent, so a client can ask for what it lacks. Without a
    // conversation the list is empty, which is why `conversation!` below holds: rows exist only if
    // it does. Fetching doesn't mark anything as read.
    const newer = (conversation?.letters ?? []).filter(letter => letter.id > after);
    return {
      success: true,
      conversation_id: conversation?.id ?? 0,
      messages: newer.map(({ id, from, text, time, isRead }) => ({
        id,
        sender_id: from,
        receiver_id: peerOf(conversation!, from),
        content: text,
        created_at: time,
        is_read: isRead ? 1 : 0,
        avatar: accounts.card(from).avatar,
      })),
    };
  });

  on.post('api/send-message.php', exchange => {
    const me = exchange.needUser();
    const { body } = exchange;
    const peer = accounts.byId(body.number('receiver_id'));
    // Trimmed before the check, so blanks alone count as no text; longer messages are cut to 2000
    // characters, not refused.
    const text = body.text('content').trim().slice(0, LONGEST);
    // Compares account objects, not ids, and so relies on `byId` and `needUser` handing out the
    // same object.
    if (!peer || peer === me) throw new Refusal('请选择联系人后再发送消息');
    if (!text) throw new Refusal('请输入消息内容');
    // This and the next check come before `write`, so a refused message leaves no letter and no
    // notification.
    relations.needOpenEar(exchange, peer.id, '发送消息');
    if (peer.dmAllow === 'system' && !isAdmin(me)) throw new Refusal('对方仅接收系统消息');
    const { conversation, letter } = letters.write(me.id, peer.id, text);
    // Sent after the letter is stored, so the count includes it. It covers this conversation only.
    notifications.send(peer.id, {
      type: 'new_message',
      conversation_id: conversation.id,
      last_message: text,
      last_message_time: letter.time,
      unread_count: unreadBy(conversation, peer.id),
      message_id: letter.id,
      sender_id: me.id,
    });
    // A second frame without a number; the total over all conversations comes from
    // `get-unread-messages`.
    notifications.send(peer.id, { type: 'unread_count' });
    return { success: true, conversation_id: conversation.id, message_id: letter.id };
  });

  on.post('api/mark-messages-read.php', exchange => {
    const me = exchange.needUser();
    const conversation = find(exchange, me);
    if (!conversation) throw new Refusal('对话不存在');
    letters.markRead(conversation, me.id);
    // Goes to the reader's own id, not to the peer, so the sender isn't told here.
    notifications.send(me.id, { type: 'messages_read', conversation_id: conversation.id });
    return { success: true };
  });
}
