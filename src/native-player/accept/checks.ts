/** The checks that only record. Each follows a step of the screen and looks at what came of it. */
import type { WorkTrack } from '../../kernel/work';
import type { Report } from '../screen/screen-reads';
import type { ScreenState } from '../screen/screen-state';
import { backgroundChecks } from './backgrounds';
import { layoutChecks } from './chrome-layout';
import { fogBackgroundChecks } from './fog-background';
import { fogSceneChecks } from './fog-scene';
import { handOverChecks } from './hand-over';
import { lyricChecks } from './lyric-switches';
import { orientationChecks } from './orientation';
import { keyChecks } from './seek-and-actions';
import { sheetChecks } from './web-sheets';

/**
 * Taken from the factory's result, so a check added to any group appears here by itself.
 */
export type ScreenChecks = ReturnType<typeof createChecks>;

declare global {
  interface Window {
    LumoraNativePlayerAccept?: { create: typeof createChecks };
  }
}

/**
 * Only the fog scene checks are given emptyPush; the other groups get nothing but the screen's
 * state.
 */
export function createChecks(env: ScreenState, emptyPush: (report: Report, track: WorkTrack) => void) {
  // All groups end up in one flat object. Method names must therefore differ between them, as a
  // later group would silently replace an earlier one's method of the same name.
  return {
    ...backgroundChecks(env),
    ...fogBackgroundChecks(env),
    ...fogSceneChecks(env, emptyPush),
    ...handOverChecks(env),
    ...keyChecks(env),
    ...layoutChecks(env),
    ...lyricChecks(env),
    ...orientationChecks(env),
    ...sheetChecks(env),
  };
}
