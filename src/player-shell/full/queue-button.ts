/** The page has no playlist of its own: it shows the mini player's, above everything else. */
import { pause } from '../../kernel/pause';
import { clearPlayer, type PageSheet } from '../sheets/over-player';
import type { PageState } from './page-state';

/** By then the sheet has begun to slide in. */
const SHOWN_MS = 160;

async function reportQueue(): Promise<void> {
  await pause(SHOWN_MS);
  const sheet = document.getElementById('mini-queue-sheet');
  if (sheet) await window.LmrPlayerSheets?.reportSheet('player.queue.open', sheet, 'queue');
}

export function createQueueButton({ miniBar }: PageState): PageSheet {
  return {
    open() {
      clearPlayer();
      miniBar.openQueue();
      void reportQueue();
    },
    hideNow: () => miniBar.closeQueue(true),
    close: () => miniBar.closeQueue(false),
  };
}
