/*
 * Builds the player around one audio element and offers the builder to the rest of the app through
 * `window`. `installPlayerShell` only registers `init`; nothing is created until the hub calls it
 * with its callbacks. From then on one core, one set of images and one sleep timer are shared by
 * the mini bar and the full view, so both act on the same playback.
 */
import type { WorkTrack } from '../kernel/work';
import type { PlayerCore } from './core/player-core';
import type { PlayQueueSource } from './entries/play-entries';
import type { PageApi } from './full/page-api';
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
  miniBar: MiniBar;
  fullView: Pick<PageApi, 'open' | 'close' | 'isOpen' | 'getModeId' | 'setMode'>;
}

declare global {
  interface Window {
    LmrPlayerShell?: { init(host: PlayerShellHost): PlayerShell };
    __lmrMiniBar?: MiniBar;
    __lmrMiniCore?: PlayerCore;
  }
}

/**
 * Reads the core, content config, sleep timer, mini bar and full view from globals, so their
 * installers must have run before; a missing one throws here.
 */
function init(host: PlayerShellHost): PlayerShell {
  const core = window.LmrPlayerCore!.getCore(host.audioEl);
  // What the phone's engine still plays is told by the player's events.
  void core.tryAdoptNativeSession();
  const { onToast, onPlayQueue, onNeedLogin } = host;
  const { images } = window.LMR_CONTENT_CONFIG!;
  const sleepTimer = window.LmrSleepTimer!.create({ core, onToast });
  const common = { core, images, sleepTimer, onPlayQueue };
  // Created before the full view, which takes the bar as one of its parts.
  const miniBar = window.LmrMiniPlayerBar!.create({ ...common, onExpand: host.onExpandFull });
  window.__lmrMiniBar = miniBar;
  window.__lmrMiniCore = core;
  const onClose = host.onCloseFull;
  const fullView = window.LmrFullPlayerView!.create({ ...common, miniBar, onToast, onNeedLogin, onClose });
  return { miniBar, fullView };
}

export function installPlayerShell(): void {
  window.LmrPlayerShell = { init };
}
