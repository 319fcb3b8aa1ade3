import { readText } from '../../kernel/storage/storage';
import { MODE_KEY } from '../../kernel/storage/stored-keys';
import { isShellMode, migrateModeId } from '../mode/mode-spec';
import type { LyricWork } from './lyric-types';

/**
 * Whether the player wears one of its quiet looks. The stored choice comes before the present
 * mode: the random page is never stored, and answers for the mode that waits behind it.
 */
export function isClassicShellMode(): boolean {
  const mode = readText(MODE_KEY) || window.LmrFullPlayerView?.active?.getModeId();
  return isShellMode(migrateModeId(mode));
}

export function trackYinDuiYiOn(work: LyricWork | null | undefined): boolean {
  return Number(work?.yinduiyi ?? 0) === 1;
}

/** The sound and meaning layout: sentence by sentence, each over its translation. */
export function useYinDuiYiLyricLayout(work: LyricWork | null | undefined): boolean {
  return trackYinDuiYiOn(work) && isClassicShellMode();
}
