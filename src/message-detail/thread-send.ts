import { probe } from '../kernel/probe';
import { toast } from '../kernel/toast';
import { wholeNumber } from '../kernel/whole-number';
import { rowOfPeer, updateConversationItem } from '../messages/conversation-list';
import { ask, type Outcome, queryConversation, refusalOf, viewerId } from '../messages/message-api';
import { mergeMessages, type PrivateMessage } from '../messages/records';
import { addMessages, loadMessages } from './thread-load';
import { currentThread, storeThread, type Thread } from './thread-state';

/** Generous: a send that is given up may still arrive. */
const SEND_LIMIT_MS = 30_000;

/** True when the server has the message. Otherwise the user has read why not. */
export async function sendMessage(thread: Thread, content: string): Promise<boolean> {
  const { viewer, peer } = thread;
  const knownIds = thread.isUpToDate ? new Set(thread.messages.map(({ id }) => id)) : null;
  const outcome = await ask('api/send-message.php', {
    body: { conversation_id: thread.conversationId || null, sender_id: viewer, receiver_id: peer, content },
    limitMs: SEND_LIMIT_MS,
  });
  if (viewerId() !== viewer) return false;

  let id = wholeNumber(outcome.answer['message_id']);
  if (!outcome.answer['success']) {
    id = knownIds && !('success' in outcome.answer) ? await findArrived(thread, content, knownIds) : 0;
    if (viewerId() !== viewer) return false;
    if (!id) return tellFailure(outcome);
  }
  thread.conversationId =
    wholeNumber(outcome.answer['conversation_id']) ||
    thread.conversationId ||
    (await queryConversation(thread));
  if (viewerId() !== viewer) return false;

  const created_at = new Date().toISOString();
  show(thread, { id, sender_id: viewer, receiver_id: peer, content, created_at, is_read: 0, avatar: '' });
  updateConversationItem(thread.conversationId, {
    last_message: content,
    updated_at: created_at,
    other_unread: (rowOfPeer(peer)?.other_unread ?? 0) + 1,
  });
  return true;
}

/** Only the answer may have been lost, and then a second try would deliver the text twice. */
async function findArrived(thread: Thread, text: string, knownIds: Set<number>): Promise<number> {
  await loadMessages(thread);
  const arrived = thread.messages.find(
    ({ id, sender_id, content }) => !knownIds.has(id) && sender_id === thread.viewer && content === text,
  );
  return arrived?.id ?? 0;
}

/** The user may be in another thread by now, or have opened this one anew. */
function show(sentIn: Thread, message: PrivateMessage): void {
  const open = currentThread();
  const thread = open?.peer === sentIn.peer ? open : sentIn;
  thread.conversationId ||= sentIn.conversationId;
  // A load may have brought it already, with the server's own time.
  const lacking = message.id && thread.messages.some(({ id }) => id === message.id) ? [] : [message];
  if (thread === open) return addMessages(thread, lacking);
  thread.messages = mergeMessages(thread.messages, lacking);
  storeThread(thread);
}

function tellFailure(outcome: Outcome): false {
  const { failure, answer } = outcome;
  const reason = failure === 'html' ? 'api-html' : 'success' in answer ? 'api-fail' : 'api-parse';
  if (failure === 'network' || failure === 'timeout') toast('网络错误，请检查您的网络连接');
  else {
    toast(refusalOf(outcome) || (reason === 'api-fail' ? '发送失败，请重试' : '消息发送失败'));
    probe('message.composer.flash', { reason, key: reason, msg: refusalOf(outcome).slice(0, 80) });
  }
  return false;
}
