/** What the search page shows: things to find, or what was found. */

import type { DiscoverContext } from '../../content/discover-context';
import { contentApi } from '../../content/hub-box';
import { neededElement } from '../../kernel/element';
import { onAccountChange } from '../../kernel/page-events';
import { flag, probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { sentenceOf } from '../../kernel/request/message-of';
import { encodeFields } from '../../kernel/request/request';
import { flagOf } from '../../kernel/text/ragged';
import { ask, perPage } from '../requests';
import { createRecentSearches } from './recent-searches';
import { createLanding, LANDING_FAILED, type SearchLanding } from './search-landing';
import { createResults, type SearchResult } from './search-results';

/**
 * The failure fields are spread last, so their reason replaces the 'empty' that a count of 0
 * gives: a failed landing goes out as 'http', not as 'empty'.
 */
function report(branch: 'landing' | 'query', n: number, failure?: object): void {
  probe('search.run', { reason: n ? 'ok' : 'empty', n, empty: flag(!n), branch, key: branch, ...failure });
}

/** Gives the function that runs a query; an empty one shows what there is to find. */
export function createSearch(app: DiscoverContext): (query: string) => Promise<void> {
  const { state } = app;
  const input = neededElement<HTMLInputElement>('search-input');
  const ranges = [...neededElement('search-duration').querySelectorAll('button')];
  const searches = createRecentSearches();
  const landing = createLanding(app, searches);
  // The callback reads `asked` only when a page is turned, by which time the declaration two lines
  // down has run.
  const results = createResults(app, page => runSearch(asked.query, page));
  // Landing and query share this one guard, so beginning either makes an answer still under way
  // for the other stale.
  const latest = createLatest();
  let asked = { query: '', page: 1 };
  /** Empty: any length. It holds for one visit to the page. */
  let duration = '';
  // Until the first watch is set nothing counts as the same visit, so the first call starts with
  // no length chosen.
  let isSameVisit = () => false;

  function showView(isResults: boolean): void {
    scrollTo(0, 0);
    neededElement('search-heading').textContent = isResults ? '搜索结果' : '搜索';
    neededElement('search-empty').hidden = isResults;
    neededElement('search-results-wrap').hidden = !isResults;
    for (const tag of ranges) {
      const isChosen = tag.dataset['range'] === (duration || 'default');
      tag.classList.toggle('is-active', isChosen);
      tag.setAttribute('aria-pressed', String(isChosen));
    }
  }

  async function loadSearchLanding(): Promise<void> {
    const current = latest.begin();
    state.query = '';
    asked = { query: '', page: 1 };
    results.clear();
    landing.begin();
    showView(false);
    // A network failure becomes null here, which leaves three outcomes: shown, refused by the
    // server, or never answered.
    const answer = await ask<SearchLanding>(`${contentApi()}/search.php`).catch(() => null);
    if (!current()) return;
    if (answer?.success) report('landing', landing.show(answer));
    else if (answer) landing.refuse();
    if (answer) return;
    landing.fail();
    report('landing', 0, { reason: 'http', text: LANDING_FAILED });
  }

  async function runSearch(query: string, page = 1): Promise<void> {
    // An empty query still searches when a length is chosen; only with neither does the landing
    // page come up.
    if (!query && !duration) return loadSearchLanding();
    const current = latest.begin();
    const fields = { q: query, page, per_page: perPage(), duration: duration || undefined };
    const asking = ask<SearchResult>(`${contentApi()}/search.php?${encodeFields(fields)}`);
    // The retry button, the pager and the length buttons all repeat what is noted here, so it must
    // be set before the answer can fail.
    asked = { query, page };
    Object.assign(state, { mode: 'search', query, cid: 0, zid: 0 });
    if (query) searches.remember(query);
    results.begin();
    showView(true);
    try {
      const answer = await asking;
      if (!current()) return;
      // A refusal is thrown into the catch below, so it is shown and reported in the same way as a
      // network failure.
      if (!answer.success) throw new Error(answer.message || '搜索失败');
      const isEmpty = flagOf(answer.empty);
      // The landing begins its own request, which makes this query stale, and blanks `asked`. The
      // chosen length stays as it was.
      if (isEmpty) void loadSearchLanding();
      report('query', isEmpty ? 0 : results.show(answer, { query, page, worksOnly: duration !== '' }));
    } catch (error) {
      // An overtaken query must stay silent when it fails too, or its error would wipe the results
      // of the newer one.
      if (!current()) return;
      results.clear(`搜索失败：${sentenceOf(error, '网络错误')}`);
      report('query', 0, { reason: 'http' });
    }
  }

  const onTap = (id: string, run: () => unknown) => neededElement(id).addEventListener('click', run);
  onTap('btn-search-retry', () => runSearch(asked.query, asked.page));
  onTap('btn-search-random', () => {
    // Cleared before loading, because showView reads the length to mark the active button.
    duration = '';
    input.value = '';
    void loadSearchLanding();
  });
  for (const tag of ranges) {
    // The 'default' button stands for the empty length; showView makes the same translation the
    // other way round.
    const range = tag.dataset['range'] === 'default' ? '' : tag.dataset['range']!;
    tag.addEventListener('click', () => {
      if (range === duration) return;
      duration = range;
      // No page is passed, so a new length starts again at page 1 of the same query.
      void runSearch(asked.query);
    });
  }

  onAccountChange(({ from }) => {
    if (!from) return;
    if (state.tab === 'search') void loadSearchLanding();
    else landing.begin();
  });

  return query => {
    // This asks the watch left by the previous call, so it has to come before the next line
    // replaces that watch. Within one visit the length carries over to the next query.
    if (!isSameVisit()) duration = '';
    isSameVisit = window.LmrLayers!.watch('search');
    return runSearch(query);
  };
}
