import { probe } from '../../kernel/probe';
import { wholeNumber } from '../../kernel/text/whole-number';
import { idOf, sameWork, type WorkId, type WorkTrack } from '../../kernel/work';
import { randomOwnsPlayer } from './current-core';
import { chooseList } from './next-track';
import { onceSounding } from './once-sounding';
import type { PlayerCore } from './player-core';

/** After a single work was played, lets playback go on with works of its kind. */
interface QueueActivation {
  fromHomePlay(track: WorkTrack, core: PlayerCore, source?: PickedFrom): Promise<boolean>;
  /** Applies the list that was found while a switch to another work was under way. */
  flushPending(core: PlayerCore): boolean;
}

interface PickedFrom {
  /** The player's `_homeActivateTok` when the work was picked. */
  activateTok?: number;
}

/** How many works of the same genre, book or author are fetched to follow the one that was picked. */
const FOLLOWING_WORKS = 100;

type ListKind = 'genre' | 'book' | 'author';

interface Activation {
  tab: ListKind;
  items: WorkTrack[];
  track: WorkTrack;
  idx: number;
  activateTok?: number;
  /** The player's queue when the work was picked. */
  queue: WorkTrack[];
}

declare global {
  interface Window {
    LmrQueueActivate?: QueueActivation;
    __lmrPendingActivate?: Activation | null;
  }
}

const LISTS = [
  ['genre', 'cid'],
  ['book', 'gid'],
  ['author', 'zid'],
] as const;

type Row = WorkTrack & { work_id?: WorkId };

function tell(reason: string, fields: object): void {
  probe('queue.activate', { reason, ...fields });
}

async function worksOf(field: string, id: number): Promise<WorkTrack[]> {
  const url = `${window.LMR_CONTENT_CONFIG!.contentApiBase}/works.php?${field}=${id}&per_page=${FOLLOWING_WORKS}`;
  const ask = () => window.LumoraNativeApp!.fetchJson<{ items?: Row[]; works?: Row[] }>(url);
  try {
    const answer = await (window.LmrContentCache?.fetchJson(url, ask) ?? ask());
    // The cache hands everybody the same rows; those of the queue get marks of their own.
    const rows = (answer?.items ?? answer?.works ?? []).map(row => ({ ...row, id: row.id ?? row.work_id! }));
    return rows.filter(row => idOf(row));
  } catch {
    return [];
  }
}

const fromHomePlay: QueueActivation['fromHomePlay'] = async (track, core, source = {}) => {
  const { queue } = core;
  await onceSounding();
  for (const [tab, field] of LISTS) {
    const id = wholeNumber(track[field]);
    const items = id > 0 ? await worksOf(field, id) : [];
    if (!items.length) continue;
    activate(core, { tab, items, track, idx: 0, activateTok: source.activateTok, queue });
    return true;
  }
  tell('empty', { tab: 'seed', n: 0, fallback: 1, key: 'activate' });
  return false;
};

/** Whether the user has gone elsewhere since. */
function refuseStale(core: PlayerCore, { tab, items, track, activateTok, queue }: Activation): boolean {
  const n = items.length;
  if (randomOwnsPlayer() || core.queue !== queue) return true;
  if (activateTok !== undefined) {
    const newest = core._homeActivateTok;
    if (newest === activateTok) return false;
    tell('stale', { tab, n, tok: activateTok, liveTok: newest, key: 'activate-stale-tok' });
    return true;
  }
  const liveId = core._nativeTrackId || idOf(core.track);
  const wantId = idOf(track);
  if (!liveId || !wantId || liveId === wantId) return false;
  tell('stale', { tab, n, wantId, liveId, key: 'activate-stale' });
  return true;
}

function activate(core: PlayerCore, found: Activation): boolean {
  if (refuseStale(core, found)) return false;
  const { tab, track } = found;
  const at = found.items.findIndex(row => sameWork(row, track));
  const items = at < 0 ? [track, ...found.items] : found.items;
  const idx = Math.max(0, at);
  const n = items.length;
  chooseList(tab, items);
  if (core._cutPending) {
    window.__lmrPendingActivate = { ...found, items, idx };
    tell('defer-cut', { tab, n, key: 'activate-defer' });
    return true;
  }
  window.__lmrPendingActivate = null;
  const current = sameWork(core.track, track) ? core.track : null;
  items[idx] = completed(current ?? track, items[idx]!);
  core.submitQueue(items, idx, 'play');
  if (current) core.emit('trackchange', current);
  tell('ok', { tab, n, from: 'home', key: `activate-${tab}` });
  return true;
}

/** The played track stays itself, with the texts that it has or still waits for. */
function completed(track: WorkTrack, row: WorkTrack): WorkTrack {
  const missing = Object.entries(row).filter(([field]) => {
    const value = track[field as keyof WorkTrack];
    return value === undefined || value === null || value === '';
  });
  return Object.assign(track, Object.fromEntries(missing));
}

function flushPending(core: PlayerCore): boolean {
  const parked = window.__lmrPendingActivate;
  window.__lmrPendingActivate = null;
  return parked ? activate(core, parked) : false;
}

export function installFollowingWorks(): void {
  window.LmrQueueActivate = { fromHomePlay, flushPending };
}
