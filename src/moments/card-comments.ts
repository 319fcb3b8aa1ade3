/** The few comments of a moment, opened in place under its card. */

import { isMember } from '../kernel/account';
import { html, paint } from '../kernel/html';
import { createLatest } from '../kernel/request/latest';
import { retryLine } from '../kernel/retry-line';
import { relativeTime } from '../kernel/text/relative-time';
import { deleteComment, tellerOf } from './moment-actions';
import { avatar, levelBadge, onAction, paintNote } from './moment-parts';
import { mayDelete, needMember } from './moment-rules';
import { type Moment, type MomentComment, readComments, reasonOf } from './moments-api';
import { sendComment } from './send-once';

export function createCardComments(
  section: HTMLElement,
  moment: Moment,
  place: 'list' | 'home',
  onAdded: (count: number) => void,
) {
  const tell = tellerOf(place);
  const latest = createLatest();
  let comments: MomentComment[] = [];

  const row = (comment: MomentComment, index: number) => html`
    <div class="comment-item">
      ${avatar(comment, 'comment-avatar')}
      <div class="comment-content">
        <div class="comment-username"><bdi>${comment.name}</bdi>${place === 'list' && levelBadge(comment)}</div>
        <div class="comment-text" dir="auto">${comment.content}</div>
        <div class="comment-time">${relativeTime(comment.time)}${
          mayDelete(comment.userId, moment.userId) &&
          html`<button class="comment-delete-btn" type="button" data-do="delete-comment" data-at="${index}">删除</button>`
        }</div>
      </div>
    </div>`;

  /** The field stands apart from the rows, so that what is typed outlasts a repaint. */
  function build(): void {
    const id = `${place === 'home' ? 'userCommentInput' : 'commentInput'}_${moment.id}`;
    const box = html`<div class="comment-input-box">
      <input id="${id}" class="comment-input lmr-input" type="text" placeholder="写评论..." aria-label="评论" autocomplete="off">
      <button class="comment-send-btn btn-ghost btn-sm" type="button" data-do="send">发送</button>
    </div>`;
    paint(section, html`<div><div class="empty-state">加载中...</div></div>${isMember() && box}`);
    onAction(section, {
      send,
      async 'delete-comment'({ dataset }) {
        const comment = comments[Number(dataset['at'])]!;
        if (!(await deleteComment(comment, moment.userId, place))) return;
        onAdded(-1 - comment.replyCount);
        await load();
      },
    });
  }

  async function load(): Promise<void> {
    const current = latest.begin();
    const list = section.firstElementChild!;
    const found = await readComments(moment.id).catch(() => null);
    if (!current()) return;
    if (!found) return list.replaceChildren(retryLine('加载评论失败', load));
    comments = found;
    if (found.length) paint(list, html`${found.map(row)}`);
    else paintNote(list, '暂无评论');
  }

  async function send(button: HTMLElement): Promise<void> {
    const field = section.querySelector('input')!;
    const content = field.value.trim();
    if (field.readOnly || !needMember(tell)) return;
    if (!content) return tell('请输入评论内容');
    field.readOnly = button.toggleAttribute('disabled', true);
    try {
      await sendComment({ moment_id: moment.id, content });
      field.value = '';
      onAdded(1);
      void load();
    } catch (error) {
      tell(reasonOf(error, '评论失败', '评论失败，请重试'));
    }
    field.readOnly = button.toggleAttribute('disabled', false);
  }

  return {
    toggle(): void {
      if (!section.firstElementChild) build();
      section.hidden = !section.hidden;
      if (!section.hidden) void load();
    },
  };
}
