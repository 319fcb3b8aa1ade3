import { readText } from '../../kernel/storage';
import type { LyricWork } from './lyric-types';

const CLASSIC_MODES = ['color', 'image', 'minimal'];
const FORMER_NAMES: Record<string, string> = { classic: 'color', dark: 'color', cover: 'image' };

/**
 * Whether the player wears one of its quiet looks. The stored choice comes before the present
 * mode: the random page is never stored, and answers for the mode that waits behind it.
 */
export function isClassicShellMode(): boolean {
  const registry = window.LmrPlayerModeRegistry;
  const stored = registry?.STORAGE_KEY ? readText(registry.STORAGE_KEY) : '';
  const current = stored || (window.LmrFullPlayerView?.active?.getModeId?.() ?? '');
  const mode = registry?.migrateModeId?.(current) || current || 'color';
  return CLASSIC_MODES.includes(FORMER_NAMES[mode] ?? mode);
}

export function trackYinDuiYiOn(work: LyricWork | null | undefined): boolean {
  return Number(work?.yinduiyi ?? 0) === 1;
}

/** The sound and meaning layout: sentence by sentence, each over its translation. */
export function useYinDuiYiLyricLayout(work: LyricWork | null | undefined): boolean {
  return trackYinDuiYiOn(work) && isClassicShellMode();
}
