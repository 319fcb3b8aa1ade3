/** The eight ranks, and where a tap on an author, a genre or a book leads. */
import { probe } from '../kernel/probe';
import { wholeNumber } from '../kernel/text/whole-number';
import type { WorkTrack } from '../kernel/work';

interface Rank {
  /** The catalogue that its rows open. Ranks without one hold works. */
  catalog?: string;
  /** Names wrap instead of being cut. */
  fullTitle?: true;
}

/** In the order of the tabs. `discover.html` names them, and says what an empty one says. */
const TABLE = {
  works: {},
  authors: { catalog: 'author' },
  likes: {},
  favs: {},
  genres: { catalog: 'genre' },
  types: { catalog: 'type', fullTitle: true },
  guji: { catalog: 'ancient', fullTitle: true },
  heji: { catalog: 'collection', fullTitle: true },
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
