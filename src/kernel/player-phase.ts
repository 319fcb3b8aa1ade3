/**
 * Whether the player is open. The app's own page and the phone's screen over it are each in one of these phases:
 * a page may be rising in place of a screen that was refused. All scripts ask here, so they lie on `window`.
 */
export type PlayerPhase =
  | 'closed'
  | 'rising'
  | 'open'
  /** The page stays until the user has decided about a recording. */
  | 'asking'
  /** The screen slides away, and the page waits for its end. */
  | 'leaving'
  /** The screen has left the drawing to the page. */
  | 'refused';

interface PlayerPhases {
  /** Written by `player-shell/full/open-close.ts`. */
  page: PlayerPhase;
  /** Written by `native-player/screen/screen-state.ts`. */
  screen: PlayerPhase;
}

declare global {
  interface Window {
    __lmrPlayerPhases?: PlayerPhases;
  }
}

export const playerPhases = (): PlayerPhases =>
  (window.__lmrPlayerPhases ??= { page: 'closed', screen: 'closed' });

export const isPageOpen = (): boolean => playerPhases().page !== 'closed';
/** Open or opening. */
export const isScreenOpen = (): boolean => ['rising', 'open'].includes(playerPhases().screen);
/** The screen has answered: it shows. */
export const isScreenReady = (): boolean => playerPhases().screen === 'open';
