/*
 * Plays through what becomes of a recorded take between the question whether to save it and its
 * end: saved, kept by the phone, dropped, or left to the account it belongs to. Each test begins
 * with the question open for a take of user 1. It presses an answer, ends the upload by hand with
 * succeed or fail, and then checks the question, the toasts and the rows in local storage. The
 * account, the server's session, the sound and the phone's recorder are plain variables that the
 * stubs read at each call, so a test can change them midway.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { emitPageEvent } from '../../kernel/page-events';
import { installUserWorks } from '../../sync/user-works';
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
/** Whom the server knows when it is asked. */
let sessionOf: number;
let hasSound: boolean;
/** The phone has a recorder of its own. */
let keepsTakes: boolean;
const count = vi.fn(async () => 5);
const deleted: string[] = [];
const toasts: string[] = [];
const discard = vi.fn();
const decided = vi.fn();
const showPage = vi.fn(async () => {});
const onNeedLogin = vi.fn();
const uploadPending = vi.fn(async () => ({ ok: 1, takeId: 61 }));
/**
 * The upload stays open until the test ends it. Each call replaces succeed and fail, so they end
 * the latest upload, and they can't be used before save has been called.
 */
const save = vi.fn<Recorder['save']>(
  () =>
    new Promise<SavedTake>((resolve, reject) => {
      succeed = resolve;
      fail = reject;
    }),
);

beforeEach(async () => {
  localStorage.clear();
  userId = 1;
  sessionOf = 1;
  hasSound = true;
  keepsTakes = false;
  deleted.length = 0;
  toasts.length = 0;
  vi.clearAllMocks();
  const { core } = await setUpPage(
    {},
    {
      apiBase: () => '',
      readNativeSession: () => `of-${userId}`,
      currentUser: () => ({ logged_in: userId > 0, id: userId }),
      // Asking the server again makes its answer the current user. With sessionOf at 0, an account
      // that looked signed in turns out not to be.
      async bootstrap() {
        userId = sessionOf;
        return null;
      },
      async fetchJson(path: string, { body }: { body?: unknown } = {}) {
        // Only deletions are noted, with their body, so a test can tell which take the server was
        // asked to remove.
        if (path.includes('delete.php')) deleted.push(String(body));
        return { success: true, has: 1, latest_id: 50 } as never;
      },
      followReadRec: { uploadPending, discardPending: async () => {} } as never,
    },
  );
  installUserWorks();
  core.setQueue([{ id: 7, title: '静夜思' }], 0);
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
  const recorder = {
    count,
    heard: () => 4,
    lastPart: () => 1,
    hasGap: () => false,
    hasSound: () => hasSound,
    // The voice stays that of user 1, with the session 'of-1', whoever signs in later.
    speaker: () => 1,
    session: () => 'of-1',
    keepsTakes: () => keepsTakes,
    save,
    discard,
  } as unknown as Recorder;
  saver = createTakeSaver(state, recorder, { showPage, holdsVoice: () => false });
  ask();
  // The question opens only after the recorder has been asked for its parts, which takes a moment.
  await vi.waitFor(() => expect(isAsked()).toBe(true));
});

const ask = () =>
  saver.ask({ kind: 'follow', track: { id: 7, title: '静夜思' }, lengths: [400, 300, 900] }, decided);

afterEach(() => {
  vi.useRealTimers();
  // Drops a take that a test has left waiting, so that it doesn't reach into the next one.
  saver.question.pick('drop');
});

const isAsked = () => !$('full-follow-save-sheet').hidden;
/**
 * Rows are stored for each user apart, so a test can see in whose list a take has landed.
 */
const rows = (user = 1) => JSON.parse(localStorage[`lumora_my_reads_v1:${user}`] ?? '[]');
const press = (act: string) => saver.question.pick(act);

function signIn(to: number): void {
  userId = to;
  emitPageEvent('lmr-account-changed', { from: 0, to });
}

/** The phone's recorder is still busy when its reader has waited long enough. */
async function saveSlowly(): Promise<void> {
  keepsTakes = true;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  press('save');
  await vi.advanceTimersByTimeAsync(30_000);
  vi.useRealTimers();
}

