/*
 * Runs requests through the patched `window.fetch` and reads what reaches the stub beneath it: the
 * rewritten address, the headers and the credentials. Before each test the stub is cleared and
 * wrapped anew; afterwards the real `fetch` returns.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installSocialCore } from './social-core';

const plain = window.fetch;
const sent = vi.fn<typeof fetch>(async () => new Response());
const headersOf = (call: number) => new Headers(sent.mock.calls[call]![1]?.headers);

beforeEach(() => {
  sent.mockClear();
  window.fetch = sent;
  // Left set by the test before, this flag would make the install return early, leaving the stub
  // unwrapped.
  delete window.__lmrFetchPatched;
  window.LmrNativeConfig = {
    apiBase: () => 'https://server.example/lumora',
    syncApiBase: () => 'https://server.example/lumora/sync/api',
  } as Window['LmrNativeConfig'];
  window.LumoraNativeApp = {
    nativeRequestHeaders: () => ({ 'X-Lumora-App': '1', 'X-Lumora-Session': 'secret' }),
  } as unknown as Window['LumoraNativeApp'];
  installSocialCore();
});
afterEach(() => {
  window.fetch = plain;
});

// Only a path that starts with `/api/` moves to the base; `/lumora/api/a.php` doesn't, so its old
// host stays.
test.each([
  ['/api/a.php?x=1', 'https://server.example/lumora/api/a.php?x=1'],
  ['https://old.example/api/a.php#b', 'https://server.example/lumora/api/a.php#b'],
  ['https://old.example/lumora/api/a.php', 'https://old.example/lumora/api/a.php'],
  ['api/a.php', 'api/a.php'],
  ['/pictures/a.png', '/pictures/a.png'],
])('a request for %s goes to %s', async (asked, url) => {
  await window.fetch(asked);
  expect(sent.mock.calls[0]![0]).toBe(url);
});

test('only the own servers learn of the session', async () => {
  // The caller's own header wins; only the missing session is filled in.
  await window.fetch('/api/a.php', { headers: { 'X-Lumora-App': 'mine' } });
  await window.fetch('https://other.example/a.json', { credentials: 'omit' });
  await window.fetch(new Request('https://server.example/api/b.php', { method: 'POST', body: 'x' }));
  expect([headersOf(0).get('x-lumora-app'), headersOf(0).get('x-lumora-session')]).toEqual([
    'mine',
    'secret',
  ]);
  expect(headersOf(1).has('x-lumora-session')).toBe(false);
  expect(sent.mock.calls.map(([, options]) => options?.credentials)).toEqual(['include', 'omit', 'include']);
  // A new address means a new `Request`, which must keep the method and body.
  const rebuilt = sent.mock.calls[2]![0] as Request;
  expect([rebuilt.url, rebuilt.method, await rebuilt.text()]).toEqual([
    'https://server.example/lumora/api/b.php',
    'POST',
    'x',
  ]);
});
