/*
 * Calls the worker's request handling directly from a page, with a fake server behind it and the
 * browser's real caches. The tests read both the answers and the keys left in the caches, since
 * the keys show what was kept, replaced or dropped. The last test drives the installed message
 * listener through a plain event target in place of a worker scope.
 */
import { beforeEach, expect, test } from 'vitest';
import { fakeServer, noNetwork } from '../../../test/fake-server';
import { answerRequest, installServiceWorker, type SyncMessage } from './service-worker';

/**
 * A script can't construct a request in navigate mode, so the Accept header marks it as one for a
 * page.
 */
const page = (path: string) => new Request(path, { headers: { accept: 'text/html' } });
const ask = async (request: Request) => (await answerRequest(request, location.origin))?.text();
/**
 * Keys come in the order they were stored, which the tests on replacing and making room rely on.
 */
const keysOf = async (cache: string) =>
  (await (await caches.open(cache)).keys()).map(({ url }) => url.replace(location.origin, ''));

beforeEach(async () => {
  await Promise.all((await caches.keys()).map(name => caches.delete(name)));
});

// Each row fails one condition. The background pattern begins at the root, so
// "/x/background/7.jpg" isn't a large file, and without "v" it isn't a static one either. The same
// goes for ".woff", which the large font's pattern leaves out.
test.each([
  ['a script without a version', new Request('/js/a.js')],
  ['what is sent to the server', new Request('/lumora/content/', { method: 'POST' })],
  ['another site', page('https://b.example/content/')],
  ['a picture of a lower folder', new Request('/x/background/7.jpg')],
  ['another kind of font', new Request('/fonts/zhuokai.woff')],
])('%s is left to the browser', (_, request) => {
  expect(answerRequest(request, location.origin)).toBeNull();
});

test('a page that was seen is shown without a network, and instead of an error', async () => {
  const routes: Record<string, () => Response | number | Promise<never>> = {
    '/content': () => new Response('today'),
  };
  fakeServer(routes);
  expect(await ask(page('/lumora/content/?tab=home'))).toBe('today');
  // The address with its query, the path without its end slash, and the two other fixed addresses
  // make four; the fifth key repeats the second. They are stored in the background, so the test
  // polls.
  await expect.poll(() => keysOf('lumora-nav-v1')).toHaveLength(4);
  routes['/content'] = () => 500;
  // This query was not stored, but the key without query and end slash finds the page seen before.
  expect(await ask(page('/lumora/content/?tab=profile'))).toBe('today');
  routes['/content'] = noNetwork as () => Promise<never>;
  expect(await ask(page('/lumora/content'))).toBe('today');
});

// Either header is enough, and Cookie counts also when Vary names other headers beside it.
test.each<Record<string, string>>([{ 'cache-control': 'private, max-age=0' }, { vary: 'Accept, Cookie' }])(
  'a page made for one user is not kept: %o',
  async headers => {
    const routes: Record<string, () => Response | Promise<never>> = {
      '/content': () => new Response('mine', { headers }),
    };
    fakeServer(routes);
    expect(await ask(page('/lumora/content/'))).toBe('mine');
    routes['/content'] = noNetwork as () => Promise<never>;
    const answer = await answerRequest(page('/lumora/content/'), location.origin);
    expect([answer!.status, await answer!.text()]).toEqual([503, '离线不可用']);
  },
);

test('versioned files and the large ones are fetched once', async () => {
  const sent = fakeServer({ '.js': new Response('script'), '.jpg': new Response('picture'), '.css': 404 });
  for (const path of ['/js/a.js?v=', '/js/a.js?v=', '/background/7.jpg?v=1', '/background/7.jpg?v=2']) {
    await ask(new Request(path));
  }
  await ask(new Request('/a.css?v=1'));
  // One request each for the script, the picture and the missing style sheet. An empty "v" still
  // counts as a version, and the picture's two versions share one key.
  expect(sent).toHaveLength(3);
  expect(await keysOf('lumora-static-v2')).toEqual(['/js/a.js?v=']);
  expect(await keysOf('lmr-durable-v1')).toEqual(['/background/7.jpg']);
});

test('a new version of a file takes the place of the last one', async () => {
  fakeServer({ '.js': new Response('script') });
  for (const path of ['/js/a.js?v=1', '/js/b.js?v=1', '/js/a.js?v=2']) await ask(new Request(path));
  // The old a.js is deleted before the new one is stored, so it moves behind b.js.
  expect(await keysOf('lumora-static-v2')).toEqual(['/js/b.js?v=1', '/js/a.js?v=2']);
});

test('the oldest large files make room for new ones', async () => {
  fakeServer({ '.jpg': new Response('picture') });
  const cache = await caches.open('lmr-durable-v1');
  // Fills the cache to its limit. The next picture makes 81 entries, so one goes, the first that
  // was stored.
  for (let n = 0; n < 80; n++) await cache.put(`/kept/${n}`, new Response(''));
  await ask(new Request('/background/1.jpg'));
  const keys = await keysOf('lmr-durable-v1');
  expect([keys.length, keys[0], keys.at(-1)]).toEqual([80, '/kept/1', '/background/1.jpg']);
});

test("the kept files follow the site's list, an empty or missing one changes nothing", async () => {
  const scope = Object.assign(new EventTarget(), {
    location,
    clients: { claim: async () => {} },
    skipWaiting: async () => {},
  });
  installServiceWorker(scope);
  const sync = async () => {
    const data: SyncMessage = {
      type: 'LMR_SYNC_MANIFEST',
      manifestUrl: '/files.json',
      baseUrl: `${location.origin}/site/`,
    };
    // The listener calls waitUntil while the event is being dispatched, so the work is already
    // here when the next step awaits it.
    let done: Promise<unknown> | undefined;
    const waitUntil = (work: Promise<unknown>) => {
      done = work;
    };
    scope.dispatchEvent(Object.assign(new MessageEvent('message', { data }), { waitUntil }));
    await done;
  };
  const list: Record<string, object | number> = { 'files.json': 404, '.js': new Response('script') };
  fakeServer(list);
  await (await caches.open('lumora-static-v2')).put('/site/old.js?v=1', new Response(''));
  await sync();
  // Neither the 404 before nor this empty list may clear the cache.
  list['files.json'] = { assets: [] };
  await sync();
  expect(await keysOf('lumora-static-v2')).toEqual(['/site/old.js?v=1']);
  // "new.js" is resolved against "/site/", the entry without an address is skipped, and the old
  // script goes because the list doesn't name it.
  list['files.json'] = { assets: [{ url: 'new.js?v=2' }, {}] };
  await sync();
  expect(await keysOf('lumora-static-v2')).toEqual(['/site/new.js?v=2']);
});
