import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { QUIET_APP } from '../../../test/quiet-app';
import type { WorkTrack } from '../../kernel/work';
import { installLyricsPanel } from '../lyrics-panel/lyrics-facade';
import { openDocument } from './export-sheet';

/**
 * A work as lists name it, without its words; WHOLE is the same work with them.
 */
const ROW: WorkTrack = { id: 7, title: '静夜思', artist: '李白' };
const WHOLE = { ...ROW, yuanwen: '床前明月光，疑是地上霜。', yiwen: '床前洒满了月光。' };

const fetchJson = vi.fn<(path: string) => Promise<unknown>>();
/**
 * Catches the click on the download link, so nothing is downloaded and the files can be counted.
 */
const save = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
/**
 * Holds the listener that the sheet last gave to the player, so a test can play the arrival of a
 * track.
 */
let onTrack = (_: WorkTrack) => {};

beforeEach(() => {
  installLyricsPanel();
  save.mockClear();
  fetchJson.mockResolvedValue(null);
  Object.assign(window, {
    LumoraNativeApp: { ...QUIET_APP, fetchJson, overlayToast: vi.fn() },
    LmrDurableCache: { getObjectUrl: async () => '' },
    resolveZanferAsset: () => '',
    LmrPlayerCore: {
      getCore: () => ({ on: (_: string, listener: typeof onTrack) => (onTrack = listener), off() {} }),
    },
  });
});

// openDocument does nothing while a sheet is open, so one left behind would spoil the next test.
afterEach(() => void window.LmrLayers!.close('player-doc-export'));

const text = () => document.querySelector('.lmr-doc-export__scroll')!.textContent;
/**
 * Compares the whole label, so a key whose text changes, as while a file is being made, is no
 * longer found under its old one.
 */
const key = (label: string) =>
  Array.from(document.querySelectorAll('button')).find(({ textContent }) => textContent === label);

test('words that arrive late are printed, those of another work are not', () => {
  openDocument(ROW);
  onTrack({ ...WHOLE, id: 8 });
  expect(text()).not.toContain('疑是地上霜');
  onTrack(WHOLE);
  expect(text()).toContain('疑是地上霜');
});

test('without the server the work’s own translation can still be printed', async () => {
  fetchJson.mockRejectedValue(new Error('offline'));
  openDocument(WHOLE);
  await vi.waitFor(() => key('译文')!.click());
  expect(text()).toContain('床前洒满了月光');
});

// Pinyin is chosen from the start, so it has to be left out here although nobody switched it off.
test('without a chip for pinyin none is printed', () => {
  openDocument({ ...WHOLE, biaotizhuyin: 'jìng yè sī', zhuyintxt: '待更新' });
  expect(text()).not.toContain('jìng');
});

test('another choice ends the file that is being made', async () => {
  openDocument(WHOLE);
  key('生成文档')!.click();
  expect(key('生成中 1/1…')).toBeDefined();
  // The new choice lays the pages out again, which drops the first run before it can save.
  key('译文')!.click();
  key('生成文档')!.click();
  await vi.waitFor(() => expect(save).toHaveBeenCalled(), { timeout: 15_000 });
  // The count is taken only once the second run has finished and put its key back.
  await vi.waitFor(() => expect(key('生成文档')).toBeDefined(), { timeout: 15_000 });
  expect(save).toHaveBeenCalledTimes(1);
});

test('a font that comes late gives way to what was chosen since, and to the file being made', async () => {
  const late: (() => void)[] = [];
  const face = new FontFace('late', 'local(x)');
  // Set before the sheet opens, because opening it already asks for a font.
  const loading = vi.spyOn(document.fonts, 'load');
  loading.mockImplementation(() => new Promise(done => late.push(() => done([face]))));
  openDocument(WHOLE);
  const isOn = (label: string) => key(label)?.getAttribute('aria-pressed');
  key('东方大楷')!.click();
  key('宋体')!.click();
  key('生成文档')!.click();
  // Both fonts arrive now, after Song was chosen and the file begun. Neither may change the pages,
  // or the file would never be saved.
  for (const arrive of late) arrive();
  await vi.waitFor(() => expect([isOn('东方大楷'), isOn('宋体')]).toEqual(['false', 'true']));
  await vi.waitFor(() => expect(save).toHaveBeenCalled(), { timeout: 15_000 });
  loading.mockRestore();
});

// The answer is held back until the file is being made. Its translation equals the one already
// printed, so no new pages are laid out.
test('a late answer that brings the same translation leaves the file being made alone', async () => {
  let answer = (_: unknown) => {};
  fetchJson.mockReturnValue(new Promise(resolve => (answer = resolve)));
  openDocument(WHOLE);
  key('译文')!.click();
  key('生成文档')!.click();
  answer({ success: true, yiwen: WHOLE.yiwen });
  await vi.waitFor(() => expect(save).toHaveBeenCalledTimes(1), { timeout: 5000 });
});

test('there is one sheet, and a double tap only closes its close view', () => {
  openDocument(WHOLE);
  openDocument(WHOLE);
  expect(document.querySelectorAll('.lmr-doc-export')).toHaveLength(1);
  const tap = (name: string) => document.querySelector<HTMLElement>(`.lmr-doc-${name}`)!.click();
  // The first tap opens the close view, the second closes it, and the third comes within 400 ms
  // and must not open it again.
  for (const name of ['preview-slot', 'zoom', 'preview-slot']) tap(name);
  expect(document.querySelector('.lmr-doc-zoom')).toBeNull();
});

test('a second press hands the file to the phone only once', async () => {
  const savePdf = vi.fn(async () => true);
  vi.stubGlobal('LumoraBridge', { isNative: () => true });
  Object.assign(window.LumoraNativeApp!, { savePdf });
  openDocument(WHOLE);
  key('生成文档')!.click();
  await vi.waitFor(() => expect(key('保存到本地')).toBeDefined(), { timeout: 15_000 });
  // The first press disables the keys at once, before anything is awaited, so the second click has
  // no effect.
  for (let press = 0; press < 2; press++) key('保存到本地')!.click();
  await vi.waitFor(() => expect(window.LumoraNativeApp!.overlayToast).toHaveBeenCalledWith('已保存'));
  // Put back before the check, so a failure there doesn't leave the next test inside the app.
  vi.unstubAllGlobals();
  expect([savePdf.mock.calls.length, key('保存到本地')!.disabled]).toEqual([1, false]);
});
