/** All that comes late, by name: `late-sheets.ts` is where it is asked for. */
import { emitPageEvent } from '../../kernel/page-events';
import * as openProbes from '../full/open-probes';
import * as lyricChecks from '../lyrics-panel/lyric-checks';
import { createPlaylistSheet } from '../mini/playlist-sheet';
import { createModePicker } from '../mode/mode-picker';
import { createCommentsPage } from './comments-page';
import { createShareSheet } from './share-sheet';
import { createSleepMenu } from './sleep-menu';
import { createStudySheet } from './study-sheet';

/**
 * The two modules are spread in beside the makers, so a probe or check with the same name as a
 * later entry would be replaced by it.
 */
const SHEETS = {
  ...openProbes,
  ...lyricChecks,
  createCommentsPage,
  createModePicker,
  createPlaylistSheet,
  createShareSheet,
  createSleepMenu,
  createStudySheet,
};

export type PlayerSheets = typeof SHEETS;

export function installPlayerSheets(): void {
  // The global has to be set before the event goes out: those waiting in `onceSheets` read it as
  // soon as they hear the event.
  window.LmrPlayerSheets = SHEETS;
  emitPageEvent('lmr-player-sheets');
}
