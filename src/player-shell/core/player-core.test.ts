/*
 * Runs a player core in a real browser and checks what sounds, which events are told and which
 * settings stay, from quick taps and skips to lost connections and an ended session. The first
 * argument of `setUpPlayer` decides how a request for an address ends: it may answer, hold back or
 * throw, and flags such as `broken` change that in the middle of a test. `told` gathers the
 * emitted events as pairs of name and value, in order. The chosen list, localStorage and the
 * `window` globals outlive a core, so tests that touch them often put them back before the next
 * one runs.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { becomeUser, setUser } from '../../../test/become-user';
import { NO_NETWORK } from '../../kernel/request/request';
import { MODE_KEY } from '../../kernel/storage/stored-keys';
import { idOf, type WorkTrack } from '../../kernel/work';
import type { UserHeader } from '../../native/account/viewer-context';
import { chooseList, nextIndex } from './next-track';
import type { PlayerCore } from './player-core';
import { heard, setUpPlayer, tone, works } from './player-fixture';

/**
 * Without a time it lets one timer turn pass, so promise callbacks that are already due run first.
 * With a time it gives something that must not happen the chance to show itself.
 */
const soon = (ms = 0) => new Promise(resolve => setTimeout(resolve, ms));

/** Addresses that the test hands out itself. */
function heldBack() {
  // Keyed by work id: a second request for the same work replaces the entry of the first, which
  // can then no longer be settled from here.
  const waiting = new Map<string, { give(): void; refuse(message: string): void }>();
  // The promise stays open until the test calls `give` or `refuse`, so the test alone sets the
  // order in which addresses arrive.
  const address = (track: WorkTrack) =>
    new Promise<void>((give, refuse) =>
      waiting.set(idOf(track), { give, refuse: message => refuse(new Error(message)) }),
    );
  return { address, to: async (id: number) => vi.waitFor(() => waiting.get(String(id))!) };
}

/**
 * The queue has to be there first: `playAt` takes its track from `core.queue[index]` and answers
 * false for an empty slot.
 */
function playList(core: PlayerCore, list: WorkTrack[], index = 0): Promise<boolean> {
  core.submitQueue(list, index, 'play');
  return core.playAt(index);
}

test('of several quick taps only the last one sounds, whichever address comes first', async () => {
  const server = heldBack();
  const { core, told } = setUpPlayer(server.address);
  const first = playList(core, works(1, 2, 3));
  const second = core.playAt(1);
  const third = core.playAt(2);
  // The last tap gets its address first, so the answers for works 1 and 2 arrive when 3 has
  // already won and could still push it aside.
  (await server.to(3)).give();
  (await server.to(1)).give();
  (await server.to(2)).refuse('too late to matter');
  // An overtaken start resolves to false instead of rejecting, even the one whose address was
  // refused.
  expect(await Promise.all([first, second, third])).toEqual([false, false, true]);
  await heard(core, 3);
  // Work 2 was refused after it had been overtaken, and the user must hear nothing of that.
  expect(told.filter(([event]) => event === 'error')).toEqual([]);
});

test.each([
  { heardAfterMs: 0, shown: [] },
  { heardAfterMs: 100, shown: [['trackchange', '1']] },
])(
  'the sound begins before the screen changes, unless the tap has waited already: %o',
  ({ heardAfterMs, shown }) => {
    // What is told within the click itself is compared, so nothing may be awaited between the
    // click and the expectation.
    const { core, told } = setUpPlayer();
    core.submitQueue(works(1), 0, 'play');
    const key = document.createElement('button');
    // Blocks the page until the click is `heardAfterMs` old. With 0 the loop ends at once; with
    // 100 the tap reaches `playAt` late, as on a busy phone.
    key.onclick = ({ timeStamp }) => {
      while (performance.now() - timeStamp < heardAfterMs);
      // Without a fresh intent `playAt` would take this for a start by itself, and
      // `headStart.begin` is reached only for a press or a random slot.
      Object.assign(core, { _playWantId: '1', _playWantAt: Date.now() });
      void core.playAt(0);
    };
    key.click();
    expect(told.filter(([event]) => event === 'trackchange')).toEqual(shown);
  },
);

test('a pause counts also while the address is on its way', async () => {
  const server = heldBack();
  const { core } = setUpPlayer(server.address);
  const playing = playList(core, works(1));
  // The load is still waiting for its address here, so the pause has no sound to stop and can only
  // take back the wish to play.
  await core.pause();
  (await server.to(1)).give();
  // The load itself has succeeded; it merely stays silent, which is why the later toggle can start
  // the work.
  expect(await playing).toBe(true);
  await soon(50);
  expect(core.getState().playing).toBe(false);
  core.toggle();
  await heard(core, 1);
});

