/*
 * Drives the sync engine through `window.LumoraSync` against a fake server and checks what goes
 * up, what is stored and which place the user gets back. Tests set `push` and `pull` to the
 * answers they want; the routes look these up at each request, so they can be swapped midway.
 * `sent` collects the requests, and `pushes()` reduces them to pairs of work and place. The outbox
 * is kept twice, in localStorage and in the database behind `LumoraOfflineStore`, and some tests
 * fill the two differently to see which one is sent and whether both are emptied.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Answer, SentRequest } from '../../test/fake-server';
import { holdTimers, setUpLibrary, signIn } from './library-fixture';
import { type OutboxOp, storedOutbox } from './outbox';
import { readMap } from './play-progress';

const sync = () => window.LumoraSync!;
const done = { success: true };

let push: (ops: OutboxOp[]) => Answer | Promise<Answer>;
let pull: (asked: { cursors: object }) => Answer | Promise<Answer>;
let sent: SentRequest[];
/**
 * One list per push request, so the nesting shows which saves travelled together.
 */
const pushes = () => sent.filter(({ url }) => url.includes('push')).map(({ body }) => opsOf(body));
const opsOf = (body: unknown) =>
  (body as { ops: OutboxOp[] }).ops.map(op => [op.payload.work_id, op.payload.progress]);

beforeEach(async () => {
  push = () => done;
  pull = () => done;
  sent = setUpLibrary({
    'push.php': ({ body }) => push((body as { ops: OutboxOp[] }).ops),
    'pull.php': ({ body }) => pull(body as { cursors: object }),
  });
  await window.LumoraOfflineStore!.clearUserData();
});
// Spies on the clock, on `document.hidden` or on the store would otherwise reach into the next
// test.
afterEach(() => vi.restoreAllMocks());

test('a run of saves goes up together, and what is saved meanwhile follows', async () => {
  const timers = holdTimers();
  push = async () => {
    sync().saveProgress(9, 90);
    return done;
  };
  for (const seconds of [3, 6, 9]) sync().saveProgress(7, seconds);
  // Each save replaces the timer of the one before, but the held list keeps the cancelled ones
  // too.
  expect(timers.map(timer => timer.ms)).toEqual([4000, 4000, 4000]);
  await sync().flushOutbox();
  // Three from the first saves, one from the save made inside the push, and one that the push sets
  // at its end because the outbox is not empty.
  expect(timers.filter(({ ms }) => ms === 4000)).toHaveLength(5);
  push = () => done;
  await sync().flushOutbox();
  expect(pushes()).toEqual([
    [
      [7, 3],
      [7, 6],
      [7, 9],
    ],
    [[9, 90]],
  ]);
  expect(await window.LumoraOfflineStore!.getOutbox()).toEqual([]);
  expect(localStorage['lumora_sync_outbox_v1']).toBe('[]');
});

test('what was saved just before the page ended goes up, and an older position does not follow it', async () => {
  const saved = (time: number, progress: number) =>
    ({ client_op_id: `prog_7_${time}`, local_id: '7', payload: { work_id: 7, progress } }) as OutboxOp;
  // The database has only the second of the three. The localStorage copy goes up whole, and its
  // ops must then leave the database as well, or the second flush would send 20 after 30.
  await window.LumoraOfflineStore!.appendOutbox(saved(2, 20));
  localStorage['lumora_sync_outbox_v1'] = JSON.stringify([saved(1, 10), saved(2, 20), saved(3, 30)]);
  await sync().flushOutbox();
  await sync().flushOutbox();
  expect(pushes()).toEqual([
    [
      [7, 10],
      [7, 20],
      [7, 30],
    ],
  ]);
});

test('an older position that only the database has kept does not follow a later one either', async () => {
  const saved = (time: number, progress: number) =>
    ({ client_op_id: `prog_7_${time}`, local_id: '7', payload: { work_id: 7, progress } }) as OutboxOp;
  // The number that ends `client_op_id` is the time of saving. The first flush sends only the
  // later op from localStorage; the older one must be removed along with it, or the second flush
  // would fall back on the database and send 10 after 20.
  await window.LumoraOfflineStore!.appendOutbox(saved(1, 10));
  localStorage['lumora_sync_outbox_v1'] = JSON.stringify([saved(2, 20)]);
  await sync().flushOutbox();
  await sync().flushOutbox();
  expect(pushes()).toEqual([[[7, 20]]]);
});

