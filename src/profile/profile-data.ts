/** The signed-in user's own account: what the server keeps of it, and how it is changed and shown. */

import { accountId, watchAccount } from '../kernel/account';
import { isPlainObject } from '../kernel/is-plain-object';
import { mendAnswer } from '../kernel/request/mend-answer';
import type { ServerAnswer } from '../kernel/request/request';
import { sendOnce } from '../kernel/request/send-once';

export interface ProfileRow {
  username?: string;
  signature?: string;
  phone?: string;
  email?: string;
  /** The account was made without a password. */
  password_empty?: boolean;
  /** Who may write to the user. */
  dm_allow?: string;
}

const NOT_BOUND = '未绑定';
/** For whatever goes through a code to the phone. */
export const NO_PHONE = '请先绑定手机号';
export const NOT_LOADED = '加载失败，请重试';

/** Rises with all that the user changes: what was asked before says nothing of it. */
let changes = 0;
/** The last good answers about the signed-in user. */
const lastKnown = new Map<string, unknown>();

/** Neither the next account nor a question after a change may be content with an older answer. */
const questionOf = (path: string) => `${path}#${accountId()}.${changes}`;

function changed(): void {
  changes++;
  lastKnown.clear();
}

/** Goes through the lane of the profile: equal questions are asked once, and the open page goes first. */
export async function apiGet<T>(path: string): Promise<T | null> {
  const ask = () => window.LmrNativeBootstrap!.fetchJson<T>(path);
  const lane = window.LmrFetchLane;
  return lane ? lane.run(questionOf(path), 2, ask, 'profile').fresh : ask();
}

/**
 * Hands over the server's answer; without one the same user's last, else null: a failure must not
 * pass for "nothing is bound". When the account has changed meanwhile, nothing is handed over; when
 * only something of it has, the server is asked anew.
 */
export async function withOwn<T extends object>(
  path: string,
  use: (answer: T | null) => void,
): Promise<void> {
  const sameAccount = watchAccount();
  const question = questionOf(path);
  const answer = await apiGet<T & ServerAnswer>(path).catch(() => null);
  if (!sameAccount()) return;
  if (question !== questionOf(path)) return withOwn(path, use);
  if (isPlainObject(answer) && answer.success !== false) lastKnown.set(question, answer);
  use((lastKnown.get(question) as T | undefined) ?? null);
}

export function withProfile(use: (profile: ProfileRow | null) => void): Promise<void> {
  return withOwn<{ data?: ProfileRow }>('api/get-profile.php', answer => use(answer?.data ?? null));
}

export async function post(
  path: string,
  body: BodyInit,
  headers?: Record<string, string>,
): Promise<Response> {
  try {
    return await window.fetch(window.LMR_CONTENT_CONFIG!.apiUrl(path), {
      method: 'POST',
      credentials: 'include',
      body,
      headers: window.LmrNativeSession!.nativeRequestHeaders(headers),
    });
  } finally {
    // Without an answer too the server may have changed it.
    changed();
  }
}

/** Rejects with a SyntaxError when the answer is no JSON; whether it refuses stands in the answer. */
export const answerTo = async <T = ServerAnswer>(posted: Promise<Response>): Promise<T> =>
  mendAnswer(await (await posted).json());

export function postParts<T = ServerAnswer>(path: string, fields: Record<string, string | Blob>): Promise<T> {
  const body = new FormData();
  for (const [name, value] of Object.entries(fields)) body.append(name, value);
  return answerTo(post(path, body));
}

export const postJson = (path: string, fields: object) =>
  post(path, JSON.stringify(fields), { 'Content-Type': 'application/json' });

export const digitsOf = (text: unknown): string => String(text ?? '').replace(/\D/g, '');

export function maskPhone(phone: unknown): string {
  const digits = digitsOf(phone);
  return digits.length === 11 ? `+86 ${digits.slice(0, 3)}****${digits.slice(-4)}` : NOT_BOUND;
}

export function maskEmail(email: unknown): string {
  const text = String(email ?? '').trim();
  const at = text.indexOf('@');
  return at > 0 ? `${text[0]}****${text.slice(at)}` : NOT_BOUND;
}

/** Changes something of the account. When no answer comes, `isDone` asks the server whether it has. */
export const changeOnce = (
  what: string[],
  post: () => Promise<ServerAnswer>,
  isDone: () => Promise<boolean>,
): Promise<ServerAnswer> =>
  sendOnce({
    what: ['account', ...what],
    known: null,
    post,
    find: async () => ((await isDone()) ? { success: true } : null),
  });

/** Rejects when the server doesn't tell. */
export async function profileNow(): Promise<ProfileRow> {
  const answer = await window.LmrNativeBootstrap!.fetchJson<{ data?: ProfileRow }>('api/get-profile.php');
  if (!answer?.data) throw new Error(NOT_LOADED);
  return answer.data;
}
