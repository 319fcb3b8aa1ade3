import type { WorkTrack } from '../kernel/work';
import type { PlayerCore } from './core/player-core';
import type { PlayQueueSource } from './entries/play-entries';
import type { MiniBar } from './mini/mini-player-bar';

/** What the player's pages ask of the hub. */
export interface PlayerShellHost {
  audioEl: HTMLAudioElement;
  onExpandFull(): void;
  onCloseFull(): void;
  onToast(message: string): void;
  onPlayQueue(items: WorkTrack[], index?: number, source?: PlayQueueSource): Promise<boolean>;
  onNeedLogin(): void;
}

export interface PlayerShell {
  miniBar?: MiniBar;
  fullView: { open(): boolean; close(skipNav?: boolean): void; isOpen(): boolean } | null;
}

declare global {
  interface Window {
    LmrPlayerShell?: { init(host: PlayerShellHost): PlayerShell };
    __lmrMiniBar?: MiniBar;
    __lmrMiniCore?: PlayerCore;
  }
}

function init(host: PlayerShellHost): PlayerShell {
  const core = window.LmrPlayerCore!.getCore(host.audioEl);
  void core.tryAdoptNativeSession();
  const { onExpandFull: onExpand, onPlayQueue } = host;
  const images = window.LMR_CONTENT_CONFIG!.images;
  const miniBar = window.LmrMiniPlayerBar?.create({ core, onExpand, onPlayQueue, images, sleepTimer: null });
  window.__lmrMiniBar = miniBar;
  window.__lmrMiniCore = core;
  return { miniBar, fullView: null };
}

export function installPlayerShell(): void {
  window.LmrPlayerShell = { init };
}
