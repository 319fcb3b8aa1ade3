/*
 * Installs the lyric fonts in a real page and reads the outcome from the crash log, where the
 * loader reports how its faces fared. The cases follow its paths: the web page with a cold and a
 * warm cache, a missing file, and the native shell with and without the font's bytes. The
 * document's load state, body class, font table and bridge decide which path runs, so the hooks
 * set or clear what a test changes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CrashLog } from '../telemetry/crash-log';
import { installDurableCache } from './durable-cache';
import { installLyricFonts } from './lyric-fonts';

const FONT = '/lumora/fonts/zhuokai.ttf';
const accept = vi.fn();
/** The page's report on its faces. */
const expectReport = (fields: object) =>
  expect
    .poll(() => accept.mock.calls.map(([, extra]) => extra), { timeout: 12_000 })
    .toContainEqual(expect.objectContaining(fields));
const face = () => document.getElementById('lmr-font-zhuokai-face');

beforeEach(() => {
  accept.mockClear();
  window.LumoraCrashLog = { accept } as Partial<CrashLog> as CrashLog;
  window.LMR_CONTENT_FONTS = { zhuokai: FONT };
  installDurableCache();
});

afterEach(() => {
  face()?.remove();
  document.body.className = '';
  delete window.LumoraBridge;
});

test('both faces really load, from the network and then from the cache', async () => {
  // An open full player lets the loader skip the wait for an idle moment.
  document.body.className = 'lmr-full-player-open';
  installLyricFonts();
  await expectReport({ reason: 'ok', gujiFace: 1, native: 0, via: '', key: 'browser' });
  expect(document.fonts.check('20px "江西拙楷"', '明月')).toBe(true);

  // With the class gone, a cached file is the one remaining reason not to wait. No fetch and no
  // idle request then show that the face came from the cache.
  document.body.className = '';
  face()!.remove();
  const asked = vi.spyOn(window, 'fetch');
  const idle = vi.spyOn(window, 'requestIdleCallback');
  installLyricFonts();
  await expect.poll(() => face()?.textContent).toContain('blob:');
  expect([asked.mock.calls.length, idle.mock.calls.length]).toEqual([0, 0]);
  vi.restoreAllMocks();
});

test('a first visit fetches the large file when the page has nothing else to do', async () => {
  window.LMR_CONTENT_FONTS = { zhuokai: '/lumora/fonts/gone.ttf' };
  // The mock keeps the callback without running it, so the test decides when the page is idle.
  const idle = vi.spyOn(window, 'requestIdleCallback').mockReturnValue(1);
  installLyricFonts();
  await expect.poll(() => idle.mock.calls.length).toBe(1);
  expect(face()).toBeNull();
  // The durable cache can't get the file, so the plain address goes into the face and shows up as
  // href in the report.
  idle.mock.calls[0]![0]({} as IdleDeadline);
  await expectReport({ reason: 'load-fail', href: '/lumora/fonts/gone.ttf', converted: 0 });
  vi.restoreAllMocks();
});

/** The font as the shell hands it over, in lines. */
async function packagedFont(): Promise<string> {
  const reader = new FileReader();
  reader.readAsDataURL(await (await fetch(FONT)).blob());
  await new Promise(resolve => reader.addEventListener('load', resolve));
  // Base64 has no comma, so the first replacement removes just the prefix of the data address. The
  // second ends a line after 76 characters.
  return String(reader.result).replace(/^.*,/, '').replace(/.{76}/g, '$&\n');
}

// Empty bytes lead to the fallback, which uses the address of the packaged file. The bridge turns
// that into a page address without "file:", hence converted is 1.
test.each([
  ['with the bytes', packagedFont, { reason: 'ok', via: 'apk-b64', converted: 0 }],
  ['without', async () => '', { reason: 'load-fail', via: 'apk-href', converted: 1 }],
])('in the shell the package has the font, %s', async (_, read, report) => {
  const b64 = await read();
  const readBundledFont = async () => ({ b64 });
  // The shell path doesn't read this table, so the face must come without it.
  window.LMR_CONTENT_FONTS = {};
  window.LumoraBridge = {
    isNative: () => true,
    register: () => ({ readBundledFont }),
    toPageUrl: uri => uri.replace('file:///', '/_lumora_file_/'),
  };
  installLyricFonts();
  await expectReport({ ...report, native: 1, key: 'native-web' });
});

test('without the table of fonts a browser page has no face', () => {
  window.LMR_CONTENT_FONTS = {};
  // Fetching a face begins, at once, with this question.
  const asked = vi.spyOn(window.LmrDurableCache!, 'has');
  installLyricFonts();
  expect(asked).not.toHaveBeenCalled();
});
