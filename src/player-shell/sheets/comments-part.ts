/** The page of comments over the player, or over a video whose work it is about. */
import { probe } from '../../kernel/probe';
import type { WorkId } from '../../kernel/work';
import { reportSheet } from '../full/open-probes';
import { heldId, setDim } from '../full/page-gates';
import type { PageParts, PageState } from '../full/page-state';
import { type CommentedWork, createCommentThread } from './comment-thread';
import { liftAboveKeyboard } from './composer-lift';

export interface CommentsPart {
  openComments(): void;
  openCommentsForWork(id: WorkId, title: string): void;
  /** Without giving the screen back to the phone's own player page. */
  hideCommentsNow(): void;
  hideCommentsUi(): void;
  closeComments(): void;
  updateCommentCount(count: number): void;
  loadComments(): Promise<void>;
}

const BACK_KEY = 'player-comments';

export function createCommentsPart(state: PageState, parts: PageParts): CommentsPart {
  const { core, els, onToast } = state;
  const page = els.commentOverlay;
  const home = page.parentElement!;
  const stack = () => window.LmrOverlayStack!;
  /** Whatever plays meanwhile, comments stay with the work that they were opened for. */
  let work: CommentedWork = { id: 0, title: '' };

  const thread = createCommentThread({
    list: els.commentList,
    work: () => work,
    onCount(count) {
      if (work.id === heldId(core)) updateCommentCount(count);
    },
    onToast,
    onNeedLogin: state.onNeedLogin,
  });
  liftAboveKeyboard(page, els.commentInputWrap);

  function show(on: boolean): void {
    page.hidden = !on;
    page.classList.toggle('is-open', on);
    page.setAttribute('aria-hidden', String(!on));
    setDim(els, on);
    window.LmrVideoPager?.syncSheets?.();
  }

  function open(about: CommentedWork): void {
    work = about;
    if (!work.id) {
      onToast('暂无作品');
      probe('work-comment.open', { via: 'click', reason: 'no-work', key: 'cmt-nowork' });
      return;
    }
    thread.clearReply();
    parts.share.hideShareNow();
    parts.study.hideStudyNow();
    parts.playlist.hidePlaylistNow();
    parts.follow.hideFollowRecNow();
    els.commentTitle.textContent = `${work.title || '作品'} · 评论`;
    show(true);
    stack().push(BACK_KEY, hideCommentsUi);
    void thread.load();
    void reportSheet('player.comments.open', page, 'comments');
  }

  function hideCommentsNow(): void {
    if (page.hidden) return;
    show(false);
    page.classList.remove('lmr-vp-comments');
    home.append(page);
    stack().detach(BACK_KEY);
  }

  function hideCommentsUi(): void {
    hideCommentsNow();
    window.LumoraNativeApp?.scheduleReleaseNativePlayerSheet?.();
  }

  function updateCommentCount(count: number): void {
    els.commentCount.hidden = count <= 0;
    els.commentCount.textContent = count > 99 ? '99+' : String(count);
    els.btnComment.classList.toggle('has-count', count > 0);
    window.LumoraNativeApp?.setNativeActionChrome?.({ commentCount: count });
  }

  return {
    openComments: () => open({ id: heldId(core), title: core.getState().track?.title ?? '' }),
    openCommentsForWork(id, title) {
      // The player itself is hidden below the videos.
      const videos = document.getElementById('lmr-video-pager');
      if (videos && !videos.hidden) {
        page.classList.add('lmr-vp-comments');
        videos.append(page);
      }
      open({ id, title });
    },
    hideCommentsNow,
    hideCommentsUi,
    closeComments() {
      if (stack().contains(BACK_KEY)) stack().closeTop(false);
      else hideCommentsUi();
    },
    updateCommentCount,
    loadComments: thread.load,
  };
}
