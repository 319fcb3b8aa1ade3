/** A moment in a list: in the feed with its author, on a personal home with its longer text. */

import { html, toElement } from '../kernel/html';
import { probe } from '../kernel/probe';
import { placeChildren } from '../kernel/renew-children';
import { renewElement } from '../kernel/renew-element';
import { messageOf } from '../kernel/request/message-of';
import { relativeTime } from '../kernel/text/relative-time';
import { shorten } from '../kernel/text/shorten';
import { createCardComments } from './card-comments';
import { deleteMoment, tellerOf } from './moment-actions';
import { authorButton, icon, onAction, picture, playWork, titleAndWork, visit } from './moment-parts';
import { mayDelete, needMember } from './moment-rules';
import { type Moment, reasonOf, setLike } from './moments-api';

/**
 * Characters shown before a text is cut.
 */
const LENGTH = { list: 50, home: 100 };
/** With more, the comments are read on the moment's own page. */
const COMMENTS_IN_PLACE = 3;

interface MomentCard {
  element: HTMLElement;
  moment(): Moment;
  /** The server's record. One that was asked for before the viewer's last like or comment doesn't know of it. */
  renew(moment: Moment, askedAt: number): void;
  /** What has become of it since. */
  change(fields: Partial<Moment>): void;
}

/**
 * Leads from an element in the page back to its card, without keeping cards alive whose elements
 * are gone.
 */
const cards = new WeakMap<Element, MomentCard>();

/** A moment may have a card in the feed and one on a personal home; both follow what happens anywhere. */
export const cardsOf = (id: number) =>
  [...document.querySelectorAll(`article[data-moment-id="${id}"]`)].flatMap(card => cards.get(card) ?? []);

/**
 * Reaches only cards that stand in the document at this moment.
 */
export function changeCards(id: number, fields: Partial<Moment>): void {
  for (const card of cardsOf(id)) card.change(fields);
}

/** The server counts replies too, which no list of comments tells, so its number is only added to. */
export function addToCommentCount(id: number, added: number): void {
  for (const card of cardsOf(id)) {
    // Each card counts on from its own number, and 1 with -3 added stops at 0.
    card.change({ commentCount: Math.max(card.moment().commentCount + added, 0) });
  }
}

function textMarkup({ content }: Moment, place: 'list' | 'home', isExpanded: boolean) {
  const text = isExpanded ? content : shorten(content, LENGTH[place]);
  // Only a home can unfold a text: 140 characters are cut to 100 there with a button behind them,
  // while exactly 100 need none. A list cuts to 50 and leaves the rest to the moment's page.
  const expands = place === 'home' && content.length > LENGTH.home;
  return html`${text && html`<button type="button" data-do="open" dir="auto">${text}</button>`}${
    expands &&
    html`<button class="moment-expand-btn" type="button" data-do="expand">${isExpanded ? '收起' : '展开'}</button>`
  }`;
}

/**
 * `paint` pairs old and new children by their first class, so that class has to differ between the
 * parts of one card.
 */
function cardMarkup(moment: Moment, place: 'list' | 'home', isExpanded: boolean) {
  const { id, userId, image, time, likes, commentCount } = moment;
  const isHome = place === 'home';
  // Stands in the header in a list and among the actions on a home, which has no header.
  const remove =
    mayDelete(userId) && html`<button class="moment-delete-btn" type="button" data-do="delete">删除</button>`;
  return html`
    <article class="${isHome ? 'user-moment-item' : 'moment-item'}" data-moment-id="${id}" data-user-id="${userId}">
      ${!isHome && html`<div class="moment-header">${authorButton(moment)}${remove}</div>`}
      ${titleAndWork(moment)}
      <div class="moment-content" id="${isHome ? 'userMomentContent' : 'momentContent'}_${id}">${textMarkup(moment, place, isExpanded)}</div>
      ${image && html`<button class="moment-image" type="button" data-do="open">${picture(moment, '动态图片')}</button>`}
      <div class="moment-actions">
        <button class="moment-action-btn${likes.mine ? ' liked' : ''}" type="button" data-do="like" data-liked="${likes.mine ? 1 : 0}" aria-pressed="${String(likes.mine)}" aria-label="点赞 ${likes.count}">${icon(likes.mine ? 'like-on' : 'like')}<span>${likes.count}</span></button>
        <button class="moment-action-btn" type="button" data-do="comments" aria-label="评论 ${commentCount}">${icon('comment')}<span>${commentCount}</span></button>
        ${isHome && html`<span class="moment-time">${relativeTime(time)}</span>${remove}`}
      </div>
      <div class="comments-section" id="${isHome ? 'userCommentsSection' : 'commentsSection'}_${id}" hidden></div>
    </article>`;
}

