/*
 * Lists short videos in a shuffled order, describes a single one and serves covers and files. The
 * table of videos is built once from `CLIPS` when the routes are set up. The list shuffles it by
 * seed, but the previous and next video of a single one follow the table's fixed order.
 */
import { fileURLToPath } from 'node:url';
import { landscapeSvg } from '../../library/pictures/covers.mjs';
import { CLIPS, clipFile } from '../../library/videos/clips';
import { type Exchange, Refusal } from '../exchange';
import type { Server } from '../server';
import { shuffled } from '../shuffle';
import { staticFile } from '../static-files';
import { picture } from './pictures';

/**
 * Resolved from this module's own place, so the folder the server is started in makes no
 * difference.
 */
const FOLDER = fileURLToPath(new URL('../../library/videos', import.meta.url));
/** Over a width of 400. */
const COVER_HEIGHT = { portrait: 532, landscape: 225 };

/** Short videos, each of a work of the library. */
export function videoRoutes({ on, library }: Server): void {
  const videos = CLIPS.map(({ title, scene, wide }, index) => {
    const text = library.titled(title);
    const row = {
      id: text.id,
      title: `${text.author}《${text.title}》`,
      cover: `/lumora/background/${scene}.svg`,
      cover_key: `${scene}.svg`,
      orient: wide ? ('landscape' as const) : ('portrait' as const),
    };
    // The file goes by the clip's place in `CLIPS`, so it is settled here, before any shuffling.
    return { row, file: clipFile(index), author: library.row(text).zid };
  });

  /** Likes and comments are those of other routes. */
  const answerOf = (path: string, exchange: Exchange) => {
    // Looked up at each request, so a route that was replaced later is the one that answers. The
    // `!` needs both addresses used below to be registered.
    const route = on.find('GET', path)!;
    // The copy keeps the query, so the other route reads the same `id`.
    return route.handler({ ...exchange, path, rest: route.rest });
  };

  on.get('api/get-videos.php', ({ query }) => {
    // A seed of 0 or none becomes 1. It goes back in the answer, so the phone can send it again
    // with the next offset.
    const [offset, seed] = [Math.max(0, query.number('offset')), query.number('seed') || 1];
    const end = offset + query.number('limit', 20);
    const items = shuffled(videos, String(seed))
      .slice(offset, end)
      .map(({ row }) => row);
    return { success: true, items, has_more: end < videos.length, seed, offset };
  });

  on.get('api/get-video.php', async exchange => {
    const at = videos.findIndex(({ row }) => row.id === exchange.query.number('id'));
    if (at < 0) throw new Refusal('视频不存在');
    // At either end of the table the neighbour is undefined, which becomes id 0 and an empty title
    // below.
    const [before, { row, file, author }, after] = [videos[at - 1]?.row, videos[at]!, videos[at + 1]?.row];
    const like = (await answerOf('api/work-like-get.php', exchange)) as {
      liked: boolean;
      like_count: number;
    };
    const comments = (await answerOf('api/library/comments.php', exchange)) as { count: number };
    return {
      success: true,
      ...row,
      author_ava: `${exchange.origin}/lumora/tu/author/${author}.webp`,
      playback_url: `videos/${file}?id=${row.id}`,
      is_liked: like.liked,
      like_count: like.like_count,
      comment_count: comments.count,
      prev_id: before?.id ?? 0,
      prev_title: before?.title ?? '',
      next_id: after?.id ?? 0,
      next_title: after?.title ?? '',
    };
  });

  /** In the shape of its card. */
  on.get('api/video-cover.php', ({ query }) => {
    const row = videos.map(video => video.row).find(({ cover_key }) => cover_key === query.text('k'));
    // `parseInt` stops at the dot, so a key "12.svg" gives 12. An unknown key ends as a 404.
    return row
      ? picture(landscapeSvg({ id: Number.parseInt(row.cover_key, 10), height: COVER_HEIGHT[row.orient] }))
      : null;
  });
  // The folder also holds the module that lists the clips, so anything but an mp4 is left
  // unanswered.
  on.get('videos/*', exchange =>
    exchange.rest.endsWith('.mp4') ? staticFile(FOLDER, exchange.rest, exchange) : null,
  );
}
