/** The hits of a query in nine categories, one in view at a time. */
import type { DiscoverContext } from '../../content/discover-context';
import { neededElement } from '../../kernel/element';
import { html, paint } from '../../kernel/html';
import { rowsOf, textOf } from '../../kernel/text/ragged';
import type { WorkTrack } from '../../kernel/work';
import { bindPageButtons, setStatus } from '../page-buttons';
import { type Paging, pagingOf, type WorksPage } from '../requests';
import { hitCard, hitChip, onHit, openHit, playHit, type SearchHit, trackOf } from './search-hits';

/**
 * The order matters: `show` opens the first of these that has hits.
 */
const SEARCH_CATS = [
  'player',
  'genre',
  'author',
  'collection',
  'type',
  'ancient',
  'tingdan',
  'user',
  'yuanwen',
] as const;
type Category = (typeof SEARCH_CATS)[number];

export interface SearchResult extends WorksPage {
  /** The server takes the query for none. */
  empty: boolean;
  /**
   * A category that is left out counts as one without hits.
   */
  groups: Partial<Record<Category, { label?: string; items?: SearchHit[] }>>;
}

interface Asked {
  query: string;
  page: number;
  /** Only works have a length to filter by. */
  worksOnly: boolean;
}

/**
 * These hits are works or passages of works: they are drawn as cards and a tap plays them. The
 * others are chips that open a page.
 */
const isPlayed = (category: Category) => category === 'player' || category === 'yuanwen';
const hostOf = (category: Category) => neededElement(`search-${category}-hits`);

export function createResults(app: DiscoverContext, loadPage: (page: number) => unknown) {
  const nav = neededElement('search-category-nav');
  const panes = neededElement('search-categories');
  const retry = neededElement('btn-search-retry');
  const paintButtons = bindPageButtons(
    { prev: 'btn-search-prev', label: 'pager-search-label', next: 'btn-search-next' },
    loadPage,
  );
  const tabOf = (category: Category) => nav.querySelector<HTMLElement>(`[data-category="${category}"]`)!;
  // `groups`, `works` and `paging` belong to one answer and are replaced together in `show`. The
  // listeners below are bound once and read them at the time of the tap.
  let groups: SearchResult['groups'] = {};
  let works: WorkTrack[] = [];
  // Without an answer this is page 1 of 1, which keeps the pager hidden.
  let paging: Paging = pagingOf({}, 1);
  let shown: Category = 'player';
  let loading = false;

  const hitsOf = (category: Category) => rowsOf(groups[category]?.items);

  function paintPager(): void {
    // Pages belong to the works alone, so the pager goes away in the other categories, and also
    // when there is just one page.
    neededElement('search-pager-wrap').hidden = shown !== 'player' || paging.totalPages <= 1;
    paintButtons({ ...paging, loading });
  }

  // Changes what is in view and fetches nothing: the panes were painted when the answer came. The
  // pager is painted last because it depends on `shown`.
  function switchSearchCategory(category: Category): void {
    shown = category;
    for (const other of SEARCH_CATS) {
      tabOf(other).classList.toggle('is-active', other === category);
      tabOf(other).setAttribute('aria-pressed', String(other === category));
      hostOf(other).parentElement!.hidden = other !== category;
    }
    paintPager();
  }

  function paintPane(category: Category, query: string): void {
    const hits = hitsOf(category);
    // The server's label goes before the text of the tab. With three hits, "作者" becomes "作者（3）";
    // with none it stays bare.
    const label = textOf(groups[category]?.label) || tabOf(category).textContent;
    hostOf(category).previousElementSibling!.textContent = hits.length ? `${label}（${hits.length}）` : label;
    const drawn = hits.map((hit, index) => (isPlayed(category) ? hitCard : hitChip)(hit, index, query));
    paint(
      hostOf(category),
      hits.length ? html`${drawn}` : html`<p class="discover-empty">没有找到相关结果</p>`,
    );
  }

  for (const category of SEARCH_CATS) {
    const hit = (index: number) => hitsOf(category)[index]!;
    // A passage is queued with the other passages, a work with the works of the answer. Hits and
    // `works` are separate lists that needn't run alike, so `playHit` finds the place by id and
    // not by index.
    const queue = () => (category === 'yuanwen' ? hitsOf(category).map(trackOf) : works);
    tabOf(category).addEventListener('click', () => switchSearchCategory(category));
    if (isPlayed(category)) {
      onHit(hostOf(category), 'pointerdown', index => app.prefetchWork(trackOf(hit(index))));
      onHit(hostOf(category), 'click', index => playHit(app, hit(index), queue()));
    } else onHit(hostOf(category), 'click', index => openHit(app, hit(index), category));
  }

  return {
    // The hits of the last query stay in place while the new ones are on their way. Painting the
    // pager passes `loading` on to its buttons.
    begin(): void {
      loading = true;
      retry.hidden = true;
      setStatus('search-status', '搜索中…');
      paintPager();
    },
    /** Tells how many works were found. */
    show(answer: Partial<SearchResult>, { query, page, worksOnly }: Asked): number {
      loading = false;
      groups = answer.groups ?? {};
      works = rowsOf(answer.items);
      paging = pagingOf(answer, page);
      // Every category is painted, empty ones too, so that nothing of the last query is left
      // behind a tab.
      for (const category of SEARCH_CATS) paintPane(category, query);
      const first = SEARCH_CATS.find(category => hitsOf(category).length);
      // The tabs are pointless when just works were asked for, or when no category has hits. The
      // pane of works is shown then, with its text for no results if it is empty.
      nav.hidden = worksOnly || !first;
      panes.hidden = false;
      setStatus('search-status', '');
      switchSearchCategory(worksOnly || !first ? 'player' : first);
      // Passages have the last tab, which lies beyond the screen's edge.
      if (shown !== 'player' || nav.scrollLeft)
        tabOf(shown).scrollIntoView({ block: 'nearest', inline: 'center' });
      // The total spans all pages. Where the server gives none, the works on this page are
      // counted.
      return paging.total || works.length;
    },
    /** Takes the hits away; with a text, says why. */
    clear(failure = ''): void {
      loading = false;
      paging = pagingOf({}, 1);
      // The panes are hidden and not emptied; the next `show` paints them anew before it reveals
      // them.
      nav.hidden = true;
      panes.hidden = true;
      retry.hidden = !failure;
      setStatus('search-status', failure, true);
      paintPager();
    },
  };
}
