/** The works of one genre or author, page by page, in place of the discover tab's own page. */
import type { DiscoverContext } from '../content/discover-context';
import { contentApi } from '../content/hub-box';
import { neededElement } from '../kernel/element';
import { html, toElement } from '../kernel/html';
import { createLatest } from '../kernel/request/latest';
import { sentenceOf } from '../kernel/request/message-of';
import { encodeFields } from '../kernel/request/request';
import { rowsOf, textOf } from '../kernel/text/ragged';
import type { WorkTrack } from '../kernel/work';
import { indexedRow, onRow } from './indexed-rows';
import { bindPageButtons, setStatus } from './page-buttons';
import { playAll } from './play-all';
import { ask, type Paging, pagingOf, perPage, type WorksPage } from './requests';

export interface WorkList {
  loadList(page: number): Promise<void>;
  renderCategoryDetailHead(): void;
  /** The list was left: an answer that is under way is not wanted. */
  dropList(): void;
}

function rowOf({ title, cover_url, duration_label, genre_name }: WorkTrack, index: number): HTMLElement {
  // Blank parts are filtered out, so a work with only a genre shows no stray dot.
  const meta = [duration_label, genre_name].map(textOf).filter(Boolean).join(' · ');
  return indexedRow(index, { title: textOf(title), cover: textOf(cover_url), meta });
}

export function createWorkList(app: DiscoverContext): WorkList {
  const { state } = app;
  const list = neededElement('works-list');
  const heading = neededElement('list-heading');
  const paintButtons = bindPageButtons(
    { prev: 'btn-page-prev', label: 'pager-label', next: 'btn-page-next' },
    loadList,
  );
  const latest = createLatest();
  // Describes the last page that loaded; a failed load leaves it alone, so the pager returns to
  // it.
  let paging: Paging = { page: 1, totalPages: 1, total: 0 };
  // The works behind the rows, in the same order; the handlers below look them up by row index.
  let works: WorkTrack[] = [];

  // A search never has the genre or author head, even if an id were still set.
  const hasHead = () => state.mode !== 'search' && (state.cid > 0 || state.zid > 0);

  // The default is worked out on each call; playing all passes its own number of rows.
  function listUrl(page: number, per_page = perPage()): string {
    // Search mode without a query falls through to the plain works list.
    if (state.mode === 'search' && state.query) {
      return `${contentApi()}/search.php?${encodeFields({ q: state.query, page, per_page })}`;
    }
    const filter = { cid: state.cid || undefined, zid: state.zid || undefined };
    return `${contentApi()}/works.php?${encodeFields({ page, per_page, recorded: 1, ...filter })}`;
  }

  function headingText(): string {
    if (state.mode === 'search') return `搜索「${state.query}」`;
    // The author is tested before the genre, so with both ids set the heading speaks of the
    // author.
    if (state.zid > 0) return state.cidLabel || '作者作品';
    return state.cid > 0 ? state.cidLabel || '体裁作品' : '精选诵读';
  }

  function renderCategoryDetailHead(): void {
    neededElement('category-detail-head').hidden = !hasHead();
    neededElement('category-detail-name').textContent = state.cidLabel || (state.zid > 0 ? '作者' : '体裁');
    const intro = neededElement('category-detail-intro');
    intro.textContent = state.cidIntro;
    intro.hidden = !state.cidIntro;
    const avatar = neededElement<HTMLImageElement>('category-detail-avatar');
    // Without an avatar the old picture stays in `src`, but the next line hides it.
    if (state.cidAvatar) avatar.src = state.cidAvatar;
    avatar.hidden = !state.cidAvatar;
    heading.textContent = headingText();
    // The plain heading and the detail head are never shown together: each is hidden exactly when
    // the other is not.
    heading.hidden = hasHead();
  }

  function renderList(items: WorkTrack[]): void {
    works = items;
    list.replaceChildren(...items.map(rowOf));
  }

  async function loadList(page: number): Promise<void> {
    // Begun before anything is painted, so a quick second page turn outdates the first answer.
    const current = latest.begin();
    app.showDiscoverList();
    renderCategoryDetailHead();
    setStatus('list-status', '加载中…');
    // The previous page numbers stay on show while the new ones are on their way.
    paintButtons({ ...paging, loading: true });
    try {
      const answer = await ask<WorksPage>(listUrl(page));
      if (!current()) return;
      if (!answer.success) throw new Error(answer.message || '加载失败');
      paging = pagingOf(answer, page);
      renderList(rowsOf(answer.items));
      // renderList has just set `works`, so this tests the new page. The player gets a copy, and
      // changes to its queue do not disturb the row lookup.
      if (works.length) app.player.submitQueue([...works], 0, 'play');
      else list.append(toElement(html`<li class="empty-state">暂无作品</li>`));
      setStatus('list-status', `共 ${paging.total} 篇`);
    } catch (error) {
      if (!current()) return;
      // Clears the rows and `works` together, so no row is left that points to a missing work.
      renderList([]);
      setStatus('list-status', `加载失败：${sentenceOf(error, '网络错误')}`, true);
    }
    // Reached after success and failure alike, to end the loading state. Overtaken loads have
    // returned earlier and leave the pager to the newer one.
    paintButtons(paging);
  }

  // The pointer goes down before the click comes, which gives the prefetch a head start on
  // playing.
  onRow(list, 'pointerdown', index => app.prefetchWork(works[index]!));
  onRow(list, 'click', index => {
    // Any play elsewhere has replaced the hub's list.
    state.items = [...works];
    app.playFromList(index);
  });
  neededElement('btn-discover-back').addEventListener('click', () => {
    // If no such layer was there to close, the list is closed directly.
    if (!window.LmrLayers!.close('discover-list')) app.closeDiscoverListUi();
  });
  const playAllButton = neededElement('btn-discover-play-all');
  playAllButton.addEventListener('click', () => {
    // The id prefers the author, as the heading does: zid 7 gives 'discover-7', and with neither
    // id it is 'discover-list'.
    const source = { id: `discover-${state.zid || state.cid || 'list'}`, name: headingText() };
    void playAll(app, playAllButton, rows => listUrl(1, rows), source);
  });

  return {
    loadList,
    renderCategoryDetailHead,
    dropList() {
      latest.drop();
      // Besides dropping the answer under way, this forgets rows and page numbers, so the next
      // list does not open with those of the last.
      renderList([]);
      paging = { page: 1, totalPages: 1, total: 0 };
    },
  };
}
