/** The page has no playlist of its own: it shows the mini player's, above everything else. */
import { pause } from '../../kernel/pause';
import { reportSheet } from './open-probes';
import type { PageParts, PageState } from './page-state';

export interface QueueButton {
  openPlaylist(): void;
  closePlaylist(): void;
  /** Without giving the screen back to the phone's own player page. */
  hidePlaylistNow(): void;
  hidePlaylistUi(): void;
}

/** By then the sheet has begun to slide in. */
const SHOWN_MS = 160;

export function createQueueButton(state: PageState, parts: PageParts): QueueButton {
  const hidePlaylistNow = () => state.miniBar.closeQueue(true);

  async function reportQueue(): Promise<void> {
    await pause(SHOWN_MS);
    const sheet = document.getElementById('mini-queue-sheet');
    if (sheet) await reportSheet('player.queue.open', sheet, 'queue');
  }

  return {
    openPlaylist() {
      parts.share.hideShareNow();
      parts.comments.hideCommentsNow();
      parts.study.hideStudyNow();
      parts.follow.hideFollowRecNow();
      state.miniBar.openQueue();
      void reportQueue();
    },
    closePlaylist: () => state.miniBar.closeQueue(false),
    hidePlaylistNow,
    hidePlaylistUi() {
      hidePlaylistNow();
      window.LumoraNativeApp?.scheduleReleaseNativePlayerSheet?.();
    },
  };
}
