/** Which lists the playlist sheet offers for a work, and which of them it opens with. */
import { probe } from '../../kernel/probe';
import { wholeNumber } from '../../kernel/text/whole-number';
import type { WorkTrack } from '../../kernel/work';
import { favourites, plays, recordings } from '../../sync/list-storage';
import type { IndexRow } from './catalog-index';

/** The user's own lists. The next account finds none of them. */
export const OWN_LISTS = {
  history: {
    name: '播放历史',
    url: 'api/library/history.php',
    stored: plays,
    empty: '暂无播放历史',
    guest: '登录后查看播放历史',
    failed: '播放记录加载失败',
  },
  favorite: {
    name: '我的收藏',
    url: 'api/library/favorites.php',
    stored: favourites,
    empty: '暂无收藏',
    guest: '登录后查看收藏',
    failed: '收藏加载失败',
  },
  myread: {
    name: '我的录音',
    url: 'api/follow-read/list.php',
    stored: recordings,
    empty: '还没有录音',
    guest: '登录后查看录音',
    failed: '录音加载失败',
  },
};

interface ShelfRow {
  /** Where a work names its shelves of this kind. The sheet shows the first. */
  fields: readonly [keyof WorkTrack, ...(keyof IndexRow)[]];
  name(work: WorkTrack): string;
}

/** The lists of the catalogue that a work stands in. */
export const SHELVES = {
  genre: { fields: ['cid'], name: ({ genre_name }) => genre_name || '体裁' },
  author: { fields: ['zid', 'zid2'], name: ({ author_name, artist }) => author_name || artist || '作者' },
  collection: {
    fields: ['sid', 'sid2', 'sid3', 'sid4'],
    name: ({ collection_name }) => collection_name || '合集',
  },
  book: { fields: ['gid', 'gid2', 'gid3', 'gid4'], name: ({ book_name }) => book_name?.trim() || '古籍' },
} satisfies Record<string, ShelfRow>;

export type OwnList = keyof typeof OWN_LISTS;
export type Shelf = keyof typeof SHELVES;
export type TabType = 'tingdan' | OwnList | Shelf;

export interface SheetTab {
  type: TabType;
  name: string;
  /** Which list it is, among those of its type. A shelf is asked for by it. */
  scope: string;
}

const ownTypes = () => Object.keys(OWN_LISTS) as OwnList[];
const shelfTypes = () => Object.keys(SHELVES) as Shelf[];

export const isShelf = (type: string): type is Shelf => type in SHELVES;

function shelvesOf(track: WorkTrack): SheetTab[] {
  return shelfTypes().flatMap(type => {
    const { fields, name } = SHELVES[type];
    const id = track[fields[0]];
    return wholeNumber(id) > 0 ? { type, name: name(track), scope: `${fields[0]}=${id}` } : [];
  });
}

function reportBook({ gid, book_name = '' }: WorkTrack): void {
  const name = book_name.trim().slice(0, 80);
  const reason = name.includes('·') ? 'dot' : name ? 'plain' : 'empty';
  probe('playlist.book-tab', { reason, n: 1, hid: 0, name, gid, key: `book-${gid}` });
}

export function tabsOf(track: WorkTrack | null): SheetTab[] {
  const list = window.__LMR_TINGDAN__;
  const playing: SheetTab[] = list?.items.length
    ? [{ type: 'tingdan', name: list.name || '当前听单', scope: String(list.id) }]
    : [];
  const own = ownTypes().map(type => ({ type, name: OWN_LISTS[type].name, scope: '' }));
  const shelves = track ? shelvesOf(track) : [];
  if (track && shelves.some(({ type }) => type === 'book')) reportBook(track);
  return [...playing, ...own, ...shelves];
}

/** Names the lists behind the tabs: the shelves and the listening list. */
export function rangeOf(tabs: readonly SheetTab[]): string {
  const scope = (type: TabType) => tabs.find(tab => tab.type === type)?.scope;
  return [...shelfTypes().map(shelf => scope(shelf) ?? ''), scope('tingdan') ?? '0'].join(':');
}

/** The list that playback goes on with, else the one that was open last. */
export function openingTab(types: readonly TabType[], last?: TabType): TabType {
  const playing = window.__LMR_TINGDAN_FOCUS && 'tingdan';
  const wishes = [window.__lmrUserQueueTab, playing, last, 'genre', 'history'] as TabType[];
  return wishes.find(wish => types.includes(wish))!;
}
