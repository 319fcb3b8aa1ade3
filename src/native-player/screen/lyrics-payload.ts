import type { ScreenLyrics } from '../../kernel/native-bridge';
import type { WorkTrack } from '../../kernel/work';
import { isBlank, trackHasPinyin, trackHasTrans } from './track-snapshot';

/** `full` is false when more rows may follow. */
export type NativeLyricsPack = ScreenLyrics & { full?: boolean };

/** Enough for a first paint, and as many as one call over the bridge should carry. */
export const FIRST_CUES = 20;
const MOST_CUES = 400;

/** The rows of a work for the screen; all of them for a `maxCues` of 0. */
export function nativePlayerCuesPayload(track: WorkTrack, maxCues = 0): NativeLyricsPack {
  const pack = window.LmrLyricsPanel?.cuesFromTrack(track, maxCues);
  // A title alone is no lyrics: the screen shows it in its head.
  const isEmpty = pack?.cues.every(cue => cue.meta) && isBlank(track.yuanwen) && isBlank(track.srt);
  const cues = isEmpty ? [] : (pack?.cues.slice(0, MOST_CUES) ?? []);
  return {
    timed: pack?.timed ?? false,
    full: pack?.full ?? true,
    cues,
    cuesJson: JSON.stringify(cues),
    hasPinyin: pack?.hasPinyin || trackHasPinyin(track),
    hasTrans: pack?.hasTrans || trackHasTrans(track),
  };
}

/** Whether no row below title and author has pinyin. */
export function cuesBodyPyMissing({ cues }: NativeLyricsPack): boolean {
  const body = cues.slice(1).filter(cue => !cue.meta);
  return body.length > 0 && body.every(cue => isBlank(cue.py));
}