test('refused and lost pushes are tried again, later each time, until one is taken', async () => {
  const timers = holdTimers();
  sync().saveProgress(7, 3);
  // A refusal, a bare server error, a lost connection and a body that is not JSON: all four must
  // lead to a retry.
  const answers: (() => Answer | Promise<Answer>)[] = [
    () => ({ success: false }),
    () => 500,
    () => Promise.reject(new TypeError('Failed to fetch')),
    () => new Response('<p>'),
  ];
  for (const answer of [...answers, ...answers]) {
    push = answer;
    await sync().flushOutbox();
  }
  // The first timer belongs to the save. The wait doubles from 8 seconds with each failure: the
  // sixth gives 8 × 32 = 256, and the seventh would give 512 but is capped at 300.
  const delays = timers.slice(1).map(({ ms }) => ms / 1000);
  // Each push is waited for.
  expect(delays.filter(delay => delay !== 20)).toEqual([8, 16, 32, 64, 128, 256, 300, 300]);
  push = () => done;
  await sync().flushOutbox();
  sync().saveProgress(8, 3);
  push = answers[0]!;
  await sync().flushOutbox();
  // The push that was taken has set the count of failures back, so the next failure waits 8
  // seconds again, not 300.
  expect(timers[timers.length - 1]!.ms).toBe(8000);
  // Eight failed tries, the one that was taken and the refused one for work 8, each with a single
  // op.
  expect(pushes().map(ops => ops.length)).toEqual(Array(10).fill(1));
});

test('a push that is never answered does not keep back the next ones, whoever listens by then', async () => {
  const timers = holdTimers();
  push = () => new Promise(() => {});
  sync().saveProgress(7, 70);
  const pushing = sync().flushOutbox();
  signIn(2);
  sync().saveProgress(9, 90);
  push = () => done;
  // Runs out the 20 seconds that a push is waited for. Until then `flushOutbox()` hands every
  // caller the same hanging promise, and work 9 could not go up.
  for (const { run } of timers.filter(({ ms }) => ms === 20_000)) run();
  await pushing;
  await sync().flushOutbox();
  expect(pushes()).toEqual([[[7, 70]], [[9, 90]]]);
});

test('nobody gets, sees or sends the library of the one before', async () => {
  const store = window.LumoraOfflineStore!;
  sync().saveProgress(7, 70);
  await store.setPlaylistsList({ created: [{ id: 1, name: '甲', track_count: 1 }] });
  signIn(0);
  // With nobody signed in the save is dropped, so user 1 later finds just the op for work 7.
  sync().saveProgress(8, 80);
  signIn(1);
  expect((await store.getOutbox()).length).toBe(1);

  signIn(2);
  sync().saveProgress(9, 90);
  await sync().flushOutbox();
  expect(pushes()).toEqual([[[9, 90]]]);
  expect((await store.getPlaylistsList()).created).toEqual([]);
  expect(await sync().loadProgress(7)).toBe(0);
  // The library of user 1 was set apart, not erased, when user 2 came.
  signIn(1);
  expect(await sync().loadProgress(7)).toBe(70);
});

test('the cloud gives its news page by page, and an answer for someone else is dropped', async () => {
  // `from` is both the first work id and the progress of every row: page 1 covers works 1000 to
  // 1499, all at 1000.
  const rows = (from: number, count: number) =>
    Array.from({ length: count }, (_, at) => ({
      work_id: from + at,
      progress: from,
      updated_at: '2026-01-01',
    }));
  const asked: object[] = [];
  pull = ({ cursors }) => {
    asked.push(cursors);
    const page = asked.length;
    // The second page claims that there is more, but its 2 rows are fewer than the limit of 500,
    // so the engine stops there. Its cursors lack `play_progress`, and the 500 from the first page
    // must survive the merge.
    const next_cursors = page === 1 ? { play_progress: 500 } : { other: 'x' };
    return { ...done, play_progress: rows(page * 1000, page === 1 ? 500 : 2), next_cursors, has_more: true };
  };
  await sync().init();
  expect(asked).toEqual([{}, { play_progress: 500 }]);
  expect(await sync().loadProgress(1499)).toBe(1000);
  expect(await window.LumoraOfflineStore!.getCursorsMap()).toEqual({ play_progress: 500, other: 'x' });

  pull = () => {
    // The user changes while the answer is on its way, so neither its row nor its cursor 900 may
    // be stored for user 2.
    signIn(2);
    sync().saveProgress(1, 1);
    return { ...done, play_progress: rows(5000, 1), next_cursors: { play_progress: 900 } };
  };
  await sync().init();
  expect(await window.LumoraOfflineStore!.getCursorsMap()).toEqual({});
  expect(await sync().loadProgress(5000)).toBe(0);
});

