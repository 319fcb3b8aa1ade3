/** The height of the status bar, remembered so that a reload has the right layout at once. */
import { readNumber, writeText } from '../../kernel/storage/storage';

const KEY = 'lmr-sat-px';

export const storedTopInset = (): number => readNumber(KEY, 0, 'session');

export const storeTopInset = (px: number): boolean => writeText(KEY, String(px), 'session');

export function showTopInset(px: number): void {
  document.documentElement.style.setProperty('--lmr-sat', `${px}px`);
}
