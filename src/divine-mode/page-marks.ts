/** What the body says about the page. Holds no state, so the player's own list imports it too. */
declare global {
  interface Window {
    /** A hosting page's own answers, which go before ours. */
    computeIsLandscape?(): boolean;
    getUnifiedOrientation?(): { isLandscape?: boolean } | undefined;
    controlsVisible?: boolean;
  }
}

export const isDivine = () => document.body?.getAttribute('data-background-mode') === 'divine';

/** True for any one of the classes. */
export const bodyHas = (...names: string[]) => names.some(name => document.body.classList.contains(name));

export const isLocked = () => document.body.dataset['screenLocked'] === 'true';

/** The page is drawn turned while the phone stays upright. */
export const isTurned = () =>
  bodyHas('divine-screen-rotated') ||
  [document.documentElement, document.body, document.getElementById('panel-player')].some(element =>
    element?.classList.contains('lmr-native-fake-landscape'),
  );

export const isPortrait = () => innerWidth <= innerHeight;

export const isPortraitLong = () =>
  isPortrait() && bodyHas('portrait-long-mode') && !bodyHas('landscape-lyric-mode');

/** A turned phone with the controls in sight. */
export function isLandscapeNormal(): boolean {
  const { width, height } = visualViewport ?? { width: innerWidth, height: innerHeight };
  const wide =
    window.computeIsLandscape?.() ?? window.getUnifiedOrientation?.()?.isLandscape ?? width > height;
  return wide && (window.controlsVisible ?? !bodyHas('fullscreen-mode', 'fullscreen-lyric-mode'));
}

export const wantsStillness = () => matchMedia('(prefers-reduced-motion: reduce)').matches;
