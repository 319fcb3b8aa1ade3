/*
 * Plays queues through the player core and its PhoneEngine on the phone that setUpEngine hands
 * out, and compares what sounds there with what the page shows, records and counts. A test usually
 * starts a queue, waits with heardAlone until one work sounds, then puts the phone to sleep, cuts
 * the network or presses a key on the engine itself. Time in the dark is made by moving Date.now
 * with later, while polled waits for timeupdate events, so that the page has looked at the engine
 * before the next step. Globals and clocks that a test replaces affect whatever runs after it, so
 * several are put back through onTestFinished.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { EngineState } from '../../kernel/native-bridge';
import { idOf, type WorkTrack } from '../../kernel/work';
import { publishLayers } from '../../native/layers/overlay-stack';
import type { AudioCache } from '../core/address/offline-audio';
import { chooseList } from '../core/next-track';
import type { PlayerCore } from '../core/player-core';
import { installPlayerCore } from '../core/player-facade';
import { readQueueSnapshot } from '../core/queue-snapshot';
import { installSleepTimer } from '../sheets/sleep-timer';
import { heardAlone, setUpEngine, works } from './engine-fixture';
import { PhoneEngine } from './phone-engine';

/**
 * Hands back the promise of playAt, so that a test can also check for false when the start fails,
 * as with an address that is refused.
 */
function playList(core: PlayerCore, ids: number[], index = 0): Promise<boolean> {
  core.submitQueue(works(...ids), index, 'play');
  return core.playAt(index);
}

const shown = (core: PlayerCore) => idOf(core.track);

// From row 0 ten steps lead to row 10, which is work 11; the twelfth work keeps the end of the
// list out of it. The calls to next are not awaited, so a load may still be under way when the
// next tap overtakes it.
test('ten quick taps end on the right work, with one sound', async () => {
  const { core, phone, told } = await setUpEngine();
  await playList(core, [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12]);
  await heardAlone(phone, 1);
  for (let taps = 0; taps < 10; taps++) {
    void core.next();
    await new Promise(resolve => setTimeout(resolve, 15));
  }
  await heardAlone(phone, 11);
  expect(shown(core)).toBe('11');
  // A load that was overtaken must end without a word: nine of the ten works were never meant to
  // be heard.
  expect(told.filter(([event]) => event === 'error')).toEqual([]);
});

test('a tap back on the first work while the second is still on its way goes on with the first', async () => {
  const { core, phone } = await setUpEngine();
  await playList(core, [1, 2, 3]);
  await heardAlone(phone, 1);
  // Neither call is awaited, so the way back to row 0 begins while row 2 still loads. Work 1
  // sounding again is not enough: the switch that was given up must also leave _cutPending at 0.
  void core.playAt(2);
  void core.playAt(0);
  await heardAlone(phone, 1);
  expect(shown(core)).toBe('1');
  await vi.waitFor(() => expect(core._cutPending).toBe(0));
});

test('a double tap on a work starts it and is one play, and a later tap pauses it', async () => {
  const { core, phone } = await setUpEngine();
  const recordPlay = vi.fn();
  window.LumoraUserWorks = { recordPlay } as Partial<
    typeof window.LumoraUserWorks
  > as typeof window.LumoraUserWorks;
  onTestFinished(() => void delete window.LumoraUserWorks);
  const [work] = works(1);
  core.submitQueue([work!], 0, 'play');
  const pick = () => {
    core.stampClick(work!);
    return core.playAt(0);
  };
  await pick();
  await heardAlone(phone, 1);
  await pick();
  expect(core.wantsPlaying()).toBe(true);
  // A real second, not a moved clock. The pick before it came right after the first and belongs to
  // the same double tap; this one comes late enough to be a tap of its own, which pauses.
  await new Promise(resolve => setTimeout(resolve, 1000));
  await pick();
  expect(core.wantsPlaying()).toBe(false);
  // Three picks, one play: neither the second half of the double tap nor the pause may add to the
  // history.
  expect(recordPlay).toHaveBeenCalledTimes(1);
});

/** Works of a second, which their list says. */
const shortWorks = (...ids: number[]) => works(...ids).map(work => ({ ...work, duration_label: '0:01' }));

/**
 * Taken before a spy can replace Date.now. If later read Date.now inside its own mock, it would
 * call itself without end.
 */
const realNow = Date.now.bind(Date);

/** The phone's clock is ahead, without the waiting. */
function later(seconds: number): void {
  // The offset counts from the true time and not from an earlier call: later(300) and then
  // later(900) move the clock by only 600 seconds more. The page's performance.now stays as it is,
  // and Meanwhile takes the larger of the two differences, so the jump counts as time gone by.
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => realNow() + seconds * 1000);
  onTestFinished(() => clock.mockRestore());
}

/** What goes into the history, in its order, and how long was listened. */
function follow(core: PlayerCore): { plays: string[]; seconds: number } {
  const heard = { plays: [] as string[], seconds: 0 };
  // One call may bring several works, as when Meanwhile.wentOn hands over everything that sounded
  // in the dark, so they are spread into the list in the order given.
  const recordPlay = async (...tracks: WorkTrack[]) => void heard.plays.push(...tracks.map(idOf));
  window.LumoraUserWorks = { recordPlay } as Partial<
    typeof window.LumoraUserWorks
  > as typeof window.LumoraUserWorks;
  onTestFinished(() => void delete window.LumoraUserWorks);
  // Each event carries only the seconds added since the one before, so they have to be summed.
  core.on('listened', seconds => {
    heard.seconds += seconds;
  });
  return heard;
}

test.for([
  { name: 'hears the engine', suspended: false },
  { name: 'is suspended', suspended: true },
])(
  'a page that sleeps for three works and $name wakes up on the right one, and knows the others',
  async ({ suspended }) => {
    const { core, phone } = await setUpEngine({ seconds: 1 });
    const heard = follow(core);
    core.submitQueue(shortWorks(1, 2, 3, 4, 5, 6), 0, 'play');
    await core.playAt(0);
    await heardAlone(phone, 1);
    phone.sleep({ suspended });
    await heardAlone(phone, 4);
    phone.wake();
    await vi.waitFor(() =>
      expect(core.getState()).toMatchObject({ track: { id: 4 }, index: 3, playing: true }),
    );
    // If the page learns of it in one step from row 0 to row 3, Meanwhile walks back from row 3
    // over works 3 and 2 and puts each in front of 4, which gives 2, 3, 4. Work 1 was begun with
    // playAt and is not expected here.
    expect(heard.plays).toEqual(['2', '3', '4']);
    // Works 1, 2 and 3 have sounded for about a second each, so nearly 3 seconds are due; the half
    // second is left for rounding.
    expect(heard.seconds).toBeGreaterThan(2.5);
    await heardAlone(phone, 5);
    expect(shown(core), 'the page has gone on, not the engine').toBe('5');
  },
);

