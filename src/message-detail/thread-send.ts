import { watchAccount } from '../kernel/account';
import { probe } from '../kernel/probe';
import { sentenceOf } from '../kernel/request/message-of';
import { wholeNumber } from '../kernel/text/whole-number';
import { toast } from '../kernel/toast';
import { rowOfPeer, updateConversationItem } from '../messages/conversation-list';
import { ask, type Outcome, queryConversation, refusalOf, succeeded } from '../messages/message-api';
import { mergeMessages, type PrivateMessage } from '../messages/records';
import { currentThread, pairOf, storeThread, type Thread } from '../messages/thread-state';
import { addMessages, loadMessages } from './thread-load';

/** Generous: a send that is given up may still arrive. */
const SEND_LIMIT_MS = 30_000;

/** A send that got no answer. The server may have it, and a second try would then deliver it twice. */
interface Doubt {
  content: string;
  /** The messages that were there before it. */
  knownIds: Set<number>;
}

const doubts = new Map<string, Doubt>();

/** True when the server has the message. Otherwise the user has read why not. */
export async function sendMessage(thread: Thread, content: string): Promise<boolean> {
  const { viewer, peer } = thread;
  const sameAccount = watchAccount();
  const pair = pairOf(thread);
  const earlier = doubts.get(pair);
  // Who sees the bubble and sends the text again means it.
  if (earlier?.content === content && !arrivedId(thread, earlier)) {
    await loadMessages(thread);
    if (!sameAccount()) return false;
    if (arrivedId(thread, earlier)) {
      doubts.delete(pair);
      return true;
    }
    if (!thread.isUpToDate) return tellFailure({ answer: {}, failure: 'network' });
  }
  doubts.delete(pair);

  const doubt = thread.isUpToDate && { content, knownIds: new Set(thread.messages.map(({ id }) => id)) };
  const outcome = await ask('api/send-message.php', {
    body: { conversation_id: thread.conversationId || null, sender_id: viewer, receiver_id: peer, content },
    limitMs: SEND_LIMIT_MS,
  });
  if (!sameAccount()) return succeeded(outcome);

  let id = wholeNumber(outcome.answer['message_id']);
  if (!succeeded(outcome)) {
    if (!doubt || 'success' in outcome.answer) return tellFailure(outcome);
    await loadMessages(thread);
    if (!sameAccount()) return false;
    id = arrivedId(thread, doubt);
    if (!id) {
      doubts.set(pair, doubt);
      return tellFailure(outcome);
    }
  }
  thread.conversationId =
    wholeNumber(outcome.answer['conversation_id']) ||
    thread.conversationId ||
    (await queryConversation(thread));
  if (!sameAccount()) return true;

  const created_at = new Date().toISOString();
  show(thread, { id, sender_id: viewer, receiver_id: peer, content, created_at, is_read: 0, avatar: '' });
  updateConversationItem(thread.conversationId, {
    last_message: content,
    updated_at: created_at,
    other_unread: (rowOfPeer(peer)?.other_unread ?? 0) + 1,
  });
  return true;
}

function arrivedId(thread: Thread, { content: text, knownIds }: Doubt): number {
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
    toast(sentenceOf(refusalOf(outcome), reason === 'api-fail' ? '发送失败，请重试' : '消息发送失败'));
    probe('message.composer.flash', { reason, key: reason, msg: refusalOf(outcome).slice(0, 80) });
  }
  return false;
}
