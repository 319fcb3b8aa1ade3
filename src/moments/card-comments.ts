/** The few comments of a moment, opened in place under its card. */

import { isMember } from '../kernel/account';
import { keepDraft } from '../kernel/drafts';
import { html, paint, toElement } from '../kernel/html';
import { renewChildren } from '../kernel/renew-children';
import { createLatest } from '../kernel/request/latest';
import { relativeTime } from '../kernel/text/relative-time';
import { holdStill } from './hold-still';
import { deleteComment, tellerOf } from './moment-actions';
import { avatar, levelBadge, onAction, paintFailure, paintNote } from './moment-parts';
import { mayDelete, needMember } from './moment-rules';
import { isGone, type Moment, type MomentComment, readComments, reasonOf } from './moments-api';
import { sendComment } from './publish-once';

/**
 * Builds the section on the first `toggle` and loads the comments each time it opens. Sending and
 * deleting leave the rows as they are and report the change in number through `onAdded`; the rows
 * change when `load` runs again, for instance through `renew`. `latest` lets just the newest load
 * paint, and `comments` holds what that load found, for the delete buttons to look up.
 */
export function createCardComments(
  section: HTMLElement,
  moment: Moment,
  place: 'list' | 'home',
  onAdded: (count: number) => void,
) {
  const tell = tellerOf(place);
  const latest = createLatest();
  let comments: MomentComment[] = [];
  let draft: ReturnType<typeof keepDraft> | undefined;

  const row = (comment: MomentComment) => html`
    <div class="comment-item">
      ${avatar(comment, 'comment-avatar')}
      <div class="comment-content">
        <div class="comment-username"><bdi>${comment.name}</bdi>${place === 'list' && levelBadge(comment)}</div>
        <div class="comment-text" dir="auto">${comment.content}</div>
        <div class="comment-time">${relativeTime(comment.time)}${
          mayDelete(comment.userId, moment.userId) &&
          html`<button class="comment-delete-btn" type="button" data-do="delete-comment" data-comment="${comment.id}">删除</button>`
        }</div>
      </div>
    </div>`;

  /** The field stands apart from the rows, so that what is typed outlasts a repaint. */
  function build(): void {
    // Feed and home can both show a card of the same moment, so moment 6 gets `commentInput_6` in
    // one and `userCommentInput_6` in the other.
    const id = `${place === 'home' ? 'userCommentInput' : 'commentInput'}_${moment.id}`;
    const box = html`<div class="comment-input-box">
      <input id="${id}" class="comment-input lmr-input" type="text" placeholder="写评论..." aria-label="评论" autocomplete="off">
      <button class="comment-send-btn btn-ghost btn-sm" type="button" data-do="send">发送</button>
    </div>`;
    // `load` takes the first child as its list, so that wrapper has to come before the field.
    // Guests get no field and therefore no draft.
    paint(section, html`<div><div class="empty-state">加载中...</div></div>${isMember() && box}`);
    const field = section.querySelector('input');
    if (field) {
      // `toggleAttribute` returns the state it has set, so one call disables the button and makes
      // the field read-only while a comment is under way.
      draft = keepDraft(field, () => {
        field.readOnly = field.nextElementSibling!.toggleAttribute('disabled', draft!.isUnderWay());
      });
      draft.turnTo(`${place} ${moment.id}`);
    }
    onAction(section, {
      send,
      async 'delete-comment'({ dataset }) {
        const comment = comments.find(({ id }) => String(id) === dataset['comment'])!;
        // The replies go with their comment: one with 2 replies changes the number by -3.
        if (await deleteComment(comment, moment.userId, place)) onAdded(-1 - comment.replyCount);
      },
    });
  }

  async function load(): Promise<void> {
    const current = latest.begin();
    const list = section.firstElementChild!;
    try {
      const found = await readComments(moment.id);
      if (!current()) return;
      comments = found;
      const rows = found.map(comment => toElement(row(comment)));
      // The field stands below the list, so more or fewer rows would move it while somebody types
      // there.
      if (rows.length) holdStill([section.querySelector('input:focus')], () => renewChildren(list, rows));
      else paintNote(list, '暂无评论');
    } catch (error) {
      // Asked before `current()`: that the moment is gone holds true even when a newer load has
      // begun.
      if (isGone(error)) return tell(reasonOf(error, ''));
      if (current()) paintFailure(list, '加载评论失败', load);
    }
  }

  async function send(): Promise<void> {
    if (draft!.isUnderWay() || !needMember(tell)) return;
    const content = section.querySelector('input')!.value.trim();
    if (!content) return tell('请输入评论内容');
    const isSent = await draft!.send(
      (_, writtenAt) => sendComment({ moment_id: moment.id, content }, writtenAt),
      error => tell(reasonOf(error, '评论失败', '评论失败，请重试')),
    );
    if (isSent) onAdded(1);
  }

  return {
    /** Once opened in place, they stay there, however many they become. */
    isBuilt: () => section.hasChildNodes(),
    // A closed section needs no load here, since `toggle` loads when it opens.
    renew(): void {
      if (!section.hidden) void load();
    },
    toggle(): void {
      if (!section.firstElementChild) build();
      section.hidden = !section.hidden;
      if (!section.hidden) void load();
    },
  };
}
