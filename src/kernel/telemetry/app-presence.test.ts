/*
 * Runs the presence reports on fake timers with a mocked crash log and compares the `via` of the
 * rows it gets.
 */
import { expect, test, vi } from 'vitest';
import { setPageHidden } from '../../../test/visibility';
import { installPeriodTable } from '../period-table';
import { installAppPresence } from './app-presence';
import type { CrashLog } from './crash-log';

test('the app tells that it has started, and each new bundle once', () => {
  vi.useFakeTimers();
  const persist = vi.fn();
  window.LumoraCrashLog = { persist } as Partial<CrashLog> as CrashLog;
  window.LumoraBridge = { isNative: () => true };
  installPeriodTable();
  installAppPresence();
  const told = () => persist.mock.calls.map(([row]) => row.extra.via);

  // No revision is set yet, so polls in this minute tell nothing.
  vi.advanceTimersByTime(60_000);
  expect(told()).toEqual(['boot']);
  window.__LMR_OTA_REVISION__ = 'r2';
  vi.advanceTimersByTime(20_000);
  setPageHidden(true);
  setPageHidden(false);
  expect(told()).toEqual(['boot', 'ota']);
  // No time passes for a poll here, so showing the page is what tells of r3.
  window.__LMR_OTA_REVISION__ = 'r3';
  setPageHidden(true);
  setPageHidden(false);
  expect(told()).toEqual(['boot', 'ota', 'resume']);
  vi.useRealTimers();
});
