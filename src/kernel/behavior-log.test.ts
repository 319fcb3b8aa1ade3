/*
 * Plays tracks on a small player core against a fake server and checks which events arrive, for
 * which work, with how many seconds and in which session. The listening tests attach the core to a
 * logger, move the faked clock, then read the request bodies from the array that the fake server
 * fills. Counting and sending run on that same clock, so each wait must cover the pace at which
 * events leave too.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeServer } from '../../test/fake-server';
import { setPageHidden } from '../../test/visibility';
import { createBehaviorLogger } from './behavior-log';
import { installPageConfig } from './page-config';
import { installPeriodTable } from './period-table';

/** A player core that plays what it is told. */
class Core {
  state: { playing: boolean; track: object | null } = { playing: false, track: null };
  private readonly listeners: Record<string, (argument: never) => void> = {};

  on(event: string, listener: (argument: never) => void): void {
    // Keeps one listener for an event; a second `on` with the same name replaces the first.
    this.listeners[event] = listener;
  }
  getState() {
    return this.state;
  }
  play(track: object | null = this.state.track): void {
    const changed = track !== this.state.track;
    // The state is replaced before anyone is told, so a listener that calls `getState` already
    // finds the new track. A change of track while playing tells `trackchange` alone, with no
    // `playstate` after it.
    this.state = { playing: this.state.playing, track };
    if (changed) this.tell('trackchange', track);
    if (this.state.playing) return;
    this.state = { playing: true, track };
    this.tell('playstate', true);
  }
  pause(): void {
    this.state = { ...this.state, playing: false };
    this.tell('playstate', false);
  }
  private tell(event: string, argument: unknown): void {
    this.listeners[event]?.(argument as never);
  }
}

const moon = { id: '7', title: '静夜思' };
const spring = { id: 8, full_title: '春晓' };
const seconds = (s: number) => vi.advanceTimersByTimeAsync(s * 1000);

/** Everything that the server heard, once the last event had time to go. */
async function heard(sent: { body: unknown }[]) {
  // At most 30 events wait and one leaves every 5 seconds, so 150 seconds would empty even a full
  // queue.
  await seconds(200);
  type Event = Record<'page_id' | 'duration_seconds' | 'session_id', unknown>;
  // Events of the idle app carry an empty session; those that arrive during the long wait are left
  // out here.
  return sent.map(({ body }) => body as Event).filter(event => event.session_id);
}

beforeEach(() => {
  // This start divides evenly by 15 seconds, so the number expected in `extraKey` is whole:
  // 120000001 after the first 15.
  vi.useFakeTimers({ now: 1_800_000_000_000 });
  installPageConfig();
  installPeriodTable();
  return () => void vi.useRealTimers();
});

test('a guest listens for 40 seconds', async () => {
  const sent = fakeServer({ 'api/log-user-event.php': {} });
  const core = new Core();
  createBehaviorLogger().attach(core);
  core.play(moon);
  await seconds(40);
  core.pause();
  const events = await heard(sent);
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

test('seconds belong to the work that sounded, in a session of its own', async () => {
  const sent = fakeServer({ 'api/log-user-event.php': {} });
  const core = new Core();
  createBehaviorLogger().attach(core);
  core.play(moon);
  await seconds(7);
  core.play(spring);
  await seconds(4);
  core.pause();
  const events = await heard(sent);
  expect(events.map(event => [event.page_id, event.duration_seconds])).toEqual([
    [7, 7],
    [8, 4],
  ]);
  expect(events[0]!.session_id).not.toBe(events[1]!.session_id);
});

test('time behind a hidden page does not count', async () => {
  const sent = fakeServer({ 'api/log-user-event.php': {} });
  const core = new Core();
  createBehaviorLogger().attach(core);
  core.play(moon);
  await seconds(9);
  setPageHidden(true);
  await seconds(300);
  setPageHidden(false);
  await seconds(3);
  core.pause();
  expect((await heard(sent)).map(event => event.duration_seconds)).toEqual([9, 3]);
});

test('while nothing plays the open app is told every 15 seconds', async () => {
  const sent = fakeServer({ 'api/log-user-event.php': {} });
  const logger = createBehaviorLogger();
  logger.attach(new Core());
  // A second attach must not double the ticking: three events in 31 seconds fit the start, 15 and
  // 30, and the sender's pace would let more through.
  logger.attach();
  await seconds(31);
  expect(sent.map(({ body }) => body)).toHaveLength(3);
  expect(sent[0]!.body).toMatchObject({ page_id: 1, duration_seconds: 0, session_id: '' });
});

test('too many events keep the newest, one every five seconds', async () => {
  const sent = fakeServer({ 'api/log-user-event.php': {} });
  const logger = createBehaviorLogger();
  // The loop runs without a pause, so no timer fires in between: 1 to 10 are pushed out and 11 to
  // 40 remain. Event 11 leaves at once, 12 after 5 seconds, and 13 would need 10.
  for (let i = 1; i <= 40; i++) logger.record('test', { page_id: i });
  await seconds(9);
  expect(sent.map(({ body }) => (body as { page_id: number }).page_id)).toEqual([11, 12]);
  await seconds(300);
  expect(sent).toHaveLength(30);
});