test('what could not be heard at the start comes with the network', async () => {
  pull = () => 500;
  // The listeners are set before the cloud is asked, so a failed start still reacts to the network
  // event below.
  await expect(sync().init()).rejects.toThrow();
  pull = () => ({ ...done, play_progress: [{ work_id: 7, progress: 70 }] });
  window.dispatchEvent(new Event('online'));
  await vi.waitFor(async () => expect(await sync().loadProgress(7)).toBe(70));
});

test('whoever comes back hears what another phone has told before this one tells the same', async () => {
  holdTimers();
  await sync().init();
  sync().saveProgress(7, 70);
  // A minute ahead, so that the cloud's 700 is later than the 70 just saved here.
  const told = new Date(Date.now() + 60_000).toISOString();
  pull = () => ({ ...done, play_progress: [{ work_id: 7, progress: 700, updated_at: told }] });
  // Emptied in place, as the fake server goes on adding to this same array.
  sent.length = 0;
  // The page is visible, so the engine's own listener does nothing and `onReturn` leads to
  // `catchUp()`. That pulls before it pushes, and the overtaken 70 leaves the outbox unsent.
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(async () => expect(await sync().loadProgress(7)).toBe(700));
  // What was beaten leaves a moment later.
  await vi.waitFor(() => expect(localStorage['lumora_sync_outbox_v1']).toBe('[]'));
  await sync().flushOutbox();
  expect(pushes()).toEqual([]);
});

test('a work that begins to sound asks what another phone has told seconds ago, but not at each stall', async () => {
  holdTimers();
  await sync().init();
  const pulls = () => sent.filter(({ url }) => url.includes('pull')).length;
  const clock = vi.spyOn(performance, 'now');
  const start = performance.now();
  const asked: number[] = [];
  // An answer counts as news for 5 seconds. At 1000 the one from `init()` still holds, at 8000 it
  // is too old and a second pull goes out, and at 9000 that one is only a second old.
  for (const later of [1000, 8000, 9000]) {
    clock.mockReturnValue(start + later);
    await sync().askForNews();
    asked.push(pulls());
  }
  clock.mockRestore();
  expect(asked).toEqual([1, 2, 2]);
});

test.each([
  ['sounds there does not beat what the answer brings', false, 700],
  ['was moved there stays', true, 71],
])('while the cloud is being asked, a work that %s', async (_what, isChosen, place) => {
  // By time alone the saves here would win, as the answer is a minute older. A work that merely
  // sounds is held during the pull and gives way to 700; a chosen place is saved at once and stays
  // at 71. Work 8 is not in the answer, so its held save is released afterwards.
  const earlier = new Date(Date.now() - 60_000).toISOString();
  pull = () => {
    for (const seconds of [70, 71]) sync().saveProgress(7, seconds, isChosen);
    sync().saveProgress(8, 80);
    return { ...done, play_progress: [{ work_id: 7, progress: 700, updated_at: earlier }] };
  };
  await sync().init();
  await sync().flushOutbox();
  expect([await sync().loadProgress(7), await sync().loadProgress(8)]).toEqual([place, 80]);
  expect(pushes().flat().at(-1)).toEqual([8, 80]);
  expect(
    pushes()
      .flat()
      .some(([work]) => work === 7),
  ).toBe(isChosen);
});

test.each([
  { stamps: 'as the phone did', ms: 0 },
  { stamps: 'by its own clock', ms: 700 },
])(
  'a cloud that only repeats what this phone has told, stamped $stamps, takes nothing from what it hears meanwhile',
  async ({ ms }) => {
    holdTimers();
    await sync().init();
    sync().saveProgress(7, 70);
    await sync().flushOutbox();
    // The cloud repeats the 70 that this phone pushed, with the same time or one 700 ms later. If
    // either passed for news, the held 75 would be thrown away.
    const updated_at = new Date(readMap()[7]!.at + ms).toISOString();
    let meanwhile: number | undefined;
    pull = () => {
      sync().saveProgress(7, 75);
      // Read while the pull is still open: the save is held, so 75 has to come from there and not
      // from the stored map.
      meanwhile = sync().knownPlace(7)?.t;
      return { ...done, play_progress: [{ work_id: 7, progress: 70, updated_at }] };
    };
    await sync().init();
    expect([meanwhile, await sync().loadProgress(7)]).toEqual([75, 75]);
  },
);

