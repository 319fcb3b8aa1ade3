/** Rows of the catalogue on the phone, so that a shelf shows at once and also without the network. */

import { isMember } from '../../kernel/account';
import { isPlainObject } from '../../kernel/is-plain-object';
import { onPageEvent } from '../../kernel/page-events';
import { pause } from '../../kernel/pause';
import { probe } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import { requestJson, type ServerAnswer } from '../../kernel/request/request';
import { onLeaving } from '../../kernel/run-soon';
import { readAnswer, writeJson } from '../../kernel/storage/storage';
import { watchScroll } from '../../kernel/watch-scroll';
import { idOf, type WorkTrack } from '../../kernel/work';
import { isAbort } from '../../lanes/fetch-abort';
import { SHELVES, type Shelf } from './playlist-tabs';

/** A work stands on one shelf of its genre, and on up to four of the other kinds. */
export interface IndexRow extends WorkTrack {
  updated_at?: string;
  zid2?: number;
  sid2?: number;
  sid3?: number;
  sid4?: number;
  gid2?: number;
  gid3?: number;
  gid4?: number;
}

interface CatalogIndex {
  /** The time of the newest change that is known here. */
  since: string;
  items: Record<string, IndexRow>;
  /** Ids, the first that came first. */
  order: string[];
}

interface ChangesAnswer extends ServerAnswer {
  items?: IndexRow[];
}

const KEY = 'lmr_catalog_index_v1';
const MAX_ITEMS = 1500;
const PAGE_ROWS = 200;
const NEXT_PAGE_MS = 800;
const START_MS = 2500;
const AFTER_UPDATE_MS = 1200;
const REACH = 10;

/** Too long to keep, or signed for an hour. */
const LEFT_OUT = ['playback_url', '_audioExpiresAt', 'srt', 'yuanwen', 'yiwen'];

let index: CatalogIndex | undefined;

function isIndex(stored: unknown): boolean {
  const { order, items } = (stored ?? {}) as Partial<CatalogIndex>;
  return Array.isArray(order) && isPlainObject(items);
}

function open(): CatalogIndex {
  if (!index) {
    index = readAnswer<CatalogIndex>(KEY, { since: '', items: {}, order: [] }, isIndex);
    const { items, order } = index;
    index.order = order.filter(id => isPlainObject(items[id]));
  }
  return index;
}

function slim(row: IndexRow): IndexRow {
  const kept = Object.entries(row).filter(([field]) => !LEFT_OUT.includes(field));
  return Object.fromEntries(kept) as unknown as IndexRow;
}

function merge(rows: IndexRow[]): void {
  const known = open();
  const { items, order } = known;
  for (const row of rows.filter(idOf)) {
    const id = idOf(row);
    if (!items[id]) order.push(id);
    items[id] = slim(row);
    const changed = row.updated_at ?? '';
    if (changed > known.since) known.since = changed;
  }
  for (const id of order.splice(0, order.length - MAX_ITEMS)) delete items[id];
}

/** The lists that the phone keeps don't tell which shelves a work stands on, and leave names empty. */
export function withShelves(track: WorkTrack): WorkTrack {
  const told = Object.entries(track).filter(([, value]) => (value ?? '') !== '');
  return { ...open().items[idOf(track)], ...Object.fromEntries(told) } as WorkTrack;
}

/** The works around one on its shelf, in the order of the index; none when it isn't stored. */
export function storedAround(shelf: Shelf, track: WorkTrack): WorkTrack[] {
  const { items, order } = open();
  const { fields } = SHELVES[shelf];
  const wanted = Number(withShelves(track)[fields[0]]);
  const isThere = (row: IndexRow) => fields.some(field => Number(row[field]) === wanted);
  const works = order.map(id => items[id]!).filter(isThere);
  const at = works.findIndex(row => idOf(row) === idOf(track));
  return at < 0 ? [] : works.slice(Math.max(0, at - REACH), at + REACH + 1);
}

export function installCatalogIndex(): void {
  index = undefined;
  let isAsking = false;
  let isChanged = false;
  const scrollRests = watchScroll();

  async function askChanges(since: string): Promise<IndexRow[]> {
    const query = `since=${encodeURIComponent(since)}&limit=${PAGE_ROWS}`;
    const url = `${window.LMR_CONTENT_CONFIG!.contentApiBase}/catalog-index.php?${query}`;
    const start = (signal: AbortSignal) => requestJson<ChangesAnswer>(url, { signal });
    const answer = await window.LmrFetchLane!.run(url, 0, start, 'prefetch').fresh;
    if (!answer?.success) throw new Error(answer?.message || 'empty');
    return answer.items ?? [];
  }

  async function refresh(): Promise<void> {
    if (isAsking) return;
    isAsking = true;
    const { since } = open();
    try {
      const rows = await askChanges(since);
      merge(rows);
      isChanged ||= rows.length > 0;
      // Without a later time the next answer would be the same.
      if (rows.length >= PAGE_ROWS && open().since !== since) {
        void pause(NEXT_PAGE_MS).then(scrollRests).then(refresh);
      }
    } catch (error) {
      const msg = messageOf(error).slice(0, 40);
      if (!isAbort(error)) probe('catalog.index', { reason: 'get-fail', msg, key: 'idx-' });
    } finally {
      isAsking = false;
    }
  }

  /** The user's own lists are tabs of the same sheet. */
  async function refreshAll(): Promise<void> {
    await scrollRests();
    void refresh();
    if (isMember()) void window.LumoraUserWorks?.syncWorks();
  }

  // Half a megabyte takes longer to write than a frame lasts, and only the next start needs it.
  onLeaving(() => {
    if (isChanged) writeJson(KEY, open());
    isChanged = false;
  });
  setTimeout(refreshAll, START_MS);
  onPageEvent('lmr-update-applied', () => setTimeout(refreshAll, AFTER_UPDATE_MS));
}
