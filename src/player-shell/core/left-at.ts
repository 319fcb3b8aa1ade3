import { WORTH_SEEKING_S, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from './player-core';

/** Where the user has left a work, in seconds; 0 for its start. Recordings of it have a time of their own. */
export async function leftAt(core: PlayerCore | null, { id }: WorkTrack): Promise<number> {
  const seconds = (await window.LumoraSync?.loadProgress(id)) ?? 0;
  return core?.playbackSource === 'work' && seconds > WORTH_SEEKING_S ? seconds : 0;
}