test('a work that repeats in the dark counts for as long as it sounds, and a pause does not', async () => {
  const { core, phone } = await setUpEngine({ seconds: 1 });
  const heard = follow(core);
  core.setLoopMode('single');
  core.submitQueue(shortWorks(1, 2), 0, 'play');
  await core.playAt(0);
  await heardAlone(phone, 1);
  // The page must have seen the work playing before it sleeps. Meanwhile believes in unseen
  // repeats only if the engine sounded at the last look.
  await polled(core, 2);
  phone.sleep({ suspended: true });
  // One work of a second in loop mode single makes the shortest round 1 - 1 = 0 seconds. The place
  // in the work has hardly moved in 300 seconds, so the whole gap counts as heard, being under the
  // limit of 1800.
  later(300);
  phone.wake();
  await vi.waitFor(() => expect(heard.seconds).toBeGreaterThan(299));
  await core.pause();
  await polled(core);
  // The clock stood at 300 ahead, so the pause lasts 600 seconds. The last look found the engine
  // silent, therefore only the movement within the work counts and the sum must stay below 330.
  later(900);
  core.toggle();
  await heardAlone(phone, 1);
  await polled(core);
  expect(heard.seconds).toBeLessThan(330);
  // A repeat stays on its row and is no new play, however long it goes on.
  expect(heard.plays).toEqual([]);
});

test('a short work that repeats in the dark counts also when only its starts are heard of', async () => {
  const { core, phone } = await setUpEngine({ seconds: 1.6 });
  const heard = follow(core);
  const tell = phone.tell.bind(phone) as (...told: unknown[]) => void;
  // Messages with enginePcm as their second argument are dropped and the others passed on, so the
  // page still hears of the work's starts but not of the sound between them.
  phone.tell = ((...told: unknown[]) => told[1] !== 'enginePcm' && tell(...told)) as typeof phone.tell;
  onTestFinished(() => void delete (phone as Partial<typeof phone>).tell);
  core.setLoopMode('single');
  core.submitQueue(
    works(1, 2).map(work => ({ ...work, duration_label: '0:02' })),
    0,
    'play',
  );
  await core.playAt(0);
  await heardAlone(phone, 1);
  phone.sleep();
  // One pass lasts 1.6 seconds and two make 3.2, so more than 4 can be reached only if a third
  // pass counts as well.
  await vi.waitFor(() => expect(heard.seconds).toBeGreaterThan(4), 7000);
});

test('who pauses in the dark and goes back later has not heard the rest of the list', async () => {
  const { core, phone } = await setUpEngine({ seconds: 20 });
  const heard = follow(core);
  core.submitQueue(
    works(1, 2, 3, 4, 5, 6).map(work => ({ ...work, duration_label: '0:20' })),
    3,
    'play',
  );
  await core.playAt(3);
  await heardAlone(phone, 4);
  phone.sleep({ suspended: true });
  // The page will be asleep when the key is pressed, so the engine must already hold an address
  // for row 2, which is work 3.
  await vi.waitFor(() => expect(phone.engine['queue']!.queue[2]!.playback_url).toBeTruthy());
  phone.engine.pause();
  later(1800);
  phone.engine.skip('prev');
  await heardAlone(phone, 3);
  phone.wake();
  // Going from row 3 to row 2 is a step back, as the list does not loop. Otherwise the way from
  // work 4 round to work 3 would put 5, 6, 1 and 2 into the history too.
  await vi.waitFor(() => expect(heard.plays).toEqual(['3']));
  // At most the rest of work 4, no more than 20 seconds, is credited for the half hour; the pause
  // itself adds nothing.
  expect(heard.seconds).toBeLessThan(21);
});

test.for([
  { how: 'it is paused, and left by a key half an hour later', pause: 1800 },
  { how: 'it is left by a key for another, which sounds as long as its rest', at: 41 },
  { how: 'it sounds to its end', ends: true },
])('a long work counts as heard out only if that explains the time in the dark: $how', async dark => {
  const { pause = 0, at = 0, ends = false } = dark;
  const { core, phone } = await setUpEngine({ seconds: 240 });
  const ended = vi.fn();
  core.on('ended', ended);
  core.submitQueue(
    works(1, 2, 3).map(work => ({ ...work, duration_label: '4:00' })),
    0,
    'play',
  );
  // Begins at 200 of 240 seconds, which leaves 40 unheard. The place also lies above
  // WORTH_KEEPING_S, 180, so Meanwhile has to explain the time and can't take the short way it
  // uses for places near the beginning.
  await core.load(core.queue[0]!, { autoplay: true, from: 200 });
  await heardAlone(phone, 1);
  await polled(core);
  phone.sleep({ suspended: true });
  await vi.waitFor(() => expect(phone.engine['queue']!.queue[1]!.playback_url).toBeTruthy());
  if (pause) phone.engine.pause();
  if (ends) phone.engine.seek(239.8);
  else phone.engine.skip('next');
  await heardAlone(phone, 2);
  if (at) phone.engine.seek(at);
  // After the pause 1800 - 40 = 1760 seconds remain unexplained, far too many. Left by a key, 41
  // gone less 40 of rest less 41 in the next work gives -40, too few. Played to the end, 40 - 40
  // leaves about 0, and only then does the work count as heard out.
  later(ends ? 40 : pause + at);
  phone.wake();
  await vi.waitFor(() => expect(shown(core)).toBe('2'));
  // The ended event stands for a work heard out. The engine is on work 2 in all three cases, so
  // the work shown can't tell them apart.
  expect(ended).toHaveBeenCalledTimes(ends ? 1 : 0);
});

test('a work that goes on at its middle, long after the page was opened, counts from there', async () => {
  const { core, phone } = await setUpEngine({ seconds: 60 });
  const heard = follow(core);
  // Makes the time since the last look ten minutes before anything plays. A start at second 40
  // would then fit in as 40 seconds heard; for a new work Meanwhile therefore sets its starting
  // place one second before where the engine is now.
  later(600);
  core.submitQueue(works(1, 2), 0, 'play');
  await core.load(core.queue[0]!, { autoplay: true, from: 40 });
  await heardAlone(phone, 1);
  await polled(core);
  expect(phone.engine.state().currentTime).toBeGreaterThan(40);
  expect(heard.seconds).toBeLessThan(10);
});

/** The engine has said how it stands, and the page has yet to read it. */
async function holdAnswer({ engine }: PlayerCore): Promise<() => void> {
  const { poll } = engine as PhoneEngine;
  const plug = (engine as PhoneEngine).plug()!;
  // The regular polling must rest, or it could use up the single replaced plug below, and the held
  // answer would go to another question.
  poll.stop();
  const state = (await plug.getState!())!;
  let read = () => {};
  const getState = () => new Promise<EngineState>(resolve => (read = () => resolve(state)));
  vi.spyOn(engine as PhoneEngine, 'plug').mockReturnValueOnce({ ...plug, getState });
  // The function returns the value that read has at that moment. So pull must have called getState
  // before its first wait, or the caller would get the empty function from above and the answer
  // would never be released.
  void poll.pull();
  return read;
}

// The limit OVER_MS lies between these cases: after 60 seconds the end still leads on, here round
// to work 1, while after 900 nothing may start by itself.
test.for([
  { name: 'a moment ago goes on', seconds: 60, sounds: 1 },
  { name: 'long ago is over', seconds: 900, sounds: 0 },
  { name: 'long ago is over, also when the page still waits for an answer', seconds: 900, waits: true },
])('a list that the sleeping phone has come to the end of $name', async ({ seconds, sounds, waits }) => {
  const { core, phone } = await setUpEngine({ seconds: 1 });
  core.submitQueue(shortWorks(1, 2), 0, 'play');
  await core.playAt(0);
  await heardAlone(phone, 1);
  const answer = waits && (await holdAnswer(core));
  phone.sleep({ suspended: true });
  await vi.waitFor(() => expect(phone.engine.state()).toMatchObject({ trackId: '2', ended: true }), 5000);
  later(seconds);
  // The held answer dates from when work 1 was still sounding, but is read 900 seconds later.
  // Taken as fresh news it would set the time last heard to now, and the end would seem recent
  // enough to go on.
  if (answer) answer();
  phone.wake();
  if (sounds) return heardAlone(phone, sounds);
  await polled(core, 5);
  expect([phone.engine.state().trackId, phone.engine.state().isPlaying, shown(core)]).toEqual([
    '2',
    false,
    '2',
  ]);
  // The listening being over stops only what starts by itself. A press must still bring work 2
  // back.
  core.toggle();
  await heardAlone(phone, 2);
});

