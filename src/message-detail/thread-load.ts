/** Brings a thread up to date. A failure never takes painted rows away. */
import { accountId } from '../kernel/account';
import { html, toElement } from '../kernel/html';
import { flag, probe } from '../kernel/probe';
import { paintFailure, paintLoading } from '../messages/list-states';
import { type Failure, fetchMessages } from '../messages/message-api';
import { peerMessagesRead, readConversation } from '../messages/read-marks';
import { greatestId, mergeMessages, type PrivateMessage } from '../messages/records';
import { currentThread, isOpen, storeThread, type Thread } from '../messages/thread-state';
import { content, renderOlder, updateMessages } from './message-rows';

const FAILURES: Record<Failure, string> = {
  timeout: '网络连接失败，请检查您的网络',
  network: '网络连接失败，请检查您的网络',
  status: '消息加载失败，请稍后重试',
  refused: '消息加载失败，请稍后重试',
  html: '服务器处理错误，请稍后重试',
  empty: '服务器返回空响应，请稍后重试',
  parse: '消息格式错误，请稍后重试',
};

export const firstUnreadByPeer = ({ messages, viewer }: Thread) =>
  messages.find(({ id, sender_id, is_read }) => id && sender_id === viewer && !is_read);

const NEAR_TOP_PX = 600;
const olderLoads = new WeakSet<Thread>();

/** The load that is under way, and the one that waits for it. */
const loads = new WeakMap<Thread, Promise<void>[]>();

/** Begins when the last one is through: only then it is known what is new, and a long answer has the network alone. */
export function loadMessages(thread: Thread): Promise<void> {
  const started = loads.get(thread) ?? [];
  if (started.length > 1) return started[1]!;
  const load = Promise.allSettled(started)
    .then(() => loadNew(thread))
    .finally(() => void started.shift());
  started.push(load);
  loads.set(thread, started);
  return load;
}

/** Asks for all that is new, and again for what the peer may have read meanwhile. */
async function loadNew(thread: Thread): Promise<void> {
  const afterId = Math.min(thread.completeUpTo, (firstUnreadByPeer(thread)?.id ?? Infinity) - 1);
  const { messages, conversationId, failure } = await fetchMessages(thread, afterId);
  if (failure) return fail(thread, failure);
  thread.isUpToDate = true;
  thread.conversationId ||= conversationId;
  thread.completeUpTo = Math.max(thread.completeUpTo, greatestId(messages));
  if (isOpen(thread)) addMessages(thread, messages);
  else thread.messages = mergeMessages(thread.messages, messages);
  // The peer may have signed in here meanwhile, with a row of the same conversation.
  if (thread.viewer === accountId() && !firstUnreadByPeer(thread)) peerMessagesRead(thread.conversationId);
}

/** Where the phone's own copy begins, the server is asked for the whole talk. */
async function loadOlder(thread: Thread, line: Element): Promise<void> {
  if (olderLoads.has(thread)) return;
  olderLoads.add(thread);
  const { messages, failure } = await fetchMessages(thread, 0);
  olderLoads.delete(thread);
  if (!isOpen(thread)) return;
  if (failure) {
    const again = toElement(html`<button class="loading-more" type="button">加载失败，点击重试</button>`);
    again.addEventListener('click', () => {
      again.replaceWith(line);
      void loadOlder(thread, line);
    });
    return line.replaceWith(again);
  }
  thread.isCut = false;
  thread.messages = mergeMessages(thread.messages, messages);
  renderOlder(thread);
}

/** Loads it as soon as its line comes into view. */
export function bindOlderMessages(): void {
  content().addEventListener(
    'scroll',
    () => {
      const [thread, line] = [currentThread(), content().querySelector('div.loading-more')];
      if (thread && line && content().scrollTop < NEAR_TOP_PX) void loadOlder(thread, line);
    },
    { passive: true },
  );
}

export function addMessages(thread: Thread, messages: PrivateMessage[]): void {
  showMessages(thread, messages);
  if (messages.length) storeThread(thread);
  void markShownAsRead(thread);
}

export function showMessages(thread: Thread, messages: PrivateMessage[]): void {
  thread.messages = mergeMessages(thread.messages, messages);
  updateMessages(thread);
}

export function paintWaiting(): void {
  paintLoading(content(), '正在加载消息...');
}

/** What arrives while the phone lies dark stays unread until the user is back. */
export async function markShownAsRead(thread: Thread): Promise<void> {
  const before = thread.readUpTo;
  const newest = greatestId(thread.messages.filter(({ sender_id }) => sender_id === thread.peer));
  if (newest <= before || !thread.conversationId || document.hidden) return;
  thread.readUpTo = newest;
  if (!(await readConversation(thread.conversationId))) thread.readUpTo = before;
}

function fail(thread: Thread, failure: Failure): void {
  thread.isUpToDate = false;
  if (!isOpen(thread)) return;
  const reason = failure === 'timeout' ? 'net-timeout' : 'net-fail';
  const hasRow = flag(thread.messages.length);
  probe('message.detail.load', { reason, key: reason, cid: String(thread.conversationId), hasRow });
  // The poll that fails again leaves the button under the finger alone.
  if (!content().querySelector('.loading-state')) return;
  paintFailure(content(), FAILURES[failure], () => {
    paintWaiting();
    void loadMessages(thread);
  });
}
