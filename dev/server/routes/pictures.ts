/*
 * Answers picture addresses, most of them with SVG drawn on request from a title, a name or an id,
 * the others with files from the app's image folder or with uploads. Handlers parse the id from
 * the rest of the path and return null when the entity is not found. The cover proxy looks up one
 * of the other routes and calls its handler directly, so it depends on what is registered on the
 * same `on`.
 */
import { fileURLToPath } from 'node:url';
import { avatarSvg, coverSvg, landscapeSvg, sceneSvg } from '../../library/pictures/covers.mjs';
import { Reply } from '../exchange';
import type { Kind } from '../library/catalogue';
import type { Server } from '../server';
import { staticFile } from '../static-files';

const APP_PICTURES = fileURLToPath(new URL('../../../public/zanfer-assets/images', import.meta.url));

/** Covers and portraits, under the media base. */
export function pictureRoutes({ on, library, playlists, accounts, uploads }: Server): void {
  on.get('tu/work/*', ({ rest }) => {
    // `parseInt` stops at the first character that is no digit, so `12.svg` gives 12.
    const text = library.text(Number.parseInt(rest, 10));
    return text ? picture(coverSvg(text)) : null;
  });

  for (const kind of Object.keys(library.catalogue) as Kind[]) {
    on.get(`tu/${kind}/*`, ({ rest }) => {
      const entity = library.entity(kind, Number.parseInt(rest, 10));
      if (!entity) return null;
      return picture(kind === 'author' ? avatarSvg(entity) : coverSvg({ id: entity.id, title: entity.name }));
    });
  }

  on.get('tu/list/*', ({ rest }) => {
    const list = playlists.byId(Number.parseInt(rest, 10));
    return list ? picture(coverSvg({ id: list.id, title: list.name })) : null;
  });

  on.get('tu/scene/*', ({ rest }) => {
    // `pond-3.svg` splits into `pond`, `3` and `svg`. In `pond.svg` the second piece is `svg`,
    // which is no number, so the id becomes 0.
    const [scene, id] = rest.split(/[-.]/);
    return picture(sceneSvg({ scene, id: Number(id) || 0 }));
  });

  on.get('background/*', ({ rest }) => picture(landscapeSvg({ id: Number.parseInt(rest, 10) || 0 })));

  // Pictures of the media base that also travel inside the app.
  on.get('images/changpian.png', exchange => staticFile(APP_PICTURES, 'changpian.png', exchange));
  on.get('images/changzhen3.png', exchange => staticFile(APP_PICTURES, 'changzhen3.png', exchange));
  on.get('avafav/*', exchange => staticFile(APP_PICTURES, exchange.rest, exchange));

  /** Hands on a picture of this server, so that a canvas may read it, or with `hex` only its colour. */
  on.get('api/cover-proxy.php', async exchange => {
    const { query, origin } = exchange;
    // The origin serves as base, so `u` may be relative or absolute. Only the path is kept; host
    // and query fall away.
    const { pathname } = new URL(query.text('u', '/'), origin);
    const path = decodeURIComponent(pathname).replace(/^\/(lumora\/)?/, '');
    // The three folders limit what can be reached this way and keep the proxy from finding itself.
    const route = /^(tu|avatar|uploads)\//.test(path) && on.find('GET', path);
    if (!route) return null;
    // The handler runs in this process with the caller's exchange; only `path` and `rest` are
    // replaced, so it still sees the proxy's own query.
    const reply = (await route.handler({ ...exchange, path, rest: route.rest })) as Reply | null;
    if (!reply || !query.flag('hex')) return reply;
    const hex = typeof reply.body === 'string' ? toneOf(reply.body) : '';
    return { ok: hex !== '', hex };
  });

  on.get('uploads/*', exchange => uploads.answer(exchange.rest, exchange));

  on.get('avatar/*', async exchange => {
    // An uploaded portrait wins; otherwise one is drawn from the nickname, or from 友 if the id is
    // unknown.
    const uploaded = await uploads.answer(exchange.rest, exchange);
    if (uploaded) return uploaded;
    const id = Number.parseInt(exchange.rest, 10) || 0;
    return picture(avatarSvg({ id, name: accounts.byId(id)?.nickname ?? '友' }));
  });
}

/** The colour that a drawn picture has on the whole: halfway between its paper and its first wash. */
function toneOf(svg: string): string {
  const paper = /fill="#([0-9a-f]{6})"/.exec(svg)?.[1];
  // Without a gradient the wash equals the paper, and the result is the paper's own colour.
  const wash = /stop-color="#([0-9a-f]{6})"/.exec(svg)?.[1] ?? paper;
  if (!paper || !wash) return '';
  const [under, over] = [paper, wash].map(hex => Buffer.from(hex, 'hex'));
  // Averages channel by channel: paper `f0e0d0` and wash `102030` give `#808080`. Halves are cut
  // off, as a buffer holds whole bytes.
  return `#${Buffer.from(under!.map((channel, i) => (channel + over![i]!) / 2)).toString('hex')}`;
}

export function picture(svg: string): Reply {
  return new Reply(svg, { type: 'image/svg+xml', headers: { 'cache-control': 'public, max-age=86400' } });
}
