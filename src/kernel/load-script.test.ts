/*
 * Loads scripts from blobs in memory, so that a test can count runs or force a failure.
 */
import { expect, test } from 'vitest';
import { loadScript } from './load-script';

const address = (code: string) => URL.createObjectURL(new Blob([code], { type: 'text/javascript' }));

test('a script runs once for all its callers', async () => {
  const src = address('window.runs = (window.runs || 0) + 1');
  await Promise.all([loadScript(src), loadScript(src)]);
  await loadScript(src);
  expect((window as { runs?: number }).runs).toBe(1);
});

test('a failed script can be asked for again', async () => {
  const src = address('');
  // A revoked address can't be fetched, so each call fails, and its error handler takes the
  // element out again.
  URL.revokeObjectURL(src);
  await expect(loadScript(src)).rejects.toThrow('Script failed');
  await expect(loadScript(src)).rejects.toThrow('Script failed');
  expect(document.querySelector(`script[src="${src}"]`)).toBeNull();
});
