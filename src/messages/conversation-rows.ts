/*
 * Brings the conversation buttons in a host in line with a list of rows. Each row becomes markup,
 * whose text is compared with what its element was last painted with: the same text leaves the
 * element alone, another is worked into it, and a row without an element gets a new one. The
 * elements are then placed in the order of the rows. After false the caller has to call again with
 * the same host, where the rows drawn so far count as old.
 */
import { html, type Markup, toElement } from '../kernel/html';
import { placeChildren } from '../kernel/renew-children';
import { renewElement } from '../kernel/renew-element';
import { dashedDate, relativeTime } from '../kernel/text/relative-time';
import { shorten } from '../kernel/text/shorten';
import type { ConversationRow } from './records';

const PREVIEW_LENGTH = 10;
/** More than a screen holds. */
const MOST_NEW = 60;

/** What each row was painted with. */
const painted = new WeakMap<HTMLElement, string>();

/**
 * A conversation that stays keeps its element, and with it the focus and the finger that rests there.
 * Of hundreds of new ones only the first are drawn: false asks for another call.
 */
export function renewConversations(
  host: HTMLElement,
  rows: readonly ConversationRow[],
  sourceOf: (avatar: string) => string,
): boolean {
  // Ids in a dataset are strings, so each lookup turns the row's number into one first.
  const old = new Map(
    [...host.querySelectorAll<HTMLElement>('.message-item')].map(row => [row.dataset['conversationId'], row]),
  );
  let room = MOST_NEW;
  // Only a row without an element takes up room. Of 300 new rows the first call draws 60, and the
  // second keeps these and adds 60.
  const drawn = rows.filter(row => old.has(String(row.conversation_id)) || room-- > 0);
  const next = drawn.map(row => {
    const markup = markupOf(row, sourceOf(row.avatar));
    const element = old.get(String(row.conversation_id));
    if (element && painted.get(element) === markup.text) return element;
    const fresh = toElement(markup);
    if (element) renewElement(element, fresh);
    const shown = element ?? fresh;
    // Noted for the element that stays, not for the fresh one, or the next call would find no
    // match and renew it again.
    painted.set(shown, markup.text);
    return shown;
  });
  placeChildren(host, next);
  return next.length === rows.length;
}

function markupOf(row: ConversationRow, avatarSource: string): Markup {
  const { self_unread_count: own, other_unread: peer } = row;
  return html`
    <button class="message-item${peer > 0 && ' unread-messages'}" type="button" data-conversation-id="${row.conversation_id}" data-user-id="${row.user_id}">
      <span class="user-avatar"><img class="lmr-picture" loading="lazy" src="${avatarSource}" alt=""></span>
      <span class="message-content">
        <span class="user-name">
          <bdi class="lmr-cut">${row.username || '用户'}</bdi>
          ${peer > 0 && html`<span class="other-unread-badge">对方未读${peer}条</span>`}
          ${own > 0 && html`<span class="self-unread-badge">${own}</span>`}
        </span>
        <span class="message-preview lmr-cut"><bdi>${shorten(row.last_message, PREVIEW_LENGTH)}</bdi></span>
      </span>
      <span class="message-time">${relativeTime(row.updated_at, dashedDate)}</span>
    </button>`;
}
