/** How the page of an author, a genre, a collection or a book looks. */
import { neededElement } from '../kernel/element';
import { EMPTY_PICTURE } from '../kernel/empty-picture';
import { html, toElement } from '../kernel/html';
import { probe } from '../kernel/probe';
import { renewChildren } from '../kernel/renew-children';
import type { ServerAnswer } from '../kernel/request/request';
import type { WorkId, WorkTrack } from '../kernel/work';
import { browseCard } from './browse-card';
import { bookElement, bookNames, clipBookNames, dottedTitle } from './guji-book';

export interface Entity {
  id: WorkId;
  name?: string;
  /**
   * May be a number or text, so it goes through Number() before it is compared.
   */
  level?: number | string;
  parent_name?: string;
  cover_url?: string;
  intro?: string;
  /** The server lets this user put it on the home page; whether it stands there. */
  can_recommend?: boolean;
  is_home_rec?: boolean;
}

interface Child {
  id: WorkId;
  name?: string;
  display_name?: string;
  intro?: string;
  cover_url?: string;
  jibie?: number | string;
  parent_name?: string;
}

export interface CatalogReply extends ServerAnswer {
  kind?: string;
  entity?: Entity;
  children?: Child[];
  items?: WorkTrack[];
  pagination?: { page?: number; total_pages?: number; total?: number };
}

/** Novels are heard chapter by chapter, so their chapters go into no list. */
const NOVELS = '古典小说';
const INTRO_LINES = 8;
const NO_WORKS = '暂无已录制作品';

/** Author and title; for a section of a book its own name. */
export function workLabel({ title, artist, full_title = '' }: WorkTrack): string {
  const section = full_title.includes('》') ? full_title.slice(full_title.indexOf('》') + 1).trim() : '';
  if (section) return section;
  const piece = `《${(title || '未命名').replace(/^《+|》+$/g, '')}》`;
  return artist?.trim() ? `${artist.trim()} ${piece}` : piece;
}

function workRow(work: WorkTrack, isListable: boolean): HTMLElement {
  const icon = window.resolveZanferAsset!('/images/tingdan-icon.png');
  const add = html`
    <button class="catalog-work-add tingdan-btn" type="button" aria-label="添加到听单">
      <img src="${icon}" alt="添加到听单">
    </button>`;
  const row = toElement(html`
    <li class="catalog-work-row">
      <button class="catalog-work-play" type="button">${workLabel(work)}</button>
      ${isListable && add}
    </li>`);
  // Stored as text; taps and markPlaying() find the work by it, so ids that come as 12 and as '12'
  // are alike here.
  row.dataset['workId'] = String(work.id);
  return row;
}

/**
 * The works list is shared with the panel, which listens for taps on it, so rows are exchanged
 * while the list element itself stays.
 */