test('after a failed load the press plays the work on screen, not the one before', async () => {
  let broken = false;
  const { core, told } = setUpPlayer(() => {
    // This is how a browser's fetch reports a lost network. The flag is read at each request, so
    // work 1 loads and work 2 fails.
    if (broken) throw new TypeError('Failed to fetch');
  });
  await playList(core, works(1, 2));
  await heard(core, 1);
  broken = true;
  expect(await core.playAt(1)).toBe(false);
  expect(told.at(-1)).toEqual(['error', '网络异常，请检查网络后重试']);
  // `playSlot` sets the track before it loads, so the screen already shows work 2 and the next
  // toggle must not bring back work 1.
  expect(core.getState()).toMatchObject({ track: { id: 2 }, currentTime: 0, playing: false });
  broken = false;
  core.toggle();
  await heard(core, 2);
});

test('once there is a queue, screens only point at the current work', async () => {
  const { core } = setUpPlayer();
  await playList(core, works(1, 2, 3), 1);
  // The queue is locked by the earlier submit, so this call leaves the rows alone. It only looks
  // up the sounding work 2 again, which is still at index 1.
  core.setQueue(works(8, 9), 1);
  expect([core.queue.map(idOf), core.index]).toEqual([['1', '2', '3'], 1]);
  // A submit does replace the rows. Index 0 would be work 9, but work 2 is sounding and is found
  // at index 2.
  core.submitQueue(works(9, 3, 2), 0);
  expect(core.index, 'the sounding work keeps its place').toBe(2);
});

test.for([
  { name: 'a pressed work is found again in a queue that has changed', at: 0, queue: [5, 6, 7], plays: 7 },
  { name: 'one that has left the queue plays all the same', at: 0, queue: [5, 6], plays: 7 },
  { name: 'an old press no longer counts', at: 3000, queue: [5, 6, 7], plays: 5 },
])('$name', async ({ at, queue, plays }) => {
  // Index 0 is asked for in the three cases. With a fresh press work 7 is looked up by id: slot 2
  // in the first case, no slot in the second, where the pressed track itself is loaded. At 3000 ms
  // the press is no longer younger than the limit, so slot 0 with work 5 plays.
  const { core } = setUpPlayer();
  core.submitQueue(works(...queue), 0);
  const [pressed] = works(7);
  Object.assign(core, { _playWantId: '7', _playWantTrack: pressed, _playWantAt: Date.now() - at });
  await core.playAt(0);
  await heard(core, plays);
});

test('at the end of a track the next one plays, and after the last the first', async () => {
  const { core } = setUpPlayer();
  await playList(core, works(1, 2), 1);
  await heard(core, 2);
  // Close enough to the end that the audio element ends by itself, so the real path to the next
  // work is taken. From index 1 of two it wraps to work 1, then goes on to 2.
  core.seek(2.9);
  await heard(core, 1);
  core.seek(2.9);
  await heard(core, 2);
});

test('"next" leaves a work that repeats, within the list that was chosen', async () => {
  const { core } = setUpPlayer();
  core.setLoopMode('single');
  // Index 3 makes work 4 the current one, without playing it.
  core.submitQueue(works(1, 2, 3, 4, 5), 3);
  chooseList('genre', works(2, 3, 4));
  // Works 2, 3, 4 lie side by side in the queue, so the queue itself goes on: after index 3 comes
  // 4, which is work 5 and not in the sheet.
  expect(nextIndex(core), 'the sheet shows a stretch of the queue').toBe(4);
  chooseList('favorite', works(7, 4, 8));
  // The favourites are no stretch of the queue, so the index now counts in that list: work 4 is at
  // 1, and the next is 2, work 8.
  expect(nextIndex(core)).toBe(2);
  expect(core.queue.map(idOf), 'a question changes nothing').toEqual(['1', '2', '3', '4', '5']);
  await core.next();
  // Only a real skip takes over the chosen list, through `enterQueueAhead` in `advanceTo`. The
  // index from before would be wrong in the old queue.
  expect([core.queue.map(idOf), core.index]).toEqual([['7', '4', '8'], 2]);
  // The chosen list is kept outside the core and would steer "next" in the tests that follow.
  chooseList('', []);
});

