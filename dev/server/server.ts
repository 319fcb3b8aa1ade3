// The development server: serves the built app, a sample library and a small community.
//
// A new route: open the room's file in routes/ (or add one and name it in routes/index.ts) and write
//     on.get('api/foo.php', ({ query, user }) => ({ success: true, id: query.number('id') }));
// What a handler returns is sent as JSON; `Reply` sends anything else, `throw new Refusal('…')` refuses.
// Plain data kept in `store.part('room', () => ({ … }))` outlives a restart.
// The sample works and members lie in dev/library, what the members say in its talk.ts.
//
// Bad weather, from a test: server.weather.set('api/content/works.php', 'slow', { ms: 800 })
// and from the address bar: /dev/weather?route=api/content/*&mode=fail (slow, fail, rubbish, vanish, ragged),
// /dev/weather?clear ends it.
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { fileURLToPath } from 'node:url';
import { Accounts } from './accounts';
import { Codes, type SentCode } from './codes';
import { Letters } from './community/conversations';
import { Listening } from './community/listening';
import { Moments } from './community/moments';
import { Relations } from './community/relations';
import { Takes } from './community/takes';
import { type Exchange, Fields, Refusal, Reply, readBody } from './exchange';
import { HomePicks } from './library/home-picks';
import { Library } from './library/library';
import { AllOwnLists } from './library/own-lists';
import { Playlists } from './library/playlists';
import { Notifications } from './notifications';
import { rooms } from './routes';
import { Routes } from './routing';
import { Recordings } from './speech/recordings';
import { SignedUrls } from './speech/signed-urls';
import { Voice } from './speech/voice';
import { acceptsGzip, compress, staticFile } from './static-files';
import { Store } from './store';
import { Uploads } from './uploads';
import { Weather, weatherRoutes } from './weather';

const PROJECT = fileURLToPath(new URL('../../', import.meta.url));
/** How many requests the log holds. */
const LOGGED = 20_000;
/** Shorter texts travel as they are. */
const PACKED_FROM = 1000;
/** The site keeps the app's files under both; only the first carries the session cookie. */
const APP_ROOT = /^(\/app)?\/lumora(?=\/)/;
/** Addresses without a page of their own: "/" and "/lumora", with their query. */
const START = /^\/(?:lumora)?(\?.*)?$/;
const LOOPBACK = /^(?:(?:[\w-]+\.)*localhost|127\.0\.0\.1|\[::1\])(?::(\d+))?$/;

export interface ServerOptions {
  /** 0, and nothing, take a free port. */
  port?: number;
  /** The address to listen on. Without it only this machine reaches the server, whose passwords everybody knows. */
  host?: string;
  /** The folder of the built app. */
  dist?: string;
  /** The folder of published bundles; without it there is never an update. */
  releases?: string;
  /** Keeps the state between runs; without it every run begins anew. */
  stateFile?: string;
  /** Prints neither text messages nor errors. */
  quiet?: boolean;
  /** Loads the voice at once, so that the first work sounds as fast as the next. */
  speakSoon?: boolean;
  /** Further folders: address below the host → folder. */
  mounts?: Record<string, string>;
  /** Further routes, registered last, so that they win. */
  routes?: Room[];
}

/** What the routes of a room work with. */
export interface Server {
  on: Routes;
  /** The folder of the built app. */
  dist: string;
  releases?: string;
  store: Store;
  accounts: Accounts;
  library: Library;
  playlists: Playlists;
  /** What the home page recommends. */
  picks: HomePicks;
  ownLists: AllOwnLists;
  recordings: Recordings;
  notifications: Notifications;
  signedUrls: SignedUrls;
  relations: Relations;
  moments: Moments;
  takes: Takes;
  letters: Letters;
  listening: Listening;
  codes: Codes;
  uploads: Uploads;
}

export type Room = (server: Server) => void;

export interface LoggedRequest {
  method: string;
  path: string;
  query: Record<string, unknown>;
  body: Record<string, unknown>;
  headers: IncomingMessage['headers'];
  status: number;
}

export interface DevServer {
  /** Origin, without a slash at its end. */
  url: string;
  port: number;
  weather: Weather;
  log: LoggedRequest[];
  /** Codes sent by SMS and e-mail, the newest last. */
  sms: SentCode[];
  /** Signs a sample account in and returns its session id. */
  signIn(username: string): string;
  on: Routes;
  close(): Promise<void>;
}

