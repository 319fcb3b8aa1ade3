/** Where the user stopped in each work, for as long as they want it kept. */
import { isPlainObject } from '../kernel/is-plain-object';
import { withinOrNull } from '../kernel/request/within';
import { readJson, readText, writeJson } from '../kernel/storage/storage';
import { PROGRESS_KEY } from '../kernel/storage/stored-keys';
import type { WorkId } from '../kernel/work';

export interface PlayProgressEntry {
  /** Position in seconds. */
  t: number;
  /** When it was saved, in ms. */
  at: number;
}

type PositionMap = Record<string, PlayProgressEntry>;

/** A position as another phone has left it. */
export interface PulledPosition {
  work_id: WorkId;
  progress: number;
  updated_at?: string;
}

/** Days, "0" for not at all. */
export type KeepMode = '0' | '1' | '7' | '30' | 'forever';

declare global {
  interface Window {
    LmrPlayProgressRepo?: { readMap(): PositionMap; purge(): Promise<void> };
  }
}

export const KEEP_KEY = 'lumora_progress_keep_v1';
/** The database may stamp a position so much later than the page did. */
const WRITE_LAG_MS = 5000;
const DAY_MS = 86_400_000;
/** A sound waits for the position, and a database may never answer. */
const ANSWER_MS = 300;

const store = () => window.LumoraOfflineStore!;

export function keepMode(): KeepMode {
  const mode = readText(KEEP_KEY);
  return ['0', '1', '7', '30'].includes(mode) ? (mode as KeepMode) : 'forever';
}

function isAlive(at: number): boolean {
  const mode = keepMode();
  if (mode === '0') return false;
  return mode === 'forever' || !at || Date.now() - at < Number(mode) * DAY_MS;
}

export function readMap(): PositionMap {
  const stored = Object.entries(readJson<PositionMap>(PROGRESS_KEY, {}, isPlainObject));
  return Object.fromEntries(stored.filter(([, entry]) => isPlainObject(entry)));
}

// Without the database the page's own copy serves alone.
const rowsInStore = () =>
  store()
    .getAllProgressMap()
    .catch((): PositionMap => ({}));
const keepInStore = (id: string, seconds: number) =>
  store()
    .setProgress(id, seconds)
    .catch(() => {});

export function saveLocal(workId: WorkId, seconds: number): void {
  if (keepMode() === '0') return;
  void keepInStore(String(workId), seconds);
  writeJson(PROGRESS_KEY, { ...readMap(), [workId]: { t: seconds, at: Date.now() } });
}

/** The work begins at its start again. */
function drop(id: string): 0 {
  const { [id]: _, ...others } = readMap();
  writeJson(PROGRESS_KEY, others);
  void keepInStore(id, 0);
  return 0;
}

/** The position in seconds, 0 for none. */
export async function loadOne(workId: WorkId): Promise<number> {
  if (keepMode() === '0') return 0;
  const id = String(workId);
  const row = await withinOrNull(ANSWER_MS, store().getProgressMeta(id));
  if (row?.at && !isAlive(row.at)) return drop(id);
  // The page's own copy is written at once and outlasts a sign-out; it lags only when its storage is full.
  const copy = readMap()[id];
  const entry = row?.t && (!copy || row.at - copy.at > WRITE_LAG_MS) ? row : copy;
  return entry && isAlive(entry.at) ? Number(entry.t) || 0 : drop(id);
}

/** The database stamps when it wrote; of another phone's position only the copy knows when it was saved. */
function savedAt(row?: PlayProgressEntry, entry?: PlayProgressEntry): number {
  // A zero that the phone wrote for a work it doesn't know, or no longer, is nobody's position.
  if (!entry && !row?.t) return 0;
  if (row && entry && row.t === entry.t) return entry.at;
  return Math.max(row?.at ?? 0, entry?.at ?? 0);
}

interface Merged {
  /** The works with which another phone has gone on. The page knows their places by now. */
  news: Set<string>;
  /** A slow phone may take longer. */
  isStored: Promise<unknown>;
}

/** Takes over what was saved later than the phone's own. */
export async function mergeMany(rows: PulledPosition[], isWanted = () => true): Promise<Merged> {
  const news = new Set<string>();
  const writes: Promise<unknown>[] = [];
  // Another tab may hear the same at the same time, and each has to drop what it waits to tell.
  const before = readMap();
  const known = rows.length && keepMode() !== '0' ? await rowsInStore() : null;
  if (!known || !isWanted()) return { news, isStored: Promise.resolve() };
  const map = readMap();
  for (const { work_id, progress, updated_at } of rows) {
    const at = updated_at ? Date.parse(updated_at) || 0 : Date.now();
    if (!work_id || !isAlive(at)) continue;
    const id = String(work_id);
    if (savedAt(known[id], map[id]) > at) continue;
    // The cloud repeats this phone's own too, perhaps in whole seconds and with a time of its own.
    if (Math.abs(progress - (before[id]?.t ?? 0)) >= 1) news.add(id);
    map[id] = { t: progress, at };
    if (progress !== (known[id]?.t ?? 0)) writes.push(keepInStore(id, progress));
  }
  writeJson(PROGRESS_KEY, map);
  return { news, isStored: Promise.all(writes) };
}

/** Forgets what is older than the user wants it kept. */
export async function purge(): Promise<void> {
  const alive = Object.entries(readMap()).filter(([, { at }]) => isAlive(at));
  writeJson(PROGRESS_KEY, Object.fromEntries(alive));
  const rows = await rowsInStore();
  const expired = Object.keys(rows).filter(id => !isAlive(rows[id]!.at));
  await Promise.all(expired.map(id => keepInStore(id, 0)));
}

export function installPlayProgress(): void {
  window.LmrPlayProgressRepo = { readMap, purge };
}
