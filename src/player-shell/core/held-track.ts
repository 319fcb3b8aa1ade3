import { wholeNumber } from '../../kernel/text/whole-number';
import { idOf, type WorkTrack } from '../../kernel/work';
import type { PlayerCore } from './player-core';

/** What the engine in use has of a track: nothing, the track with an address about to expire, or all. */
export type Held = 'no' | 'stale' | 'fresh';

export function shareOf(track: WorkTrack | null): number {
  return wholeNumber(track?.square_share_id);
}

/** The own recording that a load of this track would ask for. */
export function takeOf(core: PlayerCore, track: WorkTrack | null): number {
  return (
    wholeNumber(track?.take_id) || core._myReadTakeId || wholeNumber(core._myReadTakeByWork[idOf(track)])
  );
}

function hasSource(core: PlayerCore, id: string): boolean {
  if (core._usingNative) {
    return (
      core._nativeTrackId === id && Boolean(core._nativeUrl) && (core._nativeReady || core._nativePlaying)
    );
  }
  return core._htmlTrackId === id && core.audio.hasAttribute('src') && !core.audio.error;
}

/**
 * Whether a press can go on with what the engine holds. A work, the user's own recordings of it and
 * members' readings of it share one id, so the id alone doesn't tell.
 */
export function heldBy(core: PlayerCore, track: WorkTrack | null): Held {
  const id = idOf(track);
  if (!id || !hasSource(core, id)) return 'no';
  if (core._playUrlKind !== core.playbackSource || core._squareShareId !== shareOf(track)) return 'no';
  if (core.playbackSource === 'myRead' && core._heldTakeId !== takeOf(core, track)) return 'no';
  return core._isSignedUrlStale(track) ? 'stale' : 'fresh';
}