test('a take outlives the work and a failure, and only ever ends as its reader says', async () => {
  // Neither leaving the work nor closing the sheet from outside is an answer, so the question has
  // to come back.
  saver.discard();
  window.LmrOverlayStack!.closeTop(false);
  window.LmrLayers!.close('player-follow-save', 'replaced');
  await vi.waitFor(() => expect(isAsked()).toBe(true));
  press('save');
  saver.discard();
  // The page is closed when the upload fails. It must be shown once more, so that the question can
  // be asked again.
  state.isOpen = false;
  showPage.mockClear();
  fail(new Error('down'));
  await vi.waitFor(() => expect(isAsked()).toBe(true));
  expect([discard, decided, showPage].map(({ mock }) => mock.calls.length)).toEqual([0, 0, 1]);

  press('save');
  await vi.waitFor(() => expect(save).toHaveBeenCalledTimes(2));
  succeed({ takeId: 60 });
  await vi.waitFor(() => expect(decided).toHaveBeenCalledOnce());
  expect(toasts.at(-1)).toBe('录音已保存');
  const sent = { clientKey: expect.any(String), cueCount: 2, durationMs: 700, cueMs: '400,300' };
  // The true marks a second try, by which the recorder may first look for a take that the phone
  // has already written.
  expect(save).toHaveBeenLastCalledWith(expect.objectContaining(sent), true);
  expect(rows()).toEqual([expect.objectContaining({ take_id: 60, pending: 0, title: '静夜思' })]);
});

// None of these answers has a take's id or a path on the phone, so the take isn't anywhere yet and
// the question returns.
test.each([[{}], [{ ok: 0 }], [null]])('the answer %j is no saved take', async answer => {
  press('save');
  succeed(answer as SavedTake);
  await vi.waitFor(() => expect(isAsked()).toBe(true));
  expect(rows()).toEqual([]);
});

test('a recorder that is too busy to tell what it holds costs nobody their voice', async () => {
  press('drop');
  // The count fails, so what the recorder knows about sound decides: with sound the question is
  // asked all the same, without it the reader is let go with a toast.
  count.mockRejectedValueOnce(new Error('hasParts-timeout'));
  ask();
  await vi.waitFor(() => expect(isAsked()).toBe(true));
  hasSound = false;
  press('drop');
  count.mockRejectedValueOnce(new Error('hasParts-timeout'));
  ask();
  await vi.waitFor(() => expect([isAsked(), toasts.at(-1)]).toEqual([false, '没问到录音，已退出']));
});

test('silence is not called a saved recording', async () => {
  // The upload succeeds and the take is decided, but the toast may not promise a recording in
  // which nobody is heard.
  hasSound = false;
  press('save');
  succeed({ takeId: 60 });
  await vi.waitFor(() => expect(decided).toHaveBeenCalledOnce());
  expect(toasts).not.toContain('录音已保存');
});

test('on the phone a take stands among the recordings before it is saved, and there it is completed', async () => {
  keepsTakes = true;
  save.mockImplementationOnce(async () => {
    // Checked inside save, because the row has to exist before the upload begins. Afterwards the
    // same row gets the path, and no second one is added.
    expect(rows()).toMatchObject([{ pending: 1, work_id: 7, cueMs: '400,300', kind: 'follow' }]);
    return { ok: 0, wavPath: '/takes/7.wav' };
  });
  press('save');
  await vi.waitFor(() => expect(decided).toHaveBeenCalledOnce());
  expect(rows()).toMatchObject([{ pending: 1, wavPath: '/takes/7.wav' }]);
  expect(toasts.at(-1)).toBe('没保存成功，下次打开我的录音会再试');
});

test.each([
  ['arrives', '录音已保存', [{ id: 60, pending: 0 }], []],
  ['was deleted meanwhile', '录音已保存', [], ['take_id=60']],
])(
  'a slow recorder lets its reader go on, and the take that %s late is one',
  async (how, told, left, gone) => {
    await saveSlowly();
    expect([decided.mock.calls.length, isAsked(), toasts]).toEqual([1, false, ['正在保存录音']]);
    // The take has no id from the server yet, so this key is the one name by which its row can be
    // found.
    const [{ clientKey }] = rows();
    // The page of the recordings sends what is still waiting.
    const flushed = window.LumoraUserWorks!.flushPendingReads();
    // Id 0 says that the server hasn't given one. When the take arrives as 60 after all, it has to
    // be deleted there too, and its row may not return.
    if (how !== 'arrives') await window.LumoraUserWorks!.deleteMyRead(0, clientKey);
    succeed({ takeId: 60 });
    await flushed;
    await vi.waitFor(() => expect([toasts.at(-1), deleted]).toEqual([told, gone]));
    expect(rows()).toMatchObject(left);
    expect([rows().length, uploadPending.mock.calls.length]).toEqual([left.length, 0]);
  },
);

test.each([
  ['has kept', { ok: 0, wavPath: '/takes/7.wav' }, '没保存成功，下次打开我的录音会再试', 1],
  ['never wrote', new Error('no-wav'), '没保存成功', 0],
])('a take that a slow recorder %s and then gives up is told as it is', async (_, found, told, left) => {
  await saveSlowly();
  if (found instanceof Error) uploadPending.mockRejectedValueOnce(found);
  else uploadPending.mockResolvedValueOnce(found as never);
  // After the late failure the phone is asked what it holds. A path means that the take is kept
  // and its row stays; an error means that there is nothing to send, so the row goes.
  fail(new Error('disk'));
  await vi.waitFor(() => expect([toasts.at(-1), rows().length]).toEqual([told, left]));
});

