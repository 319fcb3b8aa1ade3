/*
 * Builds the player's themes once, when the routes are registered, and serves them from memory.
 * Each entry of the table becomes a `theme.json`, its picture and, if it has one, its sound; the
 * same set of files is zipped into a pack and also served file by file. The catalogue ties these
 * together with addresses, size and hash, so its paths must match the routes registered below it.
 * Only the font is read from disk on request.
 */
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { zipSync } from 'fflate';
import { Reply } from '../exchange';
import { TYPES } from '../file-types';
import type { Server } from '../server';

/**
 * The slash at the end matters: without it, relative addresses would resolve beside `images` and
 * not inside it.
 */
const PICTURES = new URL('../../../public/zanfer-assets/images/', import.meta.url);
/** A brush like those of the two faces that the site has. */
const BRUSH = new URL('../../library/fonts/ma-shan-zheng.woff2', import.meta.url);

/** What the player looks like in each theme; its pictures and its sound are files of the app's own. */
const SKINS = [
  {
    id: 'fireplace',
    name: '围炉夜话',
    desc: '柴火噼啪，读到炉火将尽',
    cat: 'immersive',
    bg: 'gl',
    picture: 'bilu.jpg',
    preview: 'skin-previews/fireplace.jpg',
    sound: 'fireplace-loop-original-noise.mp3',
  },
  {
    id: 'pond',
    name: '荷塘月色',
    desc: '月光落在水上，鱼在水下',
    cat: 'immersive',
    bg: 'gl',
    picture: 'hetang.png',
    preview: 'skin-previews/pond.jpg',
    sound: 'chanming.mp3',
  },
  {
    id: 'shuimo',
    name: '水墨',
    desc: '一张慢慢洇开的宣纸',
    cat: 'sleep',
    bg: 'gif',
    picture: 'shuimo.png',
    preview: 'skin-thumbs/shuimo.png',
  },
];

/** Themes of the player, each as an archive and for browsers as single files. */
export function skinRoutes({ on }: Server): void {
  // The files are read synchronously here, so a missing picture or sound stops registration and
  // does not wait for a request.
  const skins = SKINS.map(({ picture, sound, bg, ...skin }) => {
    // The picture is renamed after the skin but keeps its ending: `bilu.jpg` is served as
    // `fireplace.jpg`.
    const ending = picture.slice(picture.lastIndexOf('.'));
    const content = readFileSync(new URL(picture, PICTURES));
    const theme = {
      id: skin.id,
      engine: 1,
      chrome: 'immersive',
      bg,
      lyric: 'immersive',
      extras: {
        bgAsset: `/images/${skin.id}${ending}`,
        paperInk: bg === 'gif',
        ...(sound && { hasAudio: true, audioAsset: `/sound/${sound}` }),
      },
    };
    // Each key is both the path inside the archive and the address below `skins/work/` and the id.
    // A change here must be matched in the theme's asset paths and in the catalogue's `work`.
    const files: Record<string, Buffer> = {
      'theme.json': Buffer.from(JSON.stringify(theme)),
      [`zanfer-assets/images/${skin.id}${ending}`]: content,
      ...(sound && {
        [`zanfer-assets/sound/${sound}`]: readFileSync(new URL(`../sound/${sound}`, PICTURES)),
      }),
    };
    // Level 0 stores the files without compressing them. The fixed `mtime` keeps the clock out of
    // the archive, so unchanged files give the same hash after a restart.
    return {
      ...skin,
      theme,
      ending,
      files,
      pack: Buffer.from(zipSync(files, { level: 0, mtime: '2020-01-01' })),
    };
  });

  on.get('skins/catalog.json', ({ origin }) => ({
    version: 1,
    engine: 1,
    banners: [],
    cats: [],
    items: skins.map(({ id, name, desc, cat, preview, theme, ending, pack }) => {
      // Points to the single picture that the loop below serves, for example
      // `skins/work/pond/zanfer-assets/images/pond.png`. The hash and the size, in contrast,
      // describe the very bytes of the pack route.
      const work = `${origin}/lumora/skins/work/${id}/zanfer-assets/images/${id}${ending}`;
      const { chrome, bg, lyric } = theme;
      return {
        id,
        name,
        desc,
        cat,
        thumb: `${origin}/lumora/zanfer-assets/images/${preview}`,
        preview: `${origin}/lumora/zanfer-assets/images/${preview}`,
        gif: work,
        pack: `${origin}/lumora/skins/packs/${id}.zip`,
        sha256: createHash('sha256').update(pack).digest('hex'),
        size: pack.length,
        minEngine: 1,
        spec: { chrome, bg, lyric },
        theme,
      };
    }),
  }));

  for (const { id, files, pack } of skins) {
    on.get(`skins/packs/${id}.zip`, () => new Reply(pack, { type: TYPES['.zip'] }));
    for (const [path, content] of Object.entries(files)) {
      // The type follows from the ending, so a new kind of file needs its entry in `TYPES`.
      const type = TYPES[path.slice(path.lastIndexOf('.'))];
      on.get(`skins/work/${id}/${path}`, () => new Reply(content, { type }));
    }
  }

  // Both names answer with the same woff2 file, hence a content type that differs from the ending
  // in the address.
  for (const font of ['dakai.ttf', 'XuandongKaishu.otf']) {
    on.get(`skins/fonts/${font}`, async () => new Reply(await readFile(BRUSH), { type: TYPES['.woff2'] }));
  }

  on.get('api/skin-pack.php', ({ query, origin }) => {
    const known = skins.find(({ id }) => id === query.text('id'));
    return known
      ? { ok: true, url: `${origin}/lumora/skins/packs/${known.id}.zip` }
      : { ok: false, reason: 'no-pack' };
  });
}
