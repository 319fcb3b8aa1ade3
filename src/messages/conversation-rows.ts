import { html, toElement } from '../kernel/html';
import { dashedDate, relativeTime } from '../kernel/text/relative-time';
import { shorten } from '../kernel/text/shorten';
import type { ConversationRow } from './records';

const PREVIEW_LENGTH = 10;

export function conversationElement(row: ConversationRow, avatarSource: string): HTMLElement {
  const { self_unread_count: own, other_unread: peer } = row;
  return toElement(html`
    <button class="message-item${peer > 0 && ' unread-messages'}" type="button" data-conversation-id="${row.conversation_id}" data-user-id="${row.user_id}">
      <span class="user-avatar"><img src="${avatarSource}" alt=""></span>
      <span class="message-content">
        <span class="user-name">
          <bdi class="lmr-cut">${row.username || '用户'}</bdi>
          ${peer > 0 && html`<span class="other-unread-badge">对方未读${peer}条</span>`}
          ${own > 0 && html`<span class="self-unread-badge">${own}</span>`}
        </span>
        <span class="message-preview lmr-cut"><bdi>${shorten(row.last_message, PREVIEW_LENGTH)}</bdi></span>
      </span>
      <span class="message-time">${relativeTime(row.updated_at, dashedDate)}</span>
    </button>`);
}