test('"once" stops for good, and nothing starts the track again by itself', async () => {
  const { core, told } = setUpPlayer();
  core.setLoopMode('once');
  await playList(core, works(1, 2));
  await heard(core, 1);
  core.seek(2.9);
  await vi.waitFor(() => expect(told.at(-1)?.[0]).toBe('ended'), 3000);
  // Something like a return to the page may call this after the end; a work that has ended in this
  // mode must not count as wanted any more.
  core.resumeIfWanted();
  await soon(50);
  expect(core.getState()).toMatchObject({ playing: false, track: { id: 1 } });
});

test('the sleep timer halts at the end of one track', async () => {
  const { core, told } = setUpPlayer();
  await playList(core, works(1, 2));
  await heard(core, 1);
  core.requestStopAfterCurrent();
  // Called directly, so the test needn't wait for the sound to run out.
  core._onTrackEnded();
  expect(told.at(-1)?.[0]).toBe('sleephalt');
  // The request is used up by the first end, so the second one moves on to work 2 as usual.
  core._onTrackEnded();
  await heard(core, 2);
});

test('from an own recording the reading goes on where it was left', async () => {
  const { core } = setUpPlayer();
  core.setLoopMode('list');
  await playList(core, works(1));
  await heard(core, 1);
  core.seek(1.5);
  // The switch keeps the reading's position, about 1.5, in `_workTime` and starts the recording at
  // 0.
  expect(await core.setPlaybackSource('myRead', { takeId: 4 })).toBe(true);
  await heard(core, 1);
  expect(core.audio.src).toContain('#myRead');
  // The recording plays under "once", but only for its own time: the stored mode stays "list" and
  // comes back with the reading.
  expect([core.getLoopMode(), localStorage.getItem('lumora_loop_mode_v1')]).toEqual(['once', 'list']);
  await core.setPlaybackSource('work');
  await heard(core, 1);
  expect(core.getState().currentTime).toBeGreaterThan(1.4);
  expect(core.getLoopMode()).toBe('list');
});

test('without an own recording the reading just plays on', async () => {
  const { core, told } = setUpPlayer((_, source) => {
    if (source === 'myRead') throw new Error('还没有录音');
  });
  await playList(core, works(1));
  await heard(core, 1);
  core.seek(1);
  expect(await core.setPlaybackSource('myRead', { takeId: 4 })).toBe(false);
  // With precision 0 the time may differ from 1 by less than half a second, which leaves room for
  // playback during the failed switch.
  expect(core.getState()).toMatchObject({ playing: true, currentTime: expect.closeTo(1, 0) });
  // The one entry is the first start. The failed turn must not make the play button flicker
  // through a pause.
  expect(told.filter(([event]) => event === 'playstate')).toEqual([['playstate', true]]);
  expect(core.getLoopMode()).toBe('keep');
});

test("a member's reading of the sounding work is another sound", async () => {
  const { core } = setUpPlayer();
  await playList(core, works(1));
  await heard(core, 1);
  // Both rows have the id 1, so comparing ids alone would take the reading for the sound that is
  // already held and keep playing the old one.
  await playList(core, [{ id: 1, square_share_id: 9 }]);
  await heard(core, 1);
  expect(core.audio.src).toContain('#square');
  await playList(core, works(1));
  await heard(core, 1);
  expect(core.audio.src).toContain('#work');
});

test.for([
  { name: 'during a pause is renewed without losing the place', at: 2, ends: false },
  { name: 'after the end is renewed, and the work starts over', at: 2.9, ends: true },
])('an address that ran out $name', async ({ at, ends }) => {
  const address = vi.fn();
  const { core } = setUpPlayer(address);
  // Without this mode the work's end would lead on by itself, and the toggle would meet a work
  // that is already playing.
  core.setLoopMode('once');
  await playList(core, works(1));
  await heard(core, 1);
  core.seek(at);
  if (ends) await vi.waitFor(() => expect(core.audio.ended).toBe(true), 3000);
  else await core.pause();
  // Only the first question is answered with true; the renewed address then counts as good, so
  // there is one renewal and two requests in total.
  vi.spyOn(core, '_isSignedUrlStale').mockReturnValueOnce(true);
  core.toggle();
  await heard(core, 1);
  expect(address).toHaveBeenCalledTimes(2);
  // After the pause the place at 2 seconds is kept; after the end the time is below 2 again, since
  // the work starts over.
  expect(core.getState().currentTime >= 2).toBe(!ends);
});

