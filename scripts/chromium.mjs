import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Draws no window, and each phone takes a quarter less of the processor's time. */
const WINDOWLESS = 'chromium-headless-shell';
const WHOLE = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'];

/** @param {string} path */
function canRun(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/**
 * The installed Chromium: the setting `CHROMIUM`, else the first one on PATH. The benchmark wants a whole one:
 * without a window, the first tap seems slower than it is.
 * @returns {string | undefined}
 */
export function findChromium({ whole = false } = {}) {
  const { CHROMIUM, PATH = '' } = process.env;
  if (CHROMIUM) return canRun(CHROMIUM) ? CHROMIUM : undefined;
  const folders = PATH.split(delimiter).filter(Boolean);
  const names = whole ? WHOLE : [WINDOWLESS, ...WHOLE];
  return names.flatMap(name => folders.map(folder => join(folder, name))).find(canRun);
}

/**
 * On top of what Playwright passes itself: no calls home, a pretended microphone, and sound without a tap, as a
 * shell's web view allows it. Journeys in a browser take that away again: `test/first-tap.ts`.
 */
export const CHROMIUM_FLAGS = [
  '--disable-quic',
  '--autoplay-policy=no-user-gesture-required',
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
];
