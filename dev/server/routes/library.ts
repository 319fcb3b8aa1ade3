/*
 * Keeps each member's plays and favourites and handles the listening lists, which others can open
 * and keep too. Reads and writes of a member's own data start with `needUser`; a single list can
 * be opened without signing in. Work ids to be stored pass through `knownWork` or a library lookup
 * first, so later reads can count on a text behind each id. Lists go out through `playlistRow`,
 * which fits the row to whoever is looking.
 */
import { type Account, isStaff } from '../accounts';
import { type Exchange, Refusal } from '../exchange';
import { type OwnLists, putFirst } from '../library/own-lists';
import type { Playlist } from '../library/playlists';
import type { Server } from '../server';
import { coverOf } from './content';

const PLAYS = 500;

/** What members keep: plays, favourites and listening lists. */
export function libraryRoutes(server: Server): void {
  const { on, library, ownLists, playlists } = server;

  for (const [file, name] of [
    ['history', 'history'],
    ['favorites', 'favourites'],
  ] as const) {
    on.get(`api/library/${file}.php`, exchange => {
      const ids = ownLists.of(exchange.needUser())[name];
      return { success: true, ...idsOrRows(server, ids, exchange) };
    });
  }

  on.post('api/library/history.php', exchange => {
    const lists = ownLists.of(exchange.needUser());
    const id = knownWork(server, exchange.body.number('work_id'));
    // The new play goes in before the cut, so in a full history an entry at the end makes room for
    // it.
    lists.history = putFirst(lists.history, id).slice(0, PLAYS);
    return { success: true };
  });

  on.post('api/library/favorites.php', exchange => {
    const lists = ownLists.of(exchange.needUser());
    const id = knownWork(server, exchange.body.number('work_id'));
    // Any action but 'remove' keeps the work. The count in the answer is read after this change.
    keepFavourite(server, lists, id, exchange.body.text('action') !== 'remove');
    return { success: true, fav_count: library.countsOf(id).fav };
  });

  on.get('api/library/playlists.php', exchange => ({
    success: true,
    ...playlistsOf(server, exchange.needUser()),
  }));

  on.get('api/library/playlist.php', ({ query, user }) => {
    const list = playlists.byId(query.number('id'));
    if (!list) throw new Refusal('听单不存在');
    const from = query.number('offset');
    // Offset 20 with the default page size takes positions 20 to 39. An offset past the end gives
    // no items, while `total` still tells the full length.
    const works = list.works.slice(from, from + query.number('per_page', 20));
    return {
      success: true,
      playlist: playlistRow(server, list, user),
      items: works.map(id => library.row(library.text(id)!)),
      total: list.works.length,
    };
  });

  on.post('api/library/playlists.php', exchange => {
    const user = exchange.needUser();
    const { body } = exchange;
    const action = body.text('action');
    if (action === 'create') {
      // Trimming comes first, so outer blanks don't use up the 40 characters and a name of blanks
      // alone is refused.
      const name = body.text('name').trim().slice(0, 40);
      if (!name) throw new Refusal('请填写听单名称');
      // An unknown or absent track is no error here: the list is simply created empty.
      const first = library.text(body.number('track_id'));
      const list = playlists.create(user, name, first ? [first.id] : []);
      return { success: true, message: '听单已创建', playlist: playlistRow(server, list, user) };
    }
    const list = playlists.byId(body.number('tingdan_id'));
    if (!list) throw new Refusal('听单不存在');
    // This stands before the owner check because members may keep lists that aren't theirs.
    if (action === 'favorite' || action === 'unfavorite') {
      // Taking the id out before adding it again means that keeping a list twice still counts once
      // in `favorite_count`.
      list.keptBy = list.keptBy.filter(id => id !== user.id);
      if (action === 'favorite') list.keptBy.push(user.id);
      return { success: true, message: action === 'favorite' ? '已收藏' : '已取消收藏' };
    }
    // From here on the list's contents change, which is left to its owner.
    if (list.owner !== user.id) throw new Refusal('只能修改自己的听单');
    // Checked ahead of the action, so removing a track also needs a work the library knows.
    const work = knownWork(server, body.number('track_id'));
    if (action === 'remove_track') {
      list.works = list.works.filter(id => id !== work);
      return { success: true, message: '已移出听单' };
    }
    if (action !== 'add_track') throw new Refusal('未知操作');
    // A work stands in a list at most once through this route; `remove_track` filters out every
    // match anyway.
    if (list.works.includes(work)) throw new Refusal('听单里已经有这首了');
    list.works.push(work);
    return { success: true, message: '已加入听单' };
  });
}

/** The whole list, its ids alone, or the rows of some ids: `ids_only`, `fill`. */
function idsOrRows({ library }: Server, ids: number[], { query }: Exchange) {
  if (query.flag('ids_only')) return { ids };
  // `fill` names the ids to look up in place of the member's own, so a client can fetch all ids
  // first and then rows in portions. Ids without a text are left out, and fewer rows than asked
  // may return.
  const wanted = query.has('fill') ? query.ids('fill') : ids;
  const texts = wanted.map(id => library.text(id)).filter(text => text !== undefined);
  return { items: texts.map(text => library.row(text)) };
}

/**
 * Hands the id back so that callers can check and use it in one expression; the throw ends the
 * request before anything is written.
 */
function knownWork({ library }: Server, id: number): number {
  if (!library.text(id)) throw new Refusal('作品不存在');
  return id;
}

/**
 * Brings the member's list and the work's public count into step. The count moves only when the
 * state really changes: at 5, keeping a work twice gives 6 and stays 6, and removing one that
 * wasn't kept leaves it alone. `had` must therefore be read before the list is altered.
 */
function keepFavourite({ library }: Server, lists: OwnLists, id: number, keep: boolean): void {
  const had = lists.favourites.includes(id);
  if (keep !== had) library.countsOf(id).fav += keep ? 1 : -1;
  if (keep && !had) lists.favourites = putFirst(lists.favourites, id);
  if (!keep) lists.favourites = lists.favourites.filter(other => other !== id);
}

export function playlistsOf(server: Server, user: Account) {
  const rows = (lists: Playlist[]) => lists.map(list => playlistRow(server, list, user));
  return { created: rows(server.playlists.madeBy(user)), favorited: rows(server.playlists.keptBy(user)) };
}

/**
 * The viewer may be null for a guest: `is_mine` then compares the owner with undefined, and
 * `is_favorited` is false. An owner whose account can't be found leaves `creator_name` empty.
 */
function playlistRow({ accounts, picks }: Server, list: Playlist, viewer: Account | null) {
  return {
    id: list.id,
    name: list.name,
    cover_url: coverOf({ kind: 'list', id: list.id }),
    track_count: list.works.length,
    is_mine: list.owner === viewer?.id,
    creator_name: accounts.byId(list.owner)?.nickname ?? '',
    favorite_count: list.keptBy.length,
    is_favorited: viewer !== null && list.keptBy.includes(viewer.id),
    can_recommend: isStaff(viewer),
    is_home_rec: picks.of('list').includes(list.id),
  };
}
