/** Which lists the playlist sheet offers for a work, and which of them it opens with. */
import { probe } from '../../kernel/probe';
import { wholeNumber } from '../../kernel/text/whole-number';
import type { WorkTrack } from '../../kernel/work';
import { withShelves } from './catalog-index';

const SHELVES = ['genre', 'author', 'collection', 'book'] as const;
/** The lists of the catalogue that a work stands in. */
export type Shelf = (typeof SHELVES)[number];
export type OwnList = 'history' | 'favorite' | 'myread';
export type TabType = 'tingdan' | OwnList | Shelf;

export interface SheetTab {
  type: TabType;
  name: string;
  /** Which list it is, among those of its type. A shelf is asked for by it. */
  scope: string;
}

const OWN_LISTS: SheetTab[] = [
  { type: 'history', name: '播放历史', scope: '' },
  { type: 'favorite', name: '我的收藏', scope: '' },
  { type: 'myread', name: '我的录音', scope: '' },
];

export const isShelf = (type: TabType): type is Shelf => SHELVES.includes(type as Shelf);

function shelvesOf(track: WorkTrack): SheetTab[] {
  const { cid, zid, sid, gid, genre_name, author_name, artist, collection_name, book_name = '' } = track;
  const shelves = {
    genre: ['cid', cid, genre_name || '体裁'],
    author: ['zid', zid, author_name || artist || '作者'],
    collection: ['sid', sid, collection_name || '合集'],
    book: ['gid', gid, book_name.trim() || '古籍'],
  } as const;
  return SHELVES.filter(type => wholeNumber(shelves[type][1]) > 0).map(type => {
    const [field, id, name] = shelves[type];
    return { type, name, scope: `${field}=${id}` };
  });
}

function reportBook({ gid, book_name = '' }: WorkTrack): void {
  const name = book_name.trim().slice(0, 80);
  const reason = name.includes('·') ? 'dot' : name ? 'plain' : 'empty';
  probe('playlist.book-tab', { reason, n: 1, hid: 0, name, gid, key: `book-${gid}` });
}

export function tabsOf(current: WorkTrack | null): SheetTab[] {
  const list = window.__LMR_TINGDAN__;
  const playing: SheetTab[] = list?.items.length
    ? [{ type: 'tingdan', name: list.name || '当前听单', scope: String(list.id) }]
    : [];
  const track = current && withShelves(current);
  const shelves = track ? shelvesOf(track) : [];
  if (track && shelves.some(({ type }) => type === 'book')) reportBook(track);
  return [...playing, ...OWN_LISTS, ...shelves];
}

/** Names the lists behind the tabs: four shelves and the listening list. */
export function rangeOf(tabs: readonly SheetTab[]): string {
  const scope = (type: TabType) => tabs.find(tab => tab.type === type)?.scope;
  return [...SHELVES.map(shelf => scope(shelf) ?? ''), scope('tingdan') ?? '0'].join(':');
}

/** The list that playback goes on with, else the one that was open last. */
export function openingTab(types: readonly TabType[], last?: TabType): TabType {
  const playing = window.__LMR_TINGDAN_FOCUS && 'tingdan';
  const wishes = [window.__lmrUserQueueTab, playing, last, 'genre', 'history'] as TabType[];
  return wishes.find(wish => types.includes(wish))!;
}
