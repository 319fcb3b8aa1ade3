import { ENDING_S, WORTH_SEEKING_S, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from './player-core';

/** Of "18:02", in seconds; 0 where it isn't told so. */
export function lengthOf({ duration_label }: WorkTrack): number {
  const parts = String(duration_label ?? '').split(':');
  return parts.reduce((seconds, part) => seconds * 60 + Number(part), 0) || 0;
}

/** Where a work goes on that was left there, in seconds; 0 for its start. */
export function goesOnAt(track: WorkTrack, seconds: number): number {
  if (seconds <= WORTH_SEEKING_S) return 0;
  // Another phone may keep the place of what it has heard out.
  const length = lengthOf(track);
  return length && length - seconds < ENDING_S ? 0 : seconds;
}

/** The same where its listener has left it. Recordings of it have a time of their own. */
export async function leftAt(core: PlayerCore | null, track: WorkTrack): Promise<number> {
  const seconds = (await window.LumoraSync?.loadProgress(track.id)) ?? 0;
  return core?.playbackSource === 'work' ? goesOnAt(track, seconds) : 0;
}
