/** Opening and leaving the thread with one peer. */
import { accountId } from '../kernel/account';
import { neededElement } from '../kernel/element';
import { onAccountChange } from '../kernel/page-events';
import { textOf } from '../kernel/text/ragged';
import { wholeNumber } from '../kernel/text/whole-number';
import { userIdOf } from '../kernel/user';
import { rowOfPeer, updateConversationItem } from '../messages/conversation-list';
import { paintEmpty } from '../messages/list-states';
import { ask, checkUserLogin } from '../messages/message-api';
import { resolveCachedMessages } from '../messages/message-cache';
import { readConversation } from '../messages/read-marks';
import { greatestId } from '../messages/records';
import { currentThread, isOpen, setCurrentThread, storeThread, type Thread } from '../messages/thread-state';
import { bindComposer, writeTo } from './composer';
import { addressParameter, sendErrorReport } from './error-report';
import { content, renderMessages } from './message-rows';
import { bindBlockMenu, initBlockFeature } from './thread-block';
import { bindOlderMessages, loadMessages, paintWaiting } from './thread-load';
import { bindThreadUpdates, startMessagePolling, stopMessagePolling } from './thread-updates';

export interface MessageDetailModule {
  /** What isn't given comes from the page's address. Without a conversation id the thread is found by its peer. */
  init(userId?: string | number, conversationId?: string | number): void;
  /**
   * Leaves the thread and stops the polling. The painted rows stay.
   */
  cleanup(): void;
}

declare global {
  interface Window {
    MessageDetailModule?: MessageDetailModule;
  }
}

const NO_NAME = '消息详情';

const pane = () => neededElement('message-detail-container');
const title = () => neededElement('userName');

/** Whose bubbles the pane holds. */
let paneOwner = 0;

function init(userId?: string | number, conversationId?: string | number): void {
  const viewer = checkUserLogin();
  if (!viewer) return;
  // Wiping also drops the current thread. Otherwise the shortcut for the same peer below could go
  // on with a thread whose viewer is the previous account.
  if (paneOwner && paneOwner !== viewer) emptyPane();
  paneOwner = viewer;
  const linkedPeer = userIdOf(addressParameter('user_id'));
  const peer = userId === undefined ? linkedPeer : userIdOf(userId);
  const shown = currentThread();
  // The peer already shown keeps its thread, rows and polling, and only the state of the blocks is
  // asked for again.
  if (shown?.peer === peer) return initBlockFeature(shown);
  cleanup();
  writeTo(peer);
  if (!peer) {
    title().textContent = NO_NAME;
    return paintEmpty(content(), '选择一个联系人开始对话');
  }

  // The conversation id in the address belongs to the peer in the address. If that is peer 5 and
  // the call names peer 8, it is ignored, and the list or the cache supplies the id.
  const linkedId = peer === linkedPeer ? addressParameter('conversation_id') : 0;
  const thread = createThread(viewer, peer, wholeNumber(conversationId ?? linkedId));
  setCurrentThread(thread);
  title().textContent = thread.name || NO_NAME;
  initBlockFeature(thread);
  if (thread.messages.length) renderMessages(thread);
  else paintWaiting();
  window.LmrMessageSocket!.connect();
  void loadMessages(thread);
  // Needs no place after the load: it waits by itself until the thread is up to date.
  void sendErrorReport(thread);
  void loadName(thread);
  // Without an id there is nothing to mark yet. The first load brings the id, and as readUpTo is
  // still 0, it then marks what it shows.
  if (thread.conversationId) void markOpened(thread);
  startMessagePolling();
}

function createThread(viewer: number, peer: number, givenId: number): Thread {
  const row = rowOfPeer(peer);
  const conversationId = givenId || (row?.conversation_id ?? 0);
  const cached = resolveCachedMessages({ viewer, peer, conversationId });
  // Cached messages are shown but not relied on, so isUpToDate starts as false and the polls go on
  // asking until a load succeeds. The cached completeUpTo keeps that load short: at 40, with
  // nothing unread by the peer, only messages after 40 are asked for.
  return {
    viewer,
    peer,
    conversationId: conversationId || (cached?.conversationId ?? 0),
    name: row?.username || cached?.targetUsername || '',
    avatar: row?.avatar || cached?.targetAvatar || '',
    messages: cached?.messages ?? [],
    completeUpTo: cached?.completeUpTo ?? 0,
    isCut: cached?.isCut ?? false,
    isUpToDate: false,
    readUpTo: 0,
    isBlocked: false,
    blockedBy: false,
    dmLocked: false,
  };
}

async function markOpened(thread: Thread): Promise<void> {
  // Set before the request, so that the load running beside it doesn't report the same messages
  // again. After a failure it returns to 0, and a later poll can retry.
  thread.readUpTo = greatestId(thread.messages);
  if (!(await readConversation(thread.conversationId))) thread.readUpTo = 0;
}

/** The name is remembered, so that the next opening shows it at once. */
async function loadName(thread: Thread): Promise<void> {
  const { answer } = await ask(`api/get-user-info.php?user_id=${thread.peer}`);
  const username = answer['ok'] ? textOf(answer['username']) : '';
  // An empty or failed answer leaves the known name in place, and a late one can't overwrite the
  // title of another thread.
  if (!username || username === thread.name || !isOpen(thread)) return;
  title().textContent = thread.name = username;
  storeThread(thread);
  const row = rowOfPeer(thread.peer);
  if (row) updateConversationItem(row.conversation_id, { username });
}

function cleanup(): void {
  // The owner of the pane is kept along with the rows, so the next init can tell whether they
  // belong to another account.
  setCurrentThread(null);
  stopMessagePolling();
}

function emptyPane(): void {
  cleanup();
  writeTo(0);
  paneOwner = 0;
  content().replaceChildren();
  title().textContent = NO_NAME;
}

export function installThread(): void {
  window.MessageDetailModule = { init, cleanup };
  bindComposer(pane());
  bindBlockMenu(pane());
  bindThreadUpdates();
  bindOlderMessages();
  onAccountChange(() => {
    // A pane that is empty, or whose owner is still signed in, is left alone.
    if (!paneOwner || paneOwner === accountId()) return;
    // This has to come before emptyPane, which sets the current thread to null.
    if (currentThread()) window.LmrSocialMessage!.closeMessageRoot();
    emptyPane();
  });
}