test.for([
  { which: 'was picked', seconds: 30 },
  { which: 'is pressed anew', seconds: 30, isPressed: true },
  { which: 'fails first, for want of a connection', seconds: 30, isOffline: true },
  { which: 'was to follow', seconds: 2 },
])('whose address comes only in the morning begins for a press, not by itself: what $which', async dark => {
  const { seconds, isPressed = false, isOffline = false } = dark;
  let give = () => {};
  const waits = new Promise<void>(resolve => (give = resolve));
  const address = vi.fn(async ({ id }: WorkTrack) => {
    // Only work 2 has to wait. For the others nothing is returned, and they play from their
    // ordinary address.
    if (id !== 2) return;
    await waits;
    // The network is looked at after the wait, so a connection lost during the night makes the
    // request fail when it is released, not when it was made.
    if (!phone.state.online) throw new TypeError('Failed to fetch');
  });
  const { core, phone, told } = await setUpEngine({ seconds, address });
  await playList(core, [1, 2]);
  await heardAlone(phone, 1);
  await vi.waitFor(() => expect(address.mock.lastCall![0].id).toBe(2));
  // With 30 seconds work 1 is still sounding, and next picks work 2. With 2 seconds nobody presses
  // anything: work 1 runs out, and work 2 is due by itself.
  if (seconds === 30) {
    void core.next();
    await vi.waitFor(() => expect(core.inFlight).not.toBe(0));
  }
  phone.sleep();
  await vi.waitFor(() => expect([shown(core), phone.engine.state().isPlaying]).toEqual(['2', false]));
  // 30,000 seconds are more than eight hours, so the wish to play from the evening must no longer
  // start anything.
  later(30_000);
  if (isOffline) phone.setOnline(false);
  phone.wake();
  // The press comes before the address is released. It renews the wish to hear the work, so the
  // late address may then start it without another press.
  if (isPressed) core.toggle();
  give();
  if (isPressed) return heardAlone(phone, 2);
  if (isOffline) {
    await vi.waitFor(() => expect(errorsOf(told)).not.toEqual([]));
    phone.setOnline(true);
  } else await vi.waitFor(() => expect(phone.engine.state()).toMatchObject({ trackId: '2', ready: true }));
  await polled(core);
  expect(phone.engine.state().isPlaying).toBe(false);
  core.toggle();
  await heardAlone(phone, 2);
});

// The timer is set to 600 seconds. After 700 it has run out while the engine, at second 50, can
// still be in the same listening; after 30,000 a work of 60 seconds that stands near its start
// must have been begun by somebody since, and is left sounding.
test.for([
  { left: 'runs on', gone: 0, from: 0, sounds: true },
  { left: 'has run out', gone: 700, from: 50, sounds: false },
  { left: 'has run out, and somebody has begun anew', gone: 30_000, from: 0, sounds: true },
])('the sleep timer outlives a page that the phone has ended: it $left', async ({ gone, from, sounds }) => {
  const { core: before, phone } = await setUpEngine({ seconds: 60 });
  publishLayers();
  installSleepTimer();
  const create = (core: PlayerCore) => window.LmrSleepTimer!.create({ core, onToast() {} });
  create(before).setSeconds(600);
  await playList(before, [1, 2, 3]);
  await heardAlone(phone, 1);
  // Stands for the end of the old page: its core lets go of the engine, which sounds on, and what
  // the session storage held is gone.
  before._setUsingNative(false);
  sessionStorage.clear();
  // The saved queue is read before the new core is made and written back after it, so that
  // tryAdoptNativeSession finds what the old page left.
  const left = localStorage.getItem('lmr_native_queue_v1')!;
  phone.engine.seek(from);
  await heardAlone(phone, 1);
  later(gone);

  installPlayerCore(core => new PhoneEngine(core));
  const core = window.LmrPlayerCore!.getCore(new Audio());
  const timer = create(core);
  localStorage.setItem('lmr_native_queue_v1', left);
  expect(timer.isActive(), 'only with the sound that it is to end').toBe(false);
  await core.tryAdoptNativeSession();
  // Only the case without a gap still has time left. In the other two the timer must be off,
  // whether the sound was ended or not.
  expect(timer.isActive()).toBe(!gone);
  await polled(core, 2);
  expect(phone.engine.state().isPlaying).toBe(sounds);
  // This core was made by the test and not by setUpEngine, so the test stops its timer and lets it
  // leave the engine. The empty catchUp keeps it from acting on the phone afterwards.
  timer.clear();
  core.engine.leave();
  core.engine.catchUp = async () => {};
});

test('before a sleep the engine gets the next half hour, with addresses that last until their turn', async () => {
  const { core, phone } = await setUpEngine({ seconds: 30 });
  const sign = window.LumoraAudioAccess!.prefetchTrackUrl;
  // A work that already has an address keeps it, so the early expiry given to work 9 below is what
  // the code under test meets; the others get theirs from the original function.
  window.LumoraAudioAccess!.prefetchTrackUrl = async track => track!.playback_url || sign(track);
  const list = works(...Array.from({ length: 20 }, (_, at) => at + 1));
  for (const work of list) work.duration_label = '3:00';
  // Work 9 comes after eight works of 180 seconds, so its turn is 1440 seconds away. An address
  // that lasts 600 is good now but not by then.
  const soon = Math.round(Date.now() / 1000) + 600;
  Object.assign(list[8]!, { playback_url: 'https://a.example/9', _audioExpiresAt: soon });
  core.submitQueue(list, 0, 'play');
  await core.playAt(0);
  await heardAlone(phone, 1);
  const handed = vi.spyOn(phone.engine, 'setQueue');
  phone.sleep();
  await vi.waitFor(() => {
    const { queue } = JSON.parse(handed.mock.lastCall![0]) as { queue: WorkTrack[] };
    const urls = queue.map(row => row.playback_url ?? '');
    // Half an hour holds ten works of three minutes; with the one that sounds, that makes eleven
    // addresses. The other nine rows are handed over without one.
    expect(urls.filter(Boolean)).toHaveLength(11);
    // The address from a.example would still pass as valid today, so its replacement shows that
    // the expiry was measured against the work's turn.
    expect(urls[8]).toContain('work-9');
  });
  expect(handed.mock.calls.length, 'not each by itself').toBeLessThan(5);
  handed.mockRestore();
});

test('with the screen dark the sleep timer ends a long work, and the page knows where that stood', async () => {
  const { core, phone } = await setUpEngine({ seconds: 30 });
  publishLayers();
  installSleepTimer();
  const timer = window.LmrSleepTimer!.create({ core, onToast() {} });
  await playList(core, [1, 2]);
  await heardAlone(phone, 1);
  phone.sleep();
  phone.engine.seek(20);
  timer.setSeconds(2);
  await vi.waitFor(() => expect(core.pausedBy).toBe('timer'), 6000);
  expect(phone.engine.state().isPlaying).toBe(false);
  // The jump to 20 was made on the engine while the page slept. The page can know of it only if it
  // takes over the engine's place when the timer pauses.
  expect(core.getState().currentTime).toBeGreaterThan(20);
  phone.wake();
  await polled(core, 2);
  expect([phone.engine.state().isPlaying, core.wantsPlaying()]).toEqual([false, false]);
});

