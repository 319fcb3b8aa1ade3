/*
 * Runs the account routes over real HTTP against one server, started before the first test and
 * closed after the last. The tests share its accounts and its list of sent codes, so each works
 * with a phone number or a sample account that the others leave alone.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type DevServer, startServer } from '../server';

let server: DevServer;
beforeAll(async () => {
  server = await startServer({ quiet: true });
});
afterAll(() => server.close());

/**
 * Fields go out as a form. Without a session the header is left out altogether, as in a request
 * from someone who is not signed in.
 */
async function post(path: string, fields: Record<string, string>, session = '') {
  const answer = await fetch(`${server.url}/lumora/${path}`, {
    method: 'POST',
    headers: session ? { 'x-lumora-session': session } : {},
    body: new URLSearchParams(fields),
  });
  return (await answer.json()) as Record<string, unknown>;
}

/**
 * Takes the last entry of the server's list, so no other code may be sent between the request and
 * the read.
 */
async function codeFor(phone: string, purpose: string): Promise<string> {
  await post('api/send-sms.php', { phone, purpose });
  return server.sms[server.sms.length - 1]!.code;
}

it('takes a code once, and only for the phone and purpose it was sent for', async () => {
  const phone = '13800000001';
  const sms_code = await codeFor(phone, 'login');
  // Neither refusal may use the code up: the login below must still succeed with it, and the one
  // after that must not.
  expect(await post('api/login.php', { phone: '13800000002', sms_code })).toMatchObject({ success: false });
  expect(await post('api/reset-password.php', { phone, sms_code, password: 'longenough' })).toMatchObject({
    success: false,
  });
  expect(await post('api/login.php', { phone, sms_code })).toMatchObject({ success: true });
  expect(await post('api/login.php', { phone, sms_code })).toMatchObject({ success: false });
});

it('keeps the sessions of an account apart', async () => {
  const sample = { username: 'demo', password: 'lumora-demo' };
  // Two sign-ins of one account give two sessions. Ending the first must leave the second signed
  // in.
  const [first, second] = [await post('api/login.php', sample), await post('api/login.php', sample)];
  await post('api/logout.php', {}, String(first['native_session']));
  const stateOf = async (session: unknown) => {
    const answer = await fetch(`${server.url}/lumora/api/app-state.php`, {
      headers: { 'x-lumora-session': String(session) },
    });
    return ((await answer.json()) as { user: { logged_in: boolean } }).user.logged_in;
  };
  expect(await stateOf(first['native_session'])).toBe(false);
  expect(await stateOf(second['native_session'])).toBe(true);
});

it('ties a new WeChat name to one of several accounts of a phone', async () => {
  const phone = '13900000001';
  const { ticket } = (await post('dev/wechat', { name: '东篱' })) as { ticket: string };
  const sms_code = await codeFor(phone, 'login');
  const form = { action: 'bind_phone', ticket, phone, sms_code };
  // The phone has more than one account, so the first try asks for a choice. The same ticket and
  // code are sent again with the chosen id, so this answer must use up neither.
  expect(await post('api/wx-bind.php', form)).toMatchObject({ need_candidates: true });
  const { candidates } = (await post('api/wx-bind-candidates.php', { ticket })) as {
    candidates: { candidate_id: number }[];
  };
  const candidate_id = candidates[1]!.candidate_id;
  const bound = await post('api/wx-bind.php', { ...form, candidate_id: String(candidate_id) });
  expect(bound).toMatchObject({ success: true, data: { user_id: candidate_id } });
  expect(await post('dev/wechat', { name: '东篱' })).toMatchObject({ ok: true });
});
