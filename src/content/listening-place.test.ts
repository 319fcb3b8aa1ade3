/*
 * Drives `keepPlaces` with a fake player and checks which places it writes and where it takes the
 * work. `setUp` loads work 7 and returns the controls: `runs` plays the clock, `keeps` changes the
 * place that the phone knows, and `hears` also announces it. Each scenario is an order of such
 * calls, since the outcome depends on what the work has been through. The places kept by
 * `LumoraSync` and those in `written` are separate: writing one doesn't change what `knownPlace`
 * answers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { becomeUser, setUser } from '../../test/become-user';
import { emitPageEvent } from '../kernel/page-events';
import type { Hub } from './hub-box';
import { keepPlaces } from './listening-place';

const LENGTH = 1000;

/** A player that only tells where it stands, and what is written of that. */
function setUp(kept = 0) {
  // Listeners by event name. They run at once and in order, so a test can check the result right
  // after most calls.
  const listeners: Record<string, ((...told: never[]) => void)[]> = {};
  const tell = (event: string, ...told: unknown[]) => {
    for (const listener of listeners[event] ?? []) listener(...(told as never[]));
  };
  const state = { currentTime: 0, duration: LENGTH, playing: false };
  const player = {
    track: null as { id: number } | null,
    lastPick: null as { id: number } | null,
    playbackSource: 'work',
    _playUrlKind: 'work',
    end: { isHeld: false },
    on: (event: string, listener: () => void) => (listeners[event] ??= []).push(listener),
    getState: () => state,
    wantsPlaying: () => state.playing,
    // Tells of the move before it returns. `keepPlaces` counts on that: after a move of its own it
    // puts back the stage that the event has changed.
    seek(seconds: number) {
      state.currentTime = seconds;
      tell('seek', seconds, LENGTH);
    },
    // The track is in place before the event is told, because the listener reads it from the
    // player.
    load: (track: { id: number } | null) => tell('trackchange', (player.track = track)),
  };
  const written: number[] = [];
  let at = 0;
  // `push` returns the new length, so this is always true: every write counts as accepted.
  const saveProgress = (_id: number, seconds: number) => written.push(Math.round(seconds)) > 0;
  window.LumoraSync = {
    loadProgress: async () => kept,
    // A kept place of 0 stands for a phone that knows none.
    knownPlace: () => (kept ? { t: kept, at } : undefined),
    askForNews: async () => {},
  } as never;
  keepPlaces({ player, saveProgress, closeFullPlayer() {} } as unknown as Hub);
  player.load({ id: 7 });

  /** The clock goes from one second to the other, with sound or without. */
  function runs(from: number, to: number, playing = true): void {
    // Told just when it changes, and before the first tick, with `playing` already set. Silence at
    // a standstill therefore sends no event.
    if (state.playing !== playing) tell('playstate', (state.playing = playing));
    for (let second = from; second <= to; second++) tell('timeupdate', (state.currentTime = second), LENGTH);
  }
  /** Another tab has gone on. */
  const keeps = (place: number, when = Date.now()) => void ([kept, at] = [place, when]);
  /** Another phone has. */
  function hears(place: number, when?: number): void {
    keeps(place, when);
    emitPageEvent('lmr-positions-pulled');
  }
  return { player, state, written, runs, keeps, hears };
}

afterEach(() => void delete window.LumoraSync);

test('a place is written while the work sounds for its listener, not by a clock that stands or a reader', () => {
  const { player, written, runs } = setUp();
  // The clock ticks, but the player isn't playing, so none of it is taken for sound.
  runs(200, 210, false);
  expect(written).toEqual([]);
  runs(210, 212);
  expect(written).toEqual([210, 211, 212]);
  // Two separate reasons not to write: first the end is held, then a recording is played in place
  // of the work.
  player.end.isHeld = true;
  runs(0, 20);
  player._playUrlKind = 'myRead';
  player.end.isHeld = false;
  runs(0, 20);
  expect(written).toHaveLength(3);
});

test('a half-heard work that begins anew by itself keeps its place for a minute', () => {
  const { player, written, runs } = setUp(300);
  // The kept place is 300, so second 0 is behind it and the minute counts from there. 59 − 0 is
  // still under 60; at 60 the place is written, and from then on 60 is the kept one.
  runs(0, 59);
  expect(written).toEqual([]);
  runs(60, 62);
  expect(written).toEqual([60, 61, 62]);
  // The move makes 20 the kept place, so the sound is no longer behind it and needs no minute.
  player.seek(20);
  runs(20, 21);
  expect(written.slice(3), 'the user has gone back').toEqual([20, 21]);
});

test('a silent work that the user moves has its place there, unless they have begun to read', async () => {
  const { player, written } = setUp(300);
  player.seek(100);
  // Written by the timer that follows a move in silence, hence the wait.
  await vi.waitFor(() => expect(written).toEqual([100]));
  player.seek(0);
  // Held before the timer of the second move has run out. By then the work isn't being listened
  // to, and its 0 is dropped.
  player.end.isHeld = true;
  await new Promise(resolve => setTimeout(resolve, 500));
  expect(written).toEqual([100]);
});