export function momentCard(given: Moment, place: 'list' | 'home'): MomentCard {
  const { id } = given;
  const element = toElement(cardMarkup(given, place, false));
  const section = element.querySelector<HTMLElement>('.comments-section')!;
  const tell = tellerOf(place);
  const open = () => window.switchToMomentDetailPage!(id);
  // A comment added or removed here goes out to all cards of the moment and comes back to this one
  // through `change`.
  const comments = createCardComments(section, given, place, added => addToCommentCount(id, added));
  let moment = given;
  // On the clock of `performance.now()`, so the `askedAt` given to `renew` has to be taken from it
  // too.
  let changedAt = 0;
  let isExpanded = false;
  let isLiking = false;

  // Builds the card anew but uses it only as a pattern: parts that exist are renewed in place, and
  // those that are new are taken over.
  function paint(): void {
    const parts = [...toElement(cardMarkup(moment, place, isExpanded)).children].map(part => {
      const old = [...element.children].find(other => other.classList[0] === part.classList[0]);
      // The comments section is left alone, because the new markup has it empty and hidden and
      // would wipe out an open list.
      if (old && old !== section) renewElement(old, part);
      return old ?? part;
    });
    placeChildren(element, parts);
  }

  async function like(): Promise<void> {
    const report = (fields: object) =>
      probe('moments.like', { via: 'click', id, key: String(id), ...fields });
    if (!needMember(tell)) return report({ reason: 'guest' });
    // A second tap is ignored until the first is answered, as it would ask for the same state
    // again.
    if (isLiking) return;
    isLiking = true;
    try {
      // The answer reaches this card through `changeCards` like any other, so nothing is painted
      // here.
      changeCards(id, { likes: await setLike(id, !moment.likes.mine) });
    } catch (error) {
      tell(reasonOf(error, '操作失败'));
      report({ reason: 'http', err: messageOf(error).slice(0, 60) });
    }
    isLiking = false;
  }

  onAction(element, {
    open,
    visit,
    like,
    play: () => playWork(moment),
    delete: () => deleteMoment(id, place),
    comments: () =>
      comments.isBuilt() || moment.commentCount <= COMMENTS_IN_PLACE ? comments.toggle() : open(),
    expand() {
      isExpanded = !isExpanded;
      paint();
    },
  });
  const card: MomentCard = {
    element,
    moment: () => moment,
    renew(next, askedAt) {
      const { likes, commentCount } = moment;
      // If a like was noted at 500 and the list was asked for at 400, the new record is taken but
      // likes and comment count stay. Asked for at 600, it replaces everything.
      moment = changedAt > askedAt ? { ...next, likes, commentCount } : next;
      paint();
      // An unchanged count spares the comments a renewal.
      if (moment.commentCount !== commentCount) comments.renew();
    },
    change(fields) {
      // Noted for `renew`, so that an older answer can't undo this change.
      changedAt = performance.now();
      moment = { ...moment, ...fields };
      paint();
      // Passing a count renews the comments even when the number is the same; a like alone doesn't
      // touch them.
      if (fields.commentCount !== undefined) comments.renew();
    },
  };
  cards.set(element, card);
  return card;
}
