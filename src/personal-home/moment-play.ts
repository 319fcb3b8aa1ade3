/** Plays what a moment links: a work, or a member's own reading of one. */
import { wholeNumber } from '../kernel/text/whole-number';

declare global {
  interface Window {
    /** The title shows until the rest is known. */
    LmrPlayTrackFromMoment?: (workId: string | number, title?: string) => void;
    LmrPlaySquareShare?: (shareId: string | number, workId: string | number) => void;
  }
}

export function installMomentPlay(): void {
  window.LmrPlayTrackFromMoment = (id, title = '正在打开') =>
    void window.LmrContentApp?.playQueue([{ id, title }], 0, { beside: true });

  window.LmrPlaySquareShare = (share, work) => {
    const square_share_id = wholeNumber(share);
    if (square_share_id) void window.LmrContentApp?.playSquareShare({ square_share_id, work_id: work });
  };
}
