/*
 * Drives the behavior logger with a scripted player core, fake time and a fake server, and
 * compares the events that arrive. The core calls the logger's listeners directly; the logger
 * queues its events, which leave as the clock advances, or early when the page is hidden or left.
 * So most tests play, let seconds pass, pause, and drain the queue before they look.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeServer } from '../../../test/fake-server';
import { setPageHidden } from '../../../test/visibility';
import { installPageConfig } from '../page-config';
import { installPeriodTable } from '../period-table';
import type { WorkTrack } from '../work';
import { createBehaviorLogger, type ListenedCore } from './behavior-log';

/** A player core that plays what it is told. While it switches, the work before still sounds, or nothing. */
function makeCore({ fallsSilent = false } = {}) {
  const state: { playing: boolean; track: WorkTrack | null } = { playing: false, track: null };
  const listeners: Record<string, (argument: unknown) => void> = {};
  const core = {
    on: (event: string, listener: (argument: unknown) => void) => {
      listeners[event] = listener;
    },
    getState: () => ({ ...state }),
  };
  const setPlaying = (playing: boolean) => {
    if (state.playing === playing) return;
    // The state changes before the listeners hear of it, so on a pause the logger already finds
    // `playing` false and must go by its own timing.
    state.playing = playing;
    listeners['playstate']?.(playing);
  };
  return {
    core: core as unknown as ListenedCore,
    play(track: WorkTrack) {
      if (fallsSilent) state.playing = false;
      // The first announcement comes while `getState` still returns the work before; the second
      // names the same work again and must not cut another slice.
      listeners['trackchange']?.(track);
      state.track = track;
      listeners['trackchange']?.(track);
      setPlaying(true);
    },
    pause: () => setPlaying(false),
  };
}

const moon = { id: '7', title: '静夜思' };
const spring = { id: 8, full_title: '春晓' };
const seconds = (s: number) => vi.advanceTimersByTimeAsync(s * 1000);

/** Everything that the server heard, once the last event had time to go. */
async function heard(sent: { body: unknown }[]) {
  // At one event per five seconds a full queue of 30 needs about 150 seconds, so 200 empty it. The
  // filter then drops the beats of the open app, whose session id is empty.
  await seconds(200);
  type Event = Record<'page_id' | 'duration_seconds' | 'session_id', unknown>;
  return sent.map(({ body }) => body as Event).filter(event => event.session_id);
}

beforeEach(() => {
  vi.useFakeTimers({ now: 1_800_000_000_000 });
  installPageConfig();
  installPeriodTable();
  return () => void vi.useRealTimers();
});

test('a guest listens for 40 seconds', async () => {
  const sent = fakeServer({ 'api/log-user-event.php': {} });
  const { core, play, pause } = makeCore();
  createBehaviorLogger().attach(core);
  play(moon);
  await seconds(40);
  pause();
  const events = await heard(sent);
  // Slices are cut at 15 and 30 seconds; the pause at 40 commits the remaining 10.
  expect(events.map(event => event.duration_seconds)).toEqual([15, 15, 10]);
  expect(new Set(events.map(event => event.session_id)).size).toBe(1);
  expect(events[0]).toEqual({
    event_type: 'duration_commit',
    page_id: 7,
    title: '静夜思',
    device: 'Lumora',
    user_id: 0,
    user_nickname: '',
    duration_seconds: 15,
    session_id: expect.stringMatching(/^sess_1800000000000_\w{1,6}$/),
    details: { extraKey: `${events[0]!.session_id}:${1_800_000_015_000 / 15_000}` },
  });
});

test.each([{ fallsSilent: false }, { fallsSilent: true }])(
  'seconds belong to the work that sounded, in a session of its own, %o',
  async how => {
    const sent = fakeServer({ 'api/log-user-event.php': {} });
    const { core, play, pause } = makeCore(how);
    createBehaviorLogger().attach(core);
    play(moon);
    await seconds(7);
    play(spring);
    await seconds(4);
    pause();
    const events = await heard(sent);
    expect(events.map(event => [event.page_id, event.duration_seconds])).toEqual([
      [7, 7],
      [8, 4],
    ]);
    expect(events[0]!.session_id).not.toBe(events[1]!.session_id);
  },
);

test('time behind a hidden page does not count', async () => {
  const sent = fakeServer({ 'api/log-user-event.php': {} });
  const { core, play, pause } = makeCore();
  createBehaviorLogger().attach(core);
  play(moon);
  await seconds(9);
  // Hiding commits the 9 seconds and stops the slices; showing starts again from zero, so the 300
  // between count in neither.
  setPageHidden(true);
  await seconds(300);
  setPageHidden(false);
  await seconds(3);
  pause();
  expect((await heard(sent)).map(event => event.duration_seconds)).toEqual([9, 3]);
});

test('what was heard last leaves with the page', async () => {
  const sent = fakeServer({ 'api/log-user-event.php': {} });
  const { core, play } = makeCore();
  createBehaviorLogger().attach(core);
  play(moon);
  await seconds(9);
  // The opening beat left after one second, so at nine the five-second pace is over and the event
  // goes without a timer.
  window.dispatchEvent(new Event('pagehide'));
  expect(sent.at(-1)!.body).toMatchObject({ page_id: 7, duration_seconds: 9 });
});

test('while nothing plays the open app is told every 15 seconds', async () => {
  const sent = fakeServer({ 'api/log-user-event.php': {} });
  const logger = createBehaviorLogger();
  logger.attach(makeCore().core);
  logger.attach();
  // Beats at 0, 15 and 30 seconds each leave one second later, so the third needs the 31st. The
  // second `attach` adds none, as the beat is armed already.
  await seconds(31);
  expect(sent.map(({ body }) => body)).toHaveLength(3);
  expect(sent[0]!.body).toMatchObject({ page_id: 1, duration_seconds: 0, session_id: '' });
});

test('too many events keep the newest, one every five seconds', async () => {
  const sent = fakeServer({ 'api/log-user-event.php': {} });
  const logger = createBehaviorLogger();
  for (let i = 1; i <= 40; i++) logger.record('test', { page_id: i });
  // Of 40 events the limit of 30 leaves 11 to 40. The first goes after one second and the next at
  // six, so nine seconds show two.
  await seconds(9);
  expect(sent.map(({ body }) => (body as { page_id: number }).page_id)).toEqual([11, 12]);
  await seconds(300);
  expect(sent).toHaveLength(30);
});
