/*
 * Runs the play entries together with the real play of single works on a fixture player, and
 * checks what they do to the queue, the source, the place in the sound and the history.
 * `setUpEntries` builds one object that is both the host and the box of entries, so state that an
 * entry changes is seen by the code that plays. Requests for works of the same kind are only
 * noted, with the token they carried, and never answered with a list.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { idOf, type WorkTrack } from '../../kernel/work';
import { nextIndex } from '../core/next-track';
import { heard, setUpPlayer, works } from '../core/player-fixture';
import { installPlayEntries, type PlayEntries, type PlayHost } from './play-entries';
import { installPlayWork } from './play-work';

/** The entries on a content app that notes what they ask of it. */
function setUpEntries({ guest = false, address = () => {}, seconds = 3 } = {}) {
  const { core, told } = setUpPlayer(address, seconds);
  const activated: { id: string; tok?: number }[] = [];
  window.LmrQueueActivate = {
    // `push` gives the new length, so this notes the request and resolves to true.
    fromHomePlay: async (track, _core, source) =>
      activated.push({ id: idOf(track), tok: source?.activateTok }) > 0,
    flushPending: () => false,
  };
  const host = {
    player: core,
    state: { items: [] as WorkTrack[] },
    fillTrackLyrics: vi.fn(),
    // Like the check in the app it stands for, this lets a guest hear a row that has a
    // `square_share_id`.
    guestMustLogin: (track: WorkTrack) => guest && !track.square_share_id,
    openLoginForOtherWork: vi.fn(async () => false),
    setTingdanCtx: vi.fn(),
    toast: vi.fn(),
    markWxGuestPlayerUsed() {},
  };
  // The host has no `userWorks`, so what lands here was told through `window.LumoraUserWorks`.
  const recorded: string[] = [];
  window.LumoraUserWorks = {
    recordPlay: async (track: WorkTrack) => void recorded.push(idOf(track)),
  } as typeof window.LumoraUserWorks;
  onTestFinished(() => void delete window.LumoraUserWorks);
  const box = host as typeof host & PlayHost & PlayEntries;
  installPlayWork();
  installPlayEntries(() => null);
  window.LmrContentPlay!.install(box);
  // Comes after `installPlayWork`, which puts `LmrPlayWork` on the window. `host` and `box` are
  // the same object, so a list that an entry puts in `state.items` is the one that becomes the
  // queue.
  box.playWorkApi = window.LmrPlayWork!.attach(host);
  return { core, told, box, activated, recorded };
}

test('a guest is sent to sign in, and nothing of what plays changes', async () => {
  const { core, box } = setUpEntries({ guest: true });
  expect(await box.playQueue(works(1, 2), 1)).toBe(false);
  expect(box.openLoginForOtherWork).toHaveBeenCalledOnce();
  // The guest check stands before the first write in `playQueue`, so even the token is still 0.
  expect([core.queue, box.state.items, core._homeActivateTok]).toEqual([[], [], 0]);
  expect(await box.playQueue([{ id: 3, square_share_id: 8 }], 0), "a member's reading is open to all").toBe(
    true,
  );
});

test('a home card goes on with works of its kind, unless a newer pick came', async () => {
  const { core, box, activated, recorded } = setUpEntries();
  await box.playHomeWork(works(1)[0]!);
  expect(activated).toEqual([{ id: '1', tok: core._homeActivateTok }]);
  await box.playQueue(works(4, 5), 1);
  expect(activated[1]).toEqual({ id: '5', tok: core._homeActivateTok });
  // The rising token lets a late answer for work 1 be told from the newer pick of work 5.
  expect(activated[0]!.tok).toBeLessThan(core._homeActivateTok);
  expect(recorded).toEqual(['1', '5']);
});

test('a single work from elsewhere takes no place in the list that another page has given', async () => {
  const { box } = setUpEntries();
  const page = works(4, 5);
  await box.playQueue(page, 1);
  // Without an index the work goes into slot 0 of `state.items`. That is a copy of `page`, which
  // therefore still begins with 4.
  await box.playWork(works(9)[0]!);
  expect(page.map(idOf)).toEqual(['4', '5']);
});

test('a listening list stays the queue and goes round', async () => {
  const { core, box, activated } = setUpEntries();
  const list = works(1, 2, 3);
  // Slot 2 holds work 3 here and in `list`, but the queues differ (four works against three). The
  // entry must not take the short way of playing the current slot, or 7, 8 and 9 would stay.
  core.submitQueue(works(7, 8, 3, 9), 2);
  await box.playQueue(list, 2, { type: 'tingdan', id: 9, name: '晨读', playAll: true });
  expect(box.setTingdanCtx).toHaveBeenCalledWith({ id: 9, name: '晨读', items: list });
  expect([core.getLoopMode(), core.queue.map(idOf), activated]).toEqual(['list', ['1', '2', '3'], []]);
  expect(nextIndex(core), 'after the last the first').toBe(0);
  core.setLoopMode('single');
  expect(nextIndex(core), '"next" leaves a work that repeats').toBe(0);

  // Again work 3 in slot 2, now with equal lengths: only the comparison of every row shows that it
  // is another list.
  await box.playQueue(works(4, 5, 3), 2, { keepTingdan: true, listPick: true });
  expect(core.queue.map(idOf), 'a pick from another list').toEqual(['4', '5', '3']);
  expect(activated).toEqual([]);
});

