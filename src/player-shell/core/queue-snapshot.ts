import { nativePlugin } from '../../kernel/native-bridge';
import { readJson, removeStored, writeText } from '../../kernel/storage/storage';
import { wholeNumber } from '../../kernel/text/whole-number';
import { idOf, sameWork, type WorkId, type WorkTrack } from '../../kernel/work';
import { expirySeconds } from './address/play-address';
import { isNativeEngineFlagOn } from './engine-flag';
import { lengthOf } from './left-at';
import type { LoopMode } from './loop-modes';
import { goesOn, queueAhead } from './next-track';
import type { PlayerCore } from './player-core';

const SNAPSHOT_KEY = 'lmr_native_queue_v1';

/** One work as the phone's engine needs it to go on while the page sleeps. */
interface QueueSnapshotRow extends WorkTrack {
  expiresAt: number;
}

export interface QueueSnapshot {
  v: 1;
  index: number;
  loop: LoopMode;
  trackId: string;
  url: string;
  position: number;
  queue: QueueSnapshotRow[];
  randomLive: boolean;
  /** When the sleep timer ends the sound, by the phone's clock. Older ones lack it. */
  sleepsAt?: number;
}

declare module '../../kernel/work' {
  interface WorkTrack {
    /** When the page last made ready for a sleep, no address could be had for it, but for others. */
    _isOutOfReach?: boolean;
  }
}

function compactTrack(track: WorkTrack): QueueSnapshotRow | null {
  if (!idOf(track) && !track.playback_url) return null;
  const row = {
    id: track.id as WorkId,
    title: track.title ?? '',
    full_title: track.full_title ?? '',
    artist: track.artist ?? '',
    genre_name: track.genre_name || track.genre || '',
    author_name: track.author_name ?? '',
    collection_name: track.collection_name ?? '',
    book_name: track.book_name ?? '',
    cover_url: track.cover_url ?? '',
    player_cover_url: track.player_cover_url ?? '',
    duration_label: track.duration_label ?? '',
    cid: wholeNumber(track.cid),
    zid: wholeNumber(track.zid),
    sid: wholeNumber(track.sid),
    gid: wholeNumber(track.gid),
  } as QueueSnapshotRow;
  const url = track.playback_url;
  if (url && !/follow-read/i.test(url)) window.LmrStateWrite!.playbackUrl(row, url);
  window.LmrStateWrite!.playbackExpires(row, expirySeconds(track._audioExpiresAt));
  return row;
}

type Ahead = ReturnType<typeof queueAhead>;

/** An engine that goes on alone would stop at a work that can't be had. */
function withinReach({ queue, index }: Ahead): Ahead {
  const isLeftOut = (row: WorkTrack, at: number) => at !== index && row._isOutOfReach;
  return {
    queue: queue.filter((row, at) => !isLeftOut(row, at)),
    index: index - queue.filter((row, at) => at < index && isLeftOut(row, at)).length,
  };
}

const FINITE: Record<LoopMode, LoopMode> = { list: 'keep', keep: 'keep', single: 'once', once: 'once' };

/**
 * A page that sleeps can't stop the engine: with a sleep timer running that gets only what begins before the
 * timer's end, and nothing that goes round.
 */
function beforeTimer(core: PlayerCore, { queue, index }: Ahead): Ahead & { loop: LoopMode } {
  const loop = core.getLoopMode();
  const timer = window.LmrSleepTimer?.active;
  if (!timer?.isActive()) return { queue, index, loop };
  const rows = loop === 'list' ? [...queue.slice(index), ...queue.slice(0, index)] : queue;
  const at = loop === 'list' ? 0 : index;
  let end = at + 1;
  let left = timer.remainingSec() + core._nativeTime - (core._nativeDuration || Infinity);
  while (left > 0 && end < rows.length) left -= lengthOf(rows[end++]!) || Infinity;
  return { queue: rows.slice(0, end), index: at, loop: FINITE[loop] };
}

function snapshotOf(core: PlayerCore, ahead: Ahead & { loop?: LoopMode }): QueueSnapshot {
  const { queue, index, loop = core.getLoopMode() } = ahead;
  const timer = window.LmrSleepTimer?.active;
  return {
    v: 1,
    index,
    loop,
    trackId: idOf(core.track),
    url: core._nativeUrl,
    position: core._nativeTime,
    queue: queue.map(compactTrack).filter(row => row !== null),
    randomLive: Boolean(window.LmrRandomPage?.isRandomLive()),
    sleepsAt: timer?.isActive() ? Date.now() + timer.remainingSec() * 1000 : 0,
  };
}

/** Keeps the queue for a restart, and hands it to the phone's engine. */
export function writeQueueSnapshot(core: PlayerCore): void {
  if (!isNativeEngineFlagOn()) return;
  const ahead = goesOn(core) ? queueAhead(core) : core;
  writeText(SNAPSHOT_KEY, JSON.stringify(snapshotOf(core, ahead)));
  const engine = nativePlugin('LumoraPlayback', 'setQueueSnapshot');
  if (!engine) return;

  const snapshot = snapshotOf(core, beforeTimer(core, withinReach(ahead)));
  const current = snapshot.queue[snapshot.index];
  if (core._nativeUrl && current && sameWork(current, core.track)) {
    window.LmrStateWrite!.playbackUrl(current, core._nativeUrl);
    window.LmrStateWrite!.playbackExpires(current, expirySeconds(core.track?._audioExpiresAt));
  }
  const queue = { json: JSON.stringify(snapshot) };
  const sent = engine.submitQueue ? engine.submitQueue(queue) : engine.setQueueSnapshot(queue);
  sent.catch(() => {});
}

export function readQueueSnapshot(): QueueSnapshot | null {
  const isSnapshot = (value: unknown) => {
    const found = value as Partial<QueueSnapshot> | null;
    return found?.v === 1 && Array.isArray(found.queue);
  };
  return readJson<QueueSnapshot | null>(SNAPSHOT_KEY, null, isSnapshot);
}

export function clearQueueSnapshot(): void {
  removeStored(SNAPSHOT_KEY);
}
