/*
 * Gives the gate and the start counter a phone store whose promises never settle, and checks that
 * both still answer with false.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { countStart } from '../updates/start-count';
import { hasConsent } from './privacy-gate';

test('a phone whose store keeps silent asks for consent all the same, and opens the app', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const Preferences = { get: () => new Promise(() => {}), set: () => new Promise(() => {}) };
  window.LumoraBridge = { isNative: () => true, plugins: { Preferences } };
  const asked = Promise.all([hasConsent(), countStart()]);
  // The gate waits STORE_MS, also 2000, so the clock just reaches its limit.
  await vi.advanceTimersByTimeAsync(2000);
  expect(await asked).toEqual([false, false]);
});