test('"next" takes its source from the list that was chosen', async () => {
  const { core } = setUpPlayer();
  const takes = works(1, 2).map(row => ({ ...row, take_id: 9 }));
  await playList(core, works(1));
  await heard(core, 1);
  chooseList('myread', takes);
  await core.next();
  // The rows name a recording, and the list decides the source, although work 1 was playing as a
  // plain work until now.
  expect(core.audio.src).toContain('#myRead-2');
  chooseList('favorite', works(2, 8));
  await core.next();
  expect(core.audio.src).toContain('#work-8');
  chooseList('', []);
});

test.each([2, 9])(
  'after a reading beside the list, here of work %i, "next" goes on where one was',
  async id => {
    // Work 3 is the place in the list. Counting from the reading of work 2 would lead to 3, and
    // work 9 isn't in the list at all; both must lead to 4.
    const { core } = setUpPlayer();
    const list = works(1, 2, 3, 4, 5);
    chooseList('genre', list);
    await playList(core, list, 2);
    const reading = { id, square_share_id: 7 };
    core.stateSource('square');
    core.stampClick(reading);
    await playList(core, [reading]);
    await core.next();
    // Before the expectation, so that a failing one doesn't leave the list behind.
    chooseList('', []);
    expect(idOf(core.track)).toBe('4');
  },
);

test.each<[string, (core: PlayerCore) => unknown]>([
  ['"next"', core => core.next()],
  ['the end of a work', core => core._onTrackEnded()],
])('a pause counts also while the work after %s is still looked for', async (_what, goOn) => {
  const { core } = setUpPlayer();
  let answer = (_index: number) => {};
  // The choice of the next work stays open until the test calls `answer`, which makes room for the
  // pause.
  const randomNextIndex = () => new Promise<number>(resolve => (answer = resolve));
  window.LmrRandomPage = { isRandomLive: () => true, randomNextIndex, afterAdvance() {} } as never;
  onTestFinished(() => void delete window.LmrRandomPage);
  await playList(core, works(1, 2));
  await heard(core, 1);
  // Not awaited, since it can't finish before the answer is there.
  void goOn(core);
  void core.pause();
  answer(1);
  // Long enough for a work that was wrongly started to become the current one and sound.
  await soon(300);
  expect([idOf(core.track), core.getState().playing]).toEqual(['1', false]);
});

test('a turn to the own recording that "next" overtakes has not failed', async () => {
  const server = heldBack();
  // Only the own recording is held back; other addresses are handed out at once.
  const { core } = setUpPlayer((track, source) => (source === 'myRead' ? server.address(track) : undefined));
  await playList(core, works(1, 2));
  const turning = core.setPlaybackSource('myRead', { takeId: 4 });
  await core.playAt(1);
  (await server.to(1)).give();
  // When the load settles, the current track is no longer the one the switch began with. Reporting
  // false would mean a failure, with the old source and take put back.
  expect(await turning).toBeNull();
  await heard(core, 2);
});

test('a signing that times out is recorded as that', async () => {
  const { core } = setUpPlayer(track => {
    // `resolvePlayUrl` hangs a fresh bag on the track before it asks, so the signing can leave its
    // measurements there even when it throws.
    Object.assign(track._authBag!, { measured: 1, abort: 1, http: 0 });
    throw Object.assign(new Error('音频鉴权超时'), { code: 'AUTH_TIMEOUT' });
  });
  const accept = vi.fn();
  vi.stubGlobal('LumoraCrashLog', { accept });
  await playList(core, works(1));
  vi.unstubAllGlobals();
  // The reason comes from the error's code, the two numbers from the bag.
  const told = expect.objectContaining({ reason: 'auth-timeout', abort: 1, http: 0 });
  expect(accept).toHaveBeenCalledWith('player-start.load', told);
});

test('a copy on the phone wins, and one that is gone is forgotten', async () => {
  const { core, told } = setUpPlayer();
  const copy = URL.createObjectURL(tone(3));
  // The part after # doesn't change which sound a blob address opens, but lets the test see in
  // `audio.src` where the sound came from.
  let known = `${copy}#copy-1`;
  const removeTrack = vi.fn(async () => {
    // From now on the lookup finds nothing, as after a real removal, and the server's address is
    // used.
    known = '';
  });
  window.LumoraAudioCache = { resolveOfflineUrl: async () => known, removeTrack } as never;
  await playList(core, works(1));
  await heard(core, 1);
  expect(core.audio.src).toContain('#copy');
  // The cache still names this address, but it can't be loaded any more, so the forced load runs
  // into a dead copy.
  URL.revokeObjectURL(copy);
  await core.load(core.track, { force: true });
  await heard(core, 1);
  expect(core.audio.src).toContain('#work');
  expect(removeTrack).toHaveBeenCalledOnce();
  expect(told.filter(([event]) => event === 'error')).toEqual([]);
  delete window.LumoraAudioCache;
});

