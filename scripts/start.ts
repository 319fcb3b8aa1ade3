/*
 * Builds the app, serves it and builds it again after each burst of changes in `src` or `public`.
 * The first build is awaited before the server starts, so there is something to serve. Later
 * builds queue up on `building` and don't overlap. A build that succeeds calls the functions in
 * `reloadPages`, which lets the open `dev/reload` requests send their line.
 */
import { watch } from 'node:fs';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Reply } from '../dev/server/exchange';
import { RELEASES } from '../dev/server/releases';
import { type Room, startServer } from '../dev/server/server';
import { dataWorkerRoute, shellRoutes } from '../dev/shell/routes';
import { createBuilder } from './build';

const ROOT = resolve(fileURLToPath(import.meta.url), '../..');
/**
 * Every change starts this wait anew: saves at 0 and 30 ms give one build, at about 70 ms.
 */
const SETTLE_MS = 40;

const port = Number(process.env['PORT'] ?? 8080);
const outdir = join(ROOT, 'dist');

/**
 * One function for each open request that waits for the next build.
 */
let reloadPages: (() => void)[] = [];

/** Pages keep this request open and load themselves anew when a line arrives. */
const reloadRoute: Room = ({ on }) => {
  on.get('dev/reload', () => new Reply(reloads(), { type: 'text/event-stream' }));
};

async function* reloads(): AsyncGenerator<string> {
  // A line that starts with a colon is a comment to an event stream: the page gets an answer at
  // once, but no message.
  yield ': watching\n\n';
  while (true) {
    await new Promise<void>(resolve => reloadPages.push(resolve));
    yield 'data: reload\n\n';
  }
}

const builder = await createBuilder({ outdir, dev: true, liveReload: true });
await builder.rebuild();

let building: Promise<void> = Promise.resolve();
let pending: ReturnType<typeof setTimeout> | undefined;
let filesChanged = false;

async function rebuild(): Promise<void> {
  const started = performance.now();
  // Read and cleared before the build, so that a change in `public` during it counts for the next
  // one.
  const filesToo = filesChanged;
  filesChanged = false;
  try {
    await builder.rebuild(filesToo);
  } catch {
    return; // The compiler has printed what is wrong; the next save builds again.
  }
  console.log(`Built in ${Math.round(performance.now() - started)} ms`);
  const waiting = reloadPages;
  // Pages that ask from now on wait for the next build.
  reloadPages = [];
  for (const reload of waiting) reload();
}

for (const folder of ['src', 'public']) {
  watch(join(ROOT, folder), { recursive: true }, () => {
    filesChanged ||= folder === 'public';
    clearTimeout(pending);
    pending = setTimeout(() => {
      // `rebuild` catches a failed build itself; a rejected promise here would keep all later
      // builds from running.
      building = building.then(rebuild);
    }, SETTLE_MS);
  });
}

const server = await startServer({
  host: process.env['HOST'],
  port,
  dist: outdir,
  releases: RELEASES,
  stateFile: join(ROOT, '.cache/server-state.json'),
  speakSoon: true,
  routes: [reloadRoute, shellRoutes(outdir), dataWorkerRoute],
}).catch(error => {
  if (error.code !== 'EADDRINUSE') throw error;
  console.error(`Something else listens on port ${port}. Another one: PORT=${port + 1} npm start`);
  process.exit(1);
});

console.log(`
  The app in a browser   ${server.url}/lumora/
  The app in a phone     ${server.url}/phone

  Sample accounts: demo and demo2, password lumora-demo`);
