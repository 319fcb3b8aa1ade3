/*
 * Looks for a session in two ways: first it asks whether the profile of the current session
 * carries the given phone, and only then, if there is a password, it signs in with it. Either way
 * the caller gets the shape of a login answer, or null.
 */
import { encodeFields, type Fields, type ServerAnswer } from '../../kernel/request/request';
import { within } from '../../kernel/request/within';
import { textOf } from '../../kernel/text/ragged';
import type { AnswerError } from '../native-config';
import type { AppState } from './user-bootstrap';
import type { SignInAnswer } from './user-record';

const ANSWER_MS = 20_000;

export async function ask<T extends ServerAnswer>(path: string, fields?: Fields): Promise<T> {
  const request = fields && { method: 'POST', body: encodeFields(fields) };
  const answer = await within(ANSWER_MS, window.LmrNativeBootstrap!.fetchJson<T>(path, request));
  return answer ?? ({} as T);
}

/** When the account was made or its password set all the same, the user is in, or can be let in. */
export async function letIn({ phone, username, password }: Fields): Promise<SignInAnswer | null> {
  // An error with an HTTP status is the server's refusal and lets the next way be tried. One
  // without a status is thrown on, so the second way is not tried after it.
  const refused = (error: Partial<AnswerError>) => {
    if (!error.httpStatus) throw error;
    return null;
  };
  const profile = await ask<ServerAnswer & { data?: { phone?: unknown } }>('api/get-profile.php').catch(
    refused,
  );
  if (textOf(profile?.data?.phone) === phone) {
    const { user, native_session } = await ask<AppState>('api/app-state.php');
    const { id, username: name, level } = user;
    return { success: true, native_session, data: { user_id: id, username: name, user_level: level } };
  }
  if (!password) return null;
  const login = { username: username || phone, password };
  const answer = await ask<SignInAnswer>('api/login.php', login).catch(refused);
  return answer?.success ? answer : null;
}
