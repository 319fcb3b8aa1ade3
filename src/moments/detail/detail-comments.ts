/** The two tabs under a moment: its comments with their replies, and who likes it. */
import { neededElement } from '../../kernel/element';
import { html, paint, toElement } from '../../kernel/html';
import { placeChildren, renewChildren } from '../../kernel/renew-children';
import { createLatest } from '../../kernel/request/latest';
import { rowsOf } from '../../kernel/text/ragged';
import { relativeTime } from '../../kernel/text/relative-time';
import { toast } from '../../kernel/toast';
import { onEscape, onTapOutside } from '../composer/field-tools';
import { confirmDialog } from '../confirm-dialog';
import { blockQuestion, blockWord, deleteComment, flipBlock } from '../moment-actions';
import {
  authorButton,
  avatar,
  icon,
  levelBadge,
  onAction,
  paintFailure,
  paintNote,
  picture,
} from '../moment-parts';
import { mayBlock, mayDelete } from '../moment-rules';
import {
  blockState,
  type Entry,
  type Moment,
  type MomentComment,
  read,
  readComments,
  readReplies,
  toEntry,
} from '../moments-api';

declare global {
  interface Window {
    /** Shows all replies to a comment in place of the latest. */
    LmrMomentReplies?: { open(commentId: string | number): void };
  }
}

const BADGE = 'user-level-badge';

/**
 * Both panels start with a loading note. The ids in here are what `loadComments` and `loadLikes`
 * look up, so this has to be painted before either of them gets its answer.
 */
export const tabsMarkup = ({ commentCount, likes }: Moment) => html`
  <div class="lmr-tabs">
    <button class="moment-tab lmr-tab is-active" type="button" data-do="tab" aria-pressed="true">评论 <span id="commentCountBadge">${commentCount}</span></button>
    <button class="moment-tab lmr-tab" type="button" data-do="tab" aria-pressed="false">点赞 <span id="likeCountBadge">${likes.count}</span></button>
  </div>
  <div id="tabsContainer">
    <div id="commentsTab"><div id="commentsList"><div class="empty-state">加载中...</div></div></div>
    <div id="likesTab"><div id="likesList"><div class="empty-state">加载中...</div></div></div>
  </div>`;

const replyLine = (reply: Entry, withBadge: boolean) =>
  html`<span><b><bdi>${reply.name}</bdi></b>${withBadge && levelBadge(reply, BADGE)}：${reply.content}</span>`;

/**
 * `isBlocked` only picks the word on the block button. The `data-comment-id` on the row is how
 * `commentAt` gets from a tapped button back to its comment.
 */
function commentRow(comment: MomentComment, author: number, isBlocked: boolean) {
  const { id, userId, replyCount, latestReply } = comment;
  // Choices the viewer doesn't have are filtered out, so the length tells whether the row gets a
  // menu at all.
  const choices = [
    mayDelete(userId, author) && html`<button type="button" data-do="delete-comment">删除</button>`,
    mayBlock(userId, author) && html`<button type="button" data-do="block">${blockWord(isBlocked)}</button>`,
  ].filter(Boolean);
  // The menu has to stay right behind its button: the `menu` action finds it as the next sibling.
  const menu = html`<button class="lmr-key" type="button" data-do="menu" aria-label="更多">${icon('more')}</button>
    <div id="commentMenu_${id}" class="comment-menu">${choices}</div>`;
  // With one reply the preview already shows everything. With three it shows the latest and adds
  // "共3条回复". The button is also the box that `openReplies` fills, found by `data-parent`.
  const replies =
    replyCount > 0 &&
    latestReply &&
    html`<button class="comment-replies" type="button" data-do="replies" data-parent="${id}">${replyLine(latestReply, true)}${
      replyCount > 1 && html`<span class="comment-replies-more">共${replyCount}条回复&gt;</span>`
    }</button>`;
  return html`
    <div class="comment-item" data-comment-id="${id}">
      <button type="button" data-do="visit" data-user="${userId}" aria-label="${comment.name}" tabindex="-1">${avatar(comment, 'comment-avatar')}</button>
      <div class="comment-content">
        <button class="comment-username" type="button" data-do="visit" data-user="${userId}"><bdi>${comment.name}</bdi>${levelBadge(comment, BADGE)}</button>
        <div class="comment-text" dir="auto">${comment.content}</div>
        ${comment.image && html`<button class="comment-image" type="button" data-do="enlarge" data-expanded="false">${picture(comment, '评论图片')}</button>`}
        <div class="comment-time">${relativeTime(comment.time)}<button type="button" data-do="reply">回复</button></div>
        ${replies}
      </div>
      ${choices.length > 0 && menu}
    </div>`;
}

