/** Plays what a moment links: a work, or a member's own reading of one. */
import { createLatest } from '../kernel/request/latest';
import { requestJson } from '../kernel/request/request';
import { wholeNumber } from '../kernel/text/whole-number';
import type { WorkTrack } from '../kernel/work';

declare global {
  interface Window {
    LmrPlayTrackFromMoment?: (workId: string | number) => Promise<void>;
    LmrPlaySquareShare?: (shareId: string | number, workId: string | number) => void;
  }
}

export function installMomentPlay(): void {
  const latest = createLatest();

  window.LmrPlayTrackFromMoment = async workId => {
    const wanted = latest.begin();
    const query = `id=${encodeURIComponent(workId)}&include_lyrics=1`;
    const url = `${window.LMR_CONTENT_CONFIG!.contentApiBase}/work.php?${query}`;
    const answer = await requestJson<{ success?: boolean; work?: WorkTrack }>(url).catch(() => null);
    if (wanted() && answer?.success && answer.work) void window.LmrContentApp?.playWork(answer.work, 0);
  };

  window.LmrPlaySquareShare = (share, work) => {
    const square_share_id = wholeNumber(share);
    if (!square_share_id) return;
    latest.drop();
    void window.LmrContentApp?.playSquareShare({ square_share_id, work_id: work });
  };
}
