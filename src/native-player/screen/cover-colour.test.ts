/*
 * Checks that a work's own `fog_hex` decides the fog's colour whenever the field is there, even
 * empty or null, and that the cover's colour serves only when the field is absent.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CoverColorExtractor } from '../../player-shell/mode/queue-colour';
import { resolveFogHex, specPaintHex } from './cover-colour';

beforeEach(() => {
  // `hexForUrl` is the one method stubbed, so a case that went on to measure the cover would
  // throw.
  const colours = { hexForUrl: () => '#336699' } as Partial<CoverColorExtractor>;
  vi.stubGlobal('LmrCoverColorExtractor', colours);
});
afterEach(() => void vi.unstubAllGlobals());

test.each([
  ['nothing', {}, '#336699'],
  ['a colour', { fog_hex: '#bb4433' }, '#bb4433'],
  ['that it has none', { fog_hex: '' }, ''],
  ['null', { fog_hex: null }, ''],
])('the fog of a work that says %s, whose cover is known', async (_, own, hex) => {
  const track = { id: 1, cover_url: '/covers/1.jpg', ...own };
  expect([await resolveFogHex(track), specPaintHex('cloud', track)]).toEqual([hex, hex]);
});
