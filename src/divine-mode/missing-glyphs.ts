/** Counts the characters that the brush face lacks, and reports the page's totals after each burst. */
import { probe } from '../kernel/probe';

declare global {
  interface Window {
    __lmrGlyphN?: { keep: number; miss: number; missCh: string; t?: number };
  }
}

const FACE = '48px RandomFont';
const REPORT_MS = 400;
const NAMED_MISSES = 8;

/** False too while the face hasn't loaded. */
export function lacksGlyph(character: string): boolean {
  if (!character.trim() || !document.fonts.check(FACE, '的')) return false;
  const count = (window.__lmrGlyphN ??= { keep: 0, miss: 0, missCh: '' });
  const covered = document.fonts.check(FACE, character);
  count[covered ? 'keep' : 'miss']++;
  if (!covered && count.missCh.length < NAMED_MISSES) count.missCh += character;
  clearTimeout(count.t);
  count.t = window.setTimeout(() => {
    const { keep, miss, missCh: ch } = count;
    probe('lyric-font.glyph', { reason: miss ? 'web-miss' : 'web-all-keep', key: 'web-tot', keep, miss, ch });
  }, REPORT_MS);
  return !covered;
}
