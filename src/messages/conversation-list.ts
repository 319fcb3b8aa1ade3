/** The conversations: painted from the phone at once, then brought up to date by the server and its pushes. */
import { accountId, watchAccount } from '../kernel/account';
import { neededElement } from '../kernel/element';
import { onReturn } from '../kernel/on-return';
import { onAccountChange } from '../kernel/page-events';
import { flag, probe } from '../kernel/probe';
import { wholeNumber } from '../kernel/text/whole-number';
import { toast } from '../kernel/toast';
import { whenIdle } from '../kernel/when-idle';
import { avatarSources, mendBrokenAvatars } from './avatar-cache';
import { prefetchListed, prefetchPushed } from './conversation-prefetch';
import { renewConversations } from './conversation-rows';
import { paintEmpty, paintFailure, paintLoading } from './list-states';
import { ask, checkUserLogin } from './message-api';
import { type CachedList, getCachedConversationList, saveConversationList } from './message-cache';
import type { NewMessagePush } from './message-socket';
import { hearOtherPages } from './other-pages';
import {
  loadNotificationCounts,
  markAsRead,
  ownMessagesRead,
  readConversation,
  refreshUnreadCount,
  setConversationRead,
  setNotificationDot,
  tellOfReading,
} from './read-marks';
import { type ConversationRow, mergeRows, toRows } from './records';
import { currentThread } from './thread-state';

export interface MessageListModule {
  /** Shows the list from its top, or to who comes back as it was left. */
  init(comesBack?: boolean): void;
  /** Asks for what has changed; with `full`, for all. */
  loadMessageList(options?: { full?: boolean }): Promise<void>;
  markAsRead(conversationId: number): Promise<boolean>;
  refreshUnreadCount(): Promise<void>;
  loadNotificationCounts(): Promise<void>;
}

declare global {
  interface Window {
    MessageListModule?: MessageListModule;
  }
}

/** One user's list. Another account gets another record, and answers for the old one are dropped. */
interface List extends CachedList {
  owner: number;
  /** The server has answered, so no rows means no conversations. */
  isLoaded?: boolean;
  loading?: AbortController;
}

const LOAD_LIMIT_MS = 10_000;
const LONG_PRESS_MS = 800;
/** A mouse that lets go further away has changed its mind. */
const TAP_WITHIN_PX = 15;
/** The slide of the page goes first. */
const IDLE_LIMIT_MS = 500;

let held: List | undefined;
/** Who comes back from a thread goes on at its row. */
let lastFocused: HTMLElement | undefined;
let wasOpened = false;

const host = () => neededElement('messageList');
const isInFront = () => document.body.classList.contains('show-message-list');
const rowOf = (conversationId: number) => list().rows.find(row => row.conversation_id === conversationId);

function list(): List {
  const owner = accountId();
  if (held?.owner === owner) return held;
  held?.loading?.abort();
  held = { owner, ...getCachedConversationList(owner) };
  host().replaceChildren();
  setNotificationDot('comment', 0);
  setNotificationDot('like', 0);
  return held;
}

export const rowOfPeer = (peer: number) => list().rows.find(row => row.user_id === peer);

function renderMessageList(): void {
  if (!wasOpened) return;
  const { owner, isLoaded, rows } = list();
  if (rows.length) {
    if (!renewConversations(host(), rows, avatarSources(owner)))
      void whenIdle(IDLE_LIMIT_MS, 0).then(renderMessageList);
  } else if (isLoaded) paintEmpty(host(), '暂无消息', '📬');
  else paintLoading(host(), '正在加载消息...');
}

async function loadMessageList({ full = false } = {}): Promise<void> {
  const mine = list();
  if (!mine.owner) return;
  mine.loading?.abort();
  mine.loading = new AbortController();
  const { signal } = mine.loading;
  const { answer, failure } = await ask('api/get-conversations.php', {
    body: { user_id: mine.owner, since: full ? '' : mine.since },
    limitMs: LOAD_LIMIT_MS,
    signal,
  });
  if (signal.aborted || mine !== list()) return;
  mine.loading = undefined;
  if (failure || !Array.isArray(answer['conversations'])) return showFailure(mine);

  const changed = toRows(answer['conversations'], mine.owner);
  for (const row of changed) {
    if (row.updated_at > mine.since) mine.since = row.updated_at;
    if (row.self_unread_count) setConversationRead(mine.owner, row.conversation_id, false);
  }
  mine.rows = mergeRows(mine.rows, changed);
  mine.isLoaded = true;
  if (changed.length) saveConversationList(mine.owner, mine);
  renderMessageList();
  prefetchListed(mine.owner, mine.rows);
  const n = mine.rows.length;
  probe('messages.list.load', { reason: n ? 'ok' : 'empty', n, empty: flag(!n), key: 'list' });
  const [uid, inc] = [mine.owner, changed.length];
  probe('message.list.disk', { reason: inc ? 'merge' : 'keep', n, inc, uid, key: `disk-${uid}` });
}

function showFailure({ rows }: List): void {
  if (rows.length) return;
  probe('messages.list.load', { reason: 'http', n: 0, empty: 1, key: 'list' });
  if (!wasOpened) return;
  paintFailure(host(), '消息加载失败，请稍后重试', () => {
    paintLoading(host(), '正在加载消息...');
    void loadMessageList();
  });
}

