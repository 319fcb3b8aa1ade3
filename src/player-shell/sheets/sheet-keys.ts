/** What the player's page knows of its sheets before one is open. */
import { isMember } from '../../kernel/account';
import { onAccountChange } from '../../kernel/page-events';
import type { WorkId, WorkTrack } from '../../kernel/work';
import type { PageParts, PageState } from '../full/page-state';
import { countComments } from './comment-count';
import { type LateSheet, lateSheet } from './late-sheets';
import { closersOf, type PageSheet } from './over-player';

export interface CommentsPart extends PageSheet {
  openForWork(id: WorkId, title: string): void;
  load(): Promise<void>;
}

export interface StudyPart extends PageSheet {
  /** Which choices the work and the app allow. */
  syncStudySheetButtons(timed: boolean): void;
  /** The book key shows to members. */
  syncStudyFab(): void;
}

/** It stays with the work for which its key was pressed, whatever plays since. */
export interface WorkSheet {
  open(work: WorkTrack | null): void;
}

/**
 * The track is read when the key is pressed, outside `use`. Read inside, it would be whatever
 * plays once the script has come.
 */
function opener({ core }: PageState, sheet: LateSheet<WorkSheet>) {
  return () => {
    const { track } = core;
    sheet.use(({ open }) => open(track));
  };
}

/**
 * The counter is made at once, with the page's part; `onCount` is handed on when the comments page
 * itself is made.
 */
export function createCommentsPart(state: PageState): CommentsPart {
  const onCount = countComments(state);
  const page = lateSheet(sheets => sheets.createCommentsPage(state, onCount));
  return {
    ...closersOf('comments'),
    open: opener(state, page),
    openForWork: (id, title) => page.use(({ openForWork }) => openForWork(id, title)),
    // Doesn't make the page or fetch the script: as long as nobody has opened the comments there
    // is nothing to load, and the promise just resolves.
    load: async () => page.made()?.load(),
  };
}

export function createSharePart(state: PageState): PageSheet {
  const sheet = lateSheet(sheets => sheets.createShareSheet(state));
  // The closers work by the layer's name alone, so hiding and closing don't need the script.
  return { ...closersOf('share'), open: opener(state, sheet) };
}

export function createStudyPart(state: PageState, parts: PageParts): StudyPart {
  const sheet = lateSheet(sheets => sheets.createStudySheet(state, parts));

  // The page's own key and the app's follow the same answer, so they have to change together.
  // Outside the app the second step falls away.
  function syncStudyFab(): void {
    state.els.btnStudy.hidden = !isMember();
    window.LumoraNativeApp?.setNativeActionChrome({ study: isMember() });
  }
  onAccountChange(syncStudyFab);

  return {
    ...closersOf('study'),
    // Not through `opener`: this sheet is opened without being handed a work.
    open: () => sheet.use(({ open }) => open()),
    syncStudyFab,
    // Before the sheet is made the call is dropped, not kept for later.
    syncStudySheetButtons: timed => sheet.made()?.allow(timed),
  };
}
