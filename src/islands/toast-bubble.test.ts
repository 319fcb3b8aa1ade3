/*
 * Follows one notice replacing another through its phases, on a clock that the test moves by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createNotices } from './toast-bubble';

// Only the timeout functions are faked, so promises still settle by themselves.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

const drawn = () => document.querySelector('.lmr-wx-bubble');
const repainted = () => Promise.resolve().then(() => Promise.resolve());

test('the newest notice counts and leaves after its own time', async () => {
  const notify = createNotices();
  expect(notify('', '')).toBe(false);
  expect(notify('已加入听单')).toBe(true);
  await repainted();
  expect(drawn()?.textContent).toBe('已加入听单');

  vi.advanceTimersByTime(2000);
  notify('网络异常', '请稍后重试', 'warn');
  // The second notice is now 2600 ms old: past leaving at 2300, short of going at 2700. The first
  // one's timer would have removed it already.
  vi.advanceTimersByTime(2600);
  await repainted();
  expect(drawn()?.className).toContain('--warn');
  expect(drawn()?.className).toContain('--leave');
  expect(drawn()?.textContent).toBe('网络异常请稍后重试');

  vi.advanceTimersByTime(100);
  await repainted();
  expect(drawn()).toBeNull();
});