test.for(['keep', 'list', 'single'] as const)(
  'a sleep timer ends the sound also when the page is asleep, in loop mode %s',
  async loop => {
    const { core, phone } = await setUpEngine({ seconds: 1 });
    publishLayers();
    installSleepTimer();
    const timer = window.LmrSleepTimer!.create({ core, onToast() {} });
    core.setLoopMode(loop);
    // Row 4 is the last but one. Two seconds reach the end of the list, where list would go round
    // to the first work, while single stays on the fifth throughout.
    core.submitQueue(
      works(1, 2, 3, 4, 5, 6).map(work => ({ ...work, duration_label: '0:01' })),
      4,
      'play',
    );
    await core.playAt(4);
    await heardAlone(phone, 5);
    timer.setSeconds(2);
    phone.sleep({ suspended: true });
    // Longer than the timer and the work that begins before its end; the page's own timers stand still.
    const later = Date.now() + 4000;
    // Both must hold at once. Silence alone could be the short gap between two works, after which
    // the next one begins.
    const isOver = () => [Date.now() > later, phone.engine.state().isPlaying];
    await vi.waitFor(() => expect(isOver()).toEqual([true, false]), 5000);
  },
);

test('with the screen dark and no network, downloaded works play on', async () => {
  const { core, phone } = await setUpEngine({
    seconds: 1,
    address: () => {
      if (!phone.state.online) throw new TypeError('Failed to fetch');
    },
  });
  const copies = new Map<string, string>();
  // The addresses are collected while the network is there, since resolveTrackUrl would be refused
  // later. The replaced cache then serves them like downloads, and an empty string for a work it
  // doesn't have.
  for (const work of works(1, 2, 3, 4)) {
    copies.set(idOf(work), await window.LumoraAudioAccess!.resolveTrackUrl(work));
  }
  window.LumoraAudioCache = { resolveOfflineUrl: async track => copies.get(idOf(track)) ?? '' } as AudioCache;
  phone.setOnline(false);
  await playList(core, [1, 2, 3, 4]);
  await heardAlone(phone, 1);
  phone.sleep({ suspended: true });
  // Reaching work 4 takes three changes of work, with neither the page nor the network to help.
  await heardAlone(phone, 4);
});

test('with the page asleep the engine passes over a work that is gone from the server', async () => {
  const { core, phone } = await setUpEngine({
    seconds: 1,
    address: ({ id }) => {
      if (id === 3) throw new Error('作品不存在');
    },
  });
  await playList(core, [1, 2, 3, 4]);
  await heardAlone(phone, 1);
  phone.sleep({ suspended: true });
  await heardAlone(phone, 4);
  // The engine passes over work 3, but the saved queue keeps all four rows. A new page would
  // otherwise lose a work from the list, and the rows after it would shift.
  expect(readQueueSnapshot()!.queue, 'kept for a page that the phone has ended').toHaveLength(4);
  phone.wake();
  await vi.waitFor(() => expect([shown(core), core.index, core.queue.length]).toEqual(['4', 3, 4]));
});

test('with the page asleep and no other work to be had, none is repeated', async () => {
  const { core, phone } = await setUpEngine({
    seconds: 1,
    address: ({ id }) => {
      if (id !== 1) throw new TypeError('Failed to fetch');
    },
  });
  // In this mode the end of the list leads round to the first work, the only one with an address.
  // Without a rule against it the engine would play work 1 over and over.
  core.setLoopMode('list');
  await playList(core, [1, 2, 3]);
  await heardAlone(phone, 1);
  phone.sleep({ suspended: true });
  const later = Date.now() + 1500;
  const stands = () => [Date.now() > later, phone.engine.state()];
  // Waiting until 1.5 seconds have passed shows that work 1 rests at its end and doesn't merely
  // stand between two rounds.
  await vi.waitFor(() => expect(stands()).toMatchObject([true, { trackId: '1', ended: true }]), 2500);
});

test('a downloaded copy that is gone gives way to the reading on the server, at the latest with the network', async () => {
  const { core, phone, told } = await setUpEngine({
    address: () => {
      if (!phone.state.online) throw new TypeError('Failed to fetch');
    },
  });
  const removeTrack = vi.fn(async () => {});
  const resolveOfflineUrl = async () => 'file:///data/lumora/lumora-audio/work-1.mp3';
  window.LumoraAudioCache = { resolveOfflineUrl, removeTrack } as Partial<AudioCache> as AudioCache;
  await playList(core, [1]);
  await heardAlone(phone, 1);
  expect(phone.engine.state().url).toContain('tones/work-1');
  // The copy is given up without an error being shown, as the reading on the server takes its
  // place. The nested list means one call, with the id 1 as its only argument.
  await vi.waitFor(() => expect([errorsOf(told), removeTrack.mock.calls]).toEqual([[], [[1]]]));

  phone.setOnline(false);
  await core.load(core.track, { force: true });
  await vi.waitFor(() => expect(errorsOf(told)).toHaveLength(1));
  // Without a network the server can't step in, so the failure is told, and the copy is not
  // removed a second time until the reading from the server sounds again.
  expect(removeTrack).toHaveBeenCalledOnce();
  phone.setOnline(true);
  await heardAlone(phone, 1);
  await vi.waitFor(() => expect([errorsOf(told).length, removeTrack.mock.calls.length]).toEqual([1, 2]));
});

test('a pause on the lock screen is still one when the page is back', async () => {
  const { core, phone } = await setUpEngine();
  await playList(core, [1, 2]);
  await heardAlone(phone, 1);
  phone.sleep();
  // The key acts on the engine while the page is asleep. On waking the page must take the silence
  // for a wish, or it would start the work again.
  phone.engine.toggle();
  phone.wake();
  await vi.waitFor(() => expect(core.wantsPlaying()).toBe(false));
  expect(phone.engine.state().isPlaying).toBe(false);
  phone.engine.toggle();
  await heardAlone(phone, 1);
  phone.engine.skip('next');
  await heardAlone(phone, 2);
  expect(shown(core)).toBe('2');
});

test('a work that the engine refuses sounds from the audio element, the next one from the engine', async () => {
  const { core, phone, shell, told } = await setUpEngine();
  shell.fail('LumoraPlayback.prepare', '解码失败');
  await playList(core, [1, 2]);
  await vi.waitFor(() => expect(core.getState()).toMatchObject({ track: { id: 1 }, playing: true }));
  // The refusal is told although the work goes on sounding from the audio element. It holds for
  // this work only: after mend the next one is tried with the engine again.
  expect(told).toContainEqual(['error', '解码失败']);
  expect(core._usingNative).toBe(false);
  shell.mend();
  void core.next();
  await heardAlone(phone, 2);
  await vi.waitFor(() => expect(core._cutPending).toBe(0));
});

