/*
 * Runs the late sheets against a real script load, with a tiny script served from a blob address.
 * Each test starts with no `LmrPlayerSheets`, fresh layers and a newly installed loader, so its
 * first taps come before the script. `sheet` stands for a sheet that is just its own name, and
 * `open` records which names came through.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { onPageEvent } from '../../kernel/page-events';
import { publishLayers } from '../../native/layers/overlay-stack';
import { installLateSheets, lateSheet } from './late-sheets';

const SCRIPT = 'window.LmrPlayerSheets = {}';
const open = vi.fn();
const sheet = (name: string) => lateSheet(() => name);
const goOn = () =>
  window.LmrLayers!.open({ key: 'other', kind: 'page', element: document.createElement('div') });

const scriptAt = (base: string) => Object.assign(window, { LMR_CONTENT_CONFIG: { contentScriptBase: base } });
/**
 * The closing `#` turns what is appended to this base into a fragment, so the blob is still what
 * gets fetched.
 */
const serveScript = () =>
  scriptAt(`${URL.createObjectURL(new Blob([SCRIPT], { type: 'text/javascript' }))}#`);

beforeEach(() => {
  open.mockClear();
  delete window.LmrPlayerSheets;
  publishLayers();
  serveScript();
  installLateSheets();
});

// Both early taps share one `createLatest`, so `share` outdates the waiting `study`, although they
// are different sheets.
test.each([
  ['tapped twice, it opens once', ['study', 'study'], false, [['study']]],
  ['the last of two opens', ['study', 'share'], false, [['share']]],
  ['who has gone on is left alone', ['study'], true, []],
])('keys that are earlier than the script: %s', async (_, taps, hasGoneOn, opened) => {
  for (const name of taps) sheet(name).use(open);
  if (hasGoneOn) goOn();
  await vi.waitFor(() => expect(window.LmrPlayerSheets).toBeDefined());
  // The global appears while the script runs, before the waiting callbacks. Without this turn the
  // row that expects no call would pass too early.
  await new Promise(resolve => setTimeout(resolve));
  expect(open.mock.calls).toEqual(opened);
  // With the script there `use` runs at once, hence no waiting here.
  sheet('later').use(open);
  expect(open).toHaveBeenLastCalledWith('later');
});

test('without the script the user is told, and the next tap asks again', async () => {
  const told = vi.fn();
  onPageEvent('lmr-toast', told);
  scriptAt('blob:nothing#');
  sheet('study').use(open);
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith('加载失败，请重试'));
  serveScript();
  sheet('study').use(open);
  await vi.waitFor(() => expect(open.mock.calls).toEqual([['study']]));
});
