/*
 * Answers requests for works and for the entities that group them. The works route turns to
 * recommendations if asked; otherwise it narrows the library by the entities in the query and
 * gives either a page or the rows around one work. The catalogue route gives the directory of a
 * kind, or one entity with its works, paged by the same helper. Page sizes from the query pass
 * through clampRows, on which the page arithmetic relies.
 */
import { isStaff } from '../accounts';
import type { Moments } from '../community/moments';
import { type Exchange, Refusal } from '../exchange';
import type { Entity, Kind } from '../library/catalogue';
import type { Library } from '../library/library';
import type { Playlists } from '../library/playlists';
import type { Text } from '../library/spoken-works';
import type { Server } from '../server';
import { shuffled } from '../shuffle';

/**
 * The "recent" pool of recommendations is drawn from this many of the newest works.
 */
const RECENT = 120;
const SLIDES = 5;
const MAX_ROWS = 200;
/**
 * Query fields that narrow a list of works, each with the kind of entity whose id it holds.
 */
const SCOPES: [field: string, kind: Kind][] = [
  ['cid', 'genre'],
  ['zid', 'author'],
  ['sid', 'collection'],
  ['gid', 'ancient'],
];

/** Works and the entities that hold them. */
export function contentRoutes(server: Server): void {
  const { on, library, picks, playlists } = server;

  on.get('api/content/works.php', exchange => {
    const { query } = exchange;
    // Asked first, because recommendations choose their own pool and ignore the scope fields.
    if (query.flag('recommend')) return recommend(server, exchange);
    const works = scopeOf(library, exchange);
    if (query.has('around_id') || query.has('anchor_id')) return around(library, works, exchange);
    return { success: true, ...pageOf(library, works, exchange, 30) };
  });

  on.get('api/content/work.php', ({ query }) => {
    const text = library.text(query.number('id'));
    if (!text) throw new Refusal('作品不存在');
    // Lyrics are added only on request; spreading false adds no field.
    return {
      success: true,
      work: { ...library.row(text), ...(query.flag('include_lyrics') && library.lyrics(text)) },
    };
  });

  on.get('api/content/catalog.php', exchange => {
    const { query, user } = exchange;
    const asked = query.text('kind');
    // Answered from the editors' lists, before the kind is looked up in the catalogue.
    if (asked === 'playlists') return editorsLists(playlists);
    const kind = asked as Kind;
    // The cast above checks nothing at run time. hasOwn also refuses inherited names such as
    // "toString".
    if (!Object.hasOwn(library.catalogue, kind)) throw new Refusal('没有这个分类');
    if (!query.has('id')) return { success: true, ...directory(library, kind) };
    const entity = library.entity(kind, query.number('id'));
    if (!entity) throw new Refusal('没有找到内容');
    return {
      success: true,
      kind,
      entity: {
        ...describe(entity),
        can_recommend: isStaff(user),
        is_home_rec: picks.of(kind).includes(entity.id),
      },
      children: entity.children.map(describe),
      ...pageOf(library, entity.works, exchange, 20),
    };
  });

  /** All works in the order of their last change, so that a phone can keep an index of its own. */
  on.get('api/content/catalog-index.php', ({ query }) => {
    const since = query.text('since');
    const rows = library.texts.map((text, index) => ({ ...library.row(text), updated_at: changedAt(index) }));
    // The times are UTC strings of one format, so they compare as text. The test is strict and the
    // oldest change comes first, so a phone that sends the last updated_at it got receives the
    // rows after it.
    const newer = rows.filter(row => row.updated_at > since);
    return { success: true, items: newer.slice(0, clampRows(query.number('limit', 200))) };
  });

  on.get('api/content/categories.php', () => ({
    success: true,
    groups: groupsOf(library.catalogue.genre, ({ id, name, intro }) => ({ id, name, avatar: '', intro })).map(
      ({ name, items }) => ({ name, children: items }),
    ),
  }));

  on.get('api/content/category_counts.php', () => ({
    success: true,
    counts: Object.fromEntries(library.catalogue.genre.map(({ id, works }) => [id, works.length])),
  }));
}

export function coverOf({ kind, id }: Pick<Entity, 'kind' | 'id'>): string {
  return `/tu/${kind}/${id}.webp`;
}

/**
 * Several values go out under two names: name and display_name, intro and jianjie, cover_url and
 * ava, level and jibie. A change to one must reach its twin.
 */
export function describe(entity: Entity) {
  const { id, name, intro, level, parent } = entity;
  return {
    id,
    name,
    display_name: name,
    intro,
    jianjie: intro,
    cover_url: coverOf(entity),
    ava: coverOf(entity),
    level,
    jibie: level,
    parent_name: parent?.name ?? '',
  };
}

/** "recent" holds the newest works, "all" the whole library; each seed is a different order. */
function recommend({ library, moments }: Server, { query }: Exchange) {
  const started = performance.now();
  // Any value other than "all" counts as "recent".
  const pool = query.text('pool') === 'all' ? 'all' : 'recent';
  const seed = query.text('seed', '1');
  const page = Math.max(1, query.number('page', 1));
  const perPage = clampRows(query.number('per_page', 18));
  const seen = new Set(query.ids('exclude'));
  const works = pool === 'all' ? library.texts : library.newest.slice(0, RECENT);
  // One seed must give the same order at each request, or pages would overlap. Without excluded
  // ids, page 3 at 18 rows starts at 36.
  const order = shuffled(works, seed).filter(text => !seen.has(text.id));
  // The ids already shown are left out, so what is left starts at its beginning.
  const from = seen.size ? 0 : (page - 1) * perPage;
  return {
    success: true,
    items: order.slice(from, from + perPage).map(text => library.row(text)),
    slideshow: page === 1 ? slides(library, moments) : [],
    pool,
    mode: pool,
    seed,
    rec_ms: Math.round(performance.now() - started),
  };
}

