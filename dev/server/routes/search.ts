/*
 * Serves the search page: hot words, title suggestions, and a search that pages through works and
 * groups other finds by kind. A search first ranks and filters all library texts, then cuts out
 * one page, and builds the groups from the words and that page. Matching is by plain substring,
 * without folding case or splitting words. Nothing here changes any data.
 */
import { type Exchange, Refusal } from '../exchange';
import type { Kind } from '../library/catalogue';
import { durationLabel } from '../library/library';
import type { Text } from '../library/spoken-works';
import type { Server } from '../server';
import { shuffled } from '../shuffle';

const HOT = ['李白', '静夜思', '春天', '苏轼', '岳阳楼记', '中秋', '诗经', '送别', '将进酒', '论语'];
const CHIPS = 24;
const PASSAGES = 20;
const MINUTE = 60;
/** Longer than the first, up to the second number of seconds. */
const DURATIONS: Record<string, [number, number]> = {
  '1m': [0, MINUTE],
  '1-3m': [MINUTE, 3 * MINUTE],
  '3-10m': [3 * MINUTE, 10 * MINUTE],
  '10-30m': [10 * MINUTE, 30 * MINUTE],
  '30m': [30 * MINUTE, Number.POSITIVE_INFINITY],
};
/**
 * The order here is the order in which these groups follow `player` in the answer.
 */
const ENTITIES: [kind: Kind, label: string][] = [
  ['genre', '体裁'],
  ['author', '作者'],
  ['collection', '合集'],
  ['type', '类型'],
  ['ancient', '古籍'],
];

/** Finding works, people and passages by words. */
export function searchRoutes({ on, library, accounts, playlists }: Server): void {
  on.get('api/hot-keywords.php', () => ({ success: true, keywords: HOT }));

  on.get('api/get-title-suggestions.php', ({ query }) => {
    const wanted = query.text('keyword').trim();
    const found = wanted ? library.texts.filter(({ title }) => title.includes(wanted)) : [];
    const results = found.slice(0, query.number('limit', 10)).map(({ id, title }) => ({ id, title }));
    return { status: 'success', results };
  });

  on.get('api/content/search.php', exchange => {
    const { query } = exchange;
    // No `q` at all gives the landing page. A blank `q` gives the empty answer, unless a duration
    // is set: then the search browses by length, as each title includes the empty text.
    if (!query.has('q')) return landing();
    const wanted = query.text('q').trim();
    if (!wanted && !query.text('duration')) return { success: true, empty: true, items: [], groups: {} };
    const works = worksFor(exchange, wanted);
    const perPage = Math.max(1, query.number('per_page', 30));
    const page = Math.max(1, query.number('page', 1));
    // Page 2 with 30 per page takes the works at 30 to 59. A page past the end has no items but
    // still reports the full total.
    const shown = works.slice((page - 1) * perPage, page * perPage);
    return {
      success: true,
      items: shown.map(text => library.row(text)),
      pagination: { page, total_pages: Math.ceil(works.length / perPage), total: works.length },
      ...(!query.flag('works_only') && { groups: groupsFor(wanted, shown) }),
    };
  });

  function landing() {
    // The clock is the seed, so the dozen changes from one visit to the next.
    const any = shuffled(library.texts, String(Date.now())).slice(0, 12);
    return { success: true, hot_keywords: HOT, browse_any: any.map(text => library.row(text)) };
  }

  /** Titles that begin with the words come first, then other titles, then authors. */
  function worksFor({ query }: Exchange, wanted: string): Text[] {
    const duration = query.text('duration');
    if (duration && !Object.hasOwn(DURATIONS, duration)) throw new Refusal('没有这个时长');
    // The lower bound is exclusive: 60 seconds belong to `1m`, 61 to `1-3m`. Without a duration,
    // -1 lets works of 0 seconds through as well.
    const [above, upTo] = DURATIONS[duration] ?? [-1, Number.POSITIVE_INFINITY];
    // Gives 0 to 3, where 3 means no match. For 春, a title 春晓 ranks 0 and 江春 ranks 1; a match in
    // the author alone ranks 2, or 3 under `title_only`.
    const rank = ({ title, author }: Text) => {
      if (title.includes(wanted)) return title.startsWith(wanted) ? 0 : 1;
      return !query.flag('title_only') && author.includes(wanted) ? 2 : 3;
    };
    // The sort is stable, so works of equal rank keep the library's order, and pages do not shift
    // between requests while the library stays the same.
    return library.texts
      .filter(text => library.seconds(text.id) > above && library.seconds(text.id) <= upTo)
      .map(text => ({ text, place: rank(text) }))
      .filter(({ place }) => place < 3)
      .sort((a, b) => a.place - b.place)
      .map(({ text }) => text);
  }

  // `works` is the page on show, so `player` changes with the page. The other groups look through
  // everything and stay the same on each page.
  function groupsFor(wanted: string, works: Text[]) {
    const cards = works.map(({ id, title }) => ({
      id,
      name: title,
      kind: 'player',
      duration_label: durationLabel(library.seconds(id)),
    }));
    const groups: Record<string, { label: string; items: object[] }> = {
      player: { label: '作品', items: cards },
    };
    // Blank words would match each name, so browsing by duration stops at the works.
    if (!wanted) return groups;
    const chips = <T extends { id: number; name: string }>(all: readonly T[], kind: string) =>
      all
        .filter(({ name }) => name.includes(wanted))
        .slice(0, CHIPS)
        .map(({ id, name }) => ({ id, name, kind }));
    for (const [kind, label] of ENTITIES)
      groups[kind] = { label, items: chips(library.catalogue[kind], kind) };
    // Accounts carry a nickname, but `chips` matches on `name`.
    const people = accounts.all.map(({ id, nickname }) => ({ id, name: nickname }));
    groups['tingdan'] = { label: '听单', items: chips(playlists.all, 'tingdan') };
    groups['user'] = { label: '用户', items: chips(people, 'user') };
    groups['yuanwen'] = { label: '原文', items: passages(wanted) };
    return groups;
  }

  function passages(wanted: string) {
    // Gives at most one passage for each work, from the first line that holds the words. Words
    // that run over a line break are not found.
    const found = library.texts.flatMap(({ id, title, lines }) => {
      const snippet = lines.find(line => line.includes(wanted));
      return snippet ? [{ id, name: title, kind: 'yuanwen', snippet: around(snippet, wanted) }] : [];
    });
    return found.slice(0, PASSAGES);
  }
}

/** The words with what stands near them. */
function around(line: string, words: string): string {
  const at = line.indexOf(words);
  // Keeps 20 characters before and 30 after. Two words' characters at 50 in a line of 100 give 30
  // to 82, with an ellipsis at both ends; at 5 in a line of 24 the whole line stays, with none.
  const [from, to] = [Math.max(0, at - 20), at + words.length + 30];
  return `${from ? '…' : ''}${line.slice(from, to)}${to < line.length ? '…' : ''}`;
}
