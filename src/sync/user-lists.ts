/**
 * How the user's lists on the phone and in the cloud become one: plays, favourites, own recordings.
 * Nothing here reads or writes; every function gives new lists.
 */
import { wholeNumber } from '../kernel/text/whole-number';
import type { WorkId, WorkTrack } from '../kernel/work';

/** A row as the phone made it or as the server sent it. */
export interface ListRow extends Partial<WorkTrack> {
  take_id?: WorkId;
  updated_at?: string;
  /** 1 until it is uploaded, then 0 until the cloud's own row takes its place. */
  pending?: number;
}

export interface HistorySnapshot extends ListRow {
  playback_url: string;
  /** In ms. */
  played_at: number;
}

/** One of the user's recordings. */
export interface MyReadRow extends ListRow {
  /** The phone's own name of a recording that was made on it. */
  clientKey?: string;
  work_id?: WorkId;
  /** The title of the work, where the row has one of its own. */
  work_title?: string;
  played_at?: number;
  cueCount?: number;
  durationMs?: number;
  /** Lengths of the parts, joined by commas. */
  cueMs?: string;
  kind?: 'follow' | 'aloud';
  /** The file on the phone that is still to be uploaded. Its recorder also finds it by the client key. */
  wavPath?: string;
  /** The newest in the cloud, as far as the phone knew, before this one was sent. */
  newestId?: number;
}

interface SyncPlan<Row> {
  /** The cloud's ids, each once. */
  order: number[];
  /** What was deleted here and perhaps not yet there. */
  tombs: ReadonlySet<number>;
  byId: ReadonlyMap<number, Row>;
  /** Recordings that wait for their upload. */
  pending: Row[];
  /** Rows to fetch. */
  missing: number[];
  /** Deleted here, and the cloud still has them. */
  dropIds: number[];
  /** What only the phone has. */
  extraLocal: number[];
}

export const LIST_MAX = 100;
export const NO_LIMIT = Number.MAX_SAFE_INTEGER;

/** The id of a row, or of a bare value; 0 for none. */
export function rowId(row: unknown): number {
  if (typeof row !== 'object' || row === null) return wholeNumber(row);
  const { id, take_id } = row as ListRow;
  return wholeNumber(id) || wholeNumber(take_id);
}

/** What a list remembers of a work when the phone adds it. */
export function snapshotOf(work: WorkTrack) {
  const { id, title, full_title, artist = '', genre_name = '', duration_label = '', cover_url = '' } = work;
  return { id, title: title || full_title || '', artist, genre_name, duration_label, cover_url };
}

export function putFirst<Row extends ListRow>(list: Row[], row: Row, cap = LIST_MAX): Row[] {
  return [row, ...list.filter(other => rowId(other) !== rowId(row))].slice(0, cap);
}

export const without = <Row>(list: Row[], id: number) => list.filter(row => rowId(row) !== id);

/** `cloud` holds ids, or rows with the time of their last change. */
export function planSync<Row extends ListRow>(
  cloud: unknown[],
  local: Row[],
  tombs: ReadonlySet<number> = new Set(),
): SyncPlan<Row> {
  const changes = new Map<number, string>();
  for (const entry of cloud) {
    const id = rowId(entry);
    if (id && !changes.has(id)) changes.set(id, String((entry as ListRow).updated_at ?? ''));
  }
  const byId = new Map<number, Row>();
  for (const row of local) {
    const id = rowId(row);
    if (id && !byId.has(id)) byId.set(id, row);
  }
  const isOutdated = (id: number) => {
    const row = byId.get(id);
    const changed = changes.get(id);
    return !row?.title || row.pending === 0 || (changed !== '' && changed !== String(row.updated_at ?? ''));
  };
  const order = [...changes.keys()];
  return {
    order,
    tombs,
    byId,
    pending: local.filter(row => !rowId(row) && row.pending),
    missing: order.filter(id => !tombs.has(id) && isOutdated(id)),
    dropIds: order.filter(id => tombs.has(id)),
    extraLocal: [...byId.keys()].filter(id => !changes.has(id) && !tombs.has(id)),
  };
}

/** Waiting recordings, then the cloud's order, then what only the phone has. */
export function applyFills<Row extends ListRow>(plan: SyncPlan<Row>, fetched: Row[]): Row[] {
  const rows = new Map([...plan.byId, ...fetched.map(row => [rowId(row), row] as const)]);
  const ids = new Set([...plan.order, ...plan.byId.keys()]);
  const shown = [...ids].filter(id => !plan.tombs.has(id)).map(id => rows.get(id));
  return [...plan.pending, ...shown.filter(row => row !== undefined)];
}
