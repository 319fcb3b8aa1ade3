import { neededElement } from '../../kernel/element';
import { probe } from '../../kernel/probe';
import { whenIdle } from '../../kernel/when-idle';
import { onceSounding } from '../core/once-sounding';
import type { PlayerCore } from '../core/player-core';

/** Marks the mini player from the moment another work was asked for until it sounds. */
interface LoadingMark {
  show(core: PlayerCore): void;
  hide(): void;
  /** Decides by what the player does at this moment. */
  sync(): void;
}

declare global {
  interface Window {
    LmrMiniSyncTrack?: LoadingMark;
  }
}

const MARK = 'is-cut-loading';
const REPORT_WITHIN_MS = 2000;

async function report(core: PlayerCore, loadingOn: boolean): Promise<void> {
  const button = neededElement('mini-play');
  const title = neededElement('mini-title');
  const wantId = String(core._loadWantId ?? '');
  const facts = {
    reason: loadingOn ? 'loading-on' : 'loading-off',
    key: `mini-bar.loading:${wantId}`,
    playing: core.getState().playing,
    loadingOn,
    wantPlaying: core._wantPlaying,
    wantId,
  };
  // Measuring lays the page out, and the sound is due.
  await onceSounding();
  await whenIdle(REPORT_WITHIN_MS, 0);
  const { offsetWidth: playW, offsetHeight: playH } = button;
  const titleC = getComputedStyle(title).color;
  probe('mini-bar.loading', { ...facts, titleC, playW, playH });
}

export function installLoadingMark(): void {
  /** The player that switched last; before the first switch there is nothing to decide. */
  let core: PlayerCore | null = null;

  function set(on: boolean): void {
    const { classList } = neededElement('mini-player');
    if (classList.contains(MARK) === on) return;
    classList.toggle(MARK, on);
    if (core) void report(core, on);
  }

  window.LmrMiniSyncTrack = {
    show(switching) {
      core = switching;
      set(true);
    },
    hide: () => set(false),
    sync() {
      if (core) set(core._wantPlaying && !core.getState().playing);
    },
  };
}
