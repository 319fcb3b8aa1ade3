/** How many comments the playing work has, on the key that opens them. */
import { labelWithCount } from '../../kernel/text/counted-label';
import { wholeNumber } from '../../kernel/text/whole-number';
import { idOf, type WorkId } from '../../kernel/work';
import { onceSounding } from '../core/once-sounding';
import type { PageState } from '../full/page-state';
import { askComments } from './comments-api';

/** The answer takes a count that somebody has learnt. */
export function countComments({ core, els }: PageState): (id: WorkId, count: number) => void {
  /** Whose count the key shows. The phone's engine may still hold the work before. */
  let counted = '';

  function showCount(count: number): void {
    els.commentCount.hidden = count <= 0;
    els.commentCount.textContent = count > 99 ? '99+' : String(count);
    labelWithCount(els.btnComment, '评论', count);
    els.btnComment.classList.toggle('has-count', count > 0);
    window.LumoraNativeApp?.setNativeActionChrome({ commentCount: count });
  }

  async function askCount(id: string): Promise<void> {
    await onceSounding();
    if (id !== counted) return;
    const answer = await askComments(id).catch(() => null);
    if (answer?.success === true && id === counted) showCount(wholeNumber(answer.count));
  }

  // A work is told of again when its text or its address arrives.
  core.on('trackchange', track => {
    const id = idOf(track);
    if (id === counted) return;
    counted = id;
    showCount(0);
    if (id) void askCount(id);
  });

  return (id, count) => {
    if (String(id) === counted) showCount(count);
  };
}
