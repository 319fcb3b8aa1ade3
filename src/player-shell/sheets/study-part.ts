/** The study sheet, as far as the player's page asks for it. */
import type { PageState } from '../full/page-state';

export interface StudyPart {
  canStudy(): boolean;
  /** Which choices the work allows. */
  syncStudySheetButtons(timed: boolean): void;
  /** The book key shows to whoever may study. */
  syncStudyFab(): void;
  openStudy(): void;
  /** Without giving the screen back to the phone's own player page. */
  hideStudyNow(): void;
  hideStudyUi(): void;
  closeStudy(): void;
  openDocExport(): void;
  openStudyExtras(): void;
  runPlayerAudioExport(mode: 'save' | 'wechat'): void;
}

/** This app has no study sheet yet: its key stays hidden. */
export function createStudyPart({ onToast }: PageState): StudyPart {
  const refuse = () => onToast('请更新 App');
  const nothing = () => {};
  return {
    canStudy: () => false,
    syncStudySheetButtons: nothing,
    syncStudyFab: nothing,
    openStudy: refuse,
    hideStudyNow: nothing,
    hideStudyUi: nothing,
    closeStudy: nothing,
    openDocExport: refuse,
    openStudyExtras: refuse,
    runPlayerAudioExport: () => onToast('当前不能下载音频'),
  };
}
