import { probe } from '../kernel/probe';
import { isAbort } from './fetch-abort';

/** How a play URL is wanted: by a press, or ahead of one. */
export interface PlayLaneOptions {
  laneScope?: string;
  lanePri?: number;
  /** 1 while the user waits for this very track. */
  press?: 0 | 1;
}

type Start<T> = () => T | Promise<T>;

/** What the track that is about to sound needs never waits; what other tracks need goes through the lane. */
export interface PlayDirectFetch {
  isPrefetch(options?: PlayLaneOptions): boolean;
  run<T>(url: string, start: Start<T>): Promise<T>;
  /** A prefetch waits in the lane, anything else starts at once. */
  admit<T>(url: string, options: PlayLaneOptions | undefined, start: Start<T>): Promise<T>;
}

type Id = string | number | null | undefined;

export interface PlayFirstLane {
  playLanePri(): 2;
  lyricPri2(url: string, currentId: Id): 0 | 2;
  /** The current track's texts, at once. */
  workJson<T>(url: string, start: Start<T>): Promise<T>;
  /** Any track's texts: at once for the current one, through the lane for others. */
  lyricFetch<T>(url: string, currentId: Id, start: Start<T>): Promise<T>;
  /** Whether the fetched work belongs to the track. */
  holdWantPack(track: { id?: Id } | null | undefined, work: { id?: Id } | null | undefined): boolean;
}

declare global {
  interface Window {
    LmrPlayDirectFetch?: PlayDirectFetch;
    LmrPlayFirstLane?: PlayFirstLane;
  }
}

const playDirect: PlayDirectFetch = {
  isPrefetch: ({ press, laneScope, lanePri } = {}) =>
    press !== 1 && (laneScope === 'prefetch' || lanePri === 0),

  async run(url, start) {
    try {
      return await start();
    } catch (error) {
      if (!isAbort(error)) {
        probe('net.sched', { reason: 'play-direct', persist: true, key: url.slice(0, 80) });
      }
      throw error;
    }
  },

  admit(url, options, start) {
    const lane = playDirect.isPrefetch(options) && window.LmrFetchLane;
    return lane ? lane.run(url, 0, start, 'prefetch').fresh : playDirect.run(url, start);
  },
};

const playFirst: PlayFirstLane = {
  playLanePri: () => 2,

  lyricPri2: (url, currentId) => (currentId && url.includes(`id=${encodeURIComponent(currentId)}&`) ? 2 : 0),

  workJson: playDirect.run,

  lyricFetch(url, currentId, start) {
    const lane = window.LmrFetchLane;
    if (playFirst.lyricPri2(url, currentId) === 2 || !lane) return playDirect.run(url, start);
    return lane.run(url, 0, start, 'lyric-next').fresh;
  },

  holdWantPack(track, work) {
    if (track?.id == null || work?.id == null) return false;
    const same = String(track.id) === String(work.id);
    if (!same) probe('net.sched', { reason: 'id-miss', persist: false, key: 'play-first' });
    return same;
  },
};

export function installPlayDirect(): void {
  window.LmrPlayDirectFetch = playDirect;
  window.LmrPlayFirstLane = playFirst;
}
