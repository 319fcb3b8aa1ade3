import { html, paint } from '../kernel/html';
import { probe } from '../kernel/probe';

declare global {
  interface Window {
    /** Ids of the moments that were deleted since the page opened: stored lists may still hold them. */
    LmrDeletedMomentIds?: Record<string, 1>;
    /** Remembers the moment and takes its cards off the page; gives their number. */
    LmrMarkMomentDeleted?: typeof markMomentDeleted;
  }
}

const CARDS = '.moment-item, .user-moment-item';
const LISTS = ['panel-moments', 'momentsList', 'moments-container', 'personal-home-container'];

const idOf = (card: HTMLElement) => card.dataset['momentId'] ?? card.getAttribute('data-momentId') ?? '';

function markMomentDeleted(momentId: unknown, quiet = false): number {
  const id = String(momentId ?? '');
  if (id) window.LmrDeletedMomentIds![id] = 1;
  const cards = LISTS.flatMap(list => [...(document.getElementById(list)?.querySelectorAll(CARDS) ?? [])]);
  const deleted = new Set(cards.filter(card => id && idOf(card as HTMLElement) === id));
  const lists = [...deleted].map(card => card.parentElement!);
  for (const card of deleted) card.remove();

  for (const list of lists) {
    if (!list.firstElementChild) paint(list, html`<div class="empty-state">暂无动态</div>`);
  }
  if (!quiet) {
    const reason = deleted.size ? 'page-remove' : 'page-miss';
    probe('moment.delete', { reason, id, n: deleted.size, key: `strip-${id}-${deleted.size}` });
  }
  return deleted.size;
}

export function installDeletedMoments(): void {
  window.LmrDeletedMomentIds ??= {};
  window.LmrMarkMomentDeleted = markMomentDeleted;
}
