import { avatarSvg, coverSvg, sceneSvg } from '../../library/pictures/covers.mjs';
import { Reply } from '../exchange';
import type { Kind } from '../library/catalogue';
import type { Server } from '../server';

/** Covers and portraits, under the media base. */
export function pictureRoutes({ on, library, playlists, accounts, uploads }: Server): void {
  on.get('tu/work/*', ({ rest }) => {
    const text = library.text(Number.parseInt(rest, 10));
    return text ? picture(coverSvg(text)) : missing();
  });

  for (const kind of Object.keys(library.catalogue) as Kind[]) {
    on.get(`tu/${kind}/*`, ({ rest }) => {
      const entity = library.entity(kind, Number.parseInt(rest, 10));
      if (!entity) return missing();
      return picture(kind === 'author' ? avatarSvg(entity) : coverSvg({ id: entity.id, title: entity.name }));
    });
  }

  on.get('tu/list/*', ({ rest }) => {
    const list = playlists.byId(Number.parseInt(rest, 10));
    return list ? picture(coverSvg({ id: list.id, title: list.name })) : missing();
  });

  on.get('tu/scene/*', ({ rest }) => {
    const [scene, id] = rest.split(/[-.]/);
    return picture(sceneSvg({ scene, id: Number(id) || 0 }));
  });

  on.get('uploads/*', async exchange => (await uploads.answer(exchange.rest, exchange)) ?? missing());

  on.get('avatar/*', async exchange => {
    const uploaded = await uploads.answer(exchange.rest, exchange);
    if (uploaded) return uploaded;
    const id = Number.parseInt(exchange.rest, 10) || 0;
    return picture(avatarSvg({ id, name: accounts.byId(id)?.nickname ?? '友' }));
  });
}

function picture(svg: string): Reply {
  return new Reply(svg, { type: 'image/svg+xml', headers: { 'cache-control': 'public, max-age=86400' } });
}

function missing(): Reply {
  return new Reply('Not found', { status: 404, type: 'text/plain' });
}
