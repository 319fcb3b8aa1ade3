/** The search page lies over the tab that it was opened from. */

import type { DiscoverContext } from '../../content/discover-context';
import { contentApi } from '../../content/hub-box';
import { neededElement } from '../../kernel/element';
import { onAccountChange } from '../../kernel/page-events';
import { flag, probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { sentenceOf } from '../../kernel/request/message-of';
import { encodeFields } from '../../kernel/request/request';
import { flagOf } from '../../kernel/text/ragged';
import { PLACEHOLDER } from '../../personal-home/header-search';
import { ask, perPage } from '../requests';
import { createRecentSearches } from './recent-searches';
import { createLanding, LANDING_FAILED, type SearchLanding } from './search-landing';
import { createResults, type SearchResult } from './search-results';

export interface SearchPage {
  openSearchPage(query?: string): void;
  /** Returns to the tab that was open before. */
  leaveSearchPage(): void;
  /** The top bar as the search page has it, or as all other tabs do. */
  setSearchChrome(on: boolean): void;
}

declare global {
  interface Window {
    LmrSearchPage?: { attach(app: DiscoverContext): SearchPage };
  }
}

function setSearchChrome(on: boolean): void {
  document.body.classList.toggle('lmr-search-open', on);
  neededElement('lmr-home-logo').hidden = on;
  neededElement('btn-search-back').hidden = !on;
  // The home page shows its own bar again.
  if (on) neededElement('home-category-nav').hidden = true;
}

function report(branch: 'landing' | 'query', n: number, failure?: object): void {
  probe('search.run', { reason: n ? 'ok' : 'empty', n, empty: flag(!n), branch, key: branch, ...failure });
}

function attach(app: DiscoverContext): SearchPage {
  const { state } = app;
  const input = neededElement<HTMLInputElement>('search-input');
  const ranges = [...neededElement('search-duration').querySelectorAll('button')];
  const searches = createRecentSearches();
  const landing = createLanding(app, searches);
  const results = createResults(app, page => runSearch(asked.query, page));
  const latest = createLatest();
  let asked = { query: '', page: 1 };
  /** Empty: any length. */
  let duration = '';

  const showsResults = () => !neededElement('search-results-wrap').hidden;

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
    const answer = await ask<SearchLanding>(`${contentApi()}/search.php`).catch(() => null);
    if (!current()) return;
    if (answer?.success) report('landing', landing.show(answer));
    if (answer) return;
    landing.fail();
    report('landing', 0, { reason: 'http', text: LANDING_FAILED });
  }

  async function runSearch(query: string, page = 1): Promise<void> {
    if (!query && !duration) return loadSearchLanding();
    const current = latest.begin();
    const fields = { q: query, page, per_page: perPage(), duration: duration || undefined };
    const asking = ask<SearchResult>(`${contentApi()}/search.php?${encodeFields(fields)}`);
    asked = { query, page };
    Object.assign(state, { mode: 'search', query, cid: 0, zid: 0 });
    if (query) searches.remember(query);
    results.begin();
    showView(true);
    try {
      const answer = await asking;
      if (!current()) return;
      if (!answer.success) throw new Error(answer.message || '搜索失败');
      const isEmpty = flagOf(answer.empty);
      if (isEmpty) void loadSearchLanding();
      report('query', isEmpty ? 0 : results.show(answer, { query, page, worksOnly: duration !== '' }));
    } catch (error) {
      if (!current()) return;
      results.clear(`搜索失败：${sentenceOf(error, '网络错误')}`);
      report('query', 0, { reason: 'http' });
    }
  }

  /** The empty box of the other tabs suggests something. */
  function restBox(): void {
    if (input.value.trim()) return;
    input.placeholder = PLACEHOLDER;
    window.UserHeaderRotatingSuggestion?.startRotation();
  }

  function leaveSearchPage(): void {
    // Otherwise the keyboard stays, and the next tap on the box opens nothing.
    input.blur();
    // The page opens afresh next time, so it has no place to come back to.
    scrollTo(0, 0);
    void app.switchTab(state.tabBeforeSearch === 'search' ? 'home' : state.tabBeforeSearch);
    restBox();
  }

  function openSearchPage(words = ''): void {
    const query = words.trim();
    const isNew = state.tab !== 'search';
    if (isNew) {
      state.tabBeforeSearch = state.tab;
      void app.switchTab('search');
      window.LmrLayers!.open({
        key: 'search',
        kind: 'step',
        element: neededElement('panel-search'),
        hide: how => how === 'closed' && leaveSearchPage(),
      });
    }
    input.value = query;
    input.focus();
    if (query || isNew || !showsResults()) void runSearch(query);
  }

  const onTap = (id: string, run: () => unknown) => neededElement(id).addEventListener('click', run);
  onTap('btn-search-back', () => window.LmrLayers!.close('search') || leaveSearchPage());
  onTap('btn-search-retry', () => runSearch(asked.query, asked.page));
  onTap('btn-search-random', () => {
    duration = '';
    input.value = '';
    void loadSearchLanding();
  });
  for (const tag of ranges) {
    const range = tag.dataset['range'] === 'default' ? '' : tag.dataset['range']!;
    tag.addEventListener('click', () => {
      if (range === duration) return;
      duration = range;
      void runSearch(asked.query);
    });
  }

  onAccountChange(({ from }) => {
    // A guest may have signed in to hear what they have found.
    if (!from) return;
    input.value = '';
    state.query = '';
    if (state.tab === 'search') return void loadSearchLanding();
    landing.begin();
    restBox();
  });

  return { setSearchChrome, openSearchPage, leaveSearchPage };
}

export function installSearchPage(): void {
  window.LmrSearchPage = { attach };
}
