/** One answer fills all eight ranks. They are drawn here, or by the island while it stands. */
import type { DiscoverContext } from '../content/discover-context';
import { absMaybe } from '../content/page-openers';
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { declareIsland, openIsland } from '../kernel/open-island';
import { probe } from '../kernel/probe';
import { renewChildren } from '../kernel/renew-children';
import { createSharedRuns } from '../kernel/request/shared-runs';
import { coverSource } from '../kernel/work';
import { isAbort } from '../lanes/fetch-abort';
import { indexedRow, onRow } from './indexed-rows';
import { openEntity, RANK_KINDS, RANKS, type RankItem, type RankKind } from './rank-entities';
import { apiUrl, listOf, loadBlock, trimmed } from './requests';

/**
 * A list for each rank, in which an entry may be null, and beside them the server's own words for
 * ranks that are empty.
 */
type DiscoverRanks = Record<RankKind, (RankItem | null)[]> & { empty: Partial<Record<RankKind, string>> };

export interface DiscoverRankRow {
  /**
   * The id, or the name where there is none, with the place behind it: id 7 in third place gives
   * "7#2". An item that is ranked twice thus still has two keys.
   */
  key: string;
  /** Its place in the answer. A row that can't be shown leaves a gap. */
  idx: number;
  /**
   * Starts with the place counted from one, so idx 2 reads "3." and then the name.
   */
  title: string;
  meta: string;
  cover: string;
  topWork: string;
  raw: RankItem;
}

export interface RankLook {
  empty: string;
  /**
   * True for every rank that opens a catalogue, not just for authors. It sets the class
   * `is-authors`.
   */
  isAuthor: boolean;
  entity: boolean;
  fullTitle: boolean;
  isGuji: boolean;
}

type RankAction = (told: { kind: RankKind; row: RankItem }) => unknown;

export interface RankIsland {
  /**
   * Asked again for each rank that is drawn; while it says no, the rank is drawn as a plain list.
   */
  active(): boolean;
  setHandlers(handlers: Record<'openEntity' | 'playWork' | 'prefetchWork', RankAction>): void;
  setRank(kind: RankKind, rows: DiscoverRankRow[], look: RankLook): void;
}

declare global {
  interface Window {
    LmrViewDiscoverBridge?: { forDiscover(): RankIsland };
  }
}

export interface RankPages {
  load(): Promise<void>;
  /** Draws the last answer again. False when there is none yet. */
  replay(): boolean;
}

const ISLAND = { key: 'lmr-view-discover', script: 'discover-host', host: 'LmrViewDiscoverHost' };
const BOOK_COVER = '/images/guji-rank-placeholder.png';
const FAILED = '加载失败';

const rawCover = (item: RankItem) => trimmed(item.cover_url) || trimmed(item.ava);

/**
 * Ancient books share one cover, whatever the item brings. The others may end up with an empty
 * string, which `take` counts when the item did name a picture.
 */
function coverOf(kind: RankKind, item: RankItem): string {
  if (kind === 'guji') return window.resolveZanferAsset!(BOOK_COVER);
  const url = absMaybe(rawCover(item));
  return url && coverSource(url);
}

function discoverWorkSubline(item: RankItem): string {
  const author = trimmed(item.artist) || trimmed(item.author_name);
  return [author, trimmed(item.genre_name) || trimmed(item.collection_name)].filter(Boolean).join(' · ');
}

/**
 * Places are those of the answer, not of the rows that remain. An answer of A, null, C gives "1.A"
 * and "3.C", with idx 0 and 2, so whoever looks up a row must compare idx and not count along the
 * array.
 */
export function rankRows(kind: RankKind, items: (RankItem | null)[]): DiscoverRankRow[] {
  const isEntity = Boolean(RANKS[kind].catalog);
  return items.flatMap((raw, idx) => {
    const name = trimmed(raw?.title) || trimmed(raw?.name);
    // An id or a name is enough to stay. A row with just an id is shown as "未命名".
    if (!raw || !(raw.id || name)) return [];
    return {
      key: `${raw.id || name}#${idx}`,
      idx,
      title: `${idx + 1}.${name || '未命名'}`,
      meta: isEntity ? '' : discoverWorkSubline(raw),
      cover: coverOf(kind, raw),
      topWork: isEntity ? trimmed(raw.top_work_title) : '',
      raw,
    };
  });
}

function lookOf(kind: RankKind, empty: string): RankLook {
  const entity = Boolean(RANKS[kind].catalog);
  return {
    empty,
    isAuthor: entity,
    entity,
    fullTitle: Boolean(RANKS[kind].fullTitle),
    isGuji: kind === 'guji',
  };
}

export function rankListClass({ isAuthor, fullTitle, isGuji }: Omit<RankLook, 'empty' | 'entity'>): string {
  const marks = [isAuthor && 'is-authors', fullTitle && 'is-full-title', isGuji && 'is-guji'];
  return ['works-list discover-rank-list', ...marks].filter(Boolean).join(' ');
}

