/** Keeps the open thread current: by pushes, and by asking while there are none to rely on. */
import { accountId } from '../kernel/account';
import { onReturn } from '../kernel/on-return';
import { probe } from '../kernel/probe';
import type { NewMessagePush } from '../messages/message-socket';
import { currentThread, isOpen, storeThread, type Thread } from '../messages/thread-state';
import { firstUnreadByPeer, loadMessages, markShownAsRead, showMessages } from './thread-load';

const POLL_MS = 5000;

let timer = 0;

export function stopMessagePolling(): void {
  clearInterval(timer);
}

export function startMessagePolling(): void {
  stopMessagePolling();
  if (!document.hidden) timer = window.setInterval(poll, POLL_MS);
}

function poll(): void {
  const thread = currentThread();
  if (!thread || !isOpen(thread)) return;
  // No push tells that the peer has read.
  if (!window.LmrMessageSocket!.isConnected() || !thread.isUpToDate || firstUnreadByPeer(thread))
    void loadMessages(thread);
  else void markShownAsRead(thread);
}

function catchUp(): void {
  const thread = currentThread();
  if (!thread || !isOpen(thread)) return;
  startMessagePolling();
  void loadMessages(thread);
}

function handleNewMessage(push: NewMessagePush): void {
  const { conversation_id: cid, message_id: id } = push;
  const thread = currentThread();
  // A thread without a conversation may be getting its first message.
  if (!thread || !isOpen(thread) || (thread.conversationId && thread.conversationId !== cid)) return;
  const isShown = id > 0 && thread.messages.some(message => message.id === id);
  if (!isShown) showPushed(thread, push);
  // The bubble doesn't wait for the storage.
  setTimeout(() => {
    probe('message.ws.thread', { reason: isShown ? 'skip-mine' : 'load', cid, mid: id, key: `c-${cid}` });
    if (isShown || thread.viewer !== accountId()) return;
    storeThread(thread);
    // The load also brings what an earlier push failed to tell, and marks it all as read.
    void loadMessages(thread);
  });
}

/** A push that tells all that a bubble needs spares the wait for the load. */
function showPushed(thread: Thread, push: NewMessagePush): void {
  const { message_id: id, sender_id, last_message: content, last_message_time: created_at } = push;
  const earlier = thread.messages.find(message => message.sender_id === thread.peer);
  if (!id || !content || sender_id !== thread.peer || !earlier || !thread.isUpToDate) return;
  const { receiver_id, avatar } = earlier;
  showMessages(thread, [{ id, sender_id, receiver_id, content, created_at, is_read: 0, avatar }]);
}

export function bindThreadUpdates(): void {
  window.LmrMessageSocket!.listen({ opened: catchUp, newMessage: handleNewMessage });
  onReturn(catchUp);
  document.addEventListener('visibilitychange', () => document.hidden && stopMessagePolling());
}
