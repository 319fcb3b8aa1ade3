/** What comes after a work: the same, the next, others like it, or nothing. */
import { readText } from '../../kernel/storage/storage';

export type LoopMode = 'list' | 'single' | 'once' | 'keep';

export interface LoopRow {
  id: LoopMode;
  icon: string;
  label: string;
  shortLabel: string;
}

export const LOOP_META: Record<LoopMode, LoopRow> = {
  list: { id: 'list', icon: '↻', label: '列表循环', shortLabel: '列表' },
  single: { id: 'single', icon: '🔂', label: '单曲循环', shortLabel: '单曲' },
  once: { id: 'once', icon: '⇥', label: '播完停止', shortLabel: '单次' },
  keep: { id: 'keep', icon: '∞', label: '持续播放', shortLabel: '持续' },
};

/** The order in which the loop button steps through them. */
export const LOOP_ORDER: readonly LoopMode[] = ['keep', 'list', 'single', 'once'];

export const LOOP_KEY = 'lumora_loop_mode_v1';

export function isLoopMode(mode: unknown): mode is LoopMode {
  return typeof mode === 'string' && Object.keys(LOOP_META).includes(mode);
}

export function readStoredLoopMode(): LoopMode {
  const mode = readText(LOOP_KEY);
  return isLoopMode(mode) ? mode : 'keep';
}