test.for([{ asleep: false }, { asleep: true }])(
  'a work whose engine has died goes on where it stood with the next press, $asleep',
  async ({ asleep }) => {
    const { core, phone } = await setUpEngine({ seconds: 30 });
    await playList(core, [1, 2]);
    await heardAlone(phone, 1);
    phone.engine.seek(20);
    await vi.waitFor(() => expect(core.getState().currentTime).toBeGreaterThan(20));
    if (asleep) {
      await core.pause();
      phone.sleep();
    }
    phone.engine.stop();
    phone.wake();
    await vi.waitFor(() => expect(core.getState().playing).toBe(false), 4000);
    // The engine has lost the work and can no longer say where it stood, so the page has to keep
    // the place it knew. A place reset to 0 here would make the press begin from the start.
    expect(core.getState().currentTime).toBeGreaterThan(20);
    core.toggle();
    await heardAlone(phone, 1);
    expect(phone.engine.state().currentTime).toBeGreaterThan(20);
  },
);

test('where a work broke off counts only until it sounds again', async () => {
  const { core, phone } = await setUpEngine({ seconds: 30 });
  await playList(core, [1]);
  await heardAlone(phone, 1);
  phone.engine.pause();
  phone.tell('LumoraPlayback', 'engineError', { trackId: '1', errorCode: 5000, message: 'Loudspeaker' });
  // The break leaves a due start for the current work. When the engine sounds again by its own key
  // it must be dropped, since the work moves on from there and the old place would be wrong.
  await vi.waitFor(() => expect(core.dueStart?.track).toBe(core.track));
  phone.engine.toggle();
  await vi.waitFor(() => expect(core.dueStart).toBeNull());
});

test('an engine that leaves questions unanswered holds nobody up', async () => {
  const { core, phone, shell } = await setUpEngine();
  await playList(core, [1, 2, 3]);
  await heardAlone(phone, 1);
  // Work 2 is lined up first, so the unanswered calls fall into a change to a work that the engine
  // already has. Next must still get through, and _cutPending must not stay open waiting for them.
  await vi.waitFor(() => expect(phone.engine.state().nextId).toBe('2'));
  shell.silence('LumoraPlayback.getState', 'LumoraPlayback.seekToTrack');
  void core.next();
  await heardAlone(phone, 2);
  await vi.waitFor(() => expect(core._cutPending).toBe(0));
});

test('a work is readied under the finger, and the tap only starts it', async () => {
  const { core, phone } = await setUpEngine();
  const prepare = vi.spyOn(phone.engine, 'prepare');
  const addNext = vi.spyOn(phone.engine, 'addNext');
  const [work] = works(7);
  core.engine.armNext(work!);
  await vi.waitFor(() => expect(phone.engine.state()).toMatchObject({ trackId: '7', ready: true }));
  expect(phone.engine.state().isPlaying).toBe(false);
  await playList(core, [7, 8]);
  await heardAlone(phone, 7);
  // The one call came from armNext. If the tap prepared work 7 again, the readiness won under the
  // finger would be thrown away.
  expect(prepare).toHaveBeenCalledTimes(1);

  core.engine.armNext(works(9)[0]!);
  await vi.waitFor(() => expect(addNext).toHaveBeenCalledWith(expect.objectContaining({ trackId: '9' })));
  await playList(core, [9]);
  await heardAlone(phone, 9);
  expect(prepare, 'it waited in the playlist').toHaveBeenCalledTimes(1);
});

// The recording and the reading both belong to work 1. A comparison of ids alone would find the
// wanted work already in the engine and leave the wrong sound playing, so the address is checked
// after each change, also on the way back from work 2.
test('an own recording is never taken for the reading that the engine holds of the same work', async () => {
  const { core, phone } = await setUpEngine();
  await playList(core, [1, 2]);
  await heardAlone(phone, 1);
  await core.setPlaybackSource('myRead', { takeId: 5 });
  await heardAlone(phone, 1);
  expect(phone.engine.state().url).toContain('own-1');
  expect(phone.engine.chrome.title).toBe('第1篇 · 我的跟读');
  core.stateSource('work');
  await core.playAt(1);
  await heardAlone(phone, 2);
  await core.playAt(0);
  await heardAlone(phone, 1);
  expect(phone.engine.state().url, 'coming back from another work').toContain('work-1');
  await core.setPlaybackSource('myRead', { takeId: 5 });
  await core.setPlaybackSource('work');
  await heardAlone(phone, 1);
  expect(phone.engine.state().url).toContain('work-1');
});

test('a work that a lost connection kept back begins by itself when the connection is there again', async () => {
  const { core, phone, told } = await setUpEngine({
    address: () => {
      if (!phone.state.online) throw new TypeError('Failed to fetch');
    },
  });
  await playList(core, [1, 2, 3]);
  await heardAlone(phone, 1);
  phone.setOnline(false);
  expect(await core.playAt(2)).toBe(false);
  expect(told).toContainEqual(['error', '网络异常，请检查网络后重试']);
  // The page already shows the wanted work, at its beginning. The time of work 1, which the engine
  // still holds, must not appear under work 3.
  expect(core.getState()).toMatchObject({ track: { id: 3 }, playing: false, currentTime: 0 });
  expect([core._cutPending, phone.engine.state().isPlaying], 'the work before stays silent').toEqual([
    0,
    false,
  ]);
  // Nobody presses anything after this: the wish to hear work 3 has outlived the failed load.
  phone.setOnline(true);
  await heardAlone(phone, 3);
});

test('while the engine rests on the work before, the screen is sent the wanted one', async () => {
  const { core, phone } = await setUpEngine({
    address: () => {
      if (!phone.state.online) throw new TypeError('Failed to fetch');
    },
  });
  const sent = vi.fn(async (_track: WorkTrack | null) => {});
  window.LumoraNativeApp!.updateNativePlayerUi = sent;
  const rows = works(1, 2, 3).map(row => ({ ...row, yuanwen: '床前明月光' }));
  core.submitQueue(rows, 0, 'play');
  await core.playAt(0);
  await heardAlone(phone, 1);
  phone.setOnline(false);
  await core.playAt(2);
  // Sends what the lyrics part still holds back, so the check needn't wait for its own time. The
  // engine has work 1, yet the last track sent must be 3.
  await (core.engine as PhoneEngine).lyrics.flush();
  await vi.waitFor(() => expect(idOf(sent.mock.lastCall![0])).toBe('3'));
  phone.setOnline(true);
  await heardAlone(phone, 3);
});

test('a page that starts anew takes over the engine that still sounds', async () => {
  const { core: before, phone } = await setUpEngine();
  await playList(before, [1, 2, 3], 1);
  await heardAlone(phone, 2);
  // Only the old core lets go; the engine isn't stopped. The new core therefore has to find a
  // sounding engine and take its work, row and playing state from there.
  before._setUsingNative(false);

  installPlayerCore(core => new PhoneEngine(core));
  const core = window.LmrPlayerCore!.getCore(new Audio());
  expect(await core.tryAdoptNativeSession()).toBe(true);
  expect(core.getState()).toMatchObject({ track: { id: 2 }, index: 1, playing: true });
  core.next();
  await heardAlone(phone, 3);
  core.engine.leave();
  core.engine.catchUp = async () => {};
});

test('what a page has counted of a long work the next one does not count again', async () => {
  const { core: before, phone } = await setUpEngine({ seconds: 60 });
  await playList(before, [1, 2]);
  await heardAlone(phone, 1);
  // Taken while the old core is still in charge and written back after it has let go, so that the
  // new one finds the queue to adopt.
  const left = localStorage.getItem('lmr_native_queue_v1')!;
  await vi.waitFor(() => expect(before.getState().currentTime).toBeGreaterThan(8), 10_000);
  before._setUsingNative(false);
  localStorage.setItem('lmr_native_queue_v1', left);

  installPlayerCore(core => new PhoneEngine(core));
  const core = window.LmrPlayerCore!.getCore(new Audio());
  const heard = follow(core);
  await core.tryAdoptNativeSession();
  await polled(core, 2);
  // The old page has counted more than 8 seconds. It saves its place about every 5 seconds, so the
  // new one may count up to 5 again, and a little more while it looks; 7 or more would mean that
  // it had begun at 0.
  expect(heard.seconds).toBeLessThan(7);
  core.engine.leave();
  core.engine.catchUp = async () => {};
});

