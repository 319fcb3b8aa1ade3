/** The page of comments over the player, or over a video whose work it is about. */

import { liftAboveKeyboard } from '../../kernel/composer-lift';
import { probe } from '../../kernel/probe';
import { runChecks } from '../../kernel/self-check';
import { wholeNumber } from '../../kernel/text/whole-number';
import type { WorkId } from '../../kernel/work';
import type { PageState } from '../full/page-state';
import { createCommentThread } from './comment-thread';
import { createPageSheet } from './page-sheet';
import { COMMENT_CHECKS } from './sheet-checks';
import type { CommentsPart, WorkSheet } from './sheet-keys';

/**
 * The work shown here may differ from the one playing, so `onCount` is always given the id along
 * with the count and leaves the choice to its receiver.
 */
export function createCommentsPage(
  state: PageState,
  onCount: (id: WorkId, count: number) => void,
): Pick<CommentsPart, 'openForWork' | 'load'> & WorkSheet {
  const { els, onToast, onNeedLogin } = state;
  const page = els.commentOverlay;
  // Remembered at creation, while the page is still in its first place; `onShow` needs it to bring
  // the page back from the videos.
  const home = page.parentElement!;
  const thread = createCommentThread({
    list: els.commentList,
    onCount,
    onToast,
    onNeedLogin,
  });
  const lift = liftAboveKeyboard(page, els.commentInputWrap);

  function onShow(on: boolean): void {
    page.classList.toggle('is-open', on);
    // The class doubles as the mark that the page has been moved. Without taking it back on
    // closing, the next opening from the player would appear among the videos.
    if (!on && page.classList.contains('lmr-vp-comments')) {
      page.classList.remove('lmr-vp-comments');
      home.append(page);
    }
    lift('open');
    window.LmrVideoPager?.syncSheets();
  }
  const sheet = createPageSheet(state, { name: 'comments', kind: 'page', element: page, onShow });

  function open(id: WorkId, title = ''): void {
    // Both 0 and an empty id mean that there is no work; nothing is opened and the thread stays
    // with its former one.
    if (!id) {
      onToast('暂无作品');
      probe('work-comment.open', { via: 'click', reason: 'no-work', key: 'cmt-nowork' });
      return;
    }
    // An empty title gives '作品 · 评论'.
    els.commentTitle.textContent = `${title || '作品'} · 评论`;
    sheet.open();
    void runChecks(COMMENT_CHECKS, page, () => !page.hidden);
    thread.turnTo({ id, title });
  }

  return {
    // A missing work becomes id 0 and ends in the toast above.
    open: work => open(work?.id || 0, work?.title),
    openForWork(given, title) {
      const id = wholeNumber(given);
      // The player itself is hidden below the videos.
      const videos = document.getElementById('lmr-video-pager');
      if (id && videos && !videos.hidden) {
        page.classList.add('lmr-vp-comments');
        // `append` moves the element and makes no copy, so its listeners and the draft in its
        // field come along. It happens before `open`, so the page is already in its place when it
        // shows.
        videos.append(page);
      }
      open(id, title);
    },
    load: thread.load,
  };
}
