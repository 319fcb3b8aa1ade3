/** The search page lies over the tab that it was opened from. What it finds, `search-run.ts` shows. */

import type { DiscoverContext } from '../../content/discover-context';
import { neededElement } from '../../kernel/element';
import { onAccountChange } from '../../kernel/page-events';
import { PLACEHOLDER } from '../../personal-home/header-search';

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

function attach(app: DiscoverContext): SearchPage {
  const { state } = app;
  const input = neededElement<HTMLInputElement>('search-input');
  const showsResults = () => !neededElement('search-results-wrap').hidden;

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
    if (!query && !isNew && showsResults()) return;
    state.query = query;
    app.runSearch(query);
  }

  neededElement('btn-search-back').addEventListener(
    'click',
    () => window.LmrLayers!.close('search') || leaveSearchPage(),
  );
  onAccountChange(({ from }) => {
    // A guest may have signed in to hear what they have found.
    if (!from) return;
    input.value = '';
    state.query = '';
    if (state.tab !== 'search') restBox();
  });

  return { setSearchChrome, openSearchPage, leaveSearchPage };
}

export function installSearchPage(): void {
  window.LmrSearchPage = { attach };
}
