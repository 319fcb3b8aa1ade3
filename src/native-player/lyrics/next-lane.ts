import { mendAnswer } from '../../kernel/request/mend-answer';
import { fillRow, idOf, type WorkTrack } from '../../kernel/work';
import { isAbort } from '../../lanes/fetch-abort';
import { currentCore } from '../../player-shell/core/current-core';
import type { PlayerCore } from '../../player-shell/core/player-core';
import { fillLyrics, type WorkAnswer } from './lyric-fill';
import { blankOtherCue, clearSlot, dropStaleFetch, type NativeLyricEnv, wantedTrack } from './wanted-work';

/** Keeps the lyrics with the work that is wanted now, however fast the user taps "next". */
export interface NextLane {
  /** The "next" press. */
  onNext(core: PlayerCore): Promise<boolean>;
  /** How far to look ahead after such a press; told once, to who asks with `read`. */
  laneForNext(core: PlayerCore, read: boolean): { live: false; depth: 1; kind: 'next' } | null;
  pushWantCue: typeof wantedTrack;
  clearNative: typeof clearSlot;
  blankOtherCue: typeof blankOtherCue;
  dropStaleFetch(env: NativeLyricEnv, track: WorkTrack, phase: string, wantId: string): boolean;
}

export interface LyricNextPrefetch {
  /** Fetches the texts of the current and the next work, again when `played` settles. */
  run(core: PlayerCore, played: Promise<unknown> | null): void;
  /** Whether a request for texts must not be cancelled. */
  keepUrl(url: string): boolean;
}

declare global {
  interface Window {
    LmrNextLane?: NextLane;
    LmrLyricNextPrefetch?: LyricNextPrefetch;
  }
}

/** The current work and the one after it: the works whose texts are worth a request. */
let kept: string[] = [];

function pullPair(core: PlayerCore): void {
  const at = core.index;
  const pair = [core.queue[at], core.queue[at + 1]];
  kept = pair.map(idOf).filter(Boolean);
  pair.forEach((track, step) => {
    if (track) void fillLyrics(fillEnv(core, track, at + step, idOf(pair[0])));
  });
}

function fillEnv(core: PlayerCore, track: WorkTrack, index: number, currentId: string) {
  return {
    track,
    index,
    player: core,
    api: window.LMR_CONTENT_CONFIG!.contentApiBase,
    async fetchJson(url: string): Promise<WorkAnswer> {
      const start = async () => (await window.fetch(url, { credentials: 'include' })).json().then(mendAnswer);
      try {
        return await (window.LmrPlayFirstLane?.lyricFetch(url, currentId, start) ?? start());
      } catch (error) {
        if (isAbort(error)) return { success: false };
        throw error;
      }
    },
    mergeWorkDetail(row: WorkTrack, work: WorkTrack) {
      fillRow(row, work);
      if (core._loadWantId === idOf(row)) core.emit('trackchange', core.track);
    },
  };
}

function run(core: PlayerCore, played: Promise<unknown> | null): void {
  pullPair(core);
  played?.then(
    () => pullPair(core),
    () => {},
  );
}

export function installNextLane(): void {
  let pressed = false;
  window.LmrLyricNextPrefetch = {
    run,
    keepUrl: url =>
      url.includes('include_lyrics=1') && kept.some(id => url.includes(`id=${encodeURIComponent(id)}&`)),
  };
  window.LmrNextLane = {
    onNext(core) {
      pressed = true;
      const played = core.next();
      run(core, played);
      return played;
    },
    laneForNext(_core, read) {
      if (!read || !pressed) return null;
      pressed = false;
      return { live: false, depth: 1, kind: 'next' };
    },
    pushWantCue: wantedTrack,
    clearNative: clearSlot,
    blankOtherCue,
    dropStaleFetch: (env, track, _phase, wantId) => dropStaleFetch(currentCore(), env, track, wantId),
  };
}
