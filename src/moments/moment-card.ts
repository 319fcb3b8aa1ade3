/** A moment in a list: in the feed with its author, on a personal home with its longer text. */

import { html, paint, toElement } from '../kernel/html';
import { probe } from '../kernel/probe';
import { messageOf } from '../kernel/request/message-of';
import { relativeTime } from '../kernel/text/relative-time';
import { shorten } from '../kernel/text/shorten';
import { wholeNumber } from '../kernel/text/whole-number';
import { createCardComments } from './card-comments';
import { deleteMoment, tellerOf } from './moment-actions';
import {
  authorButton,
  icon,
  onAction,
  paintLiked,
  picture,
  playWork,
  titleAndWork,
  visit,
} from './moment-parts';
import { mayDelete, needMember } from './moment-rules';
import { type Likes, type Moment, reasonOf, toggleLike } from './moments-api';

const LENGTH = { list: 50, home: 100 };
/** With more, the comments are read on the moment's own page. */
const COMMENTS_IN_PLACE = 3;

const cardsOf = (id: number) => document.querySelectorAll(`article[data-moment-id="${id}"]`);

function paintLikes(card: Element, { mine, count }: Likes): void {
  const button = card.querySelector<HTMLElement>('[data-do="like"]')!;
  paintLiked(button, mine);
  button.dataset['liked'] = mine ? '1' : '0';
  button.setAttribute('aria-label', `点赞 ${count}`);
  button.lastElementChild!.textContent = String(count);
}

function paintCommentCount(card: Element, count: number): void {
  const button = card.querySelector('[data-do="comments"]')!;
  button.setAttribute('aria-label', `评论 ${count}`);
  button.lastElementChild!.textContent = String(count);
}

/** A moment may have a card in the feed and one on a personal home; both follow what happens anywhere. */
export function showLikes(id: number, likes: Likes): void {
  for (const card of cardsOf(id)) paintLikes(card, likes);
}

export function showCommentCount(id: number, count: number): void {
  for (const card of cardsOf(id)) paintCommentCount(card, count);
}

/** The server counts replies too, which no list of comments tells, so its number is only added to. */
export function addToCommentCount(id: number, added: number): void {
  for (const card of cardsOf(id)) {
    const shown = wholeNumber(card.querySelector('[data-do="comments"]')!.textContent);
    paintCommentCount(card, Math.max(shown + added, 0));
  }
}

function cardMarkup(moment: Moment, isHome: boolean) {
  const { id, userId, image, time } = moment;
  const remove =
    mayDelete(userId) && html`<button class="moment-delete-btn" type="button" data-do="delete">删除</button>`;
  return html`
    <article class="${isHome ? 'user-moment-item' : 'moment-item'}" data-moment-id="${id}" data-user-id="${userId}">
      ${!isHome && html`<div class="moment-header">${authorButton(moment)}${remove}</div>`}
      ${titleAndWork(moment)}
      <div class="moment-content" id="${isHome ? 'userMomentContent' : 'momentContent'}_${id}"></div>
      ${image && html`<button class="moment-image" type="button" data-do="open">${picture(moment, '动态图片')}</button>`}
      <div class="moment-actions">
        <button class="moment-action-btn" type="button" data-do="like">${icon('like')}<span></span></button>
        <button class="moment-action-btn" type="button" data-do="comments">${icon('comment')}<span></span></button>
        ${isHome && html`<span class="moment-time">${relativeTime(time)}</span>${remove}`}
      </div>
      <div class="comments-section" id="${isHome ? 'userCommentsSection' : 'commentsSection'}_${id}" hidden></div>
    </article>`;
}

export function momentCard(moment: Moment, place: 'list' | 'home'): HTMLElement {
  const { id, content } = moment;
  const card = toElement(cardMarkup(moment, place === 'home'));
  const tell = tellerOf(place);
  const open = () => window.switchToMomentDetailPage!(id);
  const comments = createCardComments(card.lastElementChild as HTMLElement, moment, place, added =>
    addToCommentCount(id, added),
  );
  let isExpanded = false;
  let isLiking = false;

  function paintText(): void {
    const expands = place === 'home' && content.length > LENGTH.home;
    const text = isExpanded ? content : shorten(content, LENGTH[place]);
    paint(
      card.querySelector('.moment-content')!,
      html`${text && html`<button type="button" data-do="open" dir="auto">${text}</button>`}${
        expands &&
        html`<button class="moment-expand-btn" type="button" data-do="expand">${isExpanded ? '收起' : '展开'}</button>`
      }`,
    );
  }

  async function like(): Promise<void> {
    const report = (fields: object) =>
      probe('moments.like', { via: 'click', id, key: String(id), ...fields });
    if (!needMember(tell)) return report({ reason: 'guest' });
    if (isLiking) return;
    isLiking = true;
    try {
      showLikes(id, await toggleLike(id));
    } catch (error) {
      tell(reasonOf(error, '操作失败'));
      report({ reason: 'http', err: messageOf(error).slice(0, 60) });
    }
    isLiking = false;
  }

  onAction(card, {
    open,
    visit,
    like,
    play: () => playWork(moment),
    delete: () => deleteMoment(id, place),
    comments: () => (moment.commentCount > COMMENTS_IN_PLACE ? open() : comments.toggle()),
    expand() {
      isExpanded = !isExpanded;
      paintText();
      card.querySelector<HTMLElement>('.moment-expand-btn')!.focus({ preventScroll: true });
    },
  });
  paintText();
  paintLikes(card, moment.likes);
  paintCommentCount(card, moment.commentCount);
  return card;
}