export function createRankPages(app: DiscoverContext): RankPages {
  const block = neededElement('discover-rank');
  const retry = neededElement('btn-discover-rank-retry');
  const once = createSharedRuns<void>();
  const pageOf = (kind: RankKind) => block.querySelector(`.mini-queue-page[data-rank="${kind}"]`);
  // Read at once, because the first drawing replaces these texts in the page. They serve later
  // whenever the server sends no words of its own.
  const emptyTexts = new Map(RANK_KINDS.map(kind => [kind, pageOf(kind)!.textContent]));
  // The last answer, ready to draw. It is empty until `take` has run once, and then holds an entry
  // for each rank, even one without rows. Taps look their rows up here too.
  const held = new Map<RankKind, { rows: DiscoverRankRow[]; look: RankLook }>();

  const actions = {
    openEntity: ({ kind, row }) => openEntity(kind, row),
    playWork: ({ row }) => app.playHomeWork(row),
    prefetchWork: ({ row }) => app.prefetchWork(row),
  } satisfies Record<string, RankAction>;

  // The listeners sit on the list and find the row at the time of the tap. A redraw can therefore
  // swap the rows inside without binding anything again.
  function newList(kind: RankKind, look: RankLook): Element {
    const list = toElement(html`<ul class="${rankListClass(look)}"></ul>`);
    const act = (action: RankAction) => (index: number) => {
      const row = held.get(kind)?.rows.find(({ idx }) => idx === index)?.raw;
      if (row) action({ kind, row });
    };
    onRow(list, 'click', act(look.entity ? actions.openEntity : actions.playWork));
    // Works start to load when the finger goes down, ahead of the click that plays them. Entities
    // have nothing to prefetch.
    if (!look.entity) onRow(list, 'pointerdown', act(actions.prefetchWork));
    return list;
  }

  function drawPlain(kind: RankKind, rows: DiscoverRankRow[], look: RankLook): void {
    const page = pageOf(kind);
    if (!page) return;
    // This throws the list away with its listeners, so the next answer that has rows finds no `ul`
    // and builds a new one.
    if (!rows.length)
      return page.replaceChildren(toElement(html`<p class="discover-empty">${look.empty}</p>`));
    if (!page.querySelector('ul')) page.replaceChildren(newList(kind, look));
    const drawn = rows.map(({ idx, title, meta, cover, topWork }) => {
      const end = look.entity
        ? html`${topWork && html`<span class="discover-rank-top-work">${topWork}</span>`}`
        : undefined;
      return indexedRow(idx, { title, cover, meta: meta || undefined, end });
    });
    // The `ul` itself stays, and with it the listeners that `newList` has bound.
    renewChildren(page.firstElementChild!, drawn);
  }

  function replay(): boolean {
    // The ranks are asked for while the app starts; drawing them waits until somebody looks.
    if (app.state.tab !== 'discover') return held.size > 0;
    // Looked up at each drawing, since the island may have arrived or gone since the last one.
    const island = window.LmrViewDiscoverBridge?.forDiscover();
    // The handlers go first, so that the rows can be tapped as soon as they stand.
    if (island?.active()) island.setHandlers(actions);
    for (const [kind, { rows, look }] of held) {
      if (island?.active()) island.setRank(kind, rows, look);
      else drawPlain(kind, rows, look);
    }
    return held.size > 0;
  }

  /** Null: the request has failed. */
  function take(answer: Partial<DiscoverRanks> | null, url: string): void {
    // Goes through the known ranks rather than the answer's keys. A rank that the answer leaves
    // out becomes an empty one and doesn't keep its old rows.
    for (const kind of RANK_KINDS) {
      const rows = rankRows(kind, listOf(answer?.[kind]));
      // After a failure every rank says so. Otherwise the server's words come first, then those
      // that the page came with.
      const empty = answer ? trimmed(answer.empty?.[kind]) || emptyTexts.get(kind)! : FAILED;
      held.set(kind, { rows, look: lookOf(kind, empty) });
      const reason = !answer ? 'http' : rows.length ? 'ok' : 'empty';
      const placeholderAva = rows.filter(({ raw, cover }) => rawCover(raw) && !cover).length;
      const told = { kind, n: rows.length, reason, key: kind, url };
      probe('discover.rank', answer && kind === 'authors' ? { ...told, placeholderAva } : told);
    }
    block.setAttribute('aria-busy', 'false');
    retry.hidden = answer !== null;
    // The answer is in `held` by now. If another tab is in view this draws nothing, and a later
    // `replay` catches up.
    replay();
  }

  function load(): Promise<void> {
    // Not awaited: the request goes out at once, and plain lists serve until the island is active.
    void openIsland(ISLAND);
    const url = apiUrl('discover/ranks.php');
    // Rows that are already held outlast a failed request; `take(null)` would overwrite them with
    // the failure text.
    const hasRows = () => [...held.values()].some(({ rows }) => rows.length);
    if (!retry.hidden) block.setAttribute('aria-busy', 'true');
    return once(url, () =>
      loadBlock<DiscoverRanks>(
        url,
        1,
        answer => take(answer, url),
        error => {
          // A request that is cancelled while its tab is in view has run out of time.
          const wasLeft = isAbort(error) && app.state.tab !== 'discover';
          if (!wasLeft && !hasRows()) take(null, url);
        },
      ),
    );
  }

  declareIsland({ key: ISLAND.key, label: '发现榜', file: 'discover-island', defaultOn: true });
  return { load, replay };
}