/** New works, and in their midst the latest moment that has both a picture and a work. */
function slides(library: Library, moments: Moments): object[] {
  const works = library.newest.slice(0, SLIDES).map(text => library.row(text));
  // Takes the first match, so it is the latest only if moments.all holds the newest first.
  const moment = moments.all.find(({ image, workId }) => image && workId);
  if (!moment) return works;
  const slide = {
    kind: 'moment',
    moment_id: moment.id,
    work_id: moment.workId,
    title: moment.title || moment.content.split('\n')[0],
    rec_text: library.text(moment.workId)?.title ?? '',
    cover_url: moment.image,
  };
  // Among five works the moment stands third; with two works or fewer it comes last.
  return [...works.slice(0, 2), slide, ...works.slice(2)];
}

function scopeOf(library: Library, { query }: Exchange): Text[] {
  let works: readonly Text[] = library.texts;
  for (const [field, kind] of SCOPES) {
    const id = query.number(field);
    // Each field narrows what the one before it left, so a work must match them all. An id without
    // an entity leaves no works.
    if (id > 0) works = works.filter(text => library.entity(kind, id)?.works.includes(text));
  }
  // A copy, so that no caller can reorder the library's own list.
  return [...works];
}

/** The rows on both sides of a work, or those before or after the end of what is shown. */
function around(library: Library, works: Text[], { query }: Exchange) {
  const wanted = query.number('around_id') || query.number('anchor_id');
  const at = works.findIndex(text => text.id === wanted);
  if (at < 0) throw new Refusal('作品不在这个列表里');
  const perPage = clampRows(query.number('per_page', 20));
  // For a work at index 20, around_id gives 10 to 30 by default, the work included. With 20 rows a
  // page, anchor_id gives 0 to 19 for "before" and otherwise 21 to 40, without the work itself.
  const [from, to] = query.has('around_id')
    ? [at - query.number('before', 10), at + query.number('after', 10) + 1]
    : query.text('dir') === 'before'
      ? [at - perPage, at]
      : [at + 1, at + 1 + perPage];
  // slice counts a negative bound from the end, so both are raised to 0: index 3 with 10 before it
  // starts at 0.
  const items = works.slice(Math.max(0, from), Math.max(0, to)).map(text => library.row(text));
  return { success: true, items, pagination: { total: works.length } };
}

function pageOf(library: Library, works: Text[], { query }: Exchange, rows: number) {
  const perPage = clampRows(query.number('per_page', rows));
  // An offset in the query wins over the page, and the page number is worked out from it: offset
  // 45 at 20 rows is page 3.
  const offset = query.number('offset', (Math.max(1, query.number('page', 1)) - 1) * perPage);
  return {
    items: works.slice(offset, offset + perPage).map(text => library.row(text)),
    pagination: {
      page: Math.floor(offset / perPage) + 1,
      total_pages: Math.ceil(works.length / perPage),
      total: works.length,
    },
  };
}

/** A time of its own for each work, a minute after the one before it. */
function changedAt(index: number): string {
  // Depends on the index alone, so a work keeps its time as long as the library keeps its order.
  // Index 90 lies an hour and a half after index 0.
  return new Date(Date.UTC(2026, 0, 1) + index * 60_000).toISOString();
}

function clampRows(rows: number): number {
  // 0 becomes 1 and 500 becomes 200. The lower bound matters because pageOf divides by the result.
  return Math.min(MAX_ROWS, Math.max(1, rows));
}

function directory(library: Library, kind: Kind) {
  // Entities of level 3 and those without works are left out. Types then go out as a flat list,
  // the other kinds in groups.
  const entities = library.catalogue[kind].filter(entity => entity.level !== 3 && entity.works.length);
  if (kind === 'type') return { items: entities.map(({ id, name }) => ({ id, name })) };
  return { groups: groupsOf(entities, ({ id, name }) => ({ id, name })) };
}

/** A group that holds one entity of its own name is that entity, and has its id. */
function groupsOf<T extends { id: number }>(entities: Entity[], show: (entity: Entity) => T) {
  // A Set keeps the order of first meeting, so the groups follow the catalogue.
  const names = [...new Set(entities.map(entity => entity.group))];
  return names.map((name, index) => {
    const members = entities.filter(entity => entity.group === name);
    const same = members.length === 1 && members[0]!.name === name;
    // Other groups get a made-up id from their place, 100002 for the third. It stays apart from
    // entity ids only while those are below 100000, and it moves when the groups do.
    return { id: same ? members[0]!.id : 100_000 + index, name, items: members.map(show) };
  });
}

function editorsLists(playlists: Playlists) {
  const items = playlists.editors.map(({ id, name, intro, works }) => ({
    id,
    name,
    cover_url: coverOf({ kind: 'list', id }),
    subtitle: intro,
    count: works.length,
  }));
  // All lists go out at once, so there is one page whatever the query asks.
  return { success: true, items, pagination: { page: 1, total_pages: 1, total: items.length } };
}
