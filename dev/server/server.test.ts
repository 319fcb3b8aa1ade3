/*
 * Starts one server and checks it from outside over HTTP: rubbish input, ways out of the served
 * folders, broken requests, foreign origins and the address it listens on. Requests whose path
 * must arrive exactly as written go through `send`, the others through fetch.
 */
import { request } from 'node:http';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type DevServer, startServer } from './server';

let server: DevServer;
let session: string;

beforeAll(async () => {
  server = await startServer({ quiet: true });
  session = server.signIn('demo');
});
afterAll(() => server.close());

/** Sends the path as it stands, which fetch would tidy up first. */
function send(method: string, path: string, body = '', type = 'application/json'): Promise<number> {
  return new Promise((resolve, reject) => {
    const headers = { 'x-lumora-session': session, 'content-type': type };
    const sent = request({ port: server.port, method, path, headers }, answer => {
      // The body is not needed but has to be read away, or "end" would never come.
      answer.resume();
      answer.on('end', () => resolve(answer.statusCode ?? 0));
      answer.on('error', reject);
    });
    sent.on('error', reject);
    sent.end(body);
  });
}

/**
 * These go into the address as they stand, so special characters are already escaped. "1e999" is a
 * number too large for JavaScript and turns into Infinity.
 */
const RUBBISH = [
  '',
  '0',
  '-1',
  '1e999',
  'NaN',
  '%00',
  '%F0%9F%8C%99',
  '__proto__',
  "'%20OR%201=1--",
  '[object%20Object]',
];
/**
 * Each query gives all these fields the same value at once, so a route meets the rubbish in
 * whichever of them it reads.
 */
const FIELDS = [
  'id',
  'kind',
  'action',
  'page',
  'per_page',
  'limit',
  'offset',
  'fill',
  'since',
  'q',
  'duration',
  'u',
  'tags',
  'work_id',
  'take_id',
  'user_id',
  'uid',
  'date',
  'range',
  'moment_id',
  'sign',
  'around_id',
  'before',
  'cid',
  'seed',
  'ids_only',
];
/**
 * Mostly valid JSON of the wrong shape, such as null where a list entry should be an object, and
 * one text that breaks off.
 */
const BODIES = [
  '',
  'null',
  '5',
  '[]',
  '[null]',
  '{"ops":[null,5],"cues":[null,{}],"cursors":null,"items":{}}',
  '{"a":',
  '"x"',
];

it('answers rubbish on every route without an error of its own', async () => {
  const failed: string[] = [];
  // The brackets reach the private table of routes, so a new route is tested without being listed
  // here.
  for (const { method, path } of server.on['table']) {
    if (path.startsWith('dev/')) continue;
    const address = `/lumora/${path.replace('*', 'x')}`;
    // Makes eleven addresses for each route: one without a query and one for each of the ten
    // values.
    const queries = ['', ...RUBBISH.map(value => `?${FIELDS.map(field => `${field}=${value}`).join('&')}`)];
    const tries =
      method === 'POST'
        ? BODIES.map(body =>
            send('POST', `${address}?action=comment`, body).then(status => `${body} ${status}`),
          )
        : queries.map(query => send('GET', address + query).then(status => `${query} ${status}`));
    // Refusals and 4xx answers are fine; only a 5xx counts as a failure. The status stands at the
    // end of the text, and the input before it shows which try went wrong.
    for (const result of await Promise.all(tries))
      if (/ 5\d\d$/.test(result)) failed.push(`${path} ${result}`);
  }
  expect(failed).toEqual([]);
});

it('shows no file outside its folders, however the way is written', async () => {
  // The same step upwards in several spellings: plain, with an escaped slash, escaped dots or an
  // escaped backslash, and last an absolute path.
  const outside = [
    '../package.json',
    '..%2fpackage.json',
    '%2e%2e/package.json',
    '..%5cpackage.json',
    '%2fetc%2fpasswd',
  ];
  for (const folder of ['', 'uploads/', 'avafav/', 'splash/../../', 'app/mobile/native/']) {
    for (const way of outside) {
      for (const depth of ['', '../../', '../../../../../..']) {
        const path = `/lumora/${folder}${depth}${way}`;
        // The path is compared along with the status so that a failure names it.
        expect([path, await send('GET', path)]).toEqual([path, 404]);
      }
    }
  }
});

it('outlives broken addresses and forms', async () => {
  // The last escape lacks a digit, so the path cannot be decoded.
  expect(await send('GET', '/%E0%A4%A')).toBe(400);
  expect(await send('GET', '//')).toBeLessThan(500);
  expect(await send('POST', '/lumora/api/login.php', 'no form', 'multipart/form-data; boundary=x')).toBe(400);
  // An ordinary request afterwards shows that the server is still running.
  expect(await send('GET', '/lumora/api/app-state.php')).toBe(200);
});

it('answers its own pages only, and shows reports to the owner alone', async () => {
  const ask = (origin: string, method = 'GET') =>
    fetch(`${server.url}/api/app-state.php`, { method, headers: { origin } });
  const allowed = async (origin: string) => (await ask(origin)).headers.get('access-control-allow-origin');
  const own = `http://127.0.0.1:${server.port}`;
  expect([await allowed(own), await allowed('https://elsewhere.example')]).toEqual([own, null]);
  // For a foreign origin, a GET merely lacks the header that lets a page read it, while a POST is
  // refused outright.
  expect((await ask('https://elsewhere.example', 'POST')).status).toBe(403);
  // Sent without a session, so it asks as a guest.
  expect(await (await fetch(`${server.url}/dev/reports`)).json()).toMatchObject({ success: false });
});

it('listens to other addresses only when it is told to', async () => {
  const reaches = ({ port }: DevServer) =>
    fetch(`http://127.0.0.2:${port}/api/app-state.php`).then(
      answer => answer.status,
      () => 0,
    );
  const open = await startServer({ quiet: true, host: '0.0.0.0' });
  const answers = [await reaches(server), await reaches(open)];
  await open.close();
  expect(answers).toEqual([0, 200]);
});
