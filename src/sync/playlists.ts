/** "我的听单": the listening lists that the user has made, and those of others that they keep. */

import { watchAccount } from '../kernel/account';
import { element } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { feedIsland } from '../kernel/open-island';
import { renewChildren } from '../kernel/renew-children';
import { sentenceOf } from '../kernel/request/message-of';
import type { ServerAnswer } from '../kernel/request/request';
import { rowsOf } from '../kernel/text/ragged';
import { coverSource } from '../kernel/work';
import { demand, LOAD_FAILED } from './ask';
import { claimLibrary } from './library-owner';
import { DEFAULT_COVER, emptyRow } from './work-row';

/** A listening list as the server sends it. */
export interface Playlist {
  id: number;
  name: string;
  cover_url?: string;
  track_count: number;
  is_mine?: boolean;
  creator_name?: string;
  favorite_count?: number | string;
  is_favorited?: boolean;
  /** The user may put it on the home page. */
  can_recommend?: boolean;
  is_home_rec?: boolean;
}

export interface PlaylistLists {
  created?: Playlist[];
  favorited?: Playlist[];
}

export interface LibraryCard {
  id: number;
  name: string;
  cover: string;
  meta: string;
}

/** What the page shows, drawn here or by an island. */
export interface LibraryView {
  status: string;
  canRetry: boolean;
  created: { cards: LibraryCard[]; emptyText: string };
  favorited: LibraryView['created'];
}

declare global {
  interface Window {
    LmrViewLibraryBridge?: { setView(view: LibraryView): unknown };
  }
}

export const LIBRARY_ISLAND = { key: 'lmr-view-library', script: 'library-host', host: 'LmrViewLibraryHost' };
const NO_CREATED = '暂无自建听单';
const NO_FAVORITED = '暂无收藏听单';

let shown: Required<PlaylistLists> = { created: [], favorited: [] };

const NO_LIST: LibraryView['created'] = { cards: [], emptyText: '' };
const view: LibraryView = { status: '', canRetry: false, created: NO_LIST, favorited: NO_LIST };

export const ownPlaylists = () => shown.created;

const pushView = () => window.LmrViewLibraryBridge?.setView(view);

function tellStatus(status: string, canRetry = false): void {
  element('library-status')!.textContent = status;
  element('btn-library-retry')!.hidden = !canRetry;
  Object.assign(view, { status, canRetry });
  void feedIsland(LIBRARY_ISLAND, pushView);
}

const cardOf = ({ id, name, cover_url, track_count, is_mine }: Playlist): LibraryCard => ({
  id,
  name,
  cover: coverSource(cover_url) || DEFAULT_COVER,
  meta: `${track_count ?? 0} 首${is_mine ? ' · 我的' : ''}`,
});

function card({ id, name, cover, meta }: LibraryCard): HTMLElement {
  return toElement(html`
    <li>
      <button class="library-card" type="button" data-pl-id="${id}">
        <span class="library-card-icon"><img class="lmr-picture" src="${cover}" alt=""></span>
        <span class="library-card-main">
          <span class="library-card-title">${name}</span>
          <span class="library-card-meta">${meta}</span>
        </span>
      </button>
    </li>`);
}

function paintLists(): void {
  const loggedIn = claimLibrary();
  const paint = (name: keyof PlaylistLists, emptyText: string) => {
    view[name] = loggedIn ? { cards: shown[name].map(cardOf), emptyText } : NO_LIST;
    const { cards } = view[name];
    const nothing = loggedIn ? [emptyRow(emptyText)] : [];
    renewChildren(element(`library-${name}`)!, cards.length ? cards.map(card) : nothing);
  };
  paint('created', NO_CREATED);
  paint('favorited', NO_FAVORITED);
  tellStatus(loggedIn ? '' : '登录后查看听单');
}

export function setCachedPlaylists({ created, favorited }: PlaylistLists): void {
  shown = { created: rowsOf(created), favorited: rowsOf(favorited) };
  window.LumoraOfflineStore!.setPlaylistsList(shown).catch(() => {});
  paintLists();
}

/** The lists of a user who has left the phone. */
export function forgetPlaylists(): void {
  shown = { created: [], favorited: [] };
  for (const id of ['library-created', 'library-favorited']) element(id)?.replaceChildren();
  Object.assign(view, { created: NO_LIST, favorited: NO_LIST });
  pushView();
}

/** Shows the phone's copy, and answers whether there is anything in it. */
async function showCopy(): Promise<boolean> {
  const sameAccount = watchAccount();
  const copy = await window.LumoraOfflineStore!.getPlaylistsList().catch(() => null);
  if (!sameAccount()) return false;
  if (!copy?.created.length && !copy?.favorited.length) return false;
  shown = copy;
  paintLists();
  return true;
}

/** The newest request for the lists. An older answer may lack what was changed since. */
let newest: Promise<boolean> | undefined;

/** For whoever has asked on another road: may the answer still be shown and stored? */
export function watchPlaylists(): () => boolean {
  const known = newest;
  return () => newest === known;
}

/** The server's lists, or the phone's copy while it can't be asked. False when there is neither. */
export function reloadPlaylists(): Promise<boolean> {
  const request: Promise<boolean> = load(() => newest === request);
  newest = request;
  return request;
}

async function load(isNewest: () => boolean): Promise<boolean> {
  const sameAccount = watchAccount();
  tellStatus('加载中…');
  const url = 'api/library/playlists.php';
  const asked = demand<ServerAnswer & PlaylistLists>(url, undefined, LOAD_FAILED);
  const lists = await asked.catch((error: unknown) => sentenceOf(error, LOAD_FAILED));
  if (!sameAccount()) return false;
  if (!isNewest()) return newest!;
  if (typeof lists !== 'string') {
    setCachedPlaylists(lists);
    return true;
  }
  tellStatus(lists, true);
  return showCopy();
}

/** The tab has come into view. The cloud's pulls keep the copy fresh, so only an empty one asks the server. */
export async function showPlaylists(): Promise<void> {
  if (!claimLibrary()) return paintLists();
  if (!(await showCopy())) await reloadPlaylists();
}
