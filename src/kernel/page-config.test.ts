/*
 * Checks how a page's address and the settings decide where the API and the scripts lie, how
 * endpoint addresses are joined, and when the shell's configuration takes over.
 */
import { expect, test } from 'vitest';
import { buildSettings } from './build-settings';
import { createContentConfig, endpointUrl, scriptBase, startingApiBase } from './page-config';

const settings = {
  ...buildSettings,
  mainHost: 'main.example',
  standaloneHost: 'alone.example',
  apiBase: 'https://main.example/lumora',
  mediaBase: 'https://media.example',
  nativeOrigin: 'https://localhost',
  publicOrigin: 'https://main.example',
};

const placed = (address: string) => {
  const { origin, pathname } = new URL(address);
  return { origin, pathname };
};

// Page address, API base, script folder. The `/beta` before `content` moves both results.
// `not-alone.example` merely ends like the standalone host and gets the defaults.
test.each([
  ['https://localhost/app/lumora/index.html', 'https://main.example/lumora', '/app/lumora/js/'],
  ['https://www.Main.example/beta/content/', 'https://www.main.example/beta', '/beta/content/js/'],
  ['https://main.example/content/', 'https://main.example/lumora', '/content/js/'],
  ['https://main.example/beta/content', 'https://main.example/beta', '/beta/content/js/'],
  ['https://main.example/', 'https://main.example/lumora', 'js/'],
  ['https://www.alone.example/any/where', 'https://www.alone.example', '/content/js/'],
  ['https://not-alone.example/x', 'https://main.example/lumora', 'js/'],
])('at %s', (address, apiBase, scripts) => {
  expect(startingApiBase(placed(address), settings)).toBe(apiBase);
  expect(scriptBase(placed(address), settings)).toBe(scripts);
});

// An empty query adds nothing, but 0 gives `?0`. `?&page=2` loses its leading signs and follows
// `id=1` after one `&`. A full address is not put below `/b`.
test.each<[string | undefined, unknown, string]>([
  ['work.php', undefined, '/b/api/work.php'],
  ['./api/work.php', '', '/b/api/work.php'],
  ['//work.php', undefined, '/b/api//work.php'],
  ['API/work.php', undefined, '/b/api/API/work.php'],
  ['work.php?id=1', '?&page=2', '/b/api/work.php?id=1&page=2'],
  ['work.php', 0, '/b/api/work.php?0'],
  [undefined, undefined, '/b/api/'],
  ['HTTPS://c.example/x', new URLSearchParams({ q: '月' }), 'HTTPS://c.example/x?q=%E6%9C%88'],
])('the endpoint "%s" with "%s"', (name, query, address) => {
  expect(endpointUrl('/b', name, query)).toBe(address);
});

test("the shell's configuration moves the addresses only as a whole", () => {
  const here = placed('https://localhost/app/lumora/index.html');
  const configured = (app: object) =>
    createContentConfig(here, 'https://start.example/', app, undefined, settings);
  // With `apiBase` alone the starting address stays, less its final slash.
  expect(configured({ apiBase: 'https://a.example' }).apiBase).toBe('https://start.example');
  const config = configured({ apiBase: 'https://a.example/', contentApiBase: 'https://c.example/' });
  // `apiUrl` goes on using the base from creation; a later change to the field does not reach it.
  config.apiBase = 'https://changed.example';
  expect(config.apiUrl('x.php')).toBe('https://a.example/api/x.php');
  expect(config.contentApiBase).toBe('https://c.example');
  expect(config.avatarBase).toBe('https://media.example/avatar/');
});
