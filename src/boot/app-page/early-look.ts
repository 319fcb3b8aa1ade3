import { readText } from '../../kernel/storage/storage';
import { THEME_KEY } from '../../kernel/storage/stored-keys';
import { showTopInset, storedTopInset } from '../../native/status-bar/top-inset';

/** Room for the status bar, and day or night as `native/theme-manager.ts` will decide, before anything is drawn. */
export function applyEarlyLook(): void {
  const inset = storedTopInset();
  if (inset > 0) showTopInset(inset);
  const stored = readText(THEME_KEY);
  const prefersDark = matchMedia('(prefers-color-scheme: dark)').matches;
  const theme = ['dark', 'light'].includes(stored) ? stored : prefersDark ? 'dark' : '';
  if (theme) document.documentElement.dataset.theme = theme;
}
