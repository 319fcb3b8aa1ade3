/*
 * Answers with rankings of works and of the entities that hold them, and with a feed of new works,
 * playlists and collections. Rankings are worked out anew at each request: a helper sorts by a
 * count, cuts to the first 30 and shapes the rows.
 */
import { sumBy } from '../community/listening';
import type { Entity, Kind } from '../library/catalogue';
import type { Text } from '../library/spoken-works';
import type { Server } from '../server';
import { coverOf } from './content';

const RANKED = 30;
const NEW_WORKS = 18;
const CARDS = 12;

/** What is popular and what is new. */
export function discoverRoutes({ on, library, listening, playlists }: Server): void {
  // Keeps the order it is given, so callers must sort first.
  const works = (texts: Text[]) => texts.slice(0, RANKED).map(text => library.row(text));
  // Sorts a copy, because sort would reorder the library's own list.
  const by = (countOf: (text: Text) => number) =>
    [...library.texts].sort((a, b) => countOf(b) - countOf(a)).slice(0, RANKED);

  // An entity scores the sum of its five highest counts: 9, 8, 7, 6, 5 and 4 make 35, not 39.
  const entities = (kind: Kind, likes: (text: Text) => number) => {
    // By their best works: many chapters make no book popular, nor nobody a poet.
    const popular = ({ works }: Entity) =>
      works
        .map(likes)
        .sort((a, b) => b - a)
        .slice(0, 5)
        .reduce((total, count) => total + count, 0);
    // Dropping entities without works also ensures that each one left has a first work to take the
    // title from.
    return library.catalogue[kind]
      .filter(entity => entity.works.length && entity.level !== 3 && entity.name !== '佚名')
      .map(entity => ({ entity, likes: popular(entity) }))
      .sort((a, b) => b.likes - a.likes)
      .slice(0, RANKED)
      .map(({ entity }) => ({
        id: entity.id,
        name: entity.name,
        cover_url: coverOf(entity),
        top_work_title: [...entity.works].sort((a, b) => likes(b) - likes(a))[0]!.title,
      }));
  };

  on.get('api/discover/ranks.php', () => {
    const likes = ({ id }: Text) => library.countsOf(id).like;
    // The order of these pairs becomes the ranking, and each id heard must still have a text in
    // the library.
    const heard = sumBy(listening.in('30d'), ({ workId }) => workId);
    return {
      success: true,
      works: works(heard.map(([id]) => library.text(id)!)),
      likes: works(by(likes)),
      favs: works(by(({ id }) => library.countsOf(id).fav)),
      authors: entities('author', likes),
      genres: entities('genre', likes),
      types: entities('type', likes),
      guji: entities('ancient', likes),
      heji: entities('collection', likes),
      empty: {},
    };
  });

  // The playlists are copied before reverse, which works in place. The last twelve are shown, the
  // last of all first.
  on.get('api/discover/feed.php', () => ({
    success: true,
    daily: library.newest.slice(0, NEW_WORKS).map(text => library.row(text)),
    playlists: [...playlists.all]
      .reverse()
      .slice(0, CARDS)
      .map(({ id, name, intro, works }) => ({
        id,
        title: name,
        subtitle: intro,
        count: works.length,
        cover_url: coverOf({ kind: 'list', id }),
      })),
    collections: library.catalogue.collection.map(({ id, name, intro, works }) => ({
      id,
      title: name,
      subtitle: intro,
      count: works.length,
    })),
  }));
}
