/*
 * Runs the sync of plays, hearts and recordings against a fake cloud and checks what the phone
 * stores and sends, and in some tests what the page and its toasts say. `answer` hands the
 * requests to `cloud`, `counted`, `change` and `fill`, which a test sets anew between its steps to
 * play another phone, a refusal or a lost connection. The same `cloud` ids stand for plays, hearts
 * and recordings, so a test about hearts moves the other lists too. `sent` gathers the requests
 * and is emptied where only a later step is to be counted.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { becomeUser } from '../../test/become-user';
import { type Answer, noNetwork, type SentRequest } from '../../test/fake-server';
import { mountMarkup } from '../../test/page';
import { NO_NETWORK } from '../kernel/request/request';
import { publishLayers } from '../native/layers/overlay-stack';
import { setUpLibrary, signIn } from './library-fixture';
import { deleteMyRead, flushPendingReads, loadMyReads } from './own-recordings';
import { loadHistory } from './play-history';
import { forgetMyReadPanel, refreshMyReadPanel } from './recordings-panel';
import { applySquareShare, loadSquareMine, squareShareToast } from './square-share';

type Row = { id?: number; clientKey?: string };
type Route = (ids: string, sent: SentRequest) => Answer | Promise<Answer>;

const lists = () => window.LumoraUserWorks!;
/**
 * A key that was never written reads as an empty list, so an expected [] doesn't tell the two
 * apart.
 */
const stored = (key: string): Row[] => JSON.parse(localStorage[key] ?? '[]');
const loved = (user = 1) => stored(`lumora_favorites_v1:${user}`).map(({ id }) => id);
/**
 * The title matters: `planSync` takes a row without one for outdated and would fetch it again at
 * every sync.
 */
const work = (id: number) => ({ id, title: `第${id}篇` });
/**
 * Form values are text, hence '2' in the expected bodies where the lists hold 2.
 */
const form = (body: unknown) => Object.fromEntries(new URLSearchParams(String(body)));

/** The ids that the cloud lists; what it says to changes. */
let cloud: number[];
/**
 * The answer with the ids waits for this. Taps or plays put in here happen after the cloud has
 * counted and before the phone hears of it.
 */
let counted: () => Promise<unknown>;
let change: (fields: Record<string, string>) => Answer | Promise<Answer>;
let fill: Route;
let sent: SentRequest[];
const changes = () => sent.filter(({ method }) => method === 'POST').map(({ body }) => form(body));

function answer(asked: SentRequest): Answer | Promise<Answer> {
  const query = new URL(asked.url).searchParams;
  if (asked.method === 'POST') return change(form(asked.body));
  if (query.has('ids_only')) {
    // Taken before the wait, so a `cloud` set while `counted` runs doesn't change an answer that
    // is already on its way.
    const ids = cloud;
    return counted().then(() => ({ success: true, ids }));
  }
  return fill(query.get('fill') ?? '', asked);
}

function openRecordings(toasts: string[]): Promise<void> {
  const quiet = () => {};
  return refreshMyReadPanel({
    loggedIn: true,
    toast: text => void toasts.push(text),
    onPlay: quiet,
    onPlayMyRead: quiet,
    onMyReadChange: quiet,
    onFavoriteChange: quiet,
  });
}

beforeEach(async () => {
  await mountMarkup('sync/profile-lists.html');
  publishLayers();
  cloud = [];
  counted = async () => {};
  change = () => ({ success: true });
  fill = ids => ({ items: ids.split(',').map(id => work(Number(id))) });
  // `answer` looks the variables up at each request, so a test can change them without setting up
  // the library again.
  sent = setUpLibrary({ api: answer });
});

// Answers that are still on their way find no page.
afterEach(() => {
  forgetMyReadPanel();
  becomeUser(0);
});

