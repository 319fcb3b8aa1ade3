/** The screens that cover the page, known by the class that they put on the body. */

export interface CoveringScreen {
  /** Probes use this name. */
  name: string;
  classes: readonly string[];
  /** Drawn on the page's own background up to the top edge, so the status icons follow the theme. */
  onPaper?: true;
  /** A pull-down must not reload the page beneath it. Entries of the back stack block it anyway. */
  blocksPull?: true;
}

/** The uppermost first. */
const SCREENS: readonly CoveringScreen[] = [
  { name: 'player', classes: ['lmr-full-player-open'], blocksPull: true },
  { name: 'profile', classes: ['lmr-profile-overlay-open'], onPaper: true },
  { name: 'moment-composer', classes: ['lmr-moment-composer-max'], onPaper: true },
  { name: 'personal', classes: ['show-personal-home', 'show-moment-detail'], onPaper: true },
  {
    name: 'message',
    classes: [
      'lmr-message-open',
      'show-message-list',
      'show-message-detail',
      'show-comment-notifications',
      'show-like-notifications',
    ],
    onPaper: true,
    blocksPull: true,
  },
  { name: 'search', classes: ['lmr-search-open'], blocksPull: true },
  { name: 'library', classes: ['lmr-library-open'], blocksPull: true },
  { name: 'playlist', classes: ['lmr-playlist-open'], blocksPull: true },
  { name: 'square-more', classes: ['lmr-square-more-open'], blocksPull: true },
];

/** The uppermost open screen that has the trait. */
export function openScreenThat(trait: 'onPaper' | 'blocksPull'): CoveringScreen | undefined {
  const { classList } = document.body;
  return SCREENS.find(screen => screen[trait] && screen.classes.some(name => classList.contains(name)));
}

/** The body's classes under which a page other than the player hides the bars at the top and the bottom. */
export const BAR_HIDERS = [
  'lmr-search-open',
  'lmr-library-open',
  'lmr-playlist-open',
  'lmr-catalog-open',
  'lmr-square-more-open',
  'lmr-mini-queue-open',
  'lmr-profile-overlay-open',
  'lmr-message-open',
  'show-message-list',
  'show-moment-detail',
  'show-personal-home',
];
