import type { EngineTrack } from '../../../src/kernel/native-bridge';

/** The page's queue, as the engine keeps it for the time when the page sleeps. */
export interface Queue {
  index: number;
  loop: 'keep' | 'list' | 'single' | 'once';
  queue: QueueRow[];
  randomLive: boolean;
}

interface QueueRow {
  id: string | number;
  title?: string;
  artist?: string;
  genre_name?: string;
  cover_url?: string;
  playback_url?: string;
  /** Seconds. */
  expiresAt?: number;
}

export function readQueue(json: string): Queue | null {
  try {
    const queue = JSON.parse(json) as Queue;
    return Array.isArray(queue.queue) ? queue : null;
  } catch {
    return null;
  }
}

/** The row that a track is followed or preceded by; null at either end, unless the list goes round. */
export function neighbour(queue: Queue, trackId: string, step: 1 | -1): EngineTrack | null {
  const found = queue.queue.findIndex(row => String(row.id) === trackId);
  const at = (found < 0 ? queue.index : found) + step;
  const count = queue.queue.length;
  const row = queue.queue[queue.loop === 'list' && !queue.randomLive && count ? (at + count) % count : at];
  return row ? toTrack(row) : null;
}

function toTrack(row: QueueRow): EngineTrack {
  return {
    trackId: String(row.id),
    url: row.playback_url ?? '',
    title: row.title ?? '',
    artist: row.artist ?? '',
    genre: row.genre_name ?? '',
    coverUrl: row.cover_url ?? '',
    expiresAt: row.expiresAt ?? 0,
  };
}

/** Expiries come in seconds or milliseconds; 0 is none. */
export function isExpired(track: EngineTrack): boolean {
  const at = Number(track.expiresAt) || 0;
  return at > 0 && (at > 1e12 ? at : at * 1000) <= Date.now();
}