test('what the user does while the cloud answers stays done', async () => {
  cloud = [1, 2, 3];
  await lists().syncQuiet(true);
  expect(loved()).toEqual([1, 2, 3]);
  cloud = [1, 2, 3, 4];
  // The phone knows 1 to 3 by now, so only 4 is missing. These taps fall between the plan and the
  // storing of its result.
  fill = async () => {
    await lists().toggleFavorite(2, false);
    await lists().toggleFavorite(9, true, work(9));
    await lists().recordPlay(work(8));
    return { items: [work(4)] };
  };
  await lists().syncQuiet(true);
  // 2 stays away although the cloud still lists it, and 9, which the cloud doesn't know, follows
  // the cloud's own order.
  expect(loved()).toEqual([1, 3, 4, 9]);
  expect(stored('lumora_play_history_v1').map(({ id }) => id)).toContain(8);
});

test('a play that the cloud has not counted yet stays first, and gets there in the end', async () => {
  const plays = () => stored('lumora_play_history_v1').map(({ id }) => id);
  const recorded = () => changes().flatMap(({ action, work_id }) => (action === 'record' ? [work_id] : []));
  cloud = [1, 2, 3, 4];
  await lists().syncQuiet(true);
  // The cloud has counted before the play, and answers after it.
  counted = async () => {
    // Resets itself first, so that 3 is played once and later counts are answered at once.
    counted = async () => {};
    await lists().recordPlay(work(3));
  };
  await loadHistory(true);
  expect([plays(), recorded()]).toEqual([[3, 1, 2, 4], ['3']]);

  change = noNetwork;
  await lists().recordPlay(work(4));
  await lists().recordPlay(work(8));
  change = () => ({ success: true });
  // Emptied in place: `sent` is the very array that came from the setup, and a new one would not
  // receive the requests.
  sent.length = 0;
  cloud = [3, 1, 2, 4];
  await loadHistory(true);
  // The unsent plays stand before the cloud's order with the newest first, but go up with the
  // oldest first: 4, then 8.
  expect([plays(), recorded()]).toEqual([
    [8, 4, 3, 1, 2],
    ['4', '8'],
  ]);

  sent.length = 0;
  cloud = [2, 8, 4, 3, 1];
  await loadHistory(true);
  // The cloud now lists both 4 and 8, so nothing is unsent any more and its order holds, with 2 in
  // front.
  expect([plays(), recorded()], 'played since on another phone').toEqual([[2, 8, 4, 3, 1], []]);

  // The cloud never takes 9, and has missed 4 only for a moment.
  change = ({ work_id }) => ({ success: !['9', '4'].includes(work_id!) });
  // 9 and 4 are refused here and 1 is taken. The next sync still sends all three, 1 last, so that
  // 1 remains the newest play in the cloud as well.
  for (const id of [9, 4, 1]) await lists().recordPlay(work(id));
  change = ({ work_id }) => ({ success: work_id !== '9' });
  sent.length = 0;
  cloud = [1, 2, 8, 4, 3];
  await loadHistory(true);
  expect([plays(), recorded()], 'in the order in which they were played').toEqual([
    [1, 4, 9, 2, 8, 3],
    ['9', '4', '1'],
  ]);
  sent.length = 0;
  cloud = [8, 1, 4, 2, 3];
  await loadHistory(true);
  expect([plays(), recorded()], 'a refused one is no longer first').toEqual([[8, 1, 4, 2, 3, 9], ['9']]);
});

test('hearts that the cloud only confirms are not written again', async () => {
  cloud = [5, 6];
  await lists().loadFavorites(true);
  // The spy lets the writes through, so the lists are still stored. It counts from here on, after
  // the first load has written its rows.
  const write = vi.spyOn(Storage.prototype, 'setItem');
  onTestFinished(() => write.mockRestore());
  const written = () => write.mock.calls.filter(([key]) => key.startsWith('lumora_favorites')).length;
  await lists().loadFavorites(true);
  expect(written()).toBe(0);
  cloud = [6, 5];
  await lists().loadFavorites(true);
  // The count is never reset: none for the same ids in the same order, then one for the new order.
  expect([written(), loved()]).toEqual([1, [6, 5]]);
});

test('a heart taken back while the cloud counts does not return', async () => {
  cloud = [1, 2];
  await lists().syncQuiet(true);
  counted = () => lists().toggleFavorite(2, false);
  await lists().syncQuiet(true);
  expect(loved()).toEqual([1]);
});

