/*
 * Asks the staff endpoints over HTTP in each role, to pin down who gets an answer. One server is
 * started for all cases, and its data carries over from one to the next, so the payout and the
 * approval stay in force for whatever runs after them.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type DevServer, startServer } from '../server';

/**
 * Names to sign in with. The empty one sends no session header and so stands for a guest.
 */
const ROLES = {
  owner: 'demo',
  admin: '松窗',
  editor: '小满',
  promoter: '老周读诗',
  member: 'demo2',
  guest: '',
};

let server: DevServer;

beforeAll(async () => {
  server = await startServer({ quiet: true });
});
afterAll(() => server.close());

async function isServed(name: string, path: string, fields?: Record<string, string>): Promise<boolean> {
  const response = await fetch(`${server.url}/lumora/api/${path}.php`, {
    method: fields ? 'POST' : 'GET',
    headers: name ? { 'x-lumora-session': server.signIn(name) } : {},
    body: fields && new URLSearchParams(fields),
  });
  // `success` decides if it is present, otherwise `ok`. Refusals have to be JSON too, or parsing
  // would fail the test.
  const { success, ok } = (await response.json()) as Record<string, unknown>;
  return (success ?? ok) === true;
}

it.each([
  ['app-users', ['owner']],
  ['promoter-list', ['owner']],
  ['promoter-applies', ['owner']],
  ['promoter-mine', ['promoter']],
  ['list-invitees', ['owner', 'admin', 'promoter']],
  ['user-ranking', ['owner', 'admin']],
  ['listen-pref', ['owner', 'admin']],
  ['square/applies', ['owner', 'admin']],
])('%s answers only %j', async (path, allowed) => {
  const served: string[] = [];
  for (const [role, name] of Object.entries(ROLES)) if (await isServed(name, path)) served.push(role);
  expect(served).toEqual(allowed);
});

it.each([
  ['promoter-payout', { user_id: '7' }],
  ['promoter-apply-approve', { id: '1' }],
])('%s is for the owner, and works once', async (path, fields) => {
  const { owner, ...others } = ROLES;
  // The others go first: had one of their calls taken effect, the owner's first call would no
  // longer succeed.
  for (const name of Object.values(others)) expect(await isServed(name, path, fields)).toBe(false);
  // The awaits run one after the other, so the second call meets the state that the first has
  // left.
  expect([await isServed(owner, path, fields), await isServed(owner, path, fields)]).toEqual([true, false]);
});
