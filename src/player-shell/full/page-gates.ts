/** Small questions about the page as it is now, and small writes. */
import { afterLayout } from '../../kernel/after-layout';
import { clamp } from '../../kernel/clamp';
import { probe } from '../../kernel/probe';
import { writeText } from '../../kernel/storage/storage';
import type { WorkId } from '../../kernel/work';
import type { PlayerCore } from '../core/player-core';
import type { LyricLayout } from './lyric-layout';
import type { PageState } from './page-state';

export interface Viewport {
  isLandscapeViewport(): boolean;
  /** The page is drawn turned while the phone stays upright. */
  isFakeLandscape(): boolean;
  isImmersiveMode(): boolean;
  readLyricModePref(): LyricLayout;
  writeLyricModePref(): void;
}

const LYRIC_LAYOUT = 'lyricMode';

export function createViewport(state: PageState): Viewport {
  return {
    isLandscapeViewport: watchTurns(),
    isFakeLandscape: () =>
      document.body.classList.contains('divine-screen-rotated') ||
      [document.body, state.panel].some(({ classList }) => classList.contains('lmr-native-fake-landscape')),
    isImmersiveMode: () => Boolean(state.modeRegistry.getMode()?.immersive),
    readLyricModePref() {
      try {
        return localStorage.getItem(LYRIC_LAYOUT) === 'long' ? 'long' : 'short';
      } catch {
        probe('player.lyric-pref', { reason: 'storage' });
        return 'short';
      }
    },
    writeLyricModePref: () => void writeText(LYRIC_LAYOUT, state.lyricMode),
  };
}

/** A keyboard makes the page lower than it is wide, but only a turn of the phone changes its width. */
function watchTurns(): () => boolean {
  // Asking the window for its size would lay the page out at once.
  const landscape = window.matchMedia('(orientation: landscape)');
  /** The greatest height at each width. */
  const heights = new Map<number, number>();
  const note = () => heights.set(innerWidth, Math.max(innerHeight, heights.get(innerWidth) ?? 0));
  void afterLayout(document.body).then(note);
  window.addEventListener('resize', note);
  return () => landscape.matches && (heights.get(innerWidth) ?? 0) <= innerWidth;
}

/** The work that the player holds; 0 for none. */
export const heldId = (core: PlayerCore): WorkId => core.getState().track?.id || 0;

/** How loud the work is beside the reader's own voice, 0 to 1. */
export function setPlayGain(core: PlayerCore, wanted: number): void {
  const gain = clamp(wanted, 0, 1);
  core.audio.volume = gain;
  void core._nativePlug()?.setGain?.({ gain });
}

/** The immersive modes' own manager, once it has loaded. */
export const divineManager = () => window.DivineModeManager?.getInstance();
