/*
 * Plays a faked system preference against the theme manager and checks the theme on the page, the
 * stored choice and the events sent.
 */
import { expect, test } from 'vitest';
import { createThemeManager } from './theme-manager';

test('the theme follows the system until the user chooses', () => {
  const system = Object.assign(new EventTarget(), { matches: true });
  window.matchMedia = () => system as unknown as MediaQueryList;
  const turn = (dark: boolean) => {
    system.matches = dark;
    system.dispatchEvent(new Event('change'));
  };
  const seen: string[] = [];
  window.addEventListener('themechange', ({ detail }) => seen.push(detail.theme));

  const themes = createThemeManager();
  expect(document.documentElement.dataset.theme).toBe('dark');
  turn(false);
  expect(themes.toggleTheme()).toBe('dark');
  turn(true);
  turn(false);
  // A second manager starts from the stored choice although the system is light by now; its start
  // sends the fourth event.
  expect(createThemeManager().getTheme()).toBe('dark');
  themes.resetToSystemTheme();
  expect(document.documentElement.dataset.theme).toBe('light');
  expect(seen).toEqual(['dark', 'light', 'dark', 'dark', 'light']);
});
