/** The lines that sound now, and their fading shortly before they end. */
import { isAtEnd } from '../kernel/work';
import { wrapSingleLine } from './char-wrap';
import { DIVINE_MODE } from './constants';
import { playerCore } from './player-core';

export interface LineOptions {
  includeTranslation?: boolean;
  excludeModeSwitching?: boolean;
  excludeWrapped?: boolean;
  mode?: 'all' | 'normal' | 'fullscreen' | 'landscape';
}

const { ATTR, CLASS, SELECTOR } = DIVINE_MODE;

const MAIN_LINES = [
  '#lyric-content .lyric-line.active:not(.translation)',
  '#lyrics-container :is(.short-lyric-line, .lyric-line).active:not(.translation)',
  '#full-lyrics-body .lyric-line:is(.active, .is-active):not(.translation)',
];
const TRANSLATIONS = [
  '#lyric-content .lyric-line.active-translation',
  '#lyrics-container :is(.short-lyric-line, .lyric-line).active-translation',
  '#full-lyrics-body .lyric-line.translation:is(.active, .active-translation)',
];
/**
 * 'all' and 'normal' have no entry and fall back to the base selector, which also matches in
 * fullscreen and landscape.
 */
const SCOPES: Record<string, string> = { fullscreen: SELECTOR.FULLSCREEN, landscape: SELECTOR.LANDSCAPE };

const FADE_LEAD_S = 1;
const FADE_STEP_MS = 20;

export function getActiveLyricLinesSelector(options: LineOptions = {}): string {
  const { includeTranslation = true, excludeModeSwitching, excludeWrapped, mode = 'all' } = options;
  const filter =
    (excludeModeSwitching ? `:not([${ATTR.MODE_SWITCHING}])` : '') +
    (excludeWrapped ? `:not([${ATTR.DIVINE_WRAPPED}])` : '');
  const lines = includeTranslation ? [...MAIN_LINES, ...TRANSLATIONS] : MAIN_LINES;
  // The scope and the filter go onto each selector separately, because in a comma list a suffix
  // would bind to the last one only.
  return lines.map(line => `${SCOPES[mode] ?? SELECTOR.BASE} ${line}${filter}`).join(', ');
}

export const getActiveLyricLines = (options?: LineOptions) => [
  ...document.querySelectorAll<HTMLElement>(getActiveLyricLinesSelector(options)),
];

function fadeOut(character: HTMLElement): void {
  // Wrapping the line again replaces its characters while their timers still run; those that have
  // left the page are skipped.
  if (!character.isConnected) return;
  // It fades where its float has taken it.
  const { f: offset } = new DOMMatrixReadOnly(getComputedStyle(character).transform);
  // The offset is read before the class goes on, since the class may change the transform being
  // measured.
  character.style.setProperty('--char-current-y', `${offset}px`);
  character.classList.add(CLASS.CHAR_FADE_OUT);
}

function readClock(): { currentTime: number; duration: number; playing: boolean } {
  // With neither a player nor an audio element the clock reads 0 and not playing.
  const { currentTime = 0, duration = 0, paused = true } = document.querySelector('audio') ?? {};
  return playerCore()?.getState() ?? { currentTime, duration, playing: !paused };
}

/** Whoever pauses, or goes back inside a line, wants to read it: a faded line comes in again. */
export function checkAndTriggerEarlyFadeOut(): void {
  const { currentTime, duration, playing } = readClock();
  // Audio also stops at the end of the work; that must not count as a pause, or the faded line
  // would come back.
  const isPaused = !playing && !isAtEnd(currentTime, duration);
  for (const line of getActiveLyricLines()) {
    // A line ending at 12.5 is due from 11.5. Without an end time the parse gives NaN, the
    // comparison is false and the line never fades.
    const isDue =
      !isPaused && currentTime >= Number.parseFloat(line.getAttribute(ATTR.END) ?? '') - FADE_LEAD_S;
    const hasFaded = line.hasAttribute(ATTR.EARLY_FADE_TRIGGERED);
    // Wrapping again also removes the fade mark, so the line can fade a second time.
    if (hasFaded && !isDue) wrapSingleLine(line);
    // In a hidden tab the line is left unmarked, so a later check can still start its fade.
    if (hasFaded || !isDue || document.hidden) continue;
    line.setAttribute(ATTR.EARLY_FADE_TRIGGERED, 'true');
    line.querySelectorAll<HTMLElement>(`.${CLASS.DIVINE_CHAR}`).forEach((character, at) => {
      // Characters start 20 ms apart: the first at 0, the third at 40.
      setTimeout(fadeOut, at * FADE_STEP_MS, character);
    });
  }
}
