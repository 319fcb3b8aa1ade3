/** The eight ranks, and where a tap on an author, a genre or a book leads. */
import { probe } from '../kernel/probe';
import { wholeNumber } from '../kernel/text/whole-number';
import type { WorkTrack } from '../kernel/work';

interface Rank {
  empty: string;
  /** The catalogue that its rows open. Ranks without one hold works. */
  catalog?: string;
  /** Names wrap instead of being cut. */
  fullTitle?: true;
}

/** In the order of the tabs. */
const TABLE = {
  works: { empty: '还没有热门作品' },
  authors: { empty: '还没有热门作者', catalog: 'author' },
  likes: { empty: '还没有点赞榜' },
  favs: { empty: '还没有收藏榜' },
  genres: { empty: '还没有热门体裁', catalog: 'genre' },
  types: { empty: '还没有热门类型', catalog: 'type', fullTitle: true },
  guji: { empty: '还没有热门古籍', catalog: 'ancient', fullTitle: true },
  heji: { empty: '还没有热门合集', catalog: 'collection', fullTitle: true },
} satisfies Record<string, Rank>;

export type RankKind = keyof typeof TABLE;
export const RANKS: Record<RankKind, Rank> = TABLE;
export const RANK_KINDS = Object.keys(TABLE) as RankKind[];

/** A work or an entity, as the server ranks it. */
export interface RankItem extends WorkTrack {
  name?: string;
  ava?: string;
  top_work_title?: string;
  /** Holds over the rank's own catalogue. */
  catalogKind?: string;
}

export function openEntity(kind: RankKind, item: Pick<RankItem, 'id' | 'catalogKind'>): void {
  const id = wholeNumber(item.id);
  const catalogKind = item.catalogKind || RANKS[kind].catalog;
  const home = window.LmrHomeShell;
  if (!id || !catalogKind || !home?.openCatalog) {
    return probe('discover.rank', { via: 'click', reason: 'no-catalog', kind, n: 0, key: kind });
  }
  probe('discover.rank', { via: 'click', reason: 'ok', kind, n: 1, catalogKind, key: `${kind}-${id}` });
  home.openCatalog(catalogKind, id);
}
