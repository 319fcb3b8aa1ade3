import type { Account } from './accounts';
import { type Exchange, Reply } from './exchange';
import { TYPES } from './file-types';
import { staticFile } from './static-files';

/** Marks a phone whose page lies in its package: that page is made for nobody. */
export const PACKAGED_COOKIE = 'lumora-packaged';

/** The app page as a web site serves it: made for the user whom the browser's cookie names. */
export async function sitePage(dist: string, exchange: Exchange): Promise<Reply | null> {
  const { path, user } = exchange;
  // Below /app lies the phone's package, whose page is the same for everybody.
  const isPackaged =
    exchange.request.url?.startsWith('/app/') || exchange.headers.cookie?.includes(PACKAGED_COOKIE);
  if (!user || isPackaged) return staticFile(dist, path, exchange);
  // The file itself, neither packed nor "not modified".
  const page = await staticFile(dist, path, { ...exchange, headers: {} });
  if (!page) return null;
  const text = Buffer.from(page.body as Uint8Array).toString('utf8');
  return new Reply(madeFor(user, text), { type: TYPES['.html'] });
}

export function madeFor({ id, username, nickname, level }: Account, page: string): string {
  const boot = { isLoggedIn: true, userId: id, username, nickname, level };
  const record = JSON.stringify(boot).replace(/</g, '\\u003c');
  return page.replace(/<head>/i, head => `${head}<script>window.LMR_SERVER_BOOT = ${record}</script>`);
}