// From 300 to 310 the work can still be overtaken; by 400 it has sounded for over a minute and
// can't. In the last two rows 299 and 308 are compared with 300, where the sound began, and are
// too close to be worth a jump.
test.each([
  { how: 'is silent', to: 300, playing: false, told: 900, place: 900 },
  { how: 'has just begun to sound', to: 310, playing: true, told: 900, place: 900 },
  { how: 'has sounded for long', to: 400, playing: true, told: 900, place: 400 },
  { how: 'sounds on from what the cloud repeats', to: 310, playing: true, told: 299, place: 310 },
  { how: 'sounds on a little behind it', to: 310, playing: true, told: 308, place: 310 },
])('another phone has told of $told: a work that $how stands at $place', async given => {
  const { to, playing, told, place } = given;
  const run = setUp(300);
  run.runs(300, to, playing);
  const before = run.written.length;
  run.hears(told);
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(run.state.currentTime).toBe(place);
  // Being taken to a place isn't a move by the user, so it writes nothing.
  expect(run.written).toHaveLength(before);
});

test.each([
  { how: 'has come along', isPicked: false, from: 0, isLate: false, place: 13 },
  { how: 'has come along while the page slept', isPicked: false, from: 10, isLate: false, place: 13 },
  { how: 'has come along and was paused', isPicked: false, from: 0, isLate: true, place: 13 },
  { how: 'was picked', isPicked: true, from: 0, isLate: false, place: 600 },
  { how: 'was picked and paused', isPicked: true, from: 0, isLate: true, place: 600 },
])('the cloud remembers an old place when a work $how: it goes on at $place', async given => {
  const { player, state, runs, hears } = setUp();
  // Something has to sound first: on an untouched page even a work that wasn't picked waits for
  // its place.
  runs(10, 10);
  const next = { id: 8 };
  if (given.isPicked) player.lastPick = next;
  player.load(next);
  runs(given.from, 13);
  if (given.isLate) runs(13, 13, false);
  // A time of 1 lies long before any stop on this page, so the answer is an old one.
  hears(600, 1);
  // Pausing and starting again must not bring the old place back later.
  for (const playing of [!given.isLate, false, true]) {
    runs(state.currentTime, state.currentTime, playing);
    await new Promise(resolve => setTimeout(resolve, 50));
    expect(state.currentTime, `playing: ${playing}`).toBe(given.place);
  }
});

test('a work that was picked begins anew when the list has gone round', () => {
  const { player, state, runs, hears } = setUp();
  const picked = { id: 8 };
  player.lastPick = picked;
  for (const work of [picked, { id: 9 }, picked]) {
    player.load(work);
    runs(0, 4);
  }
  hears(600);
  expect(state.currentTime).toBe(4);
});

test('the work that waits for the next member goes on where they were, also when the cloud answers late', () => {
  const { player, state, runs, hears } = setUp();
  runs(10, 10);
  player.load(null);
  player.load({ id: 8 });
  runs(0, 4);
  hears(600);
  expect(state.currentTime).toBe(600);
});

test('who goes back to the start and pauses at once is there, until another phone goes on', async () => {
  const { player, state, written, runs, hears } = setUp(300);
  runs(300, 310);
  player.seek(1);
  runs(1, 2);
  // Seconds 1 and 2 are too near to the start to be written by the sound. The pause writes the
  // place of the move, 1, and not the 2 where it stopped.
  runs(2, 2, false);
  hears(900);
  await vi.waitFor(() => expect(state.currentTime).toBe(900));
  expect(written.at(-1)).toBe(1);
});

test('a work goes on where another tab has left it', async () => {
  const { state, written, runs, keeps } = setUp(300);
  runs(300, 300, false);
  // No event tells of this one. It is found when the work begins to sound, and the jump comes
  // before 300 could be written.
  keeps(900);
  runs(300, 300);
  await vi.waitFor(() => expect(state.currentTime).toBe(900));
  expect(written).toEqual([]);
});

test('whoever adds an account goes on with their work, which leaves when somebody else signs in', () => {
  setUser(1);
  const { player, written, runs } = setUp();
  runs(10, 10);
  becomeUser(0);
  runs(11, 12);
  // The new work also belongs to member 1, who is merely away, so 13 and 14 aren't written either.
  player.load({ id: 8 });
  runs(13, 14);
  expect(written).toEqual([10]);
  becomeUser(1);
  runs(15, 15);
  expect(written).toEqual([10, 15]);
  becomeUser(0);
  // Signing out leaves the work in the player; it goes when a member other than its owner comes.
  becomeUser(2);
  expect(player.track).toBeNull();
});

test("a guest's work stays with who signs in, and leaves when the next one does", () => {
  setUser(0);
  const { player, written, runs } = setUp();
  runs(10, 10);
  // Member 1 becomes the owner of a work that had none, which is why member 2 then counts as
  // somebody else.
  becomeUser(1);
  runs(11, 11);
  expect(written.at(-1)).toBe(11);
  becomeUser(2);
  expect(player.track).toBeNull();
});
