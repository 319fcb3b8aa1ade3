/*
 * Sends a text to the peer of a thread and adds its bubble once the server has confirmed it. Where
 * the server gave no clear answer, the message is looked for among the thread's own messages after
 * a fresh load, so posting and loading both work on the same list. The account is compared after
 * the waits, since a result must not be painted or told to somebody else.
 */
import { watchAccount } from '../kernel/account';
import { probe } from '../kernel/probe';
import { sentenceOf } from '../kernel/request/message-of';
import { type Before, sendOnce } from '../kernel/request/send-once';
import { wholeNumber } from '../kernel/text/whole-number';
import { toast } from '../kernel/toast';
import { rowOfPeer, updateConversationItem } from '../messages/conversation-list';
import { ask, type Outcome, queryConversation, refusalOf, succeeded } from '../messages/message-api';
import { greatestId, mergeMessages, type PrivateMessage, timeOf } from '../messages/records';
import { currentThread, storeThread, type Thread } from '../messages/thread-state';
import { addMessages, loadMessages } from './thread-load';

/** Generous: a send that is given up may still arrive. */
const SEND_LIMIT_MS = 30_000;
/** In a thread that has yet to load, yesterday's same text is told by its time, which may be that of another zone. */
const RECENT_MS = 6 * 3_600_000;

/** The server hasn't said yes or no. */
class NoAnswer extends Error {
  /**
   * Carries the outcome through the throw, so that sendMessage can still tell a timeout from a
   * garbled answer.
   */
  constructor(readonly outcome: Outcome) {
    super();
  }
}

/** True when the server has the message. Otherwise the user has read why not. */
export async function sendMessage(thread: Thread, content: string, writtenAt = 0): Promise<boolean> {
  const { viewer, peer } = thread;
  const sameAccount = watchAccount();
  const outcome = await deliver(thread, content, writtenAt).catch(
    (error: unknown): Outcome =>
      error instanceof NoAnswer ? error.outcome : { answer: {}, failure: 'network' },
  );
  // Under another account nothing is painted or told, but the caller still learns whether the
  // message went out.
  if (!sameAccount()) return succeeded(outcome);
  if (!succeeded(outcome)) return tellFailure(outcome);

  // The id in the answer comes first, then the one already known. Only when both are 0 is the
  // server asked, and that wait is why the account is compared again.
  thread.conversationId =
    wholeNumber(outcome.answer['conversation_id']) ||
    thread.conversationId ||
    (await queryConversation(thread));
  if (!sameAccount()) return true;

  const id = wholeNumber(outcome.answer['message_id']);
  const created_at = new Date().toISOString();
  show(thread, { id, sender_id: viewer, receiver_id: peer, content, created_at, is_read: 0, avatar: '' });
  // A row with 2 messages unread by the peer goes to 3. Without a row the count starts from 0 and
  // gives 1.
  updateConversationItem(thread.conversationId, {
    last_message: content,
    updated_at: created_at,
    other_unread: (rowOfPeer(peer)?.other_unread ?? 0) + 1,
  });
  return true;
}

function deliver(thread: Thread, content: string, writtenAt: number): Promise<Outcome> {
  const { viewer, peer } = thread;
  // Taken before the send. If the newest id is 40, only a message from 41 on can be this one, so
  // the same text sent earlier doesn't count. In a thread not yet loaded newest may be 0, hence
  // the added test of the time.
  const known = { newest: greatestId(thread.messages), isWhole: thread.isUpToDate };
  const arrived = ({ known: { newest, isWhole }, at }: Before<typeof known>) =>
    thread.messages.find(
      ({ id, sender_id, content: text, created_at }) =>
        id > newest &&
        sender_id === viewer &&
        text === content &&
        (isWhole || timeOf(created_at) > at - RECENT_MS),
    );
  return sendOnce({
    what: ['message', peer, content],
    known,
    async post() {
      const body = {
        conversation_id: thread.conversationId || null,
        sender_id: viewer,
        receiver_id: peer,
        content,
      };
      const outcome = await ask('api/send-message.php', { body, limitMs: SEND_LIMIT_MS });
      // An answer with success set to false is a clear no and is returned. One without the field
      // leaves it open whether the message arrived.
      if (!('success' in outcome.answer)) throw new NoAnswer(outcome);
      return outcome;
    },
    async find(before) {
      // Even with another load under way, the one returned here asks the server after this call,
      // so its answer can include the doubtful message.
      await loadMessages(thread);
      // After a failed load, a message missing from the list proves nothing, so this must not end
      // as null.
      if (!thread.isUpToDate) throw new NoAnswer({ answer: {}, failure: 'network' });
      const message = arrived(before);
      return message ? { answer: { success: true, message_id: message.id } } : null;
    },
    writtenAt,
    isSeen: before => arrived(before) !== undefined,
  });
}

/** The user may be in another thread by now, or have opened this one anew. */
function show(sentIn: Thread, message: PrivateMessage): void {
  const open = currentThread();
  const thread = open?.peer === sentIn.peer ? open : sentIn;
  thread.conversationId ||= sentIn.conversationId;
  // A load may have brought it already, with the server's own time.
  const lacking = message.id && thread.messages.some(({ id }) => id === message.id) ? [] : [message];
  if (thread === open) return addMessages(thread, lacking);
  // A thread that isn't on the page gets the message in its list and in the storage, without any
  // painting.
  thread.messages = mergeMessages(thread.messages, lacking);
  storeThread(thread);
}

function tellFailure(outcome: Outcome): false {
  const { failure, answer } = outcome;
  // An HTML page gives api-html, an answer with success false gives api-fail, and an empty answer
  // gives api-parse.
  const reason = failure === 'html' ? 'api-html' : 'success' in answer ? 'api-fail' : 'api-parse';
  if (failure === 'network' || failure === 'timeout') toast('网络错误，请检查您的网络连接');
  else {
    toast(sentenceOf(refusalOf(outcome), reason === 'api-fail' ? '发送失败，请重试' : '消息发送失败'));
    probe('message.composer.flash', { reason, key: reason, msg: refusalOf(outcome).slice(0, 80) });
  }
  return false;
}
