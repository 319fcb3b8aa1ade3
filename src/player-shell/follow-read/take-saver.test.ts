import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { emitPageEvent } from '../../kernel/page-events';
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
let userId: number;
let hasSound: boolean;
let keepsTakes: boolean;
const discard = vi.fn();
const stageRead = vi.fn(() => true);
const uploadPending = vi.fn(async () => ({ ok: true, takeId: 61 }));
const deleteMyRead = vi.fn(async () => ({}));
const showPage = vi.fn(async () => {});
const onNeedLogin = vi.fn();
const flushPendingReads = vi.fn(async () => 1);
/** Whom the server knows when it is asked. */
let sessionOf: number;
const save = vi.fn(
  () =>
    new Promise<SavedTake>((resolve, reject) => {
      succeed = resolve;
      fail = reject;
    }),
);
const decided = vi.fn();
const toasts: string[] = [];

beforeEach(async () => {
  userId = 1;
  sessionOf = 1;
  hasSound = true;
  keepsTakes = false;
  const currentUser = () => ({ logged_in: userId > 0, id: userId });
  const { core } = await setUpPage(
    {},
    {
      apiBase: () => '',
      readNativeSession: () => `of-${userId}`,
      currentUser,
      async bootstrap() {
        userId = sessionOf;
        return null;
      },
      followReadRec: { uploadPending } as never,
    },
  );
  window.LumoraUserWorks = {
    stageRead,
    deleteMyRead,
    flushPendingReads,
  } as unknown as Window['LumoraUserWorks'];
  core.setQueue([{ id: 7, title: '静夜思' }], 0);
  for (const mock of [
    discard,
    decided,
    stageRead,
    deleteMyRead,
    showPage,
    save,
    onNeedLogin,
    flushPendingReads,
  ])
    mock.mockClear();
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
    onNeedLogin,
  } as unknown as PageState;
  saver = createTakeSaver(
    state,
    {
      count: async () => 5,
      heard: () => 4,
      hasGap: () => false,
      hasSound: () => hasSound,
      speaker: () => 1,
      session: () => 'of-1',
      keepsTakes: () => keepsTakes,
      save,
      discard,
    } as unknown as Recorder,
    { onSaved() {}, showPage, holdsVoice: () => false },
  );
  await saver.ask({ kind: 'follow', track: { id: 7, title: '静夜思' }, lengths: [400] }, decided);
});

afterEach(() => {
  vi.useRealTimers();
  saver.question.pick('drop');
});

const isAsked = () => !$('full-follow-save-sheet').hidden;

async function saveSlowly(): Promise<void> {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  saver.question.pick('save');
  await vi.advanceTimersByTimeAsync(30_000);
  vi.useRealTimers();
  expect([isAsked(), toasts.at(-1)]).toEqual([true, '没保存成功']);
}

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
  expect(stageRead).toHaveBeenCalledWith(expect.objectContaining(take), 1);
  expect(toasts.at(-1)).toBe('没保存成功，下次打开我的录音会再试');
});

test('an upload that fails after the player has closed brings the question back', async () => {
  saver.question.pick('save');
  state.isOpen = false;
  showPage.mockClear();
  fail(new Error('down'));
  await vi.waitFor(() => expect(isAsked()).toBe(true));
  expect([showPage.mock.calls.length, discard.mock.calls.length]).toEqual([1, 0]);
});

test.each([[{}], [{ ok: 0 }], [null]])('the answer %j is no saved take', async answer => {
  saver.question.pick('save');
  succeed(answer as SavedTake);
  await vi.waitFor(() => expect(isAsked()).toBe(true));
  expect(stageRead).not.toHaveBeenCalled();
});

test('silence is not called a saved recording', async () => {
  hasSound = false;
  saver.question.pick('save');
  succeed({ takeId: 60 });
  await vi.waitFor(() => expect(decided).toHaveBeenCalledOnce());
  expect(toasts).not.toContain('录音已保存');
});

test.each(['waits', 'saves again'])('a late answer settles the take once while the reader %s', async does => {
  await saveSlowly();
  if (does === 'saves again') saver.question.pick('save');
  succeed({ takeId: 60 });
  await vi.waitFor(() => expect(decided).toHaveBeenCalledOnce());
  expect(stageRead).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ take_id: 60, pending: 0 }), 1);
  expect([isAsked(), save.mock.calls.length, deleteMyRead.mock.calls.length]).toEqual([false, 1, 0]);
});

test('a take that arrives after the reader has thrown it away is deleted', async () => {
  await saveSlowly();
  saver.question.pick('drop');
  succeed({ takeId: 60 });
  await vi.waitFor(() => expect(deleteMyRead).toHaveBeenCalledWith(60, expect.any(String), 1));
  expect(toasts).not.toContain('录音已保存');
});

