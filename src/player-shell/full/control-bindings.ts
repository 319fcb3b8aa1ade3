/** The page's other keys, the choices in its sheets, and the count of comments. */
import { probe } from '../../kernel/probe';
import type { WorkId } from '../../kernel/work';
import { onceSounding } from '../core/once-sounding';
import type { PlayerCore } from '../core/player-core';
import type { CommentsPart } from '../sheets/comments-part';
import { heldId } from './page-gates';
import type { PageParts, PageState } from './page-state';

type Choice = 'read' | 'aloud' | 'extras' | 'doc' | 'audio' | 'share-audio';

const SEARCH_PAUSE_MS = 120;
/** These go on in a sheet of their own; after the others the phone's player page takes the screen back. */
const LEADS_ON = ['doc', 'extras', 'read', 'aloud'];

const onTap = (element: HTMLElement, run: () => void) => element.addEventListener('click', run);

/** Hears which choice of a sheet was tapped. */
function onChoice(sheet: HTMLElement, pick: (act: string) => void): void {
  sheet.addEventListener('click', ({ target }) => {
    const act = (target as Element).closest<HTMLElement>('[data-act]')?.dataset['act'];
    if (act) pick(act);
  });
}

export function bindControls(state: PageState, parts: PageParts): void {
  const { core, els } = state;
  const { comments, follow, playKey, playlist, share, study } = parts;

  onTap(els.btnPrevLyric, () => playKey.seekLyric(-1));
  onTap(els.btnNextLyric, () => playKey.seekLyric(1));
  els.miniPlay.addEventListener('click', event => {
    event.stopPropagation();
    core.toggle();
  });
  onTap(els.btnOpenPlaylist, playlist.openPlaylist);
  onTap(els.btnComment, comments.openComments);
  onTap(els.commentClose, comments.closeComments);
  onTap(els.btnShare, share.openShare);
  onTap(els.btnStudy, study.openStudy);
  onTap(els.btnMyRead, follow.toggleMyRead);
  onTap(els.dim, () => {
    share.closeShare();
    study.closeStudy();
    follow.closeFollowRec();
    comments.closeComments();
    playlist.closePlaylist();
  });

  onChoice(els.shareSheet, act => (act === 'cancel' ? share.closeShare() : share.pickShare(act)));
  onChoice(els.studySheet, act => (act === 'cancel' ? study.closeStudy() : pickStudy(act as Choice)));
  onChoice(els.followRecSheet, act =>
    act === 'cancel' ? follow.closeFollowRec() : follow.pickFollowRec(act),
  );
  onChoice(els.followSaveSheet, act =>
    act === 'cancel' ? follow.hideFollowSaveUi() : follow.pickFollowSave(act),
  );

  function pickStudy(act: Choice): void {
    if (window.LmrOverlayStack!.contains('player-study')) window.LmrOverlayStack!.discard('player-study');
    study.hideStudyNow();
    const leadsOn = LEADS_ON.includes(act);
    if (!leadsOn) window.LumoraNativeApp?.scheduleReleaseNativePlayerSheet?.();
    probe('player.study.pick', { reason: act, gate: act, via: 'click', sheetRel: leadsOn ? 0 : 1, key: act });
    const choices: Record<Choice, () => void> = {
      doc: study.openDocExport,
      extras: study.openStudyExtras,
      read: follow.askFollowReadRec,
      aloud: readAloud,
      audio: () => study.runPlayerAudioExport('save'),
      'share-audio': () => study.runPlayerAudioExport('wechat'),
    };
    choices[act]();
  }

  function readAloud(): void {
    if (state.readAloudOn) return follow.leaveReadAloudMode();
    if (!parts.content.hasFollowTimed()) return state.onToast('需要字幕才能使用朗读');
    window.LumoraNativeApp?.scheduleReleaseNativePlayerSheet?.(true);
    follow.beginFollowOrAloud(true);
  }

  bindSearch(state, parts);
  let counted: WorkId = 0;
  // A work is told of again when its text or its address arrives.
  core.on('trackchange', () => {
    const id = heldId(core);
    if (id !== counted) void countComments(core, comments, id);
    counted = id;
  });
}

function bindSearch({ els }: PageState, { search }: PageParts): void {
  let waiting = 0;
  els.searchTrigger.addEventListener('click', event => {
    event.preventDefault();
    search.openSearch();
  });
  onTap(els.searchCancel, search.closeSearch);
  els.searchInput.addEventListener('input', () => {
    clearTimeout(waiting);
    waiting = window.setTimeout(() => search.runPlayerSearch(els.searchInput.value), SEARCH_PAUSE_MS);
  });
}

async function countComments(core: PlayerCore, comments: CommentsPart, id: WorkId): Promise<void> {
  if (!id) return;
  await onceSounding();
  if (heldId(core) !== id) return;
  const path = `api/library/comments.php?id=${encodeURIComponent(id)}`;
  const answer = await window
    .LumoraNativeApp!.fetchJson<{ success?: boolean; count?: number }>(path)
    .catch(() => null);
  if (answer?.success && heldId(core) === id) comments.updateCommentCount(answer.count ?? 0);
}
