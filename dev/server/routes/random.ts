import type { Kind } from '../library/catalogue';
import type { Library } from '../library/library';
import type { Text } from '../library/spoken-works';
import type { Server } from '../server';
import { shuffled } from '../shuffle';

const MOST = 100;
/** A tag is a letter and an id, "a:5". Types have the letter "r" and their name. */
const TAGGED: Record<string, Kind> = { a: 'author', c: 'genre', g: 'ancient', s: 'collection' };

/** Works by chance, and the tags that a member has chosen for them. */
export function randomRoutes({ on, library, store }: Server): void {
  const chosen = store.part('randomTags', (): Record<number, string[]> => ({}));

  on.get('api/random/pick.php', ({ user }) => ({ success: true, tags: (user && chosen[user.id]) ?? [] }));

  on.post('api/random/pick.php', exchange => {
    chosen[exchange.needUser().id] = exchange.body.list('tags').map(String).slice(0, MOST);
    return { success: true };
  });

  on.get('api/random/pool.php', ({ query }) => {
    const heard = query.ids('exclude');
    const tags = query.text('tags').split(',').filter(Boolean);
    const tagged = library.texts.filter(
      text => !tags.length || tags.some(tag => carries(library, text, tag)),
    );
    const fresh = tagged.filter(text => !heard.includes(text.id));
    // The few works of a tag come again once all were heard.
    const pool = fresh.length ? fresh : tagged.filter(text => text.id !== heard[heard.length - 1]);
    // Whoever skips a work at once wants neither its author nor its genre next.
    const skipped = [query.number('skip_zid'), query.number('skip_cid')];
    const others = pool
      .map(text => library.row(text))
      .filter(({ zid, cid }) => zid !== skipped[0] && cid !== skipped[1]);
    const count = Math.min(MOST, Math.max(1, query.number('n', MOST)));
    return {
      success: true,
      items: shuffled(others, String(Math.random())).slice(0, count),
      empty: '这些标签下没有更多作品了',
      source: tags.length ? 'tags' : 'all',
    };
  });
}

function carries(library: Library, text: Text, tag: string): boolean {
  const letter = tag.slice(0, 1);
  const value = tag.slice(2);
  if (letter === 'r') return text.types.includes(value);
  const kind = TAGGED[letter];
  return Boolean(kind && library.entity(kind, Number(value))?.works.includes(text));
}
