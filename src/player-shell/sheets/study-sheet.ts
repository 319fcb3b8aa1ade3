/** The study sheet: what helps to learn the work that plays. It is for members. */

import { isMember } from '../../kernel/account';
import { loadScript } from '../../kernel/load-script';
import { isNativeApp } from '../../kernel/native-bridge';
import { flag, probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { runChecks } from '../../kernel/self-check';
import type { WorkTrack } from '../../kernel/work';
import type { PageParts, PageState } from '../full/page-state';
import { exportAudio } from './audio-export';
import type { PageSheet } from './over-player';
import { createPageSheet, onChoice } from './page-sheet';
import { STUDY_CHECKS } from './sheet-checks';
import { createStudyExtras } from './study-extras';

declare global {
  interface Window {
    /** There once somebody has asked for it. */
    LmrPlayerDocExport?: { open(track: WorkTrack): void };
  }
}

export interface StudySheet extends Pick<PageSheet, 'open'> {
  /** Shows the choices that the work and the app allow. */
  allow(timed: boolean): void;
}

type Choice = 'read' | 'aloud' | 'extras' | 'doc' | 'audio' | 'share-audio';

/** These go on in a sheet of their own. */
const LEADS_ON = ['extras', 'doc', 'read', 'aloud'];

/**
 * Ties the sheet's buttons to what they start. open() turns guests away, remembers the work and
 * shows the sheet; a tap reaches pick(), which runs the entry of `choices` under the button's act;
 * allow() hides the acts that don't fit the work or the app.
 */
export function createStudySheet(state: PageState, parts: PageParts): StudySheet {
  const { core, els, onToast } = state;
  const sheet = createPageSheet(state, { name: 'study', element: els.studySheet });
  const extras = createStudyExtras(state);
  const documentWish = createLatest();
  // Taken from the player when the sheet opens. The extras, document and audio choices use this
  // copy, so they keep to the work the sheet was opened for even if the player has gone on.
  let work: WorkTrack | null = null;

  const choices: Record<Choice, () => void> = {
    extras: () => extras.open(work),
    doc: () => void openDocument(),
    audio: () => void exportAudio(state, work, 'save'),
    'share-audio': () => void exportAudio(state, work, 'wechat'),
    read: () => parts.follow.readAlong(),
    aloud() {
      // Checked here as well, although allow() hides the button for a work without timed lines:
      // the act may still come while the button is not up to date.
      if (!parts.content.hasFollowTimed()) {
        probe('follow-read.enter', { reason: 'aloud-no-srt', src: 'study', key: 'aloud-no-srt' });
        return onToast('需要字幕才能使用朗读');
      }
      parts.follow.readAloud();
    },
  };

  /** Few print a text, so what that takes isn't part of the page. */
  const loadDocuments = () => loadScript(`${window.LMR_CONTENT_CONFIG!.contentScriptBase}player-document.js`);

  async function openDocument(): Promise<void> {
    // A copy for this call, because `work` may be set anew while the script loads.
    const track = work;
    if (!track?.id) {
      onToast('请先播放作品');
      return probe('player-doc.open', { reason: 'no-track', key: 'doc-open' });
    }
    const current = documentWish.begin();
    // The notice is for those who have to wait. If the script came while they were choosing, the
    // document opens without it.
    if (!window.LmrPlayerDocExport) onToast('正在准备文档…');
    try {
      await loadDocuments();
    } catch {
      // A failure that belongs to an earlier wish is dropped silently, as a later one speaks for
      // itself.
      if (!current()) return;
      onToast('生成组件未就绪');
      return probe('player-doc.pdf', { reason: 'no-lib', key: 'doc-pdf' });
    }
    // The user may have gone on to something else.
    if (current() && state.isOpen && !window.LmrLayers!.coversPlayer())
      window.LmrPlayerDocExport!.open(track);
  }

  function reportOpen(timed: boolean): void {
    const opened = { via: 'click', gate: 'study', vis: 1, sheetKind: 'study', key: 'study-click' };
    probe('player.study.open', { reason: 'click', ...opened });
    const offered = {
      extras: 1,
      read: flag(timed),
      aloud: flag(timed),
      doc: 1,
      audio: 1,
      share: flag(isNativeApp()),
    };
    probe('study.gate', { reason: 'ok', logged: 1, ...offered, key: 'gate' });
  }

  function pick(act: string): void {
    sheet.settle();
    // The log gets sheetRel 0 for the four acts that lead to a sheet of their own and 1 for the
    // two audio exports.
    const leadsOn = LEADS_ON.includes(act);
    probe('player.study.pick', {
      reason: act,
      gate: act,
      via: 'click',
      sheetRel: Number(!leadsOn),
      key: act,
    });
    choices[act as Choice]();
  }
  onChoice(els.studySheet, { ...sheet, pick });

  return {
    open() {
      // Guests are stopped before the script is fetched and before `work` changes; both the
      // refusal and its gate are logged.
      if (!isMember()) {
        onToast('请先登录会员账号');
        const gate = { gate: 'study-sheet', branch: 'study-sheet', key: 'deny-study-sheet', level: 'guest' };
        const allowed = { member: 0, doc: 0, audio: 0, timed: Number(parts.content.hasFollowTimed()) };
        probe('access.deny', { reason: 'denied', ...gate, ...allowed });
        probe('study.gate', { reason: 'login', logged: 0, key: 'gate' });
        return;
      }
      // It arrives while the user chooses. Who needs it in vain is told then.
      loadDocuments().catch(() => {});
      parts.content.syncLyricToolbar();
      parts.follow.prepare();
      // Set before the sheet opens, so that no choice can be made with the work of the last visit.
      work = core.track;
      sheet.open();
      const timed = parts.content.hasFollowTimed();
      reportOpen(timed);
      void runChecks(STUDY_CHECKS, { els, timed }, () => !els.studySheet.hidden);
    },
    allow(timed) {
      // The record type demands an entry for every choice. Each one also needs a button with the
      // same data-act in the markup, as a missing one would throw here.
      const allowed: Record<Choice, boolean> = {
        read: timed,
        aloud: timed,
        extras: true,
        doc: true,
        audio: true,
        'share-audio': isNativeApp(),
      };
      for (const [act, isAllowed] of Object.entries(allowed)) {
        els.studySheet.querySelector<HTMLElement>(`[data-act="${act}"]`)!.hidden = !isAllowed;
      }
    },
  };
}