test('a removal is told until the cloud agrees, and the work does not come back', async () => {
  cloud = [1, 2];
  await lists().syncQuiet(true);
  // Functions, so that each rejection arises only when a request asks for it. One made in advance
  // would count as unhandled.
  const answers = [() => Promise.reject(new TypeError('Failed to fetch')), () => ({ success: false })];
  for (const refuse of answers) {
    change = refuse;
    await lists().toggleFavorite(2, false);
    await lists().syncQuiet(true);
    expect(loved()).toEqual([1]);
  }
  change = () => ({ success: true });
  sent.length = 0;
  await lists().syncQuiet(true);
  await lists().syncQuiet(true);
  // The first of the two syncs gets the removal accepted. The second doesn't repeat it, though
  // `cloud` still lists 2.
  expect(changes().filter(({ action }) => action === 'remove')).toEqual([{ action: 'remove', work_id: '2' }]);
});

test('a heart that another phone took back goes, one that never arrived is sent', async () => {
  cloud = [1, 2];
  await lists().syncQuiet(true);
  change = () => ({ success: false });
  await lists().toggleFavorite(9, true, work(9));
  // A list with entries that are no ids is no proof that 2 was taken back, so 2 has to survive it.
  cloud = [1, null as never, 'x' as never];
  await lists().syncQuiet(true);
  expect(loved()).toContain(2);

  change = () => ({ success: true });
  cloud = [1];
  sent.length = 0;
  await lists().syncQuiet(true);
  // Both are absent from the cloud's list. 2 had been there before and goes; 9 was refused and
  // still waits to be sent, so it stays.
  expect(loved()).toEqual([1, 9]);
  cloud = [9];
  await lists().syncQuiet(true);
  expect(loved()).toEqual([9]);
  // Plays are left out because they share `cloud`: an id that vanishes from it can be recorded
  // again.
  expect(changes().filter(({ action }) => action !== 'record')).toEqual([{ action: 'add', work_id: '9' }]);
});

test('a cloud that lists nothing takes nothing from the phone, and gets the hearts back', async () => {
  cloud = [1, 2];
  await lists().syncQuiet(true);
  cloud = [];
  change = ({ work_id }) => ({ success: work_id !== '2' });
  await lists().syncQuiet(true);
  expect([loved(), stored('lumora_my_reads_v1:1').length]).toEqual([[1, 2], 2]);
  const added = () => changes().filter(({ action }) => action === 'add');
  // Sent from the end of the list, so that 1, the first on the phone, also arrives last. 2 is
  // refused and stays unsent, which protects it below.
  expect(added().map(({ work_id }) => work_id)).toEqual(['2', '1']);

  // The one that didn't arrive is no deletion of another phone either.
  cloud = [1];
  await lists().syncQuiet(true);
  expect(loved()).toEqual([1, 2]);
});

test('the only heart can be taken back on another phone; the only recording is kept', async () => {
  cloud = [1];
  await lists().syncQuiet(true);
  cloud = [];
  await lists().syncQuiet(true);
  const added = changes().filter(({ action }) => action === 'add');
  // With a single heart an empty answer counts as a removal, unlike the two hearts of the test
  // before. Recordings are kept even then.
  expect([loved(), stored('lumora_my_reads_v1:1').length, added]).toEqual([[], 1, []]);
});

test('a phone that has never marked what is unsent sends all its hearts once', async () => {
  // Written straight to the storage, so nothing marks 2 as unsent. The null must be gone after the
  // sync, or `loved` would throw on it.
  localStorage['lumora_favorites_v1:1'] = JSON.stringify([work(1), null, work(2)]);
  cloud = [1];
  await lists().syncQuiet(true);
  expect([loved(), changes()]).toEqual([[1, 2], [{ action: 'add', work_id: '2' }]]);
});

