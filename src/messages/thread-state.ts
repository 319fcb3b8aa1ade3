import { accountId } from '../kernel/account';
import type { ThreadKey } from './message-api';
import { saveMessagesToCache } from './message-cache';
import type { PrivateMessage } from './records';

/** One opening of a thread. Whoever awaits keeps the record, and paints only if it is still the open one. */
export interface Thread extends ThreadKey {
  name: string;
  avatar: string;
  messages: PrivateMessage[];
  /** Up to this id the server has told every message. */
  completeUpTo: number;
  /** Older messages are with the server only. */
  isCut: boolean;
  /** The last load was answered well. */
  isUpToDate: boolean;
  /** The newest message of the peer that the server was told is read. */
  readUpTo: number;
  isBlocked: boolean;
  blockedBy: boolean;
  dmLocked: boolean;
}

let open: Thread | null = null;

export const currentThread = () => open;

export function setCurrentThread(thread: Thread | null): void {
  open = thread;
}

export const isOpen = (thread: Thread) => thread === open && thread.viewer === accountId();

export function storeThread(thread: Thread): void {
  saveMessagesToCache(thread, thread);
}