test('an own recording that could not be loaded again is not taken for the reading either', async () => {
  const { core, phone } = await setUpEngine();
  core.setLoopMode('single');
  await playList(core, [1, 2]);
  await heardAlone(phone, 1);
  await core.setPlaybackSource('myRead', { takeId: 5 });
  await heardAlone(phone, 1);
  window.LumoraAudioAccess!.resolveFollowReadUrl = () => Promise.reject(new TypeError('Failed to fetch'));
  // The new address for the recording is refused, so the engine still holds the old recording of
  // work 1. After the way through work 2, a note that was cleared too early would pass it off as
  // the reading.
  await core.engine.reloadFresh(core.track!);
  await core.playAt(1);
  await heardAlone(phone, 2);
  // As a finger on the work does.
  await window.LumoraAudioAccess!.prefetchTrackUrl(core.queue[0]!);
  await core.playAt(0);
  await heardAlone(phone, 1);
  expect(phone.engine.state().url).toContain('work-1');
});

test('an own recording that a new start finds sounding is still one', async () => {
  const { core: before, phone } = await setUpEngine();
  await playList(before, [1, 2]);
  await heardAlone(phone, 1);
  await before.setPlaybackSource('myRead', { takeId: 5 });
  await heardAlone(phone, 1);
  before._setUsingNative(false);

  installPlayerCore(core => new PhoneEngine(core));
  const core = window.LmrPlayerCore!.getCore(new Audio());
  await core.tryAdoptNativeSession();
  // A recording plays under the rule once, whatever the listener has chosen for works. The new
  // page must know both from the start, or the recording would be followed by the next work.
  expect([core.getPlaybackSource(), core.getLoopMode()]).toEqual(['myRead', 'once']);
  core.stateSource('work');
  await core.playAt(0);
  await heardAlone(phone, 1);
  expect(phone.engine.state().url).toContain('work-1');
  // Back on the reading, the listener's own rule returns; once belonged to the recording and is
  // not kept.
  expect(core.getLoopMode()).toBe('keep');
  core.engine.leave();
  core.engine.catchUp = async () => {};
});

test('a shell without the engine plays from the audio element, and waits for it only once', async () => {
  const { core, shell } = await setUpEngine();
  shell.without('LumoraPlayback');
  await playList(core, [1, 2]);
  // Measured from the second start. The first may have waited for an engine that never answers;
  // the second must know already and go straight to the audio element.
  const asked = performance.now();
  await core.playAt(1);
  expect(performance.now() - asked).toBeLessThan(1000);
  expect(core._usingNative).toBe(false);
  expect(core.getState()).toMatchObject({ track: { id: 2 }, playing: true });
});

/** The address that the engine holds now is about to expire; later ones are not. */
function expire(core: PlayerCore): void {
  window.LmrStateWrite!.audioExpiresAt(core.track!, Math.round(Date.now() / 1000) + 30);
  // From here on any track with a positive _audioExpiresAt counts as stale, whatever the time it
  // names. One without the field gives NaN, which is not above 0, and stays good.
  core._isSignedUrlStale = track => Number(track?._audioExpiresAt) > 0;
}

/** Until the page has asked the engine a few more times how it stands. */
function polled(core: PlayerCore, times = 4): Promise<void> {
  // Counts timeupdate events: with 4 the fourth brings left to 0 and resolves. Later ones make it
  // negative, which is truthy, so resolve isn't called again, though the listener stays on the
  // core.
  let left = times;
  return new Promise(resolve => core.on('timeupdate', () => --left || resolve()));
}

const errorsOf = (told: [string, unknown][]) => told.filter(([event]) => event === 'error');

test('an expiring address that cannot be renewed is tried once, and the work sounds on', async () => {
  const address = vi.fn();
  const { core, phone, told } = await setUpEngine({ seconds: 30, address });
  await playList(core, [1]);
  await heardAlone(phone, 1);
  address.mockClear().mockRejectedValue(new Error('服务器开小差了'));
  expire(core);
  await polled(core);
  // Several polls find the address stale, but the server is asked only once. As the work still
  // sounds from what it has, the refusal is neither shown nor allowed to stop it.
  expect([address.mock.calls.length, errorsOf(told), phone.engine.state().isPlaying]).toEqual([1, [], true]);
});

test('a work sounds on until its new address is there, and goes on where it is by then', async () => {
  const address = vi.fn();
  const { core, phone } = await setUpEngine({ seconds: 30, address });
  await playList(core, [1]);
  await heardAlone(phone, 1);
  let give = () => {};
  address.mockClear().mockReturnValue(new Promise<void>(resolve => (give = resolve)));
  expire(core);
  await polled(core, 2);
  expect(phone.engine.state().isPlaying).toBe(true);
  const token = core._loadToken;
  phone.engine.seek(20);
  give();
  // One token more means one load for the whole renewal. The place is taken when the address
  // arrives: the jump to 20 came after the request, so a place noted at the request would throw
  // the listener back.
  await vi.waitFor(() => expect([core._loadToken, core.inFlight]).toEqual([token + 1, 0]));
  await heardAlone(phone, 1);
  expect(phone.engine.state().currentTime).toBeGreaterThanOrEqual(20);
  expect(address).toHaveBeenCalledOnce();
});

test('with the screen dark a refused address is renewed where the engine stands', async () => {
  const { core, phone } = await setUpEngine({ seconds: 30 });
  await playList(core, [1]);
  await heardAlone(phone, 1);
  // With polling silenced the page still believes that the work is near its beginning. Only asking
  // the engine itself can give a place near 20.
  vi.spyOn((core.engine as PhoneEngine).poll, 'pull').mockResolvedValue();
  phone.engine.seek(20);
  const seek = vi.spyOn(phone.engine, 'seek').mockClear();
  phone.tell('LumoraPlayback', 'engineError', { errorCode: 2004, url: 'https://a.example/1?Expires=1' });
  // The precision of -1 allows less than 5 seconds either way, so a seek between 17 and 27 will
  // do. A seek from the page's old time would be close to 0.
  await vi.waitFor(() => expect(seek).toHaveBeenCalledWith(expect.closeTo(22, -1)));
  seek.mockRestore();
});

test('a finished work is left alone when its address expires, and the press starts it over', async () => {
  const { core, phone, told } = await setUpEngine({ seconds: 30 });
  core.setLoopMode('once');
  await playList(core, [1, 2]);
  await heardAlone(phone, 1);
  phone.engine.seek(29.8);
  await vi.waitFor(() => expect(told.map(([event]) => event)).toContain('ended'), 4000);
  // Once was needed only to let the work come to rest at its end. With the ordinary rule back, the
  // stale address is the one thing left that could set it off again.
  core.setLoopMode('keep');
  expire(core);
  await polled(core);
  expect(core.getState()).toMatchObject({ track: { id: 1 }, playing: false });
  core.toggle();
  await heardAlone(phone, 1);
  expect(phone.engine.state().currentTime).toBeLessThan(15);
});

