/*
 * Answers the site's GET requests from three caches, each with its own policy. Content pages come
 * from the network, with a stored copy for when it fails. The large font and the backgrounds come
 * from a cache shared with the page, and versioned static files from another; both ask the network
 * only for what they lack. A message from the page carries the address of the site's file list,
 * and the static cache is then filled and cleared to match it. Requests outside these groups go to
 * the browser untouched.
 */
import { DURABLE_CACHE } from './durable-cache';

/** The worker of the web site. The app in its native shell never registers it. */
interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}

interface FetchingEvent extends WorkerEvent {
  readonly request: Request;
  respondWith(answer: Promise<Response>): void;
}

interface WorkerScope extends EventTarget {
  readonly location: Location;
  readonly clients: { claim(): Promise<void> };
  skipWaiting(): Promise<void>;
}

export interface SyncMessage {
  type: 'LMR_SYNC_MANIFEST';
  manifestUrl?: string;
  baseUrl?: string;
}

const STATIC_CACHE = 'lumora-static-v2';
const PAGE_CACHE = 'lumora-nav-v1';
const DURABLE_LIMIT = 80;
/**
 * Tested on a path without its end slash: "/lumora/content/" and "/lumora/content/index.php" both
 * match.
 */
const CONTENT_PAGE = /\/content(\/|\/index\.(php|html))?$/;
/**
 * The font may lie in any folder, the backgrounds in one at the root. The path is put in lower
 * case before the test.
 */
const DURABLE_FILE = /(zhuokai\.(ttf|otf|woff2)|^\/background\/\d+\.jpe?g)$/;
const STATIC_FILE = /\.(js|css|woff2?|ttf|eot|otf|png|jpe?g|gif|webp|svg|ico)$/;

const withoutEndSlash = (path: string) => (path.length > 1 ? path.replace(/\/$/, '') : path);

function isContentPage(request: Request, { pathname }: URL): boolean {
  // One of these signs is enough to take the request as one for a page.
  const forPage =
    request.mode === 'navigate' ||
    request.headers.get('Sec-Fetch-Dest') === 'document' ||
    (request.headers.get('Accept') ?? '').includes('text/html');
  return forPage && CONTENT_PAGE.test(withoutEndSlash(pathname));
}

/**
 * The exact address comes first, then ever more general ones, so that a page seen under one query
 * can stand in for another. "/content?tab=a" gives five keys; an address that equals one of the
 * fixed ones gives fewer, as the set drops repeats.
 */
function pageKeys({ origin, pathname, search }: URL): string[] {
  return [
    ...new Set([
      origin + pathname + search,
      origin + withoutEndSlash(pathname),
      `${origin}/lumora/content/index.php`,
      `${origin}/lumora/content/`,
      `${origin}/lumora/content`,
    ]),
  ];
}

/** A page made for one user must not be shown to the next. */
function isPersonal({ headers }: Response): boolean {
  return (
    /no-store|private/i.test(headers.get('Cache-Control') ?? '') || /cookie/i.test(headers.get('Vary') ?? '')
  );
}

/** Page requests without credentials would come back as a guest's. */
function withCookies(request: Request): Request {
  if (request.credentials !== 'omit') return request;
  try {
    // The copy carries cookies and goes past the browser's HTTP cache. If it can't be made, the
    // request goes out as it came.
    return new Request(request, { credentials: 'same-origin', cache: 'no-store' });
  } catch {
    return request;
  }
}

async function findPage(cache: Cache, keys: string[]): Promise<Response | undefined> {
  // One key after another, so the closest address wins.
  for (const key of keys) {
    const page = await cache.match(key);
    if (page) return page;
  }
  return undefined;
}

async function networkFirst(request: Request, url: URL): Promise<Response> {
  const cache = await caches.open(PAGE_CACHE);
  const keys = pageKeys(url);
  // Looked up before the network is asked, since both an error answer and a failed fetch fall back
  // on it.
  const stored = await findPage(cache, keys);
  try {
    const answer = await fetch(withCookies(request));
    // The site may lead elsewhere, such as to the address with its final slash.
    if (answer.type === 'opaqueredirect') return answer;
    // A redirect must have been returned by now. Its status is 0, so it isn't ok, and a stored
    // page would take its place.
    if (!answer.ok) return stored ?? answer;
    // A body can be read once, so each key gets its own clone. The page doesn't wait for the
    // storing, and a failure there doesn't reach it.
    if (!isPersonal(answer)) for (const key of keys) cache.put(key, answer.clone()).catch(() => {});
    return answer;
  } catch {
    return stored ?? new Response('离线不可用', { status: 503 });
  }
}

