import { requestJson } from '../kernel/request';
import { wholeNumber } from '../kernel/whole-number';

export function updateUnreadBadge(value: unknown): void {
  const badge = document.getElementById('message-badge');
  if (!badge) return;
  const count = Math.max(wholeNumber(value), 0);
  badge.textContent = count > 99 ? '99+' : String(count);
  badge.hidden = count === 0;
}

/** A failed poll leaves what the badge shows. */
export async function pollUnread(): Promise<void> {
  if (!window.UserHeader?.isLoggedIn()) return updateUnreadBadge(0);
  const url = window.LmrNativeConfig!.absApi('api/get-unread-messages.php');
  const answer = await requestJson<{ unread_count?: number; total_unread?: number }>(url).catch(() => null);
  if (answer && window.UserHeader.isLoggedIn())
    updateUnreadBadge(answer.unread_count || answer.total_unread || 0);
}
