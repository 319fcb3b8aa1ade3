/** Finds a work by its title, and plays it without leaving the page. */

import { html, toElement } from '../../kernel/html';
import { probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { requestJson } from '../../kernel/request/request';
import type { WorkTrack } from '../../kernel/work';
import type { PageState } from './page-state';

export interface TitleSearch {
  openSearch(): void;
  closeSearch(): void;
  isSearchOpen(): boolean;
  /**
   * Settles without throwing when the request fails; the failure is shown in the list instead.
   */
  runPlayerSearch(text: string): Promise<void>;
}

const NAMELESS = '佚名';
const BACK_KEY = 'player-search';

/**
 * The full title wins over the short one. The author is added unless empty, nameless or already in
 * the label: "静夜思" with "李白" gives "静夜思，李白", while "李白诗选" stays as it is.
 */
function labelOf({ full_title, title, artist }: WorkTrack): string {
  const label = full_title?.trim() || title?.trim() || '';
  const author = artist?.trim() ?? '';
  return author && author !== NAMELESS && !label.includes(author) ? `${label}，${author}` : label;
}

export function createTitleSearch(state: PageState): TitleSearch {
  const { searchBox, searchInput, searchDrop } = state.els;
  const newest = createLatest();
  const isSearchOpen = () => searchBox.classList.contains('active');

  // Called without rows, it empties and hides the list and takes has-hits off the panel.
  function show(...rows: HTMLElement[]): void {
    searchDrop.replaceChildren(...rows);
    searchDrop.style.display = rows.length ? 'block' : 'none';
    state.panel.classList.toggle('has-hits', rows.length > 0);
  }

  const say = (text: string) => show(toElement(html`<div class="player-search-empty">${text}</div>`));

  function rowOf(work: WorkTrack, index: number): HTMLElement {
    const row = toElement(html`
      <a class="player-search-item" href="#" data-idx="${index}" data-id="${work.id}">${labelOf(work)}</a>`);
    // The link leads nowhere, so its own action is stopped. The present work is paused and the
    // search closed before the chosen one starts as a queue of one.
    row.addEventListener('click', event => {
      event.preventDefault();
      void state.core.pause();
      closeSearch();
      void state.onPlayQueue([work], 0, { keepTingdan: true, from: 'search' });
    });
    return row;
  }

  async function runPlayerSearch(text: string): Promise<void> {
    // Begun even for blank text, so that an earlier answer still on its way cannot fill the list
    // just emptied.
    const current = newest.begin();
    const wanted = text.trim();
    if (!wanted) return show();
    say('搜索中…');
    try {
      const query = `q=${encodeURIComponent(wanted)}&per_page=12&works_only=1&title_only=1`;
      const url = `${window.LMR_CONTENT_CONFIG!.contentApiBase}/search.php?${query}`;
      const { items } = await requestJson<{ items?: WorkTrack[] }>(url);
      if (!current()) return;
      if (items?.length) show(...items.map(rowOf));
      else say('没有符合条件的作品');
    } catch {
      // A search that was overtaken keeps its failure to itself, or it would wipe the hits of the
      // newer one.
      if (!current()) return;
      say('搜索失败');
      probe('player.search', { reason: 'fail', key: 'search-fail' });
    }
  }

  function reveal(): void {
    searchBox.hidden = false;
    searchBox.classList.add('active');
    searchInput.focus();
  }

  // Drops the running search first; its answer would otherwise fill a box that is closed.
  function conceal(): void {
    newest.drop();
    searchBox.classList.remove('active');
    show();
    document.documentElement.classList.remove('lmr-native-search-open');
  }

  // Closes through the layers by key and does not call conceal directly: conceal is the hide step
  // given to them in openSearch.
  const closeSearch = () => void window.LmrLayers!.close(BACK_KEY);

  /** A tap beside the hits takes them away, and presses nothing else. */
  function leaveHits(event: MouseEvent): void {
    // Taps pass untouched when the search is closed, the list is empty or the tap is in the box
    // itself.
    if (!isSearchOpen() || !searchDrop.hasChildNodes() || searchBox.contains(event.target as Node)) return;
    event.preventDefault();
    event.stopPropagation();
    newest.drop();
    show();
  }

  // Listens in the capture phase, ahead of the buttons inside the panel, so that stopping the
  // event keeps it from reaching them.
  state.panel.addEventListener('click', leaveHits, true);

  return {
    openSearch() {
      // Over the phone's own screen it is a sheet like the others.
      const isOverScreen = window.LumoraNativeApp?.isNativePlayerUiOpen();
      window.LmrLayers!.open({
        key: BACK_KEY,
        kind: isOverScreen ? 'sheet' : 'step',
        element: searchBox,
        show: reveal,
        hide: conceal,
      });
    },
    closeSearch,
    isSearchOpen,
    runPlayerSearch,
  };
}
