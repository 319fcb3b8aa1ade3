/** Serves the updated copies out of the data directory, as the shell's local file server does. */
import { TYPES } from '../server/file-types';
import { readEntry } from './data-store';
import { withShell } from './with-shell';

/**
 * Just the part of the event that is used here.
 */
interface FetchEvent extends Event {
  request: Request;
  respondWith(response: Promise<Response>): void;
}

async function serve(path: string, { destination }: Request): Promise<Response> {
  const file = await readEntry(path);
  if (!file) return new Response('Not found', { status: 404 });
  const headers = { 'content-type': TYPES[path.slice(path.lastIndexOf('.'))] ?? 'application/octet-stream' };
  // Only a page loaded into an iframe goes through withShell; other requests get the stored file
  // as it is.
  return new Response(destination === 'iframe' ? withShell(await file.text()) : file, { headers });
}

addEventListener('fetch', event => {
  const { request } = event as FetchEvent;
  const { origin, pathname } = new URL(request.url);
  // Returning without respondWith leaves the request to the browser.
  if (origin !== location.origin || !pathname.startsWith('/lumora-ota/')) return;
  // "/lumora-ota/current/a.js" is looked up as "lumora-ota/current/a.js", the key in the store.
  (event as FetchEvent).respondWith(serve(decodeURIComponent(pathname.slice(1)), request));
});
