/** How the lists of the library show works. */

import { element } from '../kernel/element';
import { html, type Markup, toElement } from '../kernel/html';
import { feedIsland, type Island } from '../kernel/open-island';
import { renewRows } from '../kernel/renew-children';
import { retryButton } from '../kernel/retry-line';
import { workRowFace } from '../kernel/work-row';
import { runOnTap } from './run-on-tap';
import type { ListRow } from './user-lists';

/** For lists without a cover of their own. */
export const DEFAULT_COVER = 'zanfer-assets/images/default_tingdan.png';

const rowMarkup = ({ id, title, cover_url }: ListRow, meta: string, action?: Markup) => html`
  <li class="work-row" data-id="${id}"><button class="work-row-btn" type="button">${workRowFace({ cover: cover_url, title, meta })}</button>${action}</li>`;

const actionMarkup = (name: string, text: string) =>
  html`<button class="${name} btn-ghost btn-sm" type="button">${text}</button>`;

/** A tap on the row plays the work. */
export function workRow(work: ListRow, meta: string, onPlay: () => void): HTMLElement {
  const row = toElement(rowMarkup(work, meta));
  row.querySelector('button')!.addEventListener('click', onPlay);
  return row;
}

export function actionButton(name: string, text: string, onTap: () => unknown): HTMLButtonElement {
  const button = toElement<HTMLButtonElement>(actionMarkup(name, text));
  runOnTap(button, onTap);
  return button;
}

/** The same for a list that may be long: thousands of rows take a third of the time when they are parsed as one. */
export function workRows<Row extends ListRow>(
  works: Row[],
  onPlay: (work: Row) => void,
  action: { name: string; text: string; onTap(work: Row): unknown },
): Element[] {
  const button = actionMarkup(action.name, action.text);
  const list = toElement(html`<ul>${works.map(work => rowMarkup(work, detailsOf(work), button))}</ul>`);
  return [...list.children].map((row, at) => {
    const [play, act] = row.querySelectorAll('button');
    play!.addEventListener('click', () => onPlay(works[at]!));
    runOnTap(act!, () => action.onTap(works[at]!));
    return row;
  });
}

/** Length and genre, as far as they are known. */
export const detailsOf = ({ duration_label, genre_name }: ListRow) =>
  [duration_label, genre_name].filter(Boolean).join(' · ');

/** Stands where rows would be; `again` when they may come at another try. */
export function emptyRow(text: string, again?: () => void): HTMLElement {
  const row = toElement(html`<li class="empty-state">${text}</li>`);
  if (again) row.append(retryButton(again));
  return row;
}

/** Stands where rows will be. */
export const waitingRow = () =>
  toElement(html`<li class="lmr-waiting" aria-hidden="true"><i></i><i></i><i></i><i></i></li>`);

/** The pages behind the profile tab that hold a list. */
export type ListPage = 'history' | 'favorites' | 'my-read';

/** What an island shows in place of a list. */
export interface ListView {
  hint: string;
  rows: { id: ListRow['id']; title?: string; cover?: string; meta: string }[];
  emptyText?: string;
  isWaiting?: boolean;
  canRetry?: boolean;
  canRemove?: boolean;
}

declare global {
  interface Window {
    LmrViewHistoryBridge?: { setView(view: ListView): void };
    LmrViewFavoritesBridge?: { setView(view: ListView): void };
  }
}

const ISLANDS = { history: 'LmrViewHistory', favorites: 'LmrViewFavorites' } as const;
const NOTHING: ListView = { hint: '', rows: [] };
/** An island that is still loading must not be handed the rows of an account that has left meanwhile. */
const newest = { history: NOTHING, favorites: NOTHING };

function pushView(page: ListPage, view: ListView): void {
  if (page === 'my-read') return;
  newest[page] = view;
  const push = () => window[`${ISLANDS[page]}Bridge`]?.setView(newest[page]);
  const island: Island = { key: `lmr-view-${page}`, script: `${page}-host`, host: `${ISLANDS[page]}Host` };
  push();
  if (view !== NOTHING) void feedIsland(island, push);
}

export interface ListPaint {
  hint: string;
  rows: Element[];
  /** What the rows show, for a list that has an island. */
  works?: ListRow[];
  emptyText: string;
  /** Loads the list once more: given when it could not be loaded. */
  again?: () => void;
}

export function paintListPage(page: ListPage, { hint, rows, works = [], emptyText, again }: ListPaint): void {
  renewRows(element(`profile-${page}-list`)!, rows.length ? rows : [emptyRow(emptyText, again)]);
  element(`profile-${page}-hint`)!.textContent = hint;
  const faces = works.map(work => ({
    id: work.id,
    title: work.title,
    cover: work.cover_url,
    meta: detailsOf(work),
  }));
  pushView(page, { hint, rows: faces, emptyText, canRetry: Boolean(again), canRemove: page === 'favorites' });
}

/** Shows that something is coming, unless the rows of the last visit still stand. */
export function paintWaiting(page: ListPage): void {
  const list = element(`profile-${page}-list`)!;
  if (list.querySelector('.work-row')) return;
  element(`profile-${page}-hint`)!.textContent = '';
  list.replaceChildren(waitingRow());
  pushView(page, { ...NOTHING, isWaiting: true });
}

export function clearListPage(page: ListPage): void {
  element(`profile-${page}-hint`)?.replaceChildren();
  element(`profile-${page}-list`)?.replaceChildren();
  pushView(page, NOTHING);
}
