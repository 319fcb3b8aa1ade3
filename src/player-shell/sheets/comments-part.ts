/** The comments on a work, as far as the player's page asks for them. */
import { probe } from '../../kernel/probe';
import type { WorkId } from '../../kernel/work';
import type { PageState } from '../full/page-state';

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

/** This app can't show comments yet, only how many there are. */
export function createCommentsPart({ els, onToast }: PageState): CommentsPart {
  function refuse(): void {
    onToast('评论暂不可用');
    probe('work-comment.open', { via: 'click', reason: 'no-api', key: 'cmt-no-api' });
  }
  const nothing = () => {};
  return {
    openComments: refuse,
    openCommentsForWork: refuse,
    hideCommentsNow: nothing,
    hideCommentsUi: nothing,
    closeComments: nothing,
    updateCommentCount(count) {
      els.commentCount.hidden = count <= 0;
      els.commentCount.textContent = count > 99 ? '99+' : String(count);
      els.btnComment.classList.toggle('has-count', count > 0);
      window.LumoraNativeApp?.setNativeActionChrome?.({ commentCount: count });
    },
    loadComments: async () => {},
  };
}
