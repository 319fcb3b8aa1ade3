/** Lists of works by genre or author on the discover tab, and listening lists from anywhere. */

import { mediaUrl } from '../kernel/assets/media-address';
import { probe } from '../kernel/probe';
import { textOf } from '../kernel/text/ragged';
import type { WorkId } from '../kernel/work';
import { byId, contentApi, type Hub } from './hub-box';

export interface PageOpeners {
  openPlaylistFromHome(id: WorkId): void;
  openCategoryList(genre?: Genre | null): void;
  /** The works of every genre and author. */
  openAllWorks(): void;
  openAuthorList(author?: Author | null, from?: string): void;
}

export interface Genre {
  id: number;
  name: string;
  avatar?: string;
  intro?: string;
}

export interface Author {
  id: number;
  name?: string;
  ava?: string;
  cover_url?: string;
  jianjie?: string;
  intro?: string;
}

/** The server names "0" or a file "0.jpg" where there is no picture. */
export function isPlaceholderAva(raw: string): boolean {
  const path = raw
    .trim()
    .replace(/^\.\//, '')
    .replace(/^https?:\/\/[^/]*/i, '')
    .replace(/[?#].*$/, '')
    .replace(/^\/+/, '');
  return path === '' || /^0(\.(jpe?g|png|gif|webp|bmp))?$/i.test(path);
}

/** The full address of a picture, empty for none. */
export function absMaybe(given?: string | null): string {
  const raw = textOf(given);
  // A full http address passes unchanged. For the rest, any run of "./" and "/" at the front
  // becomes a single slash, so "./img/a.jpg", "/img/a.jpg" and "img/a.jpg" all end as
  // "/img/a.jpg".
  return isPlaceholderAva(raw) ? '' : mediaUrl(raw.trim().replace(/^(?!https?:)(\.?\/)*/i, '/'));
}

export function pageOpeners(hub: Hub): PageOpeners {
  const note = (reason: string, fields: object) => probe('discover.author.open', { reason, ...fields });

  // The defaults go in before the filter, so a genre never inherits the author, picture or intro
  // of the list before it. The label has no default here: each caller must pass cidLabel, or the
  // old heading stays.
  function showList(filter: Partial<Hub['state']>): void {
    hub.markDiscoverListOrigin();
    hub.dropList();
    Object.assign(
      hub.state,
      { cid: 0, zid: 0, cidAvatar: '', cidIntro: '', query: '', mode: 'list' },
      filter,
    );
    // The mode must be 'list' by now, because entering the discover tab reads it to choose between
    // the list and the browse view.
    void hub.switchTab('discover');
    void hub.loadList(1);
  }

  /** The author as the catalogue knows them may say more than the row that was tapped. */
  async function refreshAuthor(zid: number): Promise<void> {
    const key = `author-live-${zid}`;
    // A function, so that hasAva tells what the state holds when the note is written, after any
    // new picture has been stored.
    const fields = () => ({ from: 'refresh', zid, hasAva: hub.state.cidAvatar ? 1 : 0, key, n: 1 });
    const url = `${contentApi()}/catalog.php?kind=author&id=${zid}&per_page=1`;
    try {
      const answer = await window.LumoraNativeApp!.fetchJson<{ entity?: Author }>(url);
      const entity = answer?.entity;
      // While the request ran, the user may have opened another author, or a genre, which sets zid
      // to 0. A late answer must not paint over that list.
      if (hub.state.zid !== zid) return;
      if (!entity) return note('live-empty', fields());
      // Here cover_url goes before ava, the reverse of openAuthorList. Whatever the answer leaves
      // empty keeps the value taken from the tapped row.
      const avatar = absMaybe(entity.cover_url) || absMaybe(entity.ava);
      hub.state.cidAvatar = avatar || hub.state.cidAvatar;
      hub.state.cidIntro = entity.intro || entity.jianjie || hub.state.cidIntro;
      hub.state.cidLabel = entity.name || hub.state.cidLabel;
      hub.renderCategoryDetailHead();
      note(avatar ? 'live-ok' : 'live-no-ava', fields());
    } catch {
      note('live-fail', fields());
    }
  }

  return {
    openPlaylistFromHome: id => window.LumoraLibrary?.openPlaylist(id, { from: 'home' }),

    openAllWorks: () => showList({ cidLabel: '' }),

    openCategoryList(genre) {
      // An id of 0 is turned away like a missing one, since 0 in the state stands for no filter.
      if (!genre?.id) {
        return probe('discover.category.open', { reason: 'no-id', cid: 0, key: 'category', persist: true });
      }
      const { id, name, avatar, intro } = genre;
      showList({ cid: id, cidLabel: textOf(name), cidAvatar: textOf(avatar), cidIntro: textOf(intro) });
    },

    openAuthorList(author, from = '') {
      if (!author?.id) return note('no-id', { from, zid: 0, key: 'author' });
      const { id, name, ava, cover_url, jianjie, intro } = author;
      const cidAvatar = absMaybe(ava) || absMaybe(cover_url);
      const cidIntro = jianjie || intro || '';
      const has = { hasIntro: cidIntro ? 1 : 0, hasAva: cidAvatar ? 1 : 0 };
      note('ok', { from, zid: id, ...has, n: 1, key: `author-${id}` });
      showList({ zid: id, cidLabel: name || '作者', cidAvatar, cidIntro });
      // Must follow showList, which puts this id into hub.state.zid; the refresh drops its answer
      // when the two differ.
      void refreshAuthor(id);
      window.LmrLayers!.open({
        key: 'discover-list',
        kind: 'step',
        element: byId('panel-discover')!,
        // A switch to another tab closes this step as 'replaced', and then the list is left alone.
        // Only a real close takes the list down.
        hide: how => how === 'closed' && hub.closeDiscoverListUi(),
      });
    },
  };
}
