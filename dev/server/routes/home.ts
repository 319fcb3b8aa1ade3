/*
 * Serves the strips of the home page and a member's personal suggestions. One table yields, for
 * each strip, a read and a staff-only write on the same path, and the two meet in `picks`: the
 * write sets or clears an id under its kind, the read turns the ids back into rows. Suggestions
 * bypass `picks` and are drawn from the favourites and the library.
 */
import { isStaff } from '../accounts';
import { type Exchange, Refusal } from '../exchange';
import type { Entity, Kind } from '../library/catalogue';
import type { Server } from '../server';
import { shuffled } from '../shuffle';
import { coverOf } from './content';

const FOR_YOU = 18;
/** File name, kind, and the field that names the entity when staff change a strip. */
const STRIPS: [file: string, kind: Kind, field: string][] = [
  ['home-tingdan', 'list', 'tingdan_id'],
  ['home-author', 'author', 'author_id'],
  ['home-heji', 'collection', 'collection_id'],
  ['home-type', 'type', 'type_id'],
  ['home-ticai', 'genre', 'genre_id'],
  ['home-guji', 'ancient', 'guji_id'],
];

/** The strips of the home page. */
export function homeRoutes(server: Server): void {
  const { on, library, picks, ownLists } = server;

  for (const [file, kind, field] of STRIPS) {
    on.get(`api/library/${file}.php`, ({ query }) => {
      const items = stripOf(server, kind);
      // `poolN` counts the strip before the cut: 70 picks with the default limit give 60 rows and
      // a `poolN` of 70.
      return { success: true, items: items.slice(0, query.number('limit', 60)), poolN: items.length };
    });

    on.post(`api/library/${file}.php`, exchange => {
      if (!isStaff(exchange.needUser())) throw new Refusal('没有推荐权限');
      const id = exchange.body.number(field);
      // Listening lists live in `playlists`, the other kinds in the library. The check precedes
      // `picks.set`, so an unknown id is refused before it is stored.
      const known = kind === 'list' ? server.playlists.byId(id) : library.entity(kind, id);
      if (!known) throw new Refusal('没有找到内容');
      const picked = exchange.body.text('action') === 'recommend';
      picks.set(kind, id, picked);
      return { success: true, message: picked ? '已推荐到首页' : '已取消推荐' };
    });
  }

  /** Works near in kind to what the member keeps; each day in another order. */
  on.get('api/library/home-foryou.php', ({ user }: Exchange) => {
    const kept = user ? ownLists.of(user).favourites.map(id => library.text(id)!) : [];
    // A favourite may itself turn up here if another favourite shares its author or genre. With no
    // favourites `some` is false throughout, and the newest works step in below.
    const near = library.texts.filter(text =>
      kept.some(
        other => other.id !== text.id && (other.author === text.author || other.genre === text.genre),
      ),
    );
    const day = new Date().toDateString();
    // The key is the same for a member all day; guests share one, 'undefined' plus the date.
    // Shuffling comes before the cut to 18, so the choice changes as well as the order.
    const items = shuffled(near.length ? near : library.newest.slice(0, 60), `${user?.id}${day}`);
    return {
      success: true,
      items: items.slice(0, FOR_YOU).map(text => library.row(text)),
      empty: '收藏几首喜欢的作品，这里会有更多推荐',
    };
  });
}

function stripOf({ library, picks, playlists }: Server, kind: Kind): object[] {
  if (kind === 'list') {
    const lists = picks.of('list').map(id => playlists.byId(id));
    // Ids whose list is gone drop out. `kind` is added because `coverOf` takes it from the entity.
    return lists.filter(list => list !== undefined).map(list => cardRow({ ...list, kind }));
  }
  const entities = picks.of(kind).map(id => library.entity(kind, id));
  const known = entities.filter(entity => entity !== undefined);
  return kind === 'ancient' ? known.map(bookRow) : known.map(cardRow);
}

function cardRow(entity: Pick<Entity, 'kind' | 'id' | 'name'>) {
  return { id: entity.id, name: entity.name, cover_url: coverOf(entity) };
}

function bookRow({ id, name, level, parent }: Entity) {
  return { id, name, jibie: level, parent_name: parent?.name ?? '' };
}
