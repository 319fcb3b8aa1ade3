/** The search page lies over the tab that it was opened from. */
import type { Hub, Tab } from '../content/hub-box';
import { PLACEHOLDER } from '../personal-home/header-search';

export interface SearchPage {
  openSearchPage(query?: string): void;
  closeSearchPage(): void;
  /** The top bar as the search page has it, or as all other tabs do. */
  setSearchChrome(on: boolean): void;
}

const byId = (id: string) => document.getElementById(id);
const input = () => byId('search-input') as HTMLInputElement;

function setSearchChrome(on: boolean): void {
  document.body.classList.toggle('lmr-search-open', on);
  const shown: [string, boolean][] = [
    ['lmr-home-logo', !on],
    ['btn-search-back', on],
  ];
  // The home page shows its own bar again.
  if (on) shown.push(['home-category-nav', false]);
  for (const [id, show] of shown) {
    const element = byId(id);
    if (element) element.hidden = !show;
  }
}

export function searchPage(hub: Hub): SearchPage {
  function leave(): void {
    // Otherwise the keyboard stays, and the next tap on the box opens nothing.
    input().blur();
    const back: Tab = hub.state.tabBeforeSearch;
    void hub.switchTab(back === 'search' ? 'home' : back);
    if (input().value.trim()) return;
    input().placeholder = PLACEHOLDER;
    window.UserHeaderRotatingSuggestion?.startRotation();
  }

  return {
    setSearchChrome,
    openSearchPage(query = '') {
      const isNew = hub.state.tab !== 'search';
      if (isNew) {
        hub.state.tabBeforeSearch = hub.state.tab;
        void hub.switchTab('search');
        window.LmrOverlayStack?.push('search', leave);
      }
      hub.state.query = query.trim();
      input().value = hub.state.query;
      input().focus();
    },
    closeSearchPage() {
      if (!window.LmrOverlayStack?.closeUntil('search')) leave();
    },
  };
}
