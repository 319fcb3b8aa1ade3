/*
 * Makes the page's single player on demand and hands it out through one object. Installing
 * publishes that object on `window` and as a shell part, then passes it to the page facades. The
 * player itself is made by the first `getCore` that brings an audio element; the other readers of
 * `core` cope with its being null.
 */
import { trackArtworkUrl, type WorkTrack } from '../../kernel/work';
import { isNativeEngineFlagOn } from './engine-flag';
import type { NativeEngine } from './engine-seam';
import { formatTime } from './format-time';
import { LOOP_META, type LoopMode, type LoopRow } from './loop-modes';
import { installPageFacades } from './page-facades';
import { PlayerCore } from './player-core';

/** The way to the page's one player. Also the part `shell.playerCore`. */
export interface PlayerFacade {
  /** The first call makes the player and needs the audio element; without one it throws. */
  getCore(audio?: HTMLAudioElement | null): PlayerCore;
  formatTime(seconds?: number): string;
  trackArtworkUrl(track: WorkTrack | null | undefined): string;
  LOOP_META: Record<LoopMode, LoopRow>;
  usesNativeEngine(): boolean;
  isNativeEngineFlagOn(): boolean;
  /** Zeros before there is a player. */
  readClock(): { currentTime: number; duration: number };
}

declare global {
  interface Window {
    LmrPlayerCore?: PlayerFacade;
  }
}

let core: PlayerCore | null = null;

export function installPlayerCore(makeEngine: (core: PlayerCore) => NativeEngine): void {
  // Installing again forgets the earlier player, so the next `getCore` needs an audio element once
  // more.
  core = null;
  const facade: PlayerFacade = {
    getCore(audio) {
      // From the second call on, an audio element that is passed in is ignored.
      if (core) return core;
      if (!audio) throw new Error('LmrPlayerCore requires audio element on first init');
      core = new PlayerCore(audio, makeEngine);
      return core;
    },
    formatTime,
    trackArtworkUrl,
    LOOP_META,
    usesNativeEngine: () => core?._usingNative ?? false,
    isNativeEngineFlagOn,
    readClock() {
      // Goes past `getCore`, which would throw here before the player is made.
      const { currentTime = 0, duration = 0 } = core?.getState() ?? {};
      return { currentTime, duration };
    },
  };
  window.LmrPlayerCore = facade;
  window.LmrShellDoor!.register('shell.playerCore', facade);
  installPageFacades(facade);
}
