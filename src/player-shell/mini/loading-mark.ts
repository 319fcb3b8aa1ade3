import { neededElement } from '../../kernel/element';
import { probe } from '../../kernel/probe';
import type { PlayerCore } from '../core/player-core';

/** Marks the mini player from the moment another work was asked for until it sounds. */
export interface LoadingMark {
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

function report(core: PlayerCore, loadingOn: boolean): void {
  const { offsetWidth: playW, offsetHeight: playH } = neededElement('mini-play');
  const wantId = String(core._loadWantId ?? '');
  probe('mini-bar.loading', {
    reason: loadingOn ? 'loading-on' : 'loading-off',
    key: `mini-bar.loading:${wantId}`,
    playing: core.getState().playing,
    loadingOn,
    wantPlaying: core._wantPlaying,
    wantId,
    titleC: getComputedStyle(neededElement('mini-title')).color,
    playW,
    playH,
  });
}

export function installLoadingMark(): void {
  /** The player that switched last; before the first switch there is nothing to decide. */
  let core: PlayerCore | null = null;

  function set(on: boolean): void {
    const { classList } = neededElement('mini-player');
    if (classList.contains(MARK) === on) return;
    classList.toggle(MARK, on);
    if (core) report(core, on);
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
