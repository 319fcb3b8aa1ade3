/*
 * Drives the pacer through its turns with a fake clock and a small player that writes down what it
 * is told. Seeks, resumed play and the pacer's callbacks go into one shared list in the order they
 * happen, and each look at the news empties it. The tests feed in playback times, advance the
 * clock by the length of the turns and compare the list, so the order of events counts as well as
 * their content.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PlayerCore } from '../core/player-core';
import type { Pauser } from '../core/player-types';
import type { LyricCue } from '../lyrics-panel/lyric-types';
import { createPacer, type Pacer } from './pacer';

const cue = (start: number, end: number) => ({ start, end }) as LyricCue;
/**
 * Lengths of 2, 3 and 4 seconds give turns of 2000, 3000 and, with the 2000 extra for the last
 * one, 6000 ms.
 */
const VERSES = [cue(0, 2), cue(2, 5), cue(5, 9)];

let told: (string | number)[][];
let cues: LyricCue[];
let pacer: Pacer;
let core: { pausedBy: Pauser | null };

/** What has happened since the last look. */
const news = () => told.splice(0).map(entry => entry.join(' '));

beforeEach(() => {
  vi.useFakeTimers();
  told = [];
  cues = VERSES;
  const player = {
    pausedBy: null as Pauser | null,
    audio: { playbackRate: 2 },
    seek: (seconds: number) => told.push(['to', seconds.toFixed(2)]),
    async pause(by: Pauser) {
      // The first to pause keeps the pause, and only the same one can end it below. The pacer's
      // own pause therefore can't replace a timer's.
      player.pausedBy ??= by;
    },
    endPause(by: Pauser) {
      if (player.pausedBy !== by) return;
      player.pausedBy = null;
      told.push(['play']);
    },
  };
  core = player;
  pacer = createPacer({
    core: player as unknown as PlayerCore,
    // Read anew at each call, so a test can swap the sentences after the pacer was made.
    getCues: () => cues,
    onToast: text => told.push([text]),
    onPauseBegin: (at, ms) => told.push(['turn', at, ms]),
    onPauseEnd: () => told.push(['over']),
    onLastTick: () => {},
    onPassEnd: () => told.push(['end']),
  });
});
afterEach(() => {
  vi.useRealTimers();
});

test('each sentence is followed by as much time to repeat it, the last one by a little more', () => {
  pacer.enter();
  expect([pacer.onTime(0), pacer.onTime(1.9), news()]).toEqual([undefined, undefined, []]);
  // The first sentence ends at 2, less one frame of 1/30 s: 1.967. Later ones stop a further
  // second early, hence 3.97 and 7.97 below.
  expect(pacer.onTime(1.97)).toBeCloseTo(1.967);
  expect([pacer.isPausing(), news()]).toEqual([true, ['turn 0 2000', 'to 1.97']]);
  vi.advanceTimersByTime(2000);
  expect(news()).toEqual(['over', 'to 2.00', 'play']);

  pacer.onTime(3.97);
  vi.advanceTimersByTime(3000);
  expect(news()).toEqual(['turn 1 3000', 'to 3.97', 'over', 'to 5.00', 'play']);

  pacer.onTime(7.97);
  vi.advanceTimersByTime(6000);
  // The last turn seeks before it is announced, the others after. No play follows, because the
  // finished pass is held until it is released.
  expect(news()).toEqual(['to 7.97', 'turn 2 6000', 'over', 'end']);
  expect([pacer.isOn(), pacer.onTime(8)]).toEqual([true, undefined]);
});

test.each([
  ['a run that begins in the middle', [5.5], [0, 1], 'to 5.00'],
  ['a leap over a sentence', [0.5, 5.5], [0, 1], 'to 5.00'],
  ['a leap while the reader speaks', [0.5, 1.97, 5.5], [0, 1], 'to 5.00'],
])('%s owes the turns of what was passed over', (_, times, turns, goesOn) => {
  pacer.enter();
  for (const seconds of times) pacer.onTime(seconds);
  // Exactly the 2000 and 3000 ms of the two owed turns; the recording then goes on at the third
  // sentence.
  vi.advanceTimersByTime(5000);
  const heard = news();
  expect(heard.filter(entry => entry.startsWith('turn'))).toEqual(
    turns.map(at => `turn ${at} ${at ? 3000 : 2000}`),
  );
  expect(heard.slice(-2)).toEqual([goesOn, 'play']);
});

test('a timer that runs out while the reader speaks is not overruled', () => {
  pacer.enter();
  pacer.onTime(0);
  pacer.onTime(1.97);
  vi.advanceTimersByTime(1000);
  // Set directly, since the pause already belongs to the reading and a call to pause would leave
  // it so.
  core.pausedBy = 'timer';
  news();
  vi.advanceTimersByTime(9000);
  expect([news(), pacer.isPausing()]).toEqual([['over'], false]);
  pacer.resetPass();
  for (const seconds of [0, 1.97]) pacer.onTime(seconds);
  expect(news()).toContain('turn 0 2000');
});

test('when the recording ends first, the turns that are left follow', () => {
  pacer.enter();
  pacer.onTime(2.5);
  vi.advanceTimersByTime(2000);
  news();
  // The turn of sentence 0 is over and the recording stands in sentence 1. Its turn and the last
  // one are still owed, and they follow each other without any play between them.
  pacer.onEnded();
  vi.advanceTimersByTime(3000 + 6000);
  expect(news()).toEqual(['turn 1 3000', 'to 3.97', 'over', 'to 7.97', 'turn 2 6000', 'over', 'end']);
});

test('a work that has lost its sentences ends the reading with its sound', () => {
  pacer.enter();
  cues = [];
  // No time was reported yet, so the pacer fetches the sentences again here and finds none.
  pacer.onEnded();
  expect([news(), pacer.isOn()]).toEqual([['end'], false]);
});

test('leaving ends the turn in silence; without sentences nothing begins', () => {
  pacer.enter();
  pacer.onTime(1.97);
  news();
  pacer.leave();
  // Longer than the turn would have lasted: a timer left running would show up as "over".
  vi.advanceTimersByTime(9000);
  expect([news(), pacer.isOn(), pacer.onTime(4)]).toEqual([[], false, undefined]);
  cues = [];
  expect([pacer.enter(), news()]).toEqual([false, ['需要字幕才能使用跟读功能']]);
});