test('the plays of one member are neither shown to the next nor sent in their name', async () => {
  await lists().recordPlay(work(8));
  signIn(2);
  sent.length = 0;
  await lists().syncQuiet(true);
  expect([stored('lumora_play_history_v1'), changes()]).toEqual([[], []]);
  signIn(1);
  await lists().syncQuiet(true);
  // The cloud lists nothing here, so 8 can only come from what the phone kept for the first
  // member.
  expect(stored('lumora_play_history_v1')).toMatchObject([{ id: 8 }]);
});

test('a heart that waits behind an earlier tap is not sent in the name of the next member', async () => {
  let settle = (_: object) => {};
  // The first answer is held open, so the second tap has to queue behind it. `settle` lets it go
  // only after the next member has signed in.
  change = () => new Promise(resolve => (settle = resolve));
  await lists().toggleFavorite(5, true, work(5));
  await vi.waitFor(() => expect(changes()).toHaveLength(1));
  await lists().toggleFavorite(5, false);
  signIn(2);
  settle({ success: true });
  // A request that must not come can't be waited for; this gives a wrong one time to show up.
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(changes()).toHaveLength(1);
});

test('a recording that was deleted on another phone goes, one just uploaded stays', async () => {
  cloud = [60, 61];
  await loadMyReads(true);
  lists().stageRead({ clientKey: 'fr-1', id: 71, pending: 0 });
  cloud = [61];
  // 60 was in the cloud before and is gone, so it goes here too. 71 has `pending` 0: uploaded, but
  // not yet listed.
  expect((await loadMyReads(true)).rows.map(({ id }) => id)).toEqual([61, 71]);
});

test('what only the phone has goes up in the order in which it came, missing rows come 80 at a time', async () => {
  // A quick phone asks in the same millisecond.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  onTestFinished(() => clock.mockRestore());
  for (const id of [1, 2, 3]) await lists().recordPlay(work(id));
  cloud = Array.from({ length: 200 }, (_, at) => at + 100);
  sent.length = 0;
  await lists().syncQuiet(true);
  expect(changes()).toEqual(['1', '2', '3'].map(work_id => ({ action: 'record', work_id })));
  // Takes the requests out of `sent`, so each call counts only those since the last. The parts
  // between commas give the number of ids: 80 ids have 79 commas.
  const asked = () => {
    const fills = sent.splice(0).filter(({ url }) => url.includes('history.php?fill'));
    return fills.map(({ url }) => url.split(',').length);
  };
  // A quiet sync fetches 100 of the 200 rows, in two requests. The full load further down fetches
  // only the other 100.
  expect(asked()).toEqual([80, 20]);
  await lists().syncQuiet(true);
  expect(asked()).toEqual([]);
  expect((await loadHistory(true, true)).rows).toHaveLength(200);
  expect(asked()).toEqual([80, 20]);
});

test('an answer for another account changes nothing of this one', async () => {
  cloud = [1, 2];
  fill = ids => {
    signIn(2);
    return { items: ids.split(',').map(id => work(Number(id))) };
  };
  await lists().syncQuiet(true);
  expect([loved(1), loved(2)]).toEqual([[], []]);
  expect(changes()).toEqual([]);
});

test('a failed sync shows what the phone knows, and never an empty list', async () => {
  cloud = null as never;
  expect(await lists().isFavorite(true, 5)).toBe(false);
  // The id comes as text here and as a number below; both must mean the same work.
  await lists().toggleFavorite('5', true, work(5));
  await lists().syncQuiet(true);
  expect(await lists().isFavorite(true, 5)).toBe(true);
  expect(await lists().isFavorite(false, 5)).toBe(false);
});

