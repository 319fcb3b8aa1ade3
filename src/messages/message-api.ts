/** Who asks, and how the pages of messages, moments and members ask the server. */

import { accountId } from '../kernel/account';
import { isPlainObject } from '../kernel/is-plain-object';
import { followerOf } from '../kernel/request/abort-fetch';
import { mendAnswer } from '../kernel/request/mend-answer';
import { textInParts } from '../kernel/request/text-in-parts';
import { flagOf, textOf } from '../kernel/text/ragged';
import { wholeNumber } from '../kernel/text/whole-number';
import { type PrivateMessage, toMessages } from './records';

export type Failure = 'timeout' | 'network' | 'status' | 'html' | 'empty' | 'parse' | 'refused';

export interface Outcome {
  /** Empty when the server sent no JSON. */
  answer: Record<string, unknown>;
  failure?: Failure;
  /** For the log, when it was no JSON. */
  bad?: { http: number; bodyHead: string };
}

export interface AskOptions {
  /** Is posted: a form as it is, anything else as JSON. */
  body?: object;
  /** For the beginning of the answer, and for each pause within it: a long one on a slow network is no failure. */
  limitMs?: number;
  signal?: AbortSignal;
}

const LIMIT_MS = 8000;

/** The account for a tap: a guest is asked to sign in. Timers and pushes ask `accountId`. */
export function checkUserLogin(): number {
  const id = accountId();
  if (!id) window.UserHeader!.showLoginModal();
  return id;
}

/** The server's own words for a refusal. They reach the user through `sentenceOf`. */
export const refusalOf = ({ answer }: Outcome) => textOf(answer['error']) || textOf(answer['message']);

/** Never rejects. */
export async function ask(
  path: string,
  { body, limitMs = LIMIT_MS, signal }: AskOptions = {},
): Promise<Outcome> {
  const controller = followerOf(signal);
  let timer = 0;
  const wait = () => {
    clearTimeout(timer);
    timer = window.setTimeout(() => controller.abort(), limitMs);
  };
  wait();
  try {
    const url = window.LmrNativeConfig!.absApi(path);
    const response = await window.fetch(url, { ...posting(body), signal: controller.signal });
    return read((await textInParts(response, wait)).trim(), response);
  } catch {
    return { answer: {}, failure: controller.signal.aborted ? 'timeout' : 'network' };
  } finally {
    clearTimeout(timer);
  }
}

export interface ThreadKey {
  viewer: number;
  peer: number;
  /** 0 while it is unknown, and before the first message. */
  conversationId: number;
}

/** For what counts only when the server says that it succeeded. */
export const succeeded = ({ answer, failure }: Outcome) => !failure && flagOf(answer['success']);

export async function fetchMessages(
  { viewer, peer, conversationId }: ThreadKey,
  afterId: number,
  signal?: AbortSignal,
): Promise<{ messages: PrivateMessage[]; conversationId: number; failure?: Failure }> {
  const body = {
    user_id: viewer,
    target_id: peer,
    conversation_id: conversationId || null,
    after_id: afterId || undefined,
  };
  const { answer, failure } = await ask('api/get-messages.php', { body, signal });
  return {
    messages: toMessages(answer['messages'], viewer, peer).filter(({ id }) => id),
    conversationId: wholeNumber(answer['conversation_id']),
    failure: failure ?? (answer['success'] || Array.isArray(answer['messages']) ? undefined : 'parse'),
  };
}

export async function queryConversation({ viewer, peer }: ThreadKey): Promise<number> {
  const body = { user_id: viewer, target_id: peer };
  const { answer, failure } = await ask('api/query-conversation.php', { body });
  return failure ? 0 : wholeNumber(answer['conversation_id']);
}

function posting(body?: object): RequestInit {
  if (!body) return { cache: 'no-cache' };
  if (body instanceof FormData || body instanceof URLSearchParams) return { method: 'POST', body };
  return { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) };
}

/** Mending drops the nulls of a list, but a page's length tells whether another follows. */
function keepPlaces(this: unknown, _name: string, value: unknown): unknown {
  return value === null && Array.isArray(this) ? false : value;
}

export function read(text: string, { ok, status }: Pick<Response, 'ok' | 'status'>): Outcome {
  let answer: unknown;
  try {
    answer = mendAnswer(JSON.parse(text, keepPlaces));
  } catch {
    // Told apart below.
  }
  if (isPlainObject(answer)) {
    if (!ok) return { answer, failure: 'status' };
    return flagOf(answer['success'] ?? true) ? { answer } : { answer, failure: 'refused' };
  }
  const bad = { http: status, bodyHead: text.replace(/\s+/g, ' ').slice(0, 80) };
  const failure = !ok ? 'status' : !text ? 'empty' : text.startsWith('<') ? 'html' : 'parse';
  return { answer: {}, failure, bad };
}
