/*
 * Keeps the unread badge in the header up to date. A poll asks the server and hands the count to
 * the function that paints the badge, which other code may also call with a number of its own.
 */
import { isMember } from '../kernel/account';
import { createLatest } from '../kernel/request/latest';
import { requestJson, type ServerAnswer } from '../kernel/request/request';
import { labelWithCount } from '../kernel/text/counted-label';
import { wholeNumber } from '../kernel/text/whole-number';

interface UnreadAnswer extends ServerAnswer {
  unread_count?: unknown;
  total_unread?: unknown;
}

const PULSE_MS = 300;

const latest = createLatest();

export function updateUnreadBadge(value: unknown): void {
  const badge = document.getElementById('message-badge');
  if (!badge) return;
  const count = Math.max(wholeNumber(value), 0);
  const text = count > 99 ? '99+' : String(count);
  // The pulse marks a change that can be seen: going from 120 to 130 leaves "99+" as it is and
  // stays still.
  if (count && text !== badge.textContent) {
    badge.classList.add('badge-animation');
    setTimeout(() => badge.classList.remove('badge-animation'), PULSE_MS);
  }
  badge.textContent = text;
  badge.hidden = count === 0;
  labelWithCount(document.getElementById('message-bubble'), '消息', count);
}

/** A failed poll leaves what the badge shows. */
export async function pollUnread(): Promise<void> {
  // Taken before the member check, so that a guest's poll also outdates a request still under way,
  // whose count would otherwise replace the 0.
  const isLatest = latest.begin();
  if (!isMember()) return updateUnreadBadge(0);
  const url = window.LmrNativeConfig!.absApi('api/get-unread-messages.php');
  const answer = await requestJson<UnreadAnswer | null>(url).catch(() => null);
  if (!answer || answer.success === false || !isLatest()) return;
  const { unread_count, total_unread } = answer;
  // A count of 0 gives way to the total: 0 beside a total of 4 shows 4.
  updateUnreadBadge(wholeNumber(unread_count) || total_unread);
}