test('a recording goes up once, however often it is asked for', async () => {
  const key = 'lumora_my_reads_v1:1';
  const answers: Record<string, () => object> = {
    'fr-1': () => ({ ok: 1, take_id: 71 }),
    'fr-2': () => ({ ok: 0, wavPath: 'new.wav' }),
    // The app has ended before these two had a file, or before anybody heard of it.
    'fr-3': () => ({ ok: 0, wavPath: '3.wav' }),
    'fr-4': () => {
      throw new Error('no-wav');
    },
  };
  const uploadPending = vi.fn(async ({ clientKey }: { clientKey: string }) => answers[clientKey]!());
  Object.assign(window.LumoraNativeApp!, { followReadRec: { uploadPending } });
  for (const [clientKey, wavPath] of Object.entries({
    'fr-1': '1.wav',
    'fr-2': '2.wav',
    'fr-3': '',
    'fr-4': '',
  })) {
    lists().stageRead({ clientKey, wavPath, pending: 1, work_id: 7, title: '春晓' });
  }
  const counts = await Promise.all([flushPendingReads(), flushPendingReads()]);
  // The second call joins the run of the first: both report the one finished upload, and the
  // uploader is asked four times, not eight.
  expect(counts).toEqual([1, 1]);
  expect(uploadPending).toHaveBeenCalledTimes(4);
  // The lengths must match too, so this also proves that fr-4, which has no file anywhere, is
  // dropped. The failed ones keep waiting under the path that the uploader named.
  expect(stored(key)).toMatchObject([
    { clientKey: 'fr-3', pending: 1, wavPath: '3.wav' },
    { clientKey: 'fr-2', pending: 1, wavPath: 'new.wav' },
    { clientKey: 'fr-1', pending: 0, id: 71, take_id: 71 },
  ]);

  cloud = [71, 60];
  await loadMyReads(true);
  expect(stored(key).map(({ id, clientKey }) => id ?? clientKey)).toEqual(['fr-3', 'fr-2', 71, 60]);
  change = () => ({ success: false, message: '稍后再试' });
  // The caller hears the cloud's own words, yet 60 stays off the phone at the next load, although
  // `cloud` still lists it.
  await expect(deleteMyRead(60)).rejects.toThrow('稍后再试');
  await loadMyReads(true);
  expect(stored(key).map(({ id }) => id)).not.toContain(60);
});

// Each row gives the sounds of 70 and 71, the id that the recording ends up with, and the ids
// deleted in the cloud. Two equal error texts don't make two recordings the same.
test.each([
  ['is there twice, and the second goes', ['RIFF\0one', 'RIFF\0one'], 70, ['71']],
  ['and another phone’s are two', ['RIFF\0one', 'RIFF\0two'], 71, []],
  ['stays when words come in place of sounds', ['Not found', 'Not found'], 71, []],
])('a recording whose answer was lost %s', async (_, sounds, id, gone) => {
  // `newestId` is 60, so 70 came after it and may be this very recording, sent before but never
  // confirmed.
  lists().stageRead({ clientKey: 'fr-1', pending: 1, work_id: 7, title: '春晓', newestId: 60 });
  cloud = [70, 60];
  await loadMyReads(true);
  fill = (_ids, { url }) => {
    const take = new URL(url).searchParams.get('take');
    return take ? new Response(sounds[Number(take) - 70]) : { items: [71, 70, 60].map(work) };
  };
  Object.assign(window.LumoraNativeApp!, {
    followReadRec: { uploadPending: async () => ({ ok: 1, take_id: 71 }) },
  });
  const resolveFollowReadUrl = async ({ take_id }: { take_id: number }) =>
    `/lumora/api/sound?take=${take_id}`;
  window.LumoraAudioAccess = { resolveFollowReadUrl } as never;
  onTestFinished(() => void delete window.LumoraAudioAccess);
  expect(await flushPendingReads()).toBe(1);
  expect(changes().map(({ take_id }) => take_id)).toEqual(gone);
  const ids = stored('lumora_my_reads_v1:1').map(row => row.id);
  // The set folds a doubled id: 70 gives [70, 60], while 71 gives [71, 70, 60].
  expect(ids).toEqual([...new Set([id, 70, 60])]);
});

test('a heart given and taken back without network does not undo a later one of another phone', async () => {
  change = noNetwork;
  await lists().toggleFavorite(9, true, work(9));
  await lists().toggleFavorite(9, false);
  await vi.waitFor(() => expect(changes()).toContainEqual({ action: 'remove', work_id: '9' }));
  // The ids still arrive, only changes fail. The cloud lists no 9 and so agrees with the removal,
  // which must be forgotten now, or it would undo the other phone's heart.
  await lists().syncQuiet(true);
  change = () => ({ success: true });
  cloud = [9];
  sent.length = 0;
  await lists().syncQuiet(true);
  expect([loved(), changes()]).toEqual([[9], []]);
});

