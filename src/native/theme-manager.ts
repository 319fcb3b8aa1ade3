/**
 * Day and night. The theme follows the system until the user chooses one. Before this has loaded,
 * `boot/app-page/early-look.ts` decides by the same rule.
 */
import { readText, removeStored, writeText } from '../kernel/storage/storage';
import { THEME_KEY } from '../kernel/storage/stored-keys';

export type Theme = 'light' | 'dark';

export interface Themes {
  getTheme(): Theme;
  /** With `save` it counts as the user's own choice. */
  setTheme(theme: Theme, save?: boolean): void;
  /** Gives the new theme. */
  toggleTheme(): Theme;
  resetToSystemTheme(): void;
}

declare global {
  interface Window {
    ThemeManager?: Themes;
  }
  interface WindowEventMap {
    themechange: CustomEvent<{ theme: Theme }>;
  }
}

/**
 * Marks the stored theme as the user's choice. The listener below ignores the system while this
 * holds the text 'true'.
 */
const CHOSEN_KEY = 'zanfer_theme_manual';

const isTheme = (value: unknown): value is Theme => value === 'light' || value === 'dark';

export function createThemeManager(): Themes {
  const prefersDark = matchMedia('(prefers-color-scheme: dark)');
  const systemTheme = (): Theme => (prefersDark.matches ? 'dark' : 'light');
  const stored = readText(THEME_KEY);
  let current: Theme;

  function apply(theme: Theme): void {
    current = theme;
    document.documentElement.dataset.theme = theme;
    // Sent after `current` and the attribute are set, so a listener that reads either gets the new
    // theme.
    window.dispatchEvent(new CustomEvent('themechange', { detail: { theme } }));
  }

  function setTheme(theme: Theme, save = true): void {
    // Callers through `window` can pass anything at run time. An unknown value leaves theme,
    // storage and page as they were.
    if (!isTheme(theme)) {
      console.warn(`There is no theme "${theme}"`);
      return;
    }
    if (save) {
      writeText(THEME_KEY, theme);
      writeText(CHOSEN_KEY, 'true');
    }
    apply(theme);
  }

  // A stored theme is taken at the start even without the mark, but then the next change of the
  // system replaces it.
  apply(isTheme(stored) ? stored : systemTheme());
  prefersDark.addEventListener('change', () => {
    if (readText(CHOSEN_KEY) !== 'true') apply(systemTheme());
  });

  return {
    getTheme: () => current,
    setTheme,
    toggleTheme() {
      setTheme(current === 'dark' ? 'light' : 'dark');
      // `setTheme` has already changed `current`: from 'dark' this gives 'light'.
      return current;
    },
    resetToSystemTheme() {
      // Both keys go. With the theme left behind, the next start would show it instead of the
      // system's.
      removeStored(THEME_KEY);
      removeStored(CHOSEN_KEY);
      apply(systemTheme());
    },
  };
}

export function installThemeManager(): void {
  window.ThemeManager = createThemeManager();
}
