/** How the lists of the library show works. */

import { element } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { renewChildren } from '../kernel/renew-children';
import { workRowFace } from '../kernel/work-row';
import { runOnTap } from './run-on-tap';
import type { ListRow } from './user-lists';

/** A tap on the row plays the work. */
export function workRow({ id, title, cover_url }: ListRow, meta: string, onPlay: () => void): HTMLElement {
  const face = workRowFace({ cover: cover_url, title, meta });
  const row = toElement(html`
    <li class="work-row" data-id="${id}"><button class="work-row-btn" type="button">${face}</button></li>`);
  row.querySelector('button')!.addEventListener('click', onPlay);
  return row;
}

export function actionButton(name: string, text: string, onTap: () => unknown): HTMLButtonElement {
  const button = toElement<HTMLButtonElement>(
    html`<button class="${name} btn-ghost btn-sm" type="button">${text}</button>`,
  );
  runOnTap(button, onTap);
  return button;
}

/** Length and genre, as far as they are known. */
export const detailsOf = ({ duration_label, genre_name }: ListRow) =>
  [duration_label, genre_name].filter(Boolean).join(' · ');

/** Stands where rows would be; `again` when they may come at another try. */
export function emptyRow(text: string, again?: () => void): HTMLElement {
  const row = toElement(html`<li class="empty-state">${text}</li>`);
  if (again) row.append(actionButton('list-retry', '重试', again));
  return row;
}

/** Stands where rows will be. */
export const waitingRow = () =>
  toElement(html`<li class="lmr-waiting" aria-hidden="true"><i></i><i></i><i></i><i></i></li>`);

/** The pages behind the profile tab that hold a list. */
export type ListPage = 'history' | 'favorites' | 'my-read';

export interface ListPaint {
  hint: string;
  rows: Element[];
  emptyText: string;
  /** Loads the list once more: given when it could not be loaded. */
  again?: () => void;
}

export function paintListPage(page: ListPage, { hint, rows, emptyText, again }: ListPaint): void {
  element(`profile-${page}-hint`)!.textContent = hint;
  renewChildren(element(`profile-${page}-list`)!, rows.length ? rows : [emptyRow(emptyText, again)]);
}

/** Shows that something is coming, unless the rows of the last visit still stand. */
export function paintWaiting(page: ListPage): void {
  const list = element(`profile-${page}-list`)!;
  if (list.querySelector('.work-row')) return;
  element(`profile-${page}-hint`)!.textContent = '';
  list.replaceChildren(waitingRow());
}

export function clearListPage(page: ListPage): void {
  element(`profile-${page}-hint`)?.replaceChildren();
  element(`profile-${page}-list`)?.replaceChildren();
}
