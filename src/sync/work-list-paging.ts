/**
 * Long lists of works start with a short page. Once the user scrolls, more come whenever the rows
 * below the visible ones run low.
 */

import { sentenceOf } from '../kernel/request/message-of';
import { rowsOf } from '../kernel/text/ragged';
import type { WorkId, WorkTrack } from '../kernel/work';
import type { PlayQueueSource } from '../player-shell/entries/play-entries';

export interface PagedList {
  scrollEl: HTMLElement;
  listEl: HTMLElement;
  /** Selector of a row. */
  rows: string;
  hasMore(): boolean;
  /** Fetches and shows the next page. */
  loadMore(): Promise<unknown>;
}

/** A list of the home page's catalogue. */
interface CatalogList {
  state: { items: WorkTrack[]; total?: number };
  scrollEl: HTMLElement;
  listEl: HTMLElement;
  fetchMore(): Promise<unknown>;
}

interface CatalogEntry {
  kind: string;
  id: WorkId;
  entity: { id?: WorkId; name?: string } | null;
  /** The works that the page shows by now. */
  loaded: WorkTrack[];
  catalogUrl(kind: string, id: WorkId, offset: number, limit: number): string;
  catalogGet(url: string): PromiseLike<{ items?: WorkTrack[]; entity?: CatalogEntry['entity'] }>;
  toast(message: string): void;
  playQueue(items: WorkTrack[], index: number, source: PlayQueueSource): unknown;
}

declare global {
  interface Window {
    LmrCatalogWorksScroll?: {
      attach: typeof attach;
      wireCatalog(list: CatalogList): void;
      detach(key: string): void;
      playCatalogAll(entry: CatalogEntry): Promise<void>;
    };
  }
}

/** With fewer rows than this below the visible ones the next page is fetched. */
const NEAR = 50;
const AWAKE_PX = 8;
const CATALOG_MAX = 200;

const bindings = new Map<string, AbortController>();

function runsLow({ scrollEl, listEl, rows }: PagedList): boolean {
  const all = listEl.querySelectorAll(rows);
  const row = all[all.length - NEAR];
  return !row || row.getBoundingClientRect().bottom <= scrollEl.getBoundingClientRect().bottom + 1;
}

/** Replaces what was bound under the key. */
function attach(key: string, list: PagedList): void {
  detach(key);
  const binding = new AbortController();
  bindings.set(key, binding);
  let idle = true;
  let busy = false;

  async function onScroll(): Promise<void> {
    if (list.scrollEl.scrollTop > AWAKE_PX) idle = false;
    if (idle || busy || !list.hasMore() || !runsLow(list)) return;
    busy = true;
    // Who loads tells of failures; the next scroll tries again.
    await list.loadMore().catch(() => {});
    busy = false;
  }
  list.scrollEl.addEventListener('scroll', onScroll, { passive: true, signal: binding.signal });
}

function detach(key: string): void {
  bindings.get(key)?.abort();
  bindings.delete(key);
}

function wireCatalog({ state, scrollEl, listEl, fetchMore }: CatalogList): void {
  const hasMore = () => state.items.length < (state.total ?? 0);
  attach('catalog', { scrollEl, listEl, rows: '.catalog-work-row', hasMore, loadMore: fetchMore });
}

/** Plays the entry's works from the first, also those that the page doesn't show yet. */
async function playCatalogAll(entry: CatalogEntry): Promise<void> {
  const { kind, id, loaded, toast } = entry;
  const isWanted = window.LmrPlayerCore!.getCore().wishes.begin();
  try {
    const answer = await entry.catalogGet(entry.catalogUrl(kind, id, 0, CATALOG_MAX));
    if (!isWanted()) return;
    const items = rowsOf(answer.items);
    const works = loaded.length > items.length ? loaded : items;
    const entity = answer.entity ?? entry.entity;
    if (!works.length) return toast('暂无已录制作品');
    const name = entity?.name || '当前列表';
    await entry.playQueue(works, 0, { type: 'tingdan', playAll: true, id: entity?.id || id, name });
  } catch (error) {
    if (isWanted()) toast(sentenceOf(error, '播放失败'));
  }
}

export function installWorkListPaging(): void {
  window.LmrCatalogWorksScroll = { attach, wireCatalog, detach, playCatalogAll };
}
