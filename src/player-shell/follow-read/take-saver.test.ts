import { beforeEach, expect, test, vi } from 'vitest';
import { pause } from '../../kernel/pause';
import type { PageElements } from '../full/page-elements';
import { $, setUpPage } from '../full/page-fixture';
import type { PageState } from '../full/page-state';
import type { Recorder, SavedTake } from './recorder';
import { createTakeSaver, type TakeSaver } from './take-saver';

let saver: TakeSaver;
let state: PageState;
/** Ends the upload that is under way. */
let succeed: (take: SavedTake) => void;
let fail: (error: Error) => void;
const discard = vi.fn();
const decided = vi.fn();
const toasts: string[] = [];

beforeEach(async () => {
  const { core } = await setUpPage({}, { apiBase: () => '', readNativeSession: () => '' });
  core.setQueue([{ id: 7, title: '静夜思' }], 0);
  for (const mock of [discard, decided]) mock.mockClear();
  toasts.length = 0;
  const names = { dim: 'full-player-dim', shareSheet: 'full-share-sheet', studySheet: 'full-study-sheet' };
  const els = { commentOverlay: $('full-comment-overlay'), followSaveSheet: $('full-follow-save-sheet') };
  for (const [name, id] of Object.entries(names)) Object.assign(els, { [name]: $(id) });
  state = {
    core,
    els: els as unknown as PageElements,
    sheets: [],
    isOpen: true,
    onToast: (text: string) => void toasts.push(text),
  } as unknown as PageState;
  const save = () =>
    new Promise<SavedTake>((resolve, reject) => {
      succeed = resolve;
      fail = reject;
    });
  saver = createTakeSaver(
    state,
    { count: async () => 5, heard: () => 4, save, discard } as unknown as Recorder,
    vi.fn(),
  );
  await saver.ask({ kind: 'follow', lengths: [400] }, decided);
});

test('a take that the reader is asked about outlives the work; one that failed is asked about again', async () => {
  saver.discard();
  saver.question.pick('save');
  saver.discard();
  fail(new Error('down'));
  await vi.waitFor(() => expect($('full-follow-save-sheet').hidden).toBe(false));
  expect([discard.mock.calls.length, decided.mock.calls.length]).toEqual([0, 0]);

  saver.question.pick('save');
  succeed({ takeId: 60 });
  await vi.waitFor(() => expect(decided).toHaveBeenCalledOnce());
  expect(toasts.at(-1)).toBe('录音已保存');
});

test('a take that the phone keeps stands among the recordings, with its file', async () => {
  const stageRead = vi.fn();
  window.LumoraUserWorks = { stageRead } as unknown as Window['LumoraUserWorks'];
  saver.question.pick('save');
  succeed({ ok: 0, wavPath: '/takes/7.wav' });
  await vi.waitFor(() => expect(decided).toHaveBeenCalledOnce());
  const take = {
    work_id: 7,
    title: '静夜思',
    pending: 1,
    wavPath: '/takes/7.wav',
    cueMs: '400',
    kind: 'follow',
  };
  expect(stageRead).toHaveBeenCalledWith(expect.objectContaining(take));
  expect(toasts.at(-1)).toBe('没保存成功，下次打开我的录音会再试');
});

test('no question opens on a page that has closed meanwhile', async () => {
  saver.question.pick('save');
  state.isOpen = false;
  fail(new Error('down'));
  await vi.waitFor(() => expect(decided).toHaveBeenCalledOnce());
  await pause(0);
  expect([$('full-follow-save-sheet').hidden, toasts.at(-1)]).toEqual([true, '没保存成功']);
});