test('own recordings are played as such, and the next pick is a reading again', async () => {
  const { core, box } = setUpEntries();
  core._myReadTakeId = 7;
  await box.playQueue([{ id: 1, take_id: 7 }], 0, { from: 'myread' });
  await vi.waitFor(() => expect(core.getState().playing).toBe(true));
  expect(core.audio.src).toContain('myRead-1');
  // The same work 1, now without `from`: the entry has to state the source anew, or the recording
  // would go on.
  await box.playQueue(works(1, 2), 0);
  expect(core.audio.src).toContain('work-1');
});

test('a picked work goes on where it was left, also when its sound comes later; the next begins at its start', async () => {
  let isOnline = true;
  const address = () => {
    if (!isOnline) throw new TypeError('Failed to fetch');
  };
  const { core, box, recorded } = setUpEntries({ address, seconds: 60 });
  const places: Record<string, number> = { 1: 20, 2: 30 };
  window.LumoraSync = { loadProgress: async id => places[id] ?? 0 } as typeof window.LumoraSync;
  onTestFinished(() => void delete window.LumoraSync);
  const second = async (id: number) => {
    await heard(core, id);
    // The element stands there before it sounds.
    await expect.poll(() => core.getState().currentTime % 10).toBeGreaterThan(0);
    // A busy machine looks some seconds later.
    return Math.floor(core.getState().currentTime / 10) * 10;
  };
  const list = works(1, 2, 3).map(row => ({ ...row, duration_label: '1:00' }));
  const pick = (index: number) => box.playQueue(list, index, { type: 'tingdan' });

  await pick(0);
  expect(await second(1)).toBe(20);
  await pick(1);
  expect(await second(2), 'a row of the running list').toBe(30);
  // Longer ago than a double tap lasts.
  core.pickedAt = -Infinity;
  core._isSignedUrlStale = () => true;
  // Differs from the saved 30, so the result tells which of the two places was used.
  core.seek(50);
  await pick(1);
  expect(await second(2), 'the one that plays, though its address has run out').toBe(50);
  // Takes the override off this player again, so that later picks don't see an address that has
  // run out.
  Reflect.deleteProperty(core, '_isSignedUrlStale');
  await core.prev();
  expect(await second(1), '"previous"').toBe(0);
  // Three seconds before the end of a one-minute work, which counts as heard to its end.
  places[3] = 57;
  await pick(2);
  expect(await second(3), 'one that was heard to its end').toBe(0);
  await core.next();

  // Sound can return by the user's tap or by the network's return; both must keep the saved place
  // of the pick that failed.
  const comeBack = [() => core.toggle(), () => window.dispatchEvent(new Event('online'))];
  for (const soundReturns of comeBack) {
    isOnline = false;
    expect(await pick(1)).toBe(false);
    isOnline = true;
    soundReturns();
    expect(await second(2)).toBe(30);
    // A busy page hears a little later that it sounds.
    await expect.poll(() => recorded.at(-1)).toBe('2');
    await core.next();
    expect(await second(3)).toBe(0);
  }
  // Picks of 1, 2 and 2 again, "previous" to 1, a pick of 3, "next" round to 1, then 2 and 3 for
  // each way back. A failed pick is noted once, when it sounds.
  expect(recorded, 'the history').toEqual(['1', '2', '2', '1', '3', '1', '2', '3', '2', '3']);
});

test('what the server knows of a work fills its row, except what the app keeps there itself', () => {
  const { core, box } = setUpEntries();
  const row = { id: 1, playback_url: 'own', _favorited: true } as WorkTrack;
  core.track = row;
  const changes: unknown[] = [];
  core.on('trackchange', track => changes.push(track));
  const full = { id: '1', title: '静夜思', playback_url: 'other', _favorited: false } as WorkTrack;
  // The ids 1 and '1' count as the same work.
  box.mergeWorkDetail(row, full, 0);
  expect(row).toMatchObject({ title: '静夜思', playback_url: 'own', _favorited: true });
  expect(changes).toEqual([row]);
  // Another work's details are dropped before anything is filled in.
  box.mergeWorkDetail(row, { id: 2, title: '春晓' }, 0);
  expect(row.title).toBe('静夜思');
});