/**
 * Puts all replies in place of the preview, once per box. After a failure or an empty answer the
 * preview stays and the box isn't marked open, so another tap asks again.
 */
async function openReplies(momentId: number, commentId: string | number): Promise<void> {
  // `Number` lets nothing but a number into the selector, whatever string the caller hands over.
  const box = document.querySelector<HTMLElement>(`.comment-replies[data-parent="${Number(commentId)}"]`);
  if (!box || box.dataset['open']) return;
  const replies = await readReplies(momentId, Number(commentId)).catch(() => null);
  // An earlier failure line goes only when the new answer is there, and before another could be
  // added, so they don't pile up.
  box.querySelector('.comment-replies-fail')?.remove();
  if (!replies) return box.append(toElement(html`<span class="comment-replies-fail">回复加载失败</span>`));
  if (!replies.length) return;
  paint(box, html`${replies.map(reply => replyLine(reply, false))}`);
  // Set after painting. `loadComments` keeps a row whose content is unchanged, and with it this
  // mark and the open replies.
  box.dataset['open'] = '1';
}

interface TabsHost {
  area: HTMLElement;
  /** The moment that is painted. */
  moment(): Moment | null;
  reply(comment: Entry): void;
  onLoaded(comments: Entry[]): void;
  /**
   * `comments` is what to add to the count, so it is negative here.
   */
  onDeleted(momentId: number, comments: number): void;
}

/**
 * Binds its listeners to `area` itself, whose content is repainted for each moment. For that
 * reason the moment is asked for through `moment()` each time and not held.
 */