// The engine still holds work 1 when the switch to work 3 fails. In the first queue the page can
// follow it back to row 0; in the second work 1 has no row any more, so the press goes to the
// wanted work 3 instead.
test.for([
  { name: 'goes back to the work before', queue: [1, 2, 3], sounds: 1 },
  { name: 'tries again when the work before has left the queue', queue: [4, 5, 3], sounds: 3 },
])('play on the lock screen after a failed switch $name', async ({ queue, sounds }) => {
  const address = vi.fn();
  const { core, phone } = await setUpEngine({ seconds: 30, address });
  await playList(core, [1, 2]);
  await heardAlone(phone, 1);
  address.mockRejectedValue(new Error('服务器开小差了'));
  expect(await playList(core, queue, 2)).toBe(false);
  // From now on addresses are given again, so that trying work 3 anew can succeed.
  address.mockReset();
  await vi.waitFor(() => expect(phone.engine.state().isPlaying).toBe(false));
  phone.engine.toggle();
  await heardAlone(phone, sounds);
  await vi.waitFor(() => expect([shown(core), core.getState().playing]).toEqual([String(sounds), true]));
});

test('a second tap on a work that is slow to start does not silence it', async () => {
  const { core, phone } = await setUpEngine({ seconds: 30 });
  const play = phone.engine.play.bind(phone.engine);
  let answer = (_: boolean) => {};
  const slow = vi.spyOn(phone.engine, 'play').mockReturnValueOnce(new Promise(give => (answer = give)));
  const first = playList(core, [1, 2]);
  await vi.waitFor(() => expect(slow).toHaveBeenCalled());
  slow.mockImplementation(play);
  await core.playAt(0, { force: true });
  // The first load learns only now that its start worked, and that a newer one has overtaken it.
  // The engine holds work 1 and work 1 is still wanted, so dropOvertaken must not silence it.
  answer(true);
  await first;
  await polled(core);
  expect(phone.engine.state().isPlaying).toBe(true);
  slow.mockRestore();
});

test('next on the dark lock screen leaves an own recording, its loop rule and its address', async () => {
  const { core, phone } = await setUpEngine({ seconds: 30 });
  await playList(core, [1, 2, 3]);
  // The engine must have the reading of work 2 lined up before the recording takes over, as the
  // key will later lead there.
  await vi.waitFor(() => expect(phone.engine.state().nextId).toBe('2'), 4000);
  await core.setPlaybackSource('myRead', { takeId: 5 });
  await heardAlone(phone, 1);
  const handed = vi.spyOn(phone.engine, 'setQueue');
  phone.sleep();
  phone.engine.skip('next');
  await heardAlone(phone, 2);
  await vi.waitFor(() => expect(shown(core)).toBe('2'));
  expect([core.getPlaybackSource(), core.getLoopMode()]).toEqual(['work', 'keep']);
  const addresses = handed.mock.calls.map(([json]) => JSON.parse(json).queue[1].playback_url);
  // Equal addresses fall together in a set. One member on each side means that each queue handed
  // over in the dark gave row 1 the very address that now sounds, so the work was not loaded a
  // second time.
  expect(new Set(addresses)).toEqual(new Set([phone.engine.state().url]));
  handed.mockRestore();
});

test('a list that comes when the screen is dark already plays on, also round its end', async () => {
  const { core, phone } = await setUpEngine({ seconds: 30 });
  await playList(core, [1]);
  await heardAlone(phone, 1);
  const handed = vi.spyOn(phone.engine, 'setQueue');
  phone.sleep({ suspended: true });
  core.submitQueue(works(4, 5, 6, 7, 1, 2, 3), 4, 'play');
  await vi.waitFor(() => {
    const { queue } = JSON.parse(handed.mock.lastCall![0]) as { queue: WorkTrack[] };
    // Works 4 to 7 stand before the current work 1, so the engine reaches them only by going round
    // the end of the list. They need addresses too, as the sleeping page can't fetch them later.
    expect(queue.filter(row => row.playback_url).map(idOf)).toEqual(['4', '5', '6', '7', '1', '2', '3']);
  }, 4000);
  handed.mockRestore();
});

test.for([{ suspended: false }, { suspended: true }])(
  'the engine goes on in the list that was chosen, which is the queue only from then on (suspended: $suspended)',
  async ({ suspended }) => {
    const { core, phone } = await setUpEngine({ seconds: 30 });
    // The chosen list outlives a single core, so it is emptied afterwards, or later tests would go
    // on in it.
    onTestFinished(() => chooseList('', []));
    chooseList('favorite', works(7, 2, 8, 9));
    await playList(core, [1, 2], 1);
    await heardAlone(phone, 2);
    // The current work 2 stands in both lists. In the queue it is the last, in the chosen list 8
    // follows it, and so 8 is what the engine lines up.
    await vi.waitFor(() => expect(phone.engine.state().nextId).toBe('8'), 4000);
    // Lining up a work from the other list doesn't change the queue yet; that happens only when
    // the engine has really gone on to it.
    expect(core.queue.map(idOf)).toEqual(['1', '2']);
    phone.sleep({ suspended });
    for (const id of [8, 9]) {
      phone.engine.seek(29.8);
      await heardAlone(phone, id);
    }
    phone.wake();
    await vi.waitFor(() => expect([shown(core), core.index]).toEqual(['9', 3]), 4000);
    expect(core.queue.map(idOf)).toEqual(['7', '2', '8', '9']);
  },
);

test('a work that the engine has lost is loaded anew; one that stays silent only once', async () => {
  const address = vi.fn();
  const { core, phone } = await setUpEngine({ seconds: 30, address });
  await playList(core, [1]);
  await heardAlone(phone, 1);
  const engine = core.engine as PhoneEngine;
  const loads = async (times: number) => {
    await vi.waitFor(() => expect([address.mock.calls.length, core.inFlight]).toEqual([times, 0]));
    await heardAlone(phone, 1);
  };
  phone.tell('LumoraPlayback', 'engineError', { standbyFail: 1 });
  // The first load asked for one address and the lost work asks for the second. The silent state
  // below may add just one more, so both passes of the loop expect 3.
  await loads(2);
  const silent = { ...(await engine.state())!, ready: false, playing: false, buffering: false };
  for (let starts = 0; starts < 2; starts++) {
    const asked = vi.spyOn(engine, 'state').mockResolvedValueOnce(silent);
    // Runs the next timer's function at once, so that watch looks at the silent state without the
    // wait. Both mocks are taken back straight after, or the page's other timers and questions
    // would be caught as well.
    const wait = vi.spyOn(window, 'setTimeout').mockImplementationOnce(((run: () => void) => run()) as never);
    engine.poll.watch(core.track!, core._loadToken);
    wait.mockRestore();
    asked.mockRestore();
    await polled(core);
    await loads(3);
  }
});

test('a loudspeaker that fails costs no download', async () => {
  const { core, phone, told } = await setUpEngine();
  const removeTrack = vi.fn(async () => {});
  window.LumoraAudioCache = { resolveOfflineUrl: async () => '', removeTrack } as never;
  await playList(core, [1]);
  await heardAlone(phone, 1);
  phone.tell('LumoraPlayback', 'engineError', { errorCode: 5002, url: phone.engine.state().url });
  await vi.waitFor(() => expect(errorsOf(told)).toEqual([['error', '播放失败']]));
  // The message names the address that sounds, which might tempt the page to blame the file. A
  // fault of the output must leave the download in place.
  expect(removeTrack).not.toHaveBeenCalled();
});

