/** The names, sizes and delays that all of divine mode goes by. */
import { NO_COLOUR } from '../kernel/colour';

/**
 * Spells out the same attribute and mode name as ATTRIBUTE and MODE_NAME below, so a change to one
 * needs the other. The longer selectors append their class without a space, because it sits on the
 * body itself.
 */
const BASE = 'body[data-background-mode="divine"]';

/**
 * The landscape and fullscreen class names stand both in SELECTOR and in CLASS and must agree. END
 * holds seconds, as the fade check compares it with the playing time. `as const` makes the values
 * read-only literal types for the compiler; it does not freeze the object at run time.
 */
export const DIVINE_MODE = {
  MODE_NAME: 'divine',
  ATTRIBUTE: 'data-background-mode',
  STYLE_ID: {
    EARLY: 'divine-mode-early-styles',
    MAIN: 'divine-mode-styles',
    BACKGROUND_ANIMATION: 'divine-background-animation',
  },
  ELEMENT_ID: {
    LYRIC_CONTENT: 'lyric-content',
    LYRICS_CONTAINER: 'lyrics-container',
    LONG_LYRICS_CONTAINER: 'long-lyrics-container',
    BACKGROUND_MODE_TOGGLE: 'background-mode-toggle',
    ALBUM_ART: 'album-art',
    ALBUM_ART_WRAPPER: 'album-art-wrapper',
    TONEARM: 'tonearm',
    REPORT_LINK: 'report-link',
    MINI_PLAY_BTN: 'mini-play-btn',
  },
  FONT_SIZE: {
    NORMAL: { MAIN: 40, TRANSLATION: 25, PINYIN: 16 },
    LANDSCAPE: { MAIN: 50, TRANSLATION: 31, PINYIN: 20 },
    FULLSCREEN: { MAIN: 60, TRANSLATION: 38, PINYIN: 30 },
  },
  DELAY: {
    WRAP_CHAR: 100,
    APPLY_STYLES: 50,
    BACKGROUND: 100,
    BACKGROUND_COLOR_CHECK: [100, 500],
    CONTAINER_CLEANUP: 200,
    OBSERVER_REENABLE: 100,
  },
  COLOR: {
    DEFAULT_DOMINANT: NO_COLOUR,
    DARKEN_AMOUNT: 0.75,
    DARKEN_AMOUNT_EARLY: 0.6,
    MINI_PLAY_BG: 'rgba(255, 255, 255, 0.2)',
  },
  SELECTOR: { BASE, LANDSCAPE: `${BASE}.landscape-lyric-mode`, FULLSCREEN: `${BASE}.fullscreen-mode` },
  CLASS: {
    DIVINE_CHAR: 'divine-char',
    ACTIVE: 'active',
    ACTIVE_TRANSLATION: 'active-translation',
    TRANSLATION: 'translation',
    LANDSCAPE_LYRIC_MODE: 'landscape-lyric-mode',
    FULLSCREEN_MODE: 'fullscreen-mode',
    CHAR_FADE_OUT: 'char-fade-out',
  },
  ATTR: {
    DIVINE_WRAPPED: 'data-divine-wrapped',
    MODE_SWITCHING: 'data-mode-switching',
    EARLY_FADE_TRIGGERED: 'data-early-fade-triggered',
    START: 'data-start',
    END: 'data-end',
  },
} as const;