export function createDetailTabs({ area, moment, reply, onLoaded, onDeleted }: TabsHost) {
  // One counter per list: reloading the comments must not outdate an answer about the likes that
  // is still on its way.
  const latest = { comments: createLatest(), likes: createLatest() };
  let comments: MomentComment[] = [];
  let blocked = new Set<number>();
  /** By what they show. One that stays the same keeps its open replies, menu and picture. */
  let rows = new Map<string, Element>();

  /** Tells whether an answer is still the newest of its list, and about the moment on screen. */
  function begin(list: keyof typeof latest, about: Moment): () => boolean {
    const current = latest[list].begin();
    // The objects are compared, not their ids. An answer for an earlier record of the same moment
    // is dropped too, and whoever updates the painted moment has to change it in place.
    return () => current() && moment() === about;
  }

  /** Only the moment's author is offered to block, so only for them is it asked. */
  async function blockedAmong(found: MomentComment[], author: number): Promise<Set<number>> {
    // Someone who wrote three comments is asked about once.
    const writers = [...new Set(found.map(({ userId }) => userId))].filter(id => mayBlock(id, author));
    // `Promise.all` keeps the order, so `states[at]` belongs to `writers[at]` in the next line. A
    // writer without a state counts as not blocked.
    const states = await Promise.all(writers.map(blockState));
    return new Set(writers.filter((_, at) => states[at]?.byMe));
  }

  // The retry of either list loads both.
  const reloadLists = () => Promise.all([loadComments(), loadLikes()]);

  async function loadComments(): Promise<void> {
    const about = moment();
    if (!about) return;
    // Taken before the first wait, so that a later call outdates this one.
    const current = begin('comments', about);
    const found = await readComments(about.id).catch(() => null);
    // When the comments couldn't be read there is nobody to ask about, and this passes with an
    // empty set.
    const marks = await blockedAmong(found ?? [], about.userId);
    // One check is enough because it follows the last wait. From here to the end everything runs
    // in one go, so the rows on screen and `comments` always match.
    if (!current()) return;
    const list = neededElement('commentsList');
    if (!found) return paintFailure(list, '评论加载失败', reloadLists);
    // A failed load has returned above and leaves the former two as they were.
    [comments, blocked] = [found, marks];
    onLoaded(found);
    const known = rows;
    rows = new Map(
      found.map(comment => {
        const isBlocked = marks.has(comment.userId);
        // The key holds everything the row is made from. A reply count going from 2 to 3, or a
        // block, gives a new key and so a new row; otherwise the old one is found.
        const source = JSON.stringify([comment, isBlocked]);
        const old = known.get(source);
        // A row from before the area was repainted is no longer inside this list and is built
        // anew.
        const row = old && list.contains(old) ? old : toElement(commentRow(comment, about.userId, isBlocked));
        return [source, row];
      }),
    );
    if (rows.size) placeChildren(list, [...rows.values()]);
    else paintNote(list, '暂无评论');
  }

  async function loadLikes(): Promise<void> {
    const about = moment();
    if (!about) return;
    const current = begin('likes', about);
    const answer = await read('get-moment-likes.php', { moment_id: about.id }).catch(() => null);
    if (!current()) return;
    const list = neededElement('likesList');
    if (!answer) return paintFailure(list, '点赞加载失败', reloadLists);
    const likes = rowsOf(answer['likes']).map(toEntry);
    const people = likes.map(like =>
      toElement(html`<div class="like-item">${authorButton(like, BADGE)}<span> 点赞</span></div>`),
    );
    if (people.length) renewChildren(list, people);
    else paintNote(list, '暂无点赞');
    // The badge follows the length of the list just read and replaces the number that came with
    // the moment.
    neededElement('likeCountBadge').textContent = String(likes.length);
  }

  // Works for buttons inside a comment's row only. The id in the markup is a string, so the ids
  // are compared as strings.
  function commentAt(button: HTMLElement): MomentComment {
    const { commentId } = button.closest<HTMLElement>('.comment-item')!.dataset;
    return comments.find(({ id }) => String(id) === commentId)!;
  }

  /** The menu that the tap under way has closed. */
  let justClosed: Element | null = null;
  onTapOutside([], () => {
    // Becomes null when no menu was open, which lets the same button open its menu again on the
    // next tap.
    justClosed = area.querySelector('.comment-menu.show');
    justClosed?.classList.remove('show');
  });
  onEscape(area, '.comment-menu.show', menu => menu.classList.remove('show'));

  onAction(area, {
    reply: button => reply(commentAt(button)),
    replies: button => openReplies(moment()!.id, commentAt(button).id),
    // A tap on the button of an open menu has already closed it through `onTapOutside`; without
    // this test it would open again at once. The button of another row opens its own.
    menu: ({ nextElementSibling: menu }) => menu !== justClosed && menu!.classList.add('show'),
    enlarge: ({ dataset }) => (dataset['expanded'] = String(dataset['expanded'] !== 'true')),
    tab(button) {
      for (const tab of area.querySelectorAll('.moment-tab')) {
        // `toggle` returns whether the class is now on, and that is written to `aria-pressed` as
        // well.
        tab.setAttribute('aria-pressed', String(tab.classList.toggle('is-active', tab === button)));
      }
      // The comments tab comes first in `tabsMarkup`, so a tab with something before it is the
      // likes tab.
      neededElement('tabsContainer').classList.toggle('shows-likes', button.previousElementSibling !== null);
    },
    async 'delete-comment'(button) {
      // Both are taken before the dialog opens, since another moment may be on screen when it is
      // answered.
      const [about, comment] = [moment()!, commentAt(button)];
      // The replies go with their comment: one with two replies changes the count by -3.
      if (await deleteComment(comment, about.userId, 'detail')) onDeleted(about.id, -1 - comment.replyCount);
    },
    async block(button) {
      const { userId, name } = commentAt(button);
      // Read once before the dialog, so the question, the request and the final message all speak
      // of the same state.
      const isBlocked = blocked.has(userId);
      const word = blockWord(isBlocked);
      const sure = await confirmDialog(blockQuestion(name, isBlocked, '评论和回复你的动态'), `确认${word}`);
      // `flipBlock` has already told the viewer about a failure.
      if (!sure || !(await flipBlock(userId, isBlocked))) return;
      toast(`${word}成功`);
      // The mark is part of each row's key, so every comment by this person gets a row with the
      // new word.
      await loadComments();
    },
  });
  // Without a painted moment the id is 0, but there is then no box in the page either and
  // `openReplies` stops before asking.
  window.LmrMomentReplies = { open: commentId => void openReplies(moment()?.id ?? 0, commentId) };
  return { loadComments, loadLikes };
}
