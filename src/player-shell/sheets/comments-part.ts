/** The page of comments over the player, or over a video whose work it is about. */

import { liftAboveKeyboard } from '../../kernel/composer-lift';
import { probe } from '../../kernel/probe';
import { runChecks } from '../../kernel/self-check';
import { labelWithCount } from '../../kernel/text/counted-label';
import { wholeNumber } from '../../kernel/text/whole-number';
import { idOf, type WorkId } from '../../kernel/work';
import { onceSounding } from '../core/once-sounding';
import { heldId } from '../full/page-gates';
import type { PageState } from '../full/page-state';
import { askComments, createCommentThread } from './comment-thread';
import { createPageSheet, type PageSheet } from './page-sheet';
import { COMMENT_CHECKS } from './sheet-checks';

export interface CommentsPart extends PageSheet {
  openForWork(id: WorkId, title: string): void;
  load(): Promise<void>;
}

/**
 * Joins two things that may concern different works: the page, which stays with the work it was
 * opened for, and the count on the key, which follows the playing track through `counted`.
 */
export function createCommentsPart(state: PageState): CommentsPart {
  const { core, els, onToast, onNeedLogin } = state;
  const page = els.commentOverlay;
  const home = page.parentElement!;
  /** Whose count the key shows. The phone's engine may still hold the work before. */
  let counted = '';

  const thread = createCommentThread({
    list: els.commentList,
    onCount(id, count) {
      // If work 7 plays while the comments of a video's work 8 are open, the count of 8 is dropped
      // here and the key keeps that of 7.
      if (String(id) === counted) showCount(count);
    },
    onToast,
    onNeedLogin,
  });
  const lift = liftAboveKeyboard(page, els.commentInputWrap);

  function onShow(on: boolean): void {
    page.classList.toggle('is-open', on);
    if (!on && page.classList.contains('lmr-vp-comments')) {
      // Undoes what `openForWork` did, and only on closing. A page opened from the player lacks
      // the class and is left where it is.
      page.classList.remove('lmr-vp-comments');
      home.append(page);
    }
    lift('open');
    window.LmrVideoPager?.syncSheets();
  }
  const sheet = createPageSheet(state, { name: 'comments', kind: 'page', element: page, onShow });

  // The thread is turned on every opening, so even the same work has its comments read again.
  function open(id: WorkId, title = ''): void {
    if (!id) {
      onToast('暂无作品');
      probe('work-comment.open', { via: 'click', reason: 'no-work', key: 'cmt-nowork' });
      return;
    }
    els.commentTitle.textContent = `${title || '作品'} · 评论`;
    sheet.open();
    void runChecks(COMMENT_CHECKS, page, () => !page.hidden);
    thread.turnTo({ id, title });
  }

  function showCount(count: number): void {
    // The badge is hidden at 0, shows 99 as '99' and 100 as '99+'. The key's label and the native
    // app are given the full number.
    els.commentCount.hidden = count <= 0;
    els.commentCount.textContent = count > 99 ? '99+' : String(count);
    labelWithCount(els.btnComment, '评论', count);
    els.btnComment.classList.toggle('has-count', count > 0);
    window.LumoraNativeApp?.setNativeActionChrome({ commentCount: count });
  }

  async function askCount(id: string): Promise<void> {
    await onceSounding();
    // The track may change during either wait, so `id` is checked after both: here to spare a
    // needless request, and below to keep a late answer off another work's key.
    if (id !== counted) return;
    // A failure is swallowed on purpose of display: the key simply stays at the 0 that was set
    // when the track changed.
    const answer = await askComments(id).catch(() => null);
    if (answer?.success === true && id === counted) showCount(wholeNumber(answer.count));
  }

  // A work is told of again when its text or its address arrives.
  core.on('trackchange', track => {
    const id = idOf(track);
    if (id === counted) return;
    // Set before `askCount` starts, which compares its id with this one. The reset to 0 keeps the
    // former work's number from standing there until the new answer comes.
    counted = id;
    showCount(0);
    if (id) void askCount(id);
  });

  return {
    ...sheet,
    // Must come after the spread, because it replaces the sheet's own `open`, which would show the
    // page without choosing a work or loading its comments.
    open: () => open(heldId(core), core.getState().track?.title),
    openForWork(given, title) {
      const id = wholeNumber(given);
      // The player itself is hidden below the videos.
      const videos = document.getElementById('lmr-video-pager');
      // With no pager, or a hidden one, the page opens in its usual place over the player.
      if (id && videos && !videos.hidden) {
        page.classList.add('lmr-vp-comments');
        videos.append(page);
      }
      open(id, title);
    },
    load: thread.load,
  };
}