test('a copy that could not be read once stays while nothing else sounds in its place', async () => {
  const { core, told } = setUpPlayer();
  const removeTrack = vi.fn(async () => {});
  const copy = URL.createObjectURL(tone(3));
  let known = 'blob:gone#copy';
  window.LumoraAudioCache = { resolveOfflineUrl: async () => known, removeTrack } as never;
  // With the server out of reach too, nothing can prove that the copy is at fault.
  window.LumoraAudioAccess!.resolveTrackUrl = () => Promise.reject(new TypeError('Failed to fetch'));
  await playList(core, works(1));
  await vi.waitFor(() => expect(told.some(([event]) => event === 'error')).toBe(true));
  known = `${copy}#copy-1`;
  await core.load(core.track, { force: true });
  await heard(core, 1);
  expect(core.audio.src).toContain('#copy');
  // The same copy plays at the second try; throwing it away after the first failure would have
  // cost the user the download.
  expect(removeTrack).not.toHaveBeenCalled();
  delete window.LumoraAudioCache;
});

test('a copy that is gone gives way also when there was no network at first', async () => {
  const { core, told } = setUpPlayer();
  const sign = window.LumoraAudioAccess!.resolveTrackUrl;
  window.LumoraAudioCache = {
    resolveOfflineUrl: async () => 'blob:gone#copy',
    // The lookup goes on naming the dead copy, so the removal alone doesn't help: the player has
    // to pass the copy over for this track.
    removeTrack: async () => {},
  } as never;
  onTestFinished(() => void delete window.LumoraAudioCache);
  window.LumoraAudioAccess!.resolveTrackUrl = () => Promise.reject(new TypeError('Failed to fetch'));
  await playList(core, works(1));
  await vi.waitFor(() => expect(told.some(([event]) => event === 'error')).toBe(true));
  window.LumoraAudioAccess!.resolveTrackUrl = sign;
  await core.load(core.track, { force: true });
  await heard(core, 1);
  expect(core.audio.src).toContain('#work');
});

test('a connection that comes back brings the sound back', async () => {
  let offline = true;
  const { core } = setUpPlayer(() => {
    if (offline) throw new TypeError('Failed to fetch');
  });
  await playList(core, works(1));
  offline = false;
  // No press follows the failed start; the event alone must bring the work back.
  window.dispatchEvent(new Event('online'));
  await heard(core, 1);
});

test('an address that comes without a signature is asked for once more', async () => {
  const { core } = setUpPlayer();
  // Only the first answer lacks the signature. The second request goes the normal way, and a loop
  // would show as more than two calls.
  const asked = vi.spyOn(core, '_resolvePlayUrl').mockResolvedValueOnce('https://media.example/yp/1.mp3');
  await playList(core, works(1));
  await heard(core, 1);
  expect(asked).toHaveBeenCalledTimes(2);
});

test('a listener that fails keeps nothing from the others', () => {
  const { core } = setUpPlayer();
  const complained = vi.spyOn(console, 'error').mockImplementation(() => {});
  const heardBy: string[] = [];
  const late = () => heardBy.push('late');
  core.on('ended', () => {
    // Adds a listener while the event is being handed out, and then fails: two disturbances at
    // once.
    core.on('ended', late);
    throw new Error('broken');
  });
  core.on('ended', () => heardBy.push('second'));
  core.emit('ended');
  // The failure doesn't stop the second listener, and the one added meanwhile isn't called for
  // this event.
  expect(heardBy).toEqual(['second']);
  expect(complained).toHaveBeenCalledOnce();
  complained.mockRestore();
});

test('"next" goes on from the recording that plays, also among several of one work', async () => {
  const { core } = setUpPlayer();
  // The rows are work 1 with take 7, work 1 with take 8 and work 2 with take 9. Take 8 plays;
  // looking up work 1 by id would find the first row, and "next" would stay on work 1.
  const takes = works(1, 1, 2).map((row, i) => ({ ...row, take_id: 7 + i }));
  await playList(core, [takes[1]!]);
  // For this source it only marks the queue; the switch on the following line still sees what
  // played before.
  core.stateSource('myRead');
  await core.setPlaybackSource('myRead', { takeId: 8 });
  chooseList('myread', takes);
  await core.next();
  chooseList('', []);
  expect(core.audio.src).toContain('#myRead-2');
});