export async function startServer(options: ServerOptions = {}): Promise<DevServer> {
  const say = options.quiet ? () => {} : console.log;
  const store = new Store(options.stateFile);
  const accounts = new Accounts(store);
  const library = await Library.load(store);
  const voice = new Voice(join(PROJECT, '.cache/speech'));
  if (options.speakSoon) voice.prepare();
  const weather = new Weather();
  const on = new Routes();
  const log: LoggedRequest[] = [];

  const http = createServer((request, response) => {
    answer(request, response).catch(error => {
      if (!options.quiet && !response.destroyed) console.error(`${request.method} ${request.url}`, error);
      if (!response.headersSent) void send(response, new Reply('{"success":false}', { status: 500 }));
      else response.destroy();
    });
  });
  const notifications = new Notifications(http, accounts);

  const server: Server = {
    on,
    dist: options.dist ?? join(PROJECT, 'dist'),
    releases: options.releases,
    store,
    accounts,
    library,
    playlists: new Playlists(store, accounts, library),
    picks: new HomePicks(store, library.catalogue),
    ownLists: new AllOwnLists(store, library),
    recordings: new Recordings(library, voice),
    notifications,
    signedUrls: new SignedUrls(store),
    relations: new Relations(store),
    moments: new Moments(store, accounts, library),
    takes: new Takes(store, accounts, library),
    letters: new Letters(store, accounts),
    listening: new Listening(store, accounts, library),
    codes: new Codes(say),
    uploads: new Uploads(options.stateFile && join(options.stateFile, '../uploads')),
  };
  weatherRoutes(on, weather);
  for (const room of [...rooms, ...(options.routes ?? [])]) room(server);

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const isOwn = isOwnOrigin(request);
    // Another site may have pointed a name of its own at this machine.
    const isMisnamed = !options.host && !LOOPBACK.test(request.headers.host ?? '');
    if (isMisnamed || (!isOwn && request.method !== 'GET')) {
      return send(response, new Reply('Forbidden', { status: 403, type: 'text/plain' }));
    }
    if (isOwn) allowOrigin(request, response);
    if (request.method === 'OPTIONS') return send(response, new Reply('', { status: 204 }));
    const start = START.exec(request.url ?? '');
    if (start) return redirect(response, `/lumora/${start[1] ?? ''}`);

    const exchange = await readExchange(request, response, accounts).catch(() => null);
    if (!exchange) return send(response, new Reply('Bad request', { status: 400, type: 'text/plain' }));
    const entry = logged(exchange);
    log.push(entry);
    if (log.length > LOGGED) log.shift();
    response.on('close', () => {
      entry.status = response.statusCode;
    });
    if (isOfflinePhone(exchange) && on.find(exchange.method, exchange.path)) {
      response.destroy();
      return;
    }
    const storm = exchange.path.startsWith('dev/')
      ? null
      : await weather.meet(exchange, () => reply(exchange));
    if (storm === 'gone') return;
    await send(response, storm ?? (await reply(exchange)));
    if (request.method === 'POST') store.saveSoon();
  }

  async function reply(exchange: Exchange): Promise<Reply> {
    const route = on.find(exchange.method, exchange.path);
    if (!route) return (await file(exchange)) ?? notFound();
    try {
      const result = await route.handler({ ...exchange, rest: route.rest });
      if (result === null) return notFound();
      return result instanceof Reply ? result : new Reply(JSON.stringify(result ?? { success: true }));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      // Rooms read the text under one name or the other.
      const { message } = error;
      return new Reply(JSON.stringify({ success: false, message, error: message, ...error.details }));
    }
  }

  async function file(exchange: Exchange): Promise<Reply | null> {
    const { path } = exchange;
    for (const [mount, folder] of Object.entries(options.mounts ?? {})) {
      const prefix = mount.replace(/^\/|\/$/g, '');
      if (path === prefix) return new Reply('', { status: 302, headers: { location: `/${prefix}/` } });
      if (path.startsWith(`${prefix}/`)) return staticFile(folder, path.slice(prefix.length + 1), exchange);
    }
    return options.dist ? staticFile(options.dist, path, exchange) : null;
  }

  await new Promise<void>((resolve, reject) => {
    http.once('error', reject);
    http.listen(options.port ?? 0, options.host || '127.0.0.1', resolve);
  });
  const { port } = http.address() as AddressInfo;

  return {
    url: `http://localhost:${port}`,
    port,
    weather,
    log,
    sms: server.codes.sent,
    on,
    signIn(username) {
      const account = accounts.byName(username);
      if (!account) throw new Error(`There is no account "${username}"`);
      return accounts.signIn(account);
    },
    async close() {
      store.save();
      notifications.close();
      server.uploads.close();
      http.closeAllConnections();
      await Promise.all([new Promise(resolve => http.close(resolve)), voice.close()]);
    },
  };
}