/** Changes one row. One that isn't there is asked for. */
export function updateConversationItem(conversationId: number, patch: Partial<ConversationRow>): void {
  const mine = list();
  const old = rowOf(conversationId);
  // An answer that is under way may be older than the patch.
  if (!old || mine.loading) void loadMessageList();
  if (!old) return;
  mine.rows = mergeRows(mine.rows, [{ ...old, ...patch }]);
  saveConversationList(mine.owner, mine);
  if (patch.self_unread_count) setConversationRead(mine.owner, conversationId, false);
  renderMessageList();
}

function distrustRows(): void {
  const mine = list();
  // Only a whole list brings the server's counts back, also after a restart.
  mine.since = '';
  saveConversationList(mine.owner, mine);
  if (mine.loading) void loadMessageList();
}

function onPush(push: NewMessagePush): void {
  const { conversation_id: cid, last_message, last_message_time, unread_count } = push;
  const isBeingRead = currentThread()?.conversationId === cid && !document.hidden;
  updateConversationItem(cid, {
    last_message,
    updated_at: last_message_time,
    self_unread_count: isBeingRead ? 0 : unread_count,
  });
  const row = rowOf(cid);
  if (row && unread_count > 0) prefetchPushed(list().owner, row);
  probe('message.ws.list', { reason: 'list', cid, n: unread_count, key: `c-${cid}` });
}

function rowAt({ target }: Event): ConversationRow | undefined {
  const item = (target as Element).closest<HTMLElement>('.message-item');
  return rowOf(wholeNumber(item?.dataset['conversationId']));
}

function bindRows(): void {
  let timer = 0;
  /** What the finger has come down on, whatever row lies there when it lifts. */
  let pressed: ConversationRow | undefined;
  let place = new DOMPoint();
  const distanceTo = ({ clientX, clientY }: MouseEvent) => Math.hypot(clientX - place.x, clientY - place.y);

  const mark = async (conversationId: number) => {
    pressed = undefined;
    if (await readConversation(conversationId)) toast('已标记为已读');
    // Brings the dot back.
    else void loadMessageList();
  };
  const onTouch = (event: Event) => {
    clearTimeout(timer);
    const row = event.type === 'touchstart' ? rowAt(event) : undefined;
    if (row?.self_unread_count) timer = window.setTimeout(() => mark(row.conversation_id), LONG_PRESS_MS);
  };
  for (const type of ['touchstart', 'touchmove', 'touchend', 'touchcancel'])
    host().addEventListener(type, onTouch, { passive: true });

  host().addEventListener('pointerdown', event => {
    pressed = rowAt(event);
    place = new DOMPoint(event.clientX, event.clientY);
  });
  host().addEventListener('click', event => {
    // Keys press nothing down.
    const row = event.detail ? pressed : rowAt(event);
    if (row && (!event.detail || distanceTo(event) < TAP_WITHIN_PX))
      window.switchToMessageDetailPage!(row.user_id, row.conversation_id);
  });
}

function bind(): void {
  neededElement('commentNotificationEntry').onclick = () => window.switchToCommentNotificationsPage!();
  neededElement('likeNotificationEntry').onclick = () => window.switchToLikeNotificationsPage!();
  neededElement('message-list-container').addEventListener('focusin', ({ target }) => {
    lastFocused = target as HTMLElement;
  });
  bindRows();
}

/** The row may have been drawn anew while its thread was open. */
function focusLast(): void {
  const id = lastFocused?.dataset['conversationId'];
  const row = id && host().querySelector<HTMLElement>(`[data-conversation-id="${CSS.escape(id)}"]`);
  const place = row || (lastFocused?.isConnected ? lastFocused : neededElement('message-list-container'));
  place.focus({ preventScroll: true });
}

function init(comesBack = false): void {
  if (!checkUserLogin()) return;
  wasOpened = true;
  renderMessageList();
  if (!comesBack) host().scrollTop = 0;
  focusLast();
  window.LmrMessageSocket!.connect();
  void loadMessageList();
  void loadNotificationCounts();
}

function catchUp(): void {
  if (!isInFront()) return;
  void loadMessageList();
  void loadNotificationCounts();
}

function resetListForAccount(): void {
  const { owner } = list();
  if (!owner && isInFront()) window.LmrSocialMessage!.closeMessageRoot();
  if (!owner) return;
  renderMessageList();
  probe('message.list.switch', { reason: 'login', uid: owner, key: `u-${owner}` });
  void loadMessageList({ full: true });
}

export function installConversationList(): void {
  window.MessageListModule = {
    init,
    loadMessageList,
    markAsRead,
    refreshUnreadCount,
    loadNotificationCounts,
  };
  bind();
  tellOfReading({ rowOf, updateConversationItem, distrustRows });
  mendBrokenAvatars(neededElement('lmr-message-root'));
  onAccountChange(resetListForAccount);
  onReturn(catchUp);
  hearOtherPages({
    notificationUpdated: () => void loadNotificationCounts(),
    messageReadUpdated() {
      void refreshUnreadCount();
      if (isInFront()) void loadMessageList();
    },
    messageBadgeUpdated: () => void refreshUnreadCount(),
  });
  window.LmrMessageSocket!.listen({
    opened: catchUp,
    // The bubble in an open thread doesn't wait for the list to be painted and stored.
    newMessage(push) {
      const sameAccount = watchAccount();
      setTimeout(() => sameAccount() && onPush(push));
    },
    messagesRead: ownMessagesRead,
  });
  // The account may have come before this script. Whoever has been here before is asked for on opening.
  if (!list().since) resetListForAccount();
}