test('without room for its row a kept take is asked about again', async () => {
  keepsTakes = true;
  // The real method is taken before the spy replaces it, or the spy would call itself without end.
  const { setItem } = Storage.prototype;
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (
    this: Storage,
    key,
    value,
  ) {
    // Only the rows of the recordings find no room; other keys are stored as usual. Without a row
    // nobody would find the kept take again, so it can't count as settled.
    if (key.startsWith('lumora_my_reads')) throw new DOMException('full', 'QuotaExceededError');
    setItem.call(this, key, value);
  });
  onTestFinished(() => full.mockRestore());
  press('save');
  succeed({ ok: 0, wavPath: '/takes/7.wav' });
  await vi.waitFor(() => expect(isAsked()).toBe(true));
  full.mockRestore();
  press('save');
  await vi.waitFor(() => expect(save).toHaveBeenCalledTimes(2));
  succeed({ takeId: 60 });
  await vi.waitFor(() => expect(toasts.at(-1)).toBe('录音已保存'));
});

test('a browser warns of leaving only while a take waits', () => {
  // dispatchEvent gives false when a listener has prevented the default, which is how a page asks
  // the browser to warn. The event must be cancelable for that to show.
  const mayLeave = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(mayLeave()).toBe(false);
  press('drop');
  expect(mayLeave()).toBe(true);
});

test('a take waits for a reader who has signed out', async () => {
  signIn(0);
  expect(isAsked()).toBe(true);
  signIn(1);
  expect(isAsked()).toBe(true);
  signIn(0);
  // Saving while signed out sends nothing and leaves the question open. The wish is remembered, so
  // the same user's sign-in starts the upload without another press.
  press('save');
  expect([isAsked(), toasts.at(-1), save.mock.calls.length]).toEqual([true, '请先登录', 0]);
  signIn(1);
  await vi.waitFor(() => expect(save).toHaveBeenCalledOnce());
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
      await vi.waitFor(() => expect(save).toHaveBeenCalledOnce());
      // User 2 is signed in by now, but the upload carries the session of user 1, and the row
      // lands in that user's list.
      expect(save.mock.lastCall![0]).toMatchObject({ session: 'of-1' });
      succeed({ ok: 0, wavPath: '/takes/7.wav' });
    }
    await expect.poll(() => toasts.at(-1)).toBe(told);
    expect([rows(1).length, rows(2).length]).toEqual([kept ? 1 : 0, 0]);
  },
);

// The pairs count saves and discards. User 1 comes back and the save is tried again, so 2 and 0;
// user 2 gets nothing of it, so the one save stays alone and the take is discarded.
test.each([
  [1, [2, 0]],
  [2, [1, 1]],
])('a take waits for a sign-in when the session has run out, and user %i signs in', async (user, calls) => {
  press('save');
  sessionOf = 0;
  fail(new Error('请先登录'));
  await vi.waitFor(() => expect(onNeedLogin).toHaveBeenCalledOnce());
  expect([isAsked(), toasts.at(-1)]).toEqual([true, '请先登录']);
  signIn(user);
  await vi.waitFor(() => expect([save.mock.calls.length, discard.mock.calls.length]).toEqual(calls));
  expect(isAsked()).toBe(false);
});

test('what the phone has kept goes up once its owner has signed in again', async () => {
  keepsTakes = true;
  press('save');
  sessionOf = 0;
  succeed({ ok: 0, wavPath: '/takes/7.wav' });
  await vi.waitFor(() => expect(onNeedLogin).toHaveBeenCalledOnce());
  // Another account comes first and must not set off the upload. When the owner returns, the kept
  // take goes up through uploadPending, and save isn't called again.
  signIn(2);
  signIn(1);
  await vi.waitFor(() => expect(toasts.at(-1)).toBe('录音已保存'));
  expect([uploadPending.mock.calls.length, save.mock.calls.length]).toEqual([1, 1]);
});

test('the question names its work when another one comes under it', () => {
  const text = () => $('full-follow-save-sheet').querySelector('.full-follow-ask')!.textContent;
  // While the take's own work is on the page, 'this one' is clear enough. Once the track is
  // another, the title has to come from the take and not from the player.
  expect(text()).toBe('是否保存这首的录音？');
  state.core.track = { id: 8, title: '春晓' };
  state.core.emit('trackchange', state.core.track);
  expect(text()).toBe('是否保存《静夜思》的录音？');
});
