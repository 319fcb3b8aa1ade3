/*
 * Steps fake timers through the hold, the wait for the hidden panel and the entrance, reading the
 * classes on the root element along the way.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { mountMarkup } from '../../../test/page';
import { scheduleProfileRefreshEnter } from './profile-refresh-enter';

const root = document.documentElement;

test('the cards of the profile enter once the tab is laid out', async () => {
  await mountMarkup('profile/profile-panel.html');
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  scheduleProfileRefreshEnter();
  expect(root.className).toBe('');
  root.className = 'lmr-ota-refresh-hold';
  scheduleProfileRefreshEnter();
  // Still within the 40 looks, 50 ms apart, so the panel is waited for.
  await vi.advanceTimersByTimeAsync(1000);
  expect(root.className).toBe('lmr-ota-refresh-hold');
  document.getElementById('panel-profile')!.hidden = false;
  await vi.advanceTimersByTimeAsync(100);
  expect(root.className).toContain('lmr-ota-refresh-in');
  // Outlasts the entrance of 380 ms, after which both classes go.
  await vi.advanceTimersByTimeAsync(400);
  expect(root.className).toBe('');
});
