/** All that comes late, by name: `late-sheets.ts` is where it is asked for. */
import * as openProbes from '../full/open-probes';
import { createModePicker } from '../mode/mode-picker';
import { createCommentsPage } from './comments-page';
import { createShareSheet } from './share-sheet';
import { createSleepMenu } from './sleep-menu';
import { createStudySheet } from './study-sheet';

const SHEETS = {
  ...openProbes,
  createCommentsPage,
  createModePicker,
  createShareSheet,
  createSleepMenu,
  createStudySheet,
};

export type PlayerSheets = typeof SHEETS;

export function installPlayerSheets(): void {
  window.LmrPlayerSheets = SHEETS;
}
