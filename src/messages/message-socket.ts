/** The socket over which the server tells of new messages. It reconnects by itself. */
import { accountId, viewerAvatar, viewerName } from '../kernel/account';
import { buildSettings } from '../kernel/build-settings';
import { isPlainObject } from '../kernel/is-plain-object';
import { onNative } from '../kernel/native-bridge';
import { onReturn } from '../kernel/on-return';
import { oncePageParsed } from '../kernel/once-page-parsed';
import { onAccountChange, onPageEvent } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { mendAnswer } from '../kernel/request/mend-answer';
import { readText } from '../kernel/storage/storage';
import { SESSION_KEY } from '../kernel/storage/stored-keys';
import { textOf } from '../kernel/text/ragged';
import { wholeNumber } from '../kernel/text/whole-number';

export interface NewMessagePush {
  conversation_id: number;
  last_message: string;
  last_message_time: string;
  unread_count: number;
  message_id: number;
  /** 0 from a server that doesn't tell. */
  sender_id: number;
}

interface SocketListener {
  /** Whatever was written while the socket was down has not been told. */
  opened?(): void;
  newMessage?(push: NewMessagePush): void;
  messagesRead?(conversationId: number): void;
}

interface MessageSocket {
  listen(listener: SocketListener): void;
  /** Without a session the server may not know whose socket it is, so nobody relies on it. */
  isConnected(): boolean;
  /** Leaves a socket alone that is already the viewer's. */
  connect(): void;
}

declare global {
  interface Window {
    LmrMessageSocket?: MessageSocket;
  }
}

const FIRST_DELAY_MS = 1000;
const LONGEST_DELAY_MS = 15_000;
/** After so long in the background a socket may call itself open and be dead. */
const TRUSTED_MS = 60_000;

const listeners: SocketListener[] = [];
let socket: WebSocket | null = null;
let owner = { id: 0, session: '' };
let timer = 0;
let delay = FIRST_DELAY_MS;
let openedAt = Infinity;
/** When the user has left the app; Infinity while they are in it. */
let leftAt = Infinity;

/** The badge shows on the first screen, so it doesn't wait for the pages. */
const refreshBadge = () => void window.LmrSocialMessage!.pollUnread();

function connect(): void {
  const id = accountId();
  const session = readText(SESSION_KEY);
  if (socket && owner.id === id && owner.session === session) return;
  close();
  owner = { id, session };
  if (!id) return;
  openedAt = Infinity;
  try {
    socket = new WebSocket(socketUrl());
  } catch {
    retry('new-fail');
    return;
  }
  socket.onopen = () => {
    openedAt = Date.now();
    const payload = { user_id: id, username: viewerName() || `u${id}`, avatar: viewerAvatar(), session };
    socket!.send(JSON.stringify({ type: 'auth', payload }));
    probe('message.ws.up', { reason: 'open', uid: id, key: `u-${id}` });
    for (const listener of listeners) listener.opened?.();
    refreshBadge();
  };
  socket.onmessage = ({ data }) => accountId() === id && receive(data);
  socket.onclose = () => {
    // A server that takes each socket and drops it at once isn't asked every second.
    if (Date.now() - openedAt > LONGEST_DELAY_MS) delay = FIRST_DELAY_MS;
    retry('close');
  };
}

function socketUrl(): string {
  const ownServer = new URL('/ws/notifications', new URL(buildSettings.apiBase, location.href));
  return buildSettings.socketUrl || ownServer.href.replace(/^http/, 'ws');
}

function close(): void {
  clearTimeout(timer);
  if (!socket) return;
  socket.onopen = socket.onmessage = socket.onclose = null;
  socket.close();
  socket = null;
}

function retry(reason: string): void {
  close();
  probe('message.ws.down', { reason, key: `u-${owner.id}` });
  timer = window.setTimeout(connect, delay);
  delay = Math.min(delay * 2, LONGEST_DELAY_MS);
}

function receive(data: string): void {
  let frame: unknown;
  try {
    frame = mendAnswer(JSON.parse(data));
  } catch {
    return;
  }
  if (!isPlainObject(frame)) return;
  const cid = wholeNumber(frame['conversation_id']);
  if (frame['type'] === 'unread_count') refreshBadge();
  if (!cid) return;
  if (frame['type'] === 'messages_read') for (const listener of listeners) listener.messagesRead?.(cid);
  if (frame['type'] !== 'new_message') return;
  const push: NewMessagePush = {
    conversation_id: cid,
    last_message: textOf(frame['last_message']),
    last_message_time: textOf(frame['last_message_time']),
    unread_count: wholeNumber(frame['unread_count']),
    message_id: wholeNumber(frame['message_id'] || frame['id']),
    sender_id: wholeNumber(frame['sender_id']),
  };
  for (const listener of listeners) listener.newMessage?.(push);
  refreshBadge();
  setTimeout(probe, 0, 'message.ws.push', { reason: 'fanout', cid, mid: push.message_id, key: `c-${cid}` });
}

function leave(): void {
  leftAt = Math.min(leftAt, Date.now());
}

export function installMessageSocket(): void {
  window.LmrMessageSocket = {
    listen: listener => void listeners.push(listener),
    isConnected: () => socket?.readyState === WebSocket.OPEN && owner.session !== '',
    connect,
  };
  const connectNow = () => {
    delay = FIRST_DELAY_MS;
    connect();
  };
  oncePageParsed(connect);
  onAccountChange(connectNow);
  onPageEvent('lmr-user-confirmed', connect);
  document.addEventListener('visibilitychange', () => document.hidden && leave());
  onNative('Lifecycle', 'pause', leave);
  onReturn(() => {
    const awayMs = Date.now() - leftAt;
    leftAt = Infinity;
    // An attempt from before the phone slept may hang for minutes. One that this very return has begun stays.
    if (awayMs > TRUSTED_MS || (awayMs >= 0 && socket?.readyState !== WebSocket.OPEN)) close();
    connectNow();
  });
  window.addEventListener('online', () => {
    // A socket of the network before still calls itself open, and tells nothing.
    close();
    connectNow();
  });
}