async function readExchange(
  request: IncomingMessage,
  response: ServerResponse,
  accounts: Accounts,
): Promise<Exchange> {
  const url = new URL(request.url ?? '/', 'http://host');
  const session = sessionOf(request);
  const user = accounts.bySession(session);
  return {
    method: request.method ?? 'GET',
    path: decodeURIComponent(url.pathname.replace(APP_ROOT, '').slice(1)),
    rest: '',
    query: new Fields(Object.fromEntries(url.searchParams)),
    ...(await readBody(request)),
    headers: request.headers,
    origin: `http://${request.headers.host ?? 'localhost'}`,
    session,
    user,
    needUser() {
      if (!user) throw new Refusal('请先登录', { code: 'LOGIN_REQUIRED' });
      return user;
    },
    request,
    response,
  };
}

/** The app's own header wins over the cookie: inside the shell the cookie may be another account's. */
function sessionOf({ headers }: IncomingMessage): string {
  const own = headers['x-lumora-session'];
  return String(own || (/(?:^|;\s*)PHPSESSID=([^;]*)/.exec(headers.cookie ?? '')?.[1] ?? ''));
}

/** An app without a network keeps its pages and files, which lie in its package: it misses only the routes. */
function isOfflinePhone({ path, headers }: Exchange): boolean {
  if (!headers.cookie?.includes('lumora-phone-offline=1')) return false;
  return !path.startsWith('dev/') && !/^(iframe|document)$/.test(String(headers['sec-fetch-dest']));
}

function logged({ method, path, query, body, headers }: Exchange): LoggedRequest {
  return { method, path, query: query.all, body: body.all, headers, status: 0 };
}

/** The server's own pages, under whichever of its names; or no page at all. */
function isOwnOrigin({ headers: { origin, host }, socket }: IncomingMessage): boolean {
  if (!origin) return true;
  const asker = origin.replace(/^https?:\/\//, '');
  return asker === host || LOOPBACK.exec(asker)?.[1] === String(socket.localPort);
}

function allowOrigin({ headers }: IncomingMessage, response: ServerResponse): void {
  if (!headers.origin) return;
  response.setHeader('access-control-allow-origin', headers.origin);
  response.setHeader('access-control-allow-credentials', 'true');
  response.setHeader('access-control-allow-methods', 'GET, HEAD, POST, PUT, DELETE, OPTIONS');
  response.setHeader('access-control-allow-headers', headers['access-control-request-headers'] ?? '*');
  response.setHeader('access-control-expose-headers', 'Content-Length, Content-Range, Accept-Ranges, ETag');
  response.setHeader('access-control-max-age', '600');
}

function redirect(response: ServerResponse, location: string): Promise<void> {
  return send(response, new Reply('', { status: 302, headers: { location } }));
}

function notFound(): Reply {
  return new Reply('Not found', { status: 404, type: 'text/plain' });
}

async function send(response: ServerResponse, { body, options }: Reply): Promise<void> {
  const { status = 200, type = 'application/json; charset=utf-8', headers = {} } = options;
  const { method, headers: asked } = response.req;
  const isPacked = typeof body === 'string' && body.length > PACKED_FROM && acceptsGzip(asked);
  const packed = isPacked ? { 'content-encoding': 'gzip', vary: 'Accept-Encoding' } : {};
  response.writeHead(status, { 'content-type': type, 'cache-control': 'no-store', ...packed, ...headers });
  if (method === 'HEAD') response.end();
  else if (isPacked) response.end(await compress(body));
  else if (typeof body === 'string' || body instanceof Uint8Array) response.end(body);
  else await pipeline(Readable.from(body), response).catch(ignoreHangUp);
}

/** A player that seeks drops the old answer half way: no fault of ours. */
function ignoreHangUp(error: NodeJS.ErrnoException): void {
  if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE') throw error;
}
