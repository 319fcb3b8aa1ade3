/*
 * Drives the reconnecting socket with a fake WebSocket, fake timers and a page that is hidden and
 * shown. The steps build on one another: each goes on with the socket and the delay that the step
 * before has left, so their order matters.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { setUser } from '../../test/become-user';
import { setPageHidden } from '../../test/visibility';
import { installMessageSocket } from './message-socket';

const MINUTE = 60_000;

test('a server that drops each socket is left alone ever longer, and a dead socket goes after a long absence', () => {
  vi.useFakeTimers();
  setUser(7);
  const sockets: FakeSocket[] = [];
  class FakeSocket {
    static readonly OPEN = 1;
    readyState = 0;
    onopen = () => {};
    onclose = () => {};
    constructor() {
      sockets.push(this);
    }
    send() {}
    close() {
      this.readyState = 3;
    }
    open() {
      this.readyState = 1;
      this.onopen();
    }
  }
  vi.stubGlobal('WebSocket', FakeSocket);
  Object.assign(window, { LmrSocialAvatar: String, LmrSocialMessage: { pollUnread() {} } });
  onTestFinished(() => {
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });
  const last = () => sockets.at(-1)!;
  const begunBy = (act: () => void) => {
    const before = sockets.length;
    act();
    return sockets.length - before;
  };

  installMessageSocket();
  const dropAll = () => {
    for (let second = 0; second < 60; second++) {
      if (last().readyState === 0) {
        last().open();
        last().onclose();
      }
      vi.advanceTimersByTime(1000);
    }
  };
  // New sockets begin 1, 3, 7, 15, 30, 45 and 60 seconds in, seven in all, as the delay doubles up
  // to 15 seconds.
  expect(begunBy(dropAll)).toBeLessThan(10);
  const lose = () => {
    last().onclose();
    vi.advanceTimersByTime(1000);
  };
  vi.advanceTimersByTime(MINUTE);
  last().open();
  // Open for longer than 15 seconds, so the delay falls back to one second, which is all that lose
  // waits.
  vi.advanceTimersByTime(MINUTE);
  expect(begunBy(lose), 'one that has lasted').toBe(1);

  last().open();
  const awayFor = (ms: number) => () => {
    setPageHidden(true);
    vi.advanceTimersByTime(ms);
    // The phone tells of one return more than once.
    for (const _ of [1, 2, 3]) setPageHidden(false);
  };
  vi.advanceTimersByTime(10 * MINUTE);
  expect(begunBy(awayFor(5000)), 'a glance away').toBe(0);
  // The first return replaces the socket. The next two find leftAt at Infinity and leave the new
  // attempt alone.
  expect(begunBy(awayFor(10 * MINUTE)), 'a long sleep').toBe(1);
  // The socket begun just before was never opened, so even five seconds away replace it.
  expect(begunBy(awayFor(5000)), 'an attempt from before').toBe(1);
});