test('without an answer a recording stands with the square as it stood, and an offer says why it failed', async () => {
  const known = { 7: { status: 'pending', reason: '' } };
  // The loop assigns the shared `fill` itself, so each round meets another kind of failure.
  for (fill of [noNetwork, () => ({ success: false })]) expect(await loadSquareMine(known)).toEqual(known);
  change = noNetwork;
  expect(squareShareToast(await applySquareShare(8))).toBe(NO_NETWORK);
});

test('a recording is offered to the square once, and in review it is never said to be there', async () => {
  const toasts: string[] = [];
  cloud = [60];
  fill = (_, { url }) => ({ items: url.includes('square') ? [] : [work(60)] });
  change = () => ({ success: true, reason: 'ok', status: 'pending' });
  await openRecordings(toasts);
  const key = document.querySelector<HTMLElement>('#profile-my-read-list .profile-work-share')!;
  await vi.waitFor(() => expect(key.hidden).toBe(false));
  for (const tap of [1, 2]) {
    key.click();
    await vi.waitFor(() => expect(toasts).toHaveLength(tap));
  }
  // Both taps are answered with the same words, but only the first one sends anything.
  expect([toasts, changes()]).toEqual([['审核中', '审核中'], [{ take_id: '60' }]]);

  // Another phone was first.
  change = () => ({ success: false, reason: 'dup', status: 'pending' });
  expect(squareShareToast(await applySquareShare(61))).toBe('审核中');
});

test.each<[string, () => Answer | Promise<Answer>, string, string[]]>([
  ['agrees', () => ({ success: (cloud = [61]).length > 0 }), '已删除', ['第61篇']],
  ['can’t be asked', noNetwork, '已删除，云端稍后同步', ['第61篇']],
  ['knows no session', () => ({ success: false, message: '请先登录' }), '已删除，云端稍后同步', ['第61篇']],
  ['refuses', () => ({ success: false, message: '正在展出' }), '正在展出', ['第60篇', '第61篇']],
])(
  'a recording leaves its page when the user is sure, and then the cloud %s',
  async (_, reply, told, left) => {
    cloud = [60, 61];
    const toasts: string[] = [];
    await openRecordings(toasts);
    const titles = () =>
      [...document.querySelectorAll('#profile-my-read-list .work-title')].map(at => at.textContent);
    expect(titles()).toEqual(['第60篇', '第61篇']);
    let answerNow = () => {};
    // Holds the cloud's answer back, so that the test can see the row vanish before any toast
    // appears.
    change = () => new Promise<void>(resolve => (answerNow = resolve)).then(reply);
    const question = () => document.querySelector('.lmr-ask-delete');
    async function remove(choice: string): Promise<void> {
      // Clicks again until the question for the first row is there.
      await vi.waitFor(() => {
        document.querySelector<HTMLElement>('#profile-my-read-list .profile-work-remove')!.click();
        expect(question()?.textContent).toContain('第60篇');
      });
      question()!.querySelector<HTMLElement>(choice)!.click();
    }
    await remove('.btn-ghost');
    expect([titles().length, changes()]).toEqual([2, []]);
    await remove('.btn-primary');
    await vi.waitFor(() => expect([titles(), toasts]).toEqual([['第61篇'], []]));
    await vi.waitFor(() => expect(changes()).toHaveLength(1));
    // Set before the held answer is released: a request that follows it at once would otherwise
    // hang on a new promise that nobody resolves.
    change = reply;
    answerNow();
    await vi.waitFor(() => expect([titles(), toasts]).toEqual([left, [told]]));
    // The page asks for everything once more, and paints it.
    await vi.waitFor(() => expect(sent.filter(({ url }) => url.includes('mine.php'))).toHaveLength(2));
  },
);
