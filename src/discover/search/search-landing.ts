/** What the search page offers before anything is typed: hot words, the last queries, some works. */
import type { DiscoverContext } from '../../content/discover-context';
import { neededElement } from '../../kernel/element';
import { html, paint } from '../../kernel/html';
import type { ServerAnswer } from '../../kernel/request/request';
import { rowsOf } from '../../kernel/text/ragged';
import type { WorkTrack } from '../../kernel/work';
import { setStatus } from '../page-buttons';
import { listOf, trimmed } from '../requests';
import type { RecentSearches } from './recent-searches';
import { hitCard, hitChip, onHit, playHit } from './search-hits';

export interface SearchLanding extends ServerAnswer {
  hot_keywords: string[];
  browse_any: WorkTrack[];
}

export const LANDING_FAILED = '搜索失败：网络错误';
const FORGET = '清空最近搜索';

/**
 * The words borrow the chip of a hit. Their id is 0 because a tap goes by the chip's index, not by
 * an id. Without words the whole block is hidden.
 */
function paintWords(block: 'hot' | 'recent', words: string[]): void {
  neededElement(`search-${block}-wrap`).hidden = words.length === 0;
  const chips = words.map((name, index) => hitChip({ id: 0, name }, index, ''));
  paint(neededElement(`search-${block}-tags`), html`${chips}`);
}

export function createLanding(app: DiscoverContext, searches: RecentSearches) {
  const browse = neededElement('search-browse-hits');
  /** None before the first ones have come. */
  let hot: string[] | undefined;
  // The words as they were last painted. Taps count in this copy, so a search that another tab has
  // stored since can't shift them.
  let recent: string[] = [];
  let works: WorkTrack[] = [];

  function paintRecent(): void {
    recent = searches.list();
    // The chip that clears the list comes first and takes index 0, so each word sits one further
    // on than in `recent`. With no words there is nothing to clear, and the block goes away.
    paintWords('recent', recent.length ? [FORGET, ...recent] : []);
  }

  /** Of the first hot words, so that the last queries don't move when they come. */
  function keepPlace(isWaiting: boolean): void {
    if (!hot) neededElement('search-hot-wrap').hidden = !isWaiting;
  }

  onHit(neededElement('search-hot-tags'), 'click', index => app.openSearchPage(hot![index]));
  onHit(neededElement('search-recent-tags'), 'click', index => {
    // Chip 3 is therefore `recent[2]`.
    if (index > 0) return app.openSearchPage(recent[index - 1]);
    searches.forget();
    paintRecent();
  });
  // `works` is read at the time of the tap, so the listeners bound here fit whatever `show` has
  // put there last.
  onHit(browse, 'pointerdown', index => app.prefetchWork(works[index]!));
  onHit(browse, 'click', index => playHit(app, works[index]!, works));

  return {
    // Run before the answer is there: the stored queries appear at once, and a failure text from
    // last time is removed.
    begin(): void {
      paintRecent();
      keepPlace(true);
      setStatus('search-landing-status', '');
    },
    /** Tells how many things it shows. */
    show(answer: Partial<SearchLanding>): number {
      // Even an empty list counts as having come, and from then on `keepPlace` leaves the block
      // alone. Blank words are dropped before painting, so that the chips and `hot` count alike.
      hot = listOf(answer.hot_keywords).map(trimmed).filter(Boolean);
      works = rowsOf(answer.browse_any);
      paintWords('hot', hot);
      // The index on a card is its place in `works`, which is what the taps on `browse` look up.
      const cards = works.map(({ id, full_title, title, duration_label }, index) =>
        hitCard({ id, name: full_title || title, duration_label }, index, ''),
      );
      paint(browse, cards.length ? html`${cards}` : html`<p class="discover-empty">没有作品</p>`);
      neededElement('search-browse-wrap').hidden = false;
      return hot.length + works.length;
    },
    /** The server has nothing to offer now. */
    refuse: () => keepPlace(false),
    // Hides what came from the server. The recent queries come from the phone and stay.
    fail(): void {
      neededElement('search-hot-wrap').hidden = true;
      neededElement('search-browse-wrap').hidden = true;
      setStatus('search-landing-status', LANDING_FAILED, true);
    },
  };
}