test('an emptied player says so, and stays silent when the address comes after all', async () => {
  const server = heldBack();
  const { core, told } = setUpPlayer(server.address);
  const playing = playList(core, works(1));
  const asked = await server.to(1);
  await core.load(null);
  expect(told).toContainEqual(['playstate', false]);
  asked.give();
  // The attribute is read, since it tells a removed source from an empty one.
  expect([await playing, core.audio.getAttribute('src')]).toEqual([false, null]);
});

test('a work that could not be loaded begins where it was left at the next press', async () => {
  let isDown = true;
  const refuse = async () => {
    if (isDown) throw new Error('no server');
  };
  // The longer sound leaves room for a start at 12 seconds.
  const { core } = setUpPlayer(refuse, 20);
  await core.load(works(1)[0]!, { autoplay: false, from: 12 });
  isDown = false;
  core.toggle();
  await heard(core, 1);
  expect(core.getState().currentTime).toBeGreaterThanOrEqual(12);
});

test('a start that fails although the connection is back by then is made once more', async () => {
  let fail = () => {};
  let asked = 0;
  const { core, told } = setUpPlayer(() => {
    const lost = new TypeError('Failed to fetch');
    // The first two requests stay open until `fail` is called; the third is answered.
    return ++asked > 2 ? undefined : new Promise((_, reject) => (fail = () => reject(lost)));
  }, 20);
  void core.load(works(1)[0]!, { from: 12 });
  await vi.waitFor(() => expect(asked).toBe(1));
  fail();
  await vi.waitFor(() => expect(asked).toBe(2));
  // The connection returns while the second request is still open, so waiting for this event after
  // the failure would be in vain. That is why a third request is due.
  window.dispatchEvent(new Event('online'));
  fail();
  await heard(core, 1);
  expect(core.getState().currentTime).toBeGreaterThanOrEqual(12);

  asked = 0;
  void core.load(works(1)[0]!, { force: true });
  for (const time of [1, 2]) {
    await vi.waitFor(() => expect(asked).toBe(time));
    fail();
  }
  // `told` isn't emptied between the two halves, so the count covers both.
  await vi.waitFor(() => expect(told.filter(([event]) => event === 'error')).toHaveLength(2));
  await soon(100);
  expect(asked, 'without a connection nothing is asked again').toBe(2);
});

test('a work begins at its start, also right after one that was to go on further in', async () => {
  const { core } = setUpPlayer(undefined, 20);
  const [first, second] = works(1, 2);
  core.on('trackchange', track => {
    // Waits until the element already has the address of work 1. A start at 12 seconds that is
    // still pending then must not be carried over to work 2.
    if (track === first && core.audio.src.endsWith('-1')) void core.load(second!);
  });
  await core.load(first!, { from: 12 });
  await heard(core, 2);
  expect(core.getState().currentTime).toBeLessThan(5);
});

test('a mode that is chosen while a recording plays is the one that stays', async () => {
  const { core } = setUpPlayer();
  core.setLoopMode('single');
  await playList(core, works(1, 2));
  await core.setPlaybackSource('myRead', { takeId: 4 });
  expect(core.getLoopMode()).toBe('once');
  // Chosen during the recording, this replaces "single", which would otherwise return when the
  // recording is left.
  core.setLoopMode('list');
  core.stateSource('work');
  await core.playAt(1);
  expect([core.getLoopMode(), localStorage.getItem('lumora_loop_mode_v1')]).toEqual(['list', 'list']);
});

/**
 * The server has answered and refuses this one work, which says nothing about the others, unlike a
 * lost connection.
 */
const gone = () => Object.assign(new Error('作品不存在'), { payload: { _httpStatus: 200 } });

test('at the end of a track the next one plays that the server gives out', async () => {
  const { core } = setUpPlayer(track => {
    if (track.id === 2 || track.id === 3) throw gone();
  });
  await playList(core, works(1, 2, 3, 4));
  await heard(core, 1);
  core.seek(2.9);
  await heard(core, 4);
});