async function durableFirst(request: Request, { origin, pathname }: URL): Promise<Response> {
  const cache = await caches.open(DURABLE_CACHE);
  // Without the query, as the page's durable cache names its entries, so a file stored by either
  // is found by both.
  const key = origin + pathname;
  const stored = await cache.match(key);
  if (stored) return stored;
  const answer = await fetch(request);
  if (!answer.ok) return answer;
  // Awaited so that the count below includes the new file.
  await cache.put(key, answer.clone());
  const entries = await cache.keys();
  // Entries come in the order they were stored: with 81 the first one goes, with 80 or fewer none.
  // The limit also counts what the page itself put into this cache.
  const oldest = entries.slice(0, Math.max(0, entries.length - DURABLE_LIMIT));
  await Promise.all(oldest.map(entry => cache.delete(entry)));
  return answer;
}

async function staticFirst(request: Request): Promise<Response> {
  const cache = await caches.open(STATIC_CACHE);
  // The query takes part in the match, so "a.js?v=2" doesn't find a stored "a.js?v=1".
  const stored = await cache.match(request);
  if (stored) return stored;
  const answer = await fetch(request);
  if (!answer.ok) return answer;
  // Some scripts get a new version with every visit, and lists of files come seldom.
  await cache.delete(request, { ignoreSearch: true });
  await cache.put(request, answer.clone());
  return answer;
}

async function listedFiles(manifestUrl: string, baseUrl: string): Promise<string[]> {
  const answer = await fetch(manifestUrl, { credentials: 'same-origin' });
  // An error answer, or a list of another shape, ends as an empty list.
  const manifest = answer.ok ? ((await answer.json()) as { assets?: { url?: string }[] } | null) : null;
  const assets = Array.isArray(manifest?.assets) ? manifest.assets : [];
  return assets.flatMap(asset => {
    try {
      return asset?.url ? [new URL(asset.url, baseUrl).href] : [];
    } catch {
      // An address that can't be parsed is passed on as it stands.
      return [String(asset.url)];
    }
  });
}

/** Brings the static cache in line with the site's list of files. */
async function syncManifest({ manifestUrl, baseUrl }: SyncMessage, origin: string): Promise<void> {
  if (!manifestUrl) return;
  const files = await listedFiles(manifestUrl, baseUrl || `${origin}/lumora/`);
  // An empty list must stop here, or the clearing below would drop the whole cache.
  if (files.length === 0) return;
  const cache = await caches.open(STATIC_CACHE);
  const add = async (file: string) => {
    // Addresses include their version, so a file already held is not fetched again, while a new
    // version is.
    if (await cache.match(file)) return;
    const answer = await fetch(file, { credentials: 'same-origin' });
    if (answer.ok) await cache.put(file, answer);
  };
  // A file that fails now comes with the next list.
  await Promise.all(files.map(file => add(file).catch(() => {})));
  // Both sides are full addresses with their queries. Older versions go, and so do files stored on
  // request that the list doesn't name. This runs after the new files are in.
  const listed = new Set(files);
  const dropped = (await cache.keys()).filter(entry => !listed.has(entry.url));
  await Promise.all(dropped.map(entry => cache.delete(entry)));
}

/** The answer to a request, or null when the worker leaves it to the browser. */
export function answerRequest(request: Request, ownOrigin: string): Promise<Response> | null {
  // Response caches store GET requests alone.
  if (request.method !== 'GET') return null;
  const url = new URL(request.url);
  if (url.origin !== ownOrigin) return null;
  if (isContentPage(request, url)) return networkFirst(request, url);
  const path = url.pathname.toLowerCase();
  // Comes before the static files: "/background/7.jpg?v=1" fits both patterns, and here it is kept
  // once whatever its version.
  if (DURABLE_FILE.test(path)) return durableFirst(request, url);
  return url.searchParams.has('v') && STATIC_FILE.test(path) ? staticFirst(request) : null;
}

export function installServiceWorker(scope: WorkerScope): void {
  const { origin } = scope.location;
  // A new worker takes over without waiting for pages of the last one to close, and the claim
  // below brings pages that are already open under it.
  scope.addEventListener('install', () => void scope.skipWaiting());
  scope.addEventListener('activate', event => (event as WorkerEvent).waitUntil(scope.clients.claim()));
  scope.addEventListener('message', event => {
    const message = (event as MessageEvent<SyncMessage | null>).data;
    if (message?.type !== 'LMR_SYNC_MANIFEST') return;
    // Keeps the worker alive until the sync is done. A failed sync is dropped, and the next
    // message tries again.
    (event as Event as WorkerEvent).waitUntil(syncManifest(message, origin).catch(() => {}));
  });
  scope.addEventListener('fetch', event => {
    // respondWith must be called while the event is being dispatched, so the choice is made
    // without waiting: null at once, or a promise of the answer.
    const answer = answerRequest((event as FetchingEvent).request, origin);
    if (answer) (event as FetchingEvent).respondWith(answer);
  });
}