test.each([
  ['has sounded on', false],
  ['was moved', true],
])(
  'a work that %s after the answer of a slow phone has told its place has its own',
  async (_what, isChosen) => {
    holdTimers();
    const updated_at = new Date().toISOString();
    pull = () => ({ ...done, play_progress: [{ work_id: 7, progress: 700, updated_at }] });
    // The outbox is read once the answer has been merged, to drop older positions. The save of 720
    // lands just then: it is not older than the answer's arrival, so it must stay, whether it is
    // held until the pull ends or, being chosen, written at once.
    vi.spyOn(window.LumoraOfflineStore!, 'getOutbox').mockImplementationOnce(async () => {
      sync().saveProgress(7, 720, isChosen);
      return storedOutbox();
    });
    await sync().init();
    await sync().flushOutbox();
    expect([await sync().loadProgress(7), pushes().flat()]).toEqual([720, [[7, 720]]]);
  },
);

test('a work that sounds on is told to the cloud every minute, also where no timer runs', async () => {
  holdTimers();
  const clock = vi.spyOn(performance, 'now');
  for (let second = 0; second <= 120; second += 3) {
    // One millisecond is added because 0 means that nothing waits. With the timers held, only the
    // limit of 60 seconds can send: the save at 63 is the first beyond it, the next wait starts at
    // 66, and 120 is just 54 seconds later, hence one push.
    clock.mockReturnValue(second * 1000 + 1);
    sync().saveProgress(7, second);
    await Promise.resolve();
  }
  await vi.waitFor(() => expect(pushes().length).toBe(1));
  clock.mockRestore();
});

test('what the cloud has yet to hear waits for its owner', async () => {
  sync().saveProgress(7, 70);
  signIn(0);
  // Clearing must spare the op that has not gone up: user 2 does not send it, and user 1 does on
  // coming back.
  sync().clearOnLogout();
  signIn(2);
  await sync().flushOutbox();
  expect(pushes()).toEqual([]);
  signIn(1);
  await sync().flushOutbox();
  expect(pushes()).toEqual([[[7, 70]]]);
});

test('whoever puts the phone away while it plays can go on with another', async () => {
  holdTimers();
  await sync().init();
  sync().saveProgress(7, 70);
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  // Nothing is awaited between this event and the check. The push has to take its ops from
  // localStorage, as a read of the database would put the request off.
  document.dispatchEvent(new Event('visibilitychange'));
  // At once: a tab that closes has no other time.
  expect(pushes()).toContainEqual([[7, 70]]);
  // Joins the push under way, so that it ends within this test.
  await sync().flushOutbox();
});

test('days without network leave the last position of every work, not a full phone', async () => {
  holdTimers();
  const store = window.LumoraOfflineStore!;
  const saved = (work_id: number, progress: number) =>
    ({
      client_op_id: `prog_${progress}`,
      local_id: `${work_id}`,
      payload: { work_id, progress },
    }) as OutboxOp;
  // Even seconds belong to work 0 and odd ones to work 1, so their last places are 498 and 499.
  const ops = Array.from({ length: 500 }, (_, second) => saved(second % 2, second));
  localStorage['lumora_sync_outbox_v1'] = JSON.stringify(ops);
  for (const op of ops.slice(-3)) await store.appendOutbox(op);

  // The database holds 497, 498 and 499 at first. This save overtakes both places of work 1, which
  // leaves 498 and 600.
  sync().saveProgress(1, 600);
  // Not `vi.waitFor`: it winds the held timers on, and one of them sends the outbox.
  while ((await store.getOutbox()).length > 2) await new Promise(requestAnimationFrame);
  await sync().flushOutbox();
  const last = [
    [0, 498],
    [1, 600],
  ];
  // The engines of the tests before may still be sending theirs.
  expect(pushes()).toContainEqual(last);
});

test('a pull that the server refused is made again too', async () => {
  // This error carries a JSON refusal, so `init()` resolves, unlike after the bare 500 further up.
  // The listeners must ask again all the same.
  pull = () => Response.json({ success: false }, { status: 500 });
  await sync().init();
  pull = () => ({ ...done, play_progress: [{ work_id: 7, progress: 70 }] });
  window.dispatchEvent(new Event('online'));
  await vi.waitFor(async () => expect(await sync().loadProgress(7)).toBe(70));
});

test('a damaged row of the stored outbox does not hold up the others', async () => {
  holdTimers();
  // Written before the save, so that the save and the push both meet the damaged row.
  localStorage['lumora_sync_outbox_v1'] = '[null]';
  sync().saveProgress(7, 70);
  await sync().flushOutbox();
  expect(await window.LumoraOfflineStore!.getOutbox()).toEqual([]);
});
