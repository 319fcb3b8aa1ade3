/** Pieces of markup that cards, comments and a moment's own page share. A button's `data-do` says what it does. */
import { avatarUrl, mediaUrl } from '../kernel/assets/media-address';
import { html, paint } from '../kernel/html';
import { placeChildren } from '../kernel/renew-children';
import { retryLine } from '../kernel/retry-line';
import { relativeTime } from '../kernel/text/relative-time';
import type { Entry, Moment, Person } from './moments-api';

export const icon = (name: string, size = 's') =>
  html`<i class="lmr-i lmr-i-${name} lmr-i--${size}" aria-hidden="true"></i>`;

/**
 * Gives false rather than markup when the level is empty or plain '会员'. toEntry trims the level,
 * so one made of spaces counts as empty here too.
 */
export const levelBadge = ({ level }: Person, name = 'moment-user-level') =>
  level !== '' && level !== '会员' && html` <span class="${name}">${level}</span>`;

export const avatar = (person: Person, name: string) =>
  html`<img class="${name} lmr-picture" src="${avatarUrl(person.avatar)}" alt="" loading="lazy">`;

/**
 * The user's id travels in `data-user`, where visit finds it again after a tap. With `badge` left
 * out, levelBadge falls back to its own default class.
 */
export const authorButton = (entry: Entry, badge?: string) => html`
  <button class="moment-author" type="button" data-do="visit" data-user="${entry.userId}">
    ${avatar(entry, 'moment-avatar')}
    <span><span class="moment-username"><bdi>${entry.name}</bdi>${levelBadge(entry, badge)}</span><span class="moment-time">${relativeTime(entry.time)}</span></span>
  </button>`;

/**
 * The play button carries no id, so whoever handles `play` must know the moment itself and hand it
 * to playWork.
 */
export const titleAndWork = ({ title, work }: Moment) => html`
  ${title && html`<div class="moment-post-title" dir="auto">${title}</div>`}
  ${work && html`<button class="moment-track-card" type="button" data-do="play"><span>${work.title}</span>${icon('play', 'xs')}</button>`}`;

export const picture = ({ image }: Entry, alt: string) =>
  html`<img class="lmr-picture" src="${mediaUrl(image)}" alt="${alt}" loading="lazy">`;

export const paintNote = (host: Element, text: string, name = 'empty-state') =>
  paint(host, html`<div class="${name}">${text}</div>`);

/** Below the rows that are there, if any: they may be being read. */
export function paintFailure(host: Element, reason: string, retry: () => unknown): void {
  // Drops notes by class, so one that paintNote drew under a name other than `empty-state` stays
  // as if it were a row. The spread makes a fixed array of the live children before they are
  // placed again.
  const rows = [...host.children].filter(row => !row.matches('.empty-state, .lmr-empty'));
  placeChildren(host, [...rows, retryLine(reason, retry)]);
}

export function paintLiked(button: Element, liked: boolean): void {
  button.classList.toggle('liked', liked);
  button.setAttribute('aria-pressed', String(liked));
  // The icon must be the button's first element, and a button without one throws here. The two
  // icon classes are swapped together, so the icon shows one state at a time.
  button.firstElementChild!.classList.toggle('lmr-i-like', !liked);
  button.firstElementChild!.classList.toggle('lmr-i-like-on', liked);
}

/** Runs the action that the nearest `data-do` around a tap names. */
export function onAction(host: Element, actions: Record<string, (button: HTMLElement) => unknown>): void {
  // One listener on the host serves buttons that are painted into it later as well.
  host.addEventListener('click', ({ target }) => {
    // A tap often lands on an icon or a span inside the button, hence the climb. It doesn't stop
    // at the host, so a `data-do` on the host or around it is found too.
    const button = (target as Element).closest<HTMLElement>('[data-do]');
    // A name that `actions` doesn't list is passed over silently.
    if (button) actions[button.dataset['do']!]?.(button);
  });
}

export const visit = (button: HTMLElement) => window.switchToPersonalHomePage!(button.dataset['user']!);

export function playWork({ work }: Moment): void {
  if (!work) return;
  // A shareId of 5 plays that shared reading, while 0 plays the work by its id and title. toMoment
  // leaves `work` null unless both of those are there.
  if (work.shareId > 0) window.LmrPlaySquareShare!(work.shareId, work.id);
  else window.LmrPlayTrackFromMoment!(work.id, work.title);
}
