import { probe } from '../../kernel/probe';
import { sameWork, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from './player-core';

declare global {
  interface Window {
    /** The list that playback goes on with, and of what kind it is. */
    __lmrUserQueueTab?: string;
    __lmrUserQueueItems?: WorkTrack[];
  }
}

/** Answers beside a slot of the queue. */
const STOP = -1;
export const REPLAY = -2;

/** Why the next track is asked for: a random track skipped early, any other skip, its end, or to ready it. */
export type SkipKind = 'early' | 'soft' | 'ended' | 'ahead';

/** The user has chosen this list: it goes round, and "next" follows it in every loop mode. */
export function chooseList(tab: string, items: WorkTrack[]): void {
  window.__lmrUserQueueTab = tab;
  window.__lmrUserQueueItems = items;
}

/** Which slot follows the current track. May lengthen or replace the queue on the way. */
export async function nextIndex(core: PlayerCore, kind: SkipKind): Promise<number> {
  const random = window.LmrRandomPage;
  if (random && (random.isRandomLive() || window.LmrPlaySlots?.owner() === 'random')) {
    return random.randomNextIndex(core, kind);
  }
  const mode = core.getLoopMode();
  const goesOn = mode === 'keep' || mode === 'list';
  if (goesOn && sameWork(core.queue[core.index], core.track)) {
    const following = followingSlot(core);
    if (following !== null) return following;
  }
  const chosen = afterInChosenList(core);
  if (chosen !== null) return chosen;
  if (mode === 'once') return STOP;
  if (mode === 'single') return REPLAY;
  const following = followingSlot(core);
  if (following !== null) return following;
  const tab = window.__lmrUserQueueTab ?? '';
  probe('queue.next', { reason: 'empty', mode, tab, n: 0, key: 'next' });
  return wrapped(core);
}

function followingSlot(core: PlayerCore): number | null {
  return core.index + 1 < core.queue.length ? core.index + 1 : null;
}

function wrapped(core: PlayerCore): number {
  return core.queue.length > 1 ? 0 : REPLAY;
}

function afterInChosenList(core: PlayerCore): number | null {
  const list = window.__lmrUserQueueTab ? (window.__lmrUserQueueItems ?? []) : [];
  if (!list.length) return null;
  if (list.length === 1) return REPLAY;
  // A tab is chosen before its rows have come.
  const isOwn = window.__lmrUserQueueTab === 'myread' && list.every(row => row.take_id);
  const isQueued = isOwn === core._queueFromMyRead && isStretchOf(core.queue, list);
  if (isQueued && sameWork(core.queue[core.index], core.track)) return (core.index + 1) % core.queue.length;
  const at = placeIn(list, core.track);
  core.stateSource(isOwn ? 'myRead' : 'work');
  core.submitQueue(list, at, 'play');
  return (at + 1) % list.length;
}

/** A list of recordings may hold several of one work. */
function placeIn(list: WorkTrack[], track: WorkTrack | null): number {
  const rows = list.filter(row => sameWork(row, track));
  const row = rows.find(({ take_id }) => Number(take_id) === Number(track?.take_id)) ?? rows[0];
  return row ? list.indexOf(row) : 0;
}

/** Of a long list the playlist sheet knows only the works around the current one. */
function isStretchOf(queue: WorkTrack[], list: WorkTrack[]): boolean {
  const from = queue.findIndex(row => sameWork(row, list[0]));
  return from >= 0 && list.every((row, i) => sameWork(row, queue[from + i]));
}