test('a take that the phone keeps after a sign-out stands among the recordings of who spoke it', async () => {
  saver.question.pick('save');
  userId = 0;
  succeed({ ok: 0, wavPath: '/takes/7.wav' });
  await vi.waitFor(() => expect(stageRead).toHaveBeenCalledWith(expect.objectContaining({ pending: 1 }), 1));
});

test('a kept take whose row finds no room is asked about again, and goes up from its file', async () => {
  stageRead.mockReturnValueOnce(false);
  saver.question.pick('save');
  succeed({ ok: 0, wavPath: '/takes/7.wav' });
  await vi.waitFor(() => expect(isAsked()).toBe(true));
  saver.question.pick('save');
  await vi.waitFor(() => expect(toasts.at(-1)).toBe('录音已保存'));
  expect(uploadPending).toHaveBeenCalledWith(expect.objectContaining({ wavPath: '/takes/7.wav' }));
});

test('an upload that never ends is sent anew, and kept only once should it arrive after all', async () => {
  await saveSlowly();
  const endFirst = succeed;
  vi.setSystemTime(Date.now() + 61_000);
  saver.question.pick('save');
  expect(save).toHaveBeenCalledTimes(2);
  succeed({ takeId: 61 });
  await vi.waitFor(() => expect(decided).toHaveBeenCalledOnce());
  endFirst({ takeId: 60 });
  await vi.waitFor(() => expect(deleteMyRead).toHaveBeenCalledExactlyOnceWith(60, expect.any(String), 1));
  expect(stageRead).toHaveBeenCalledOnce();
});

test('a browser warns of leaving only while a take waits', () => {
  const mayLeave = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(mayLeave()).toBe(false);
  saver.question.pick('drop');
  expect(mayLeave()).toBe(true);
});

function signIn(to: number): void {
  userId = to;
  emitPageEvent('lmr-account-changed', { from: 0, to });
}

test('a take waits for a reader who has signed out', () => {
  signIn(0);
  expect(isAsked()).toBe(true);
  signIn(1);
  expect(isAsked()).toBe(true);
});

test.each([
  [true, '刚才的录音已留给原来的账号'],
  [false, '账号换了，刚才的录音没有保存'],
])(
  'when another account comes the take stays with its reader where the phone keeps it: %s',
  async (kept, told) => {
    keepsTakes = kept;
    signIn(2);
    expect([isAsked(), discard.mock.calls.length]).toEqual([false, kept ? 0 : 1]);
    if (kept) {
      expect(save).toHaveBeenCalledWith(expect.objectContaining({ session: 'of-1' }));
      succeed({ ok: 0, wavPath: '/takes/7.wav' });
    }
    await expect.poll(() => toasts.at(-1)).toBe(told);
    const row = expect.objectContaining({ pending: 1, wavPath: '/takes/7.wav' });
    expect(stageRead.mock.calls).toEqual(kept ? [[row, 1]] : []);
  },
);

test.each([
  [1, [2, 0]],
  [2, [1, 1]],
])('a take waits for a sign-in when the session has run out, and user %i signs in', async (user, calls) => {
  saver.question.pick('save');
  sessionOf = 0;
  fail(new Error('请先登录'));
  await vi.waitFor(() => expect(onNeedLogin).toHaveBeenCalledOnce());
  expect([isAsked(), toasts.at(-1)]).toEqual([true, '请先登录']);
  signIn(user);
  expect([isAsked(), save.mock.calls.length, discard.mock.calls.length]).toEqual([false, ...calls]);
});

test('what the phone has kept goes up once its owner has signed in again', async () => {
  saver.question.pick('save');
  sessionOf = 0;
  succeed({ ok: 0, wavPath: '/takes/7.wav' });
  await vi.waitFor(() => expect(onNeedLogin).toHaveBeenCalledOnce());
  signIn(2);
  expect(flushPendingReads).not.toHaveBeenCalled();
  signIn(1);
  await vi.waitFor(() => expect(toasts.at(-1)).toBe('录音已保存'));
  expect([flushPendingReads.mock.calls.length, save.mock.calls.length]).toEqual([1, 1]);
});

test('the question names its work when another one comes under it', () => {
  const text = () => $('full-follow-save-sheet').querySelector('.full-follow-ask')!.textContent;
  expect(text()).toBe('是否保存这首的录音？');
  state.core.track = { id: 8, title: '春晓' };
  state.core.emit('trackchange', state.core.track);
  expect(text()).toBe('是否保存《静夜思》的录音？');
});