test.for([
  { name: 'a queue in which nothing can be had is tried once', error: gone, asked: ['5', '6', '4'] },
  {
    name: 'without a network the next work waits',
    error: () => new TypeError('Failed to fetch'),
    asked: ['5', '5'],
  },
])('$name', async ({ error, asked }) => {
  const requests: string[] = [];
  let broken = false;
  const { core } = setUpPlayer(track => {
    if (!broken) return;
    requests.push(idOf(track));
    throw error();
  });
  await playList(core, works(1, 2, 3));
  await heard(core, 1);
  broken = true;
  // Work 1 goes on sounding though it isn't in the new queue, so the index stays 0 and its end
  // leads to work 5. Refused works are passed over round to 4; without a network 5 is asked for
  // twice and the queue stands still.
  core.submitQueue(works(4, 5, 6), 0, 'play');
  core.seek(2.9);
  await vi.waitFor(() => expect(requests.length).toBeGreaterThanOrEqual(asked.length), 3000);
  // Waiting for the expected number isn't enough: a request too many would come only after it.
  await soon(100);
  expect(requests).toEqual(asked);
});

test('who draws the sound leaves the way to the loudspeaker alone, work after work', async () => {
  const { core, told } = setUpPlayer();
  const level = async () => {
    const analyser = await vi.waitFor(
      () => core.getAnalyser() ?? Promise.reject(new Error('No analyser')),
      3000,
    );
    const bytes = new Uint8Array(analyser.fftSize);
    await vi.waitFor(() => {
      analyser.getByteTimeDomainData(bytes);
      // Silence is 128 in these bytes, so a peak of 132 counts as sound and one of 131 doesn't.
      expect(Math.max(...bytes) - 128, `work ${idOf(core.track)}`).toBeGreaterThan(3);
    }, 2000);
  };
  await playList(core, works(1, 2));
  await heard(core, 1);
  // As it is drawn, also between the end and the sound that follows.
  const drawing = setInterval(() => core.getAnalyser(), 10);
  onTestFinished(() => clearInterval(drawing));
  await level();
  await core.next();
  await heard(core, 2);
  await level();
  // The same work starts again after its end, and the analyser must follow that start as well.
  core.setLoopMode('single');
  core.seek(2.9);
  await vi.waitFor(() => expect(told).toContainEqual(['ended', undefined]), 3000);
  await heard(core, 2);
  await level();
  // An element can be routed only once.
  expect(() => new AudioContext().createMediaElementSource(core.audio)).not.toThrow();
});

/** Audio nodes that the browser computes, once nobody holds those that are no longer needed. */
async function audioNodes(): Promise<number> {
  // Nodes that are no longer held would still be counted until they are collected.
  await cdp().send('HeapProfiler.collectGarbage');
  const { metrics } = await cdp().send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'AudioHandlers')!.value;
}

test('who draws the sound holds on to no work that has been heard', async () => {
  const { core } = setUpPlayer();
  // The browser gives these metrics only once this domain has been enabled.
  await cdp().send('Performance.enable');
  const capture = vi.spyOn(
    core.audio as HTMLAudioElement & { captureStream(): MediaStream },
    'captureStream',
  );
  await playList(core, works(1, 2));
  // Measured before the first analyser is asked for, so what drawing needs comes on top.
  const before = await audioNodes();
  // A queue of two wraps round, so the works alternate from 2 on.
  for (const id of [2, 1, 2, 1, 2]) {
    await core.next();
    await heard(core, id);
    await vi.waitFor(() => core.getAnalyser() ?? Promise.reject(new Error('No analyser')), 3000);
  }
  // The loudspeaker, the work that sounds, and its level.
  await expect.poll(audioNodes).toBeLessThanOrEqual(before + 3);
  // Five skips share one capture of the element; a new one for each work would pile up.
  expect(capture).toHaveBeenCalledOnce();
});

/** Works whose sound is no file of the phone. */
async function playFromServer(): Promise<void> {
  // A data address carries the sound within itself, so it isn't taken for a copy on the phone as a
  // blob address might be.
  const sound = await new Promise(resolve => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result);
    reader.readAsDataURL(tone(3));
  });
  window.LumoraAudioAccess!.resolveTrackUrl = async ({ id }) => `${sound}#work-${id}`;
}

test('a sound that the page may not read is heard all the same in the look that draws it', async () => {
  const { core, told } = setUpPlayer();
  // Read while the address is being resolved. Together with the row's proxy address it makes the
  // player try the proxy first, which gives no sound here.
  localStorage.setItem(MODE_KEY, 'wave');
  await playFromServer();
  await playList(core, [{ id: 1, _audioProxyUrl: `${location.origin}/refused` }]);
  await heard(core, 1);
  expect(told.filter(([event]) => event === 'error')).toEqual([]);
});

