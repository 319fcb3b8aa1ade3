import type { WorkTrack } from '../../kernel/work';

/** Marks the work once its text and the split into sentences have both arrived. True when that is news. */
export function markSourcesReady(track: WorkTrack, hasText: boolean): boolean {
  if (!hasText || track.lyricSourcesReady === 1) return false;
  if (window.LmrLyricsSplit?.shouldCloudSplit(track) && track.lyricCloudSeen !== 1) return false;
  track.lyricSourcesReady = 1;
  return true;
}