test('a renewal that hangs does not keep the page from following the work that was picked since', async () => {
  const address = vi.fn();
  const { core, phone } = await setUpEngine({ seconds: 30, address });
  await playList(core, [1, 2, 3]);
  await heardAlone(phone, 1);
  // The request for work 1 never settles, so reloadFresh stays open to the end of the test.
  // Whatever the page holds back during a renewal must be released when work 2 is picked, or it
  // would miss the change to work 3.
  address.mockImplementation(track => (track.id === 1 ? new Promise(() => {}) : undefined));
  void core.engine.reloadFresh(core.track!);
  await vi.waitFor(() => expect(core.inFlight).not.toBe(0));
  await core.playAt(1);
  await heardAlone(phone, 2);
  await vi.waitFor(() => expect(phone.engine.state().nextId).toBe('3'), 4000);
  phone.sleep();
  phone.engine.seek(29.8);
  await heardAlone(phone, 3);
  await vi.waitFor(() => expect(shown(core)).toBe('3'), 4000);
});

test('no model reading is put behind an own recording', async () => {
  const { core, phone } = await setUpEngine({ seconds: 30 });
  await playList(core, [1]);
  await core.setPlaybackSource('myRead', { takeId: 5 });
  await heardAlone(phone, 1);
  // The spy is set when the recording already sounds, so that readying done for the reading before
  // it doesn't count. The queue, armNext and afterStart then each have a chance to line up work 2,
  // and none may take it.
  const armed = vi.spyOn((core.engine as PhoneEngine).arm, 'start');
  core.submitQueue(works(1, 2), 0, 'play');
  core.engine.armNext(core.queue[1]!);
  (core.engine as PhoneEngine).ahead.afterStart();
  await polled(core);
  expect(armed).not.toHaveBeenCalled();
});

test('an address that runs out again after hours of sound is renewed again', async () => {
  const address = vi.fn();
  const { core, phone, told } = await setUpEngine({ seconds: 30, address });
  await playList(core, [1]);
  await heardAlone(phone, 1);
  // The first load is already counted, so the two refusals bring the count to 2 and then 3. The
  // same address fails both times, yet sound in between makes the second a new case and not a
  // repeat to be given up.
  for (const times of [2, 3]) {
    phone.tell('LumoraPlayback', 'engineError', { errorCode: 2004, url: 'https://a.example/1?Expires=1' });
    await vi.waitFor(() => expect([address.mock.calls.length, core.inFlight]).toEqual([times, 0]));
    await heardAlone(phone, 1);
  }
  expect(errorsOf(told)).toEqual([]);
});

test('the press starts a finished work over, also when the engine rests at its end', async () => {
  const { core, phone, told } = await setUpEngine({ seconds: 30 });
  core.setLoopMode('once');
  await playList(core, [1, 2]);
  await heardAlone(phone, 1);
  phone.engine.seek(29.8);
  await vi.waitFor(() => expect(told.map(([event]) => event)).toContain('ended'), 4000);
  const play = phone.engine.play.bind(phone.engine);
  // At the end of a work this play answers true without making a sound. The page can't rely on
  // that answer and has to lead the engine back to the beginning before it starts.
  const resting = vi
    .spyOn(phone.engine, 'play')
    .mockImplementation(async () => phone.engine.state().ended || play());
  core.toggle();
  await heardAlone(phone, 1);
  resting.mockRestore();
});

test('a second tap on a card whose sound still loads does not turn it off', async () => {
  const { core, phone } = await setUpEngine({ seconds: 30 });
  // The engine means to play but nothing is heard yet: playing is true while isPlaying is false.
  // The page shows the work as playing, and a tap must still not count as a pause.
  const loads = { ready: false, isPlaying: false, playing: true, buffering: true };
  const state = phone.engine.state.bind(phone.engine);
  const loading = vi.spyOn(phone.engine, 'state').mockImplementation(() => ({ ...state(), ...loads }));
  const silent = vi.spyOn(phone.engine, 'play').mockResolvedValue(true);
  await playList(core, [1, 2]);
  await vi.waitFor(() => expect(core.getState().playing).toBe(true));
  await core.playAt(0);
  expect(core.wantsPlaying()).toBe(true);
  loading.mockRestore();
  silent.mockRestore();
  void phone.engine.play();
  await heardAlone(phone, 1);
  await polled(core, 1);
  await core.playAt(0);
  expect([core.wantsPlaying(), phone.engine.state().isPlaying], 'what is heard is paused').toEqual([
    false,
    false,
  ]);
});

test('a pause between two sentences outlives what the engine told before it, and the end of the sound', async () => {
  const { core, phone } = await setUpEngine({ seconds: 30 });
  const engine = core.engine as PhoneEngine;
  core.setHoldEnded(true);
  await playList(core, [1]);
  await heardAlone(phone, 1);
  await polled(core, 1);
  core._keepPlayUntil = 0;
  // Without this the regular polling could take the one replaced answer below, and pull would get
  // an ordinary one.
  engine.poll.stop();
  await vi.waitFor(async () => {
    const told = await engine.state();
    // The state is read while the work sounds, and the pause comes before it is handed on. So pull
    // receives an answer older than the pause, and must not take it for somebody having pressed
    // play.
    vi.spyOn(engine, 'state').mockImplementationOnce(async () => {
      await core.pause('reading');
      return told;
    });
    await engine.poll.pull();
    expect(core.pausedBy).toBe('reading');
  });
  expect(core.getState().playing).toBe(false);
  core.endPause('reading');
  await heardAlone(phone, 1);
  core._keepPlayUntil = 0;
  phone.engine.seek(29.8);
  await vi.waitFor(() => expect(phone.engine.state().ended).toBe(true), 4000);
  // The page has to have seen the end before the pause. Even with nothing left to silence, the
  // reason must be noted, so that endPause can find it later.
  await polled(core, 1);
  await core.pause('reading');
  expect(core.pausedBy).toBe('reading');
});

test.each([false, true])(
  'a picked work goes on where it was left, also when the press has made it ready: %o',
  async isReady => {
    const { core, phone } = await setUpEngine({ seconds: 60 });
    window.LumoraSync = { loadProgress: async id => (id ? 20 : 0) } as typeof window.LumoraSync;
    onTestFinished(() => void delete window.LumoraSync);
    const [first, second] = works(1, 2);
    const arm = async (track: WorkTrack) => {
      const engine = core.engine as PhoneEngine;
      // A phone may answer only when it has loaded the work.
      const asked = vi.spyOn(engine, 'state').mockImplementation(async () => {
        await vi.waitFor(() => expect(phone.engine.state().ready).toBe(true));
        return phone.engine.state();
      });
      await engine.arm.start(track, { press: 1 });
      asked.mockRestore();
    };
    const pick = async (index: number) => {
      // Each round takes the track from the queue, since readying, the stamped click and playAt
      // must all concern the same row.
      const track = core.queue[index]!;
      if (isReady) await arm(track);
      core.stampClick(track);
      await core.playAt(index);
      await heardAlone(phone, Number(track.id));
      return phone.engine.state().currentTime;
    };
    core.queue = [first!, second!];
    expect(await pick(0)).toBeGreaterThanOrEqual(20);
    expect(await pick(1)).toBeGreaterThanOrEqual(20);
    // Work 1 has a saved place of 20 as well, but prev is no pick: without the stamped click it
    // begins at the start, which the limit of 15 tells apart.
    await core.prev();
    await heardAlone(phone, 1);
    expect(phone.engine.state().currentTime).toBeLessThan(15);
  },
);