test('a sound that can not be played shows as silent, and the next press tries again', async () => {
  const { core, told } = setUpPlayer();
  vi.spyOn(core, '_resolvePlayUrl').mockResolvedValueOnce(`${location.origin}/refused`);
  await playList(core, works(1));
  // The number is the media element's error code for a source it can't play.
  await vi.waitFor(() => expect(told).toContainEqual(['error', '音频播放失败（4）']));
  await soon(50);
  expect(told.filter(([event]) => event === 'playstate').at(-1)).toEqual(['playstate', false]);
  core.toggle();
  await heard(core, 1);
});

test('a sound whose server can not be reached is no broken one, also where the phone counts as online', async () => {
  const { core, told } = setUpPlayer();
  vi.spyOn(core, '_resolvePlayUrl').mockResolvedValueOnce('http://127.0.0.1:9/far.mp3');
  await playList(core, works(1));
  await vi.waitFor(() =>
    expect(told.filter(([event]) => event === 'error')).toEqual([['error', NO_NETWORK]]),
  );
});

test('a press goes on where a lost connection has cut the sound off, also when it was too early', async () => {
  const { core } = setUpPlayer();
  await playFromServer();
  await playList(core, works(1));
  await heard(core, 1);
  core.audio.currentTime = 1.5;
  const { audio: broken } = core;
  // The element's own `error` is read-only, so a property on the object covers it. Code 2 means
  // that the network broke off during loading.
  Object.defineProperty(broken, 'error', { configurable: true, value: { code: 2 } });
  broken.dispatchEvent(new Event('error'));
  vi.spyOn(core, '_resolvePlayUrl').mockResolvedValueOnce(`${location.origin}/refused`);
  core.toggle();
  // Uncovers the real error again, which the wait below needs to see the refused address fail.
  Reflect.deleteProperty(broken, 'error');
  await vi.waitFor(() => expect([core.audio.error?.code, core.audio.paused]).toEqual([4, true]));
  core.toggle();
  await heard(core, 1);
  // The failed press in between must not lose the place at 1.5 seconds.
  expect(core.audio.currentTime).toBeGreaterThan(1.4);
});

test('whoever goes on by itself ends only its own pause', async () => {
  const { core } = setUpPlayer();
  await playList(core, works(1));
  await heard(core, 1);
  await core.pause('reading');
  await core.pause('timer');
  core.endPause('reading');
  await core.pause('reading');
  core.endPause('reading');
  // The timer's pause came last and owns the silence. The reading can't end it, and its second
  // pause doesn't take it over.
  expect([core.pausedBy, core.getState().playing]).toEqual(['timer', false]);
  // A press by the user ends the pause, whoever made it.
  core.toggle();
  await heard(core, 1);
  await core.pause('reading');
  core.endPause('reading');
  await heard(core, 1);
});

test.for<{ name: string; act(core: PlayerCore): unknown; asked: number }>([
  { name: 'a press', act: core => core.next(), asked: 1 },
  { name: 'two presses', act: async core => [await core.next(), await core.next()], asked: 1 },
  { name: 'a press, then silence', act: async core => [await core.next(), await core.pause()], asked: 0 },
  { name: 'a work that follows by itself', act: core => core._onTrackEnded(), asked: 0 },
])('once the session has ended, $name: the dialog opens $asked times', async ({ act, asked }) => {
  let hasEnded = false;
  const { core, told } = setUpPlayer(() => {
    if (hasEnded) throw Object.assign(new Error('请先登录后再播放'), { code: 'LOGIN_REQUIRED' });
  });
  let tellGuest = () => {};
  // The question who is signed in stays open until `tellGuest` is called; only then does the user
  // become a guest.
  const answer = new Promise<void>(resolve => (tellGuest = resolve)).then(() => becomeUser(0));
  setUser(7);
  Object.assign(window.LumoraNativeApp!, { bootstrap: () => answer });
  const showLoginModal = vi.fn();
  window.UserHeader = { showLoginModal } as Partial<UserHeader> as UserHeader;
  onTestFinished(() => {
    setUser(0);
    window.UserHeader = undefined;
  });
  await playList(core, works(1, 2, 3));
  await heard(core, 1);

  hasEnded = true;
  await act(core);
  // The failure has to come first, so that the answer about the session finds a start that has
  // already failed.
  await vi.waitFor(() => expect(told.map(([event]) => event)).toContain('error'));
  tellGuest();
  await answer;
  // One more turn for whatever waits on the same answer and would open the dialog.
  await soon();
  // Only a press that still counts asks for a login, and two presses share one dialog. A pause
  // after it, or a work that began by itself, opens none.
  expect(showLoginModal).toHaveBeenCalledTimes(asked);
});