export function createCatalogView(openChild: (kind: string, id: WorkId) => void) {
  const title = neededElement('home-catalog-title');
  const head = neededElement('home-catalog-head');
  const book = neededElement('home-catalog-guji-book');
  const cover = neededElement<HTMLImageElement>('home-catalog-cover');
  const intro = neededElement('home-catalog-intro');
  const playAll = neededElement('home-catalog-play-all');
  const children = neededElement('home-catalog-children');
  const works = neededElement('home-catalog-works');

  // Outlives each paint, since new rows arrive without a mark and need it from here.
  let playingId = '';

  function markPlaying(): void {
    for (const row of works.querySelectorAll<HTMLElement>('.catalog-work-row')) {
      row.classList.toggle('is-playing', row.dataset['workId'] === playingId);
    }
  }

  function paintHead(kind: string, entity: Entity, hasWorks: boolean): void {
    const isAncient = kind === 'ancient';
    title.textContent = (isAncient && dottedTitle(entity)) || entity.name || '详情';
    // A book's face takes the place of the cover. If none can be made, the cover picture is used
    // as for any other kind.
    const face = isAncient ? bookElement(entity) : null;
    const names = face ? bookNames(entity) : [];
    const picture = face ? '' : entity.cover_url;
    const text = entity.intro?.trim() ?? '';

    renewChildren(book, face ? [face] : []);
    book.hidden = !face;
    const source = picture || EMPTY_PICTURE;
    // The attribute is compared because the property gives back the full address, which would
    // differ from a relative one. An unchanged picture is not set again on a repaint.
    if (cover.getAttribute('src') !== source) cover.src = source;
    cover.hidden = !picture;
    intro.textContent = text;
    intro.hidden = !text;
    playAll.hidden = !hasWorks;
    // One of the four is enough to show the head; with none of them it would be an empty box.
    head.hidden = !(face || picture || text || hasWorks);
    head.classList.toggle('catalog-hero--no-cover', !face && !picture);
    head.classList.toggle('catalog-hero--guji-split', face !== null && Number(entity.level) === 2);
    head.classList.toggle('catalog-hero--guji-center', face !== null && Number(entity.level) === 3);
    reportBook(kind, entity, names.length);
    // Comes after the head is shown, because a hidden introduction has no height to measure.
    if (text) reportIntro();
  }

  /** An introduction that runs on beyond its last line is worth hearing of. */
  function reportIntro(): void {
    // With lines of 24 px the limit is 192. Two pixels are allowed for rounding, so 194 is still
    // 'ok' and 195 is a miss.
    const introMax = Math.round(INTRO_LINES * Number.parseFloat(getComputedStyle(intro).lineHeight));
    const introH = Math.round(intro.getBoundingClientRect().height);
    const reason = introH > introMax + 2 ? 'ui-miss' : 'ok';
    probe('discover.list.intro', { via: 'overlay', reason, introH, introMax, key: 'catalog-intro' });
  }

  function reportBook(kind: string, entity: Entity, names: number): void {
    const level = Number(entity.level) || 0;
    // A book of level 2 or more without names is 'empty', as names are expected there. Level 1 and
    // the other kinds are merely skipped.
    const reason = names ? 'ok' : kind === 'ancient' && level >= 2 ? 'empty' : 'skip';
    const seen = { n: names ? 1 : 0, hid: names ? 0 : 1, level, dual: names > 1 ? 1 : 0 };
    const kids = children.children.length;
    const kidsBook = children.querySelector('.lmr-guji-book') ? 1 : 0;
    const told = { reason, ...seen, kids, kidsBook, title: title.textContent.slice(0, 80) };
    probe('catalog.guji-book', { ...told, key: `hero-${entity.id ?? 0}` });
  }

  function childElement(kind: string, entity: Entity, child: Child): HTMLElement | null {
    const open = () => openChild(kind, child.id);
    if (kind === 'ancient' && Number(entity.level) === 2) {
      // The children of a level 2 book are drawn as books too. What they lack is filled in: the
      // parent's name from this entity, and the level as 3.
      const parent_name = child.parent_name || entity.name;
      return bookElement({ ...child, jibie: Number(child.jibie) || 3, parent_name }, open);
    }
    return browseCard({
      target: `${kind}-${child.id}`,
      title: child.display_name || child.name || '',
      meta: child.intro || '进入',
      picture: child.cover_url,
      sign: kind === 'ancient' ? '📘' : '🎋',
      open,
    });
  }

  // paint() and append() both build their rows here, so later chunks follow the same rule for the
  // add button as the first.
  function rowsOf(items: WorkTrack[], entity: Entity): HTMLElement[] {
    return items.map(work => workRow(work, entity.parent_name !== NOVELS));
  }

  return {
    /** Nothing is known of it, or nothing yet. */
    clear(text: '加载中…' | '详情') {
      title.textContent = text;
      // The head is only hidden, as paintHead() sets each of its parts anew.
      head.hidden = true;
      children.replaceChildren();
      works.replaceChildren();
    },
    paint(kind: string, { entity = { id: 0 }, children: kids = [], items = [], pagination }: CatalogReply) {
      const faces = kids.map(child => childElement(kind, entity, child)).filter(face => face !== null);
      // One book among the children is enough to lay all of them out as a shelf.
      const isShelf = faces.some(face => face.classList.contains('lmr-guji-book'));
      children.className = isShelf ? 'home-catalog-guji-children' : 'home-browse-grid';
      renewChildren(children, faces);
      const none = toElement(html`<li class="empty-state">${NO_WORKS}</li>`);
      // The note that there are no works appears only if there are no children either. With
      // children alone the list stays empty.
      renewChildren(works, items.length || kids.length ? rowsOf(items, entity) : [none]);
      markPlaying();
      // Comes after the children are in place, since reportBook() counts them. A total above 0
      // offers playing even when this answer brought no works.
      paintHead(kind, entity, items.length > 0 || (pagination?.total ?? 0) > 0);
      clipBookNames(head);
      clipBookNames(children);
    },
    append(items: WorkTrack[], entity: Entity) {
      // Adds below what is there, so the rows already drawn and the scroll position stay.
      works.append(...rowsOf(items, entity));
      markPlaying();
    },
    /** Marks the work that the player holds, also while it pauses. */
    showPlaying(track: WorkTrack | null) {
      // Without a track this is the empty text, which takes the mark off the rows.
      playingId = String(track?.id ?? '');
      markPlaying();
    },
  };
}
