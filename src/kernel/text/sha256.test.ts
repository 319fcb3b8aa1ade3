/*
 * Checks one known digest both ways: by the browser's `crypto.subtle` and by the script that
 * replaces it.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { sha256Hex } from './sha256';

test.each([true, false])('the digest is the standard one (the page has its own: %s)', async own => {
  if (!own) {
    // Without `subtle`, `sha256Hex` falls back to the script.
    const missing = vi.spyOn(crypto, 'subtle', 'get').mockReturnValue(undefined as never);
    onTestFinished(() => missing.mockRestore());
  }
  expect(await sha256Hex(new TextEncoder().encode('abc'))).toBe(
    'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad',
  );
});
