import { expect, onTestFinished, test, vi } from 'vitest';
import { hasConsent } from './privacy-gate';

test('a phone whose store keeps silent asks for consent all the same', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const Preferences = { get: () => new Promise(() => {}) };
  window.LumoraBridge = { isNative: () => true, plugins: { Preferences } };
  const asked = hasConsent();
  await vi.advanceTimersByTimeAsync(2000);
  expect(await asked).toBe(false);
});
