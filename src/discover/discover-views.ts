/** The discover tab shows its own page, or a list of works that was opened from somewhere. */
import type { Hub } from '../content/hub-box';
import { probe } from '../kernel/probe';

export interface DiscoverViews {
  /** What the tab is to show at present. */
  showDiscover(): void;
  /** Notes where a list is opened from; closing it leads back there. */
  markDiscoverListOrigin(): void;
  closeDiscoverListUi(): void;
  /** A tap on the tab itself: its own page, whatever list was open. */
  openDiscoverFromNav(): void;
}

const LIST_KEY = 'discover-list';

function showView(isList: boolean): void {
  const browse = document.getElementById('discover-browse');
  const list = document.getElementById('discover-list-wrap');
  if (browse) browse.hidden = isList;
  if (list) list.hidden = !isList;
}

export function discoverViews(hub: Hub): DiscoverViews {
  function toBrowse(): void {
    const noList = { cid: 0, zid: 0, cidLabel: '', cidAvatar: '', cidIntro: '', query: '' };
    Object.assign(hub.state, noList, { mode: 'browse', discoverFrom: '' });
  }

  return {
    showDiscover() {
      if (hub.state.mode !== 'list') hub.state.mode = 'browse';
      showView(hub.state.mode === 'list');
    },
    markDiscoverListOrigin() {
      if (hub.state.tab !== 'discover') hub.state.discoverFrom = 'home';
      else if (hub.state.mode === 'browse') hub.state.discoverFrom = 'discover';
    },
    closeDiscoverListUi() {
      const from = hub.state.discoverFrom === 'home' ? 'home' : 'discover';
      const stacked = window.LmrOverlayStack?.contains(LIST_KEY) ? 1 : 0;
      toBrowse();
      const reason = from === 'home' ? 'home' : 'browse';
      probe('discover.list.close', { reason, from, stacked, tab: hub.state.tab, key: 'close', n: 1 });
      if (from === 'home') void hub.switchTab('home');
      else showView(false);
    },
    openDiscoverFromNav() {
      toBrowse();
      if (window.LmrOverlayStack?.contains(LIST_KEY)) window.LmrOverlayStack.discard(LIST_KEY);
      void hub.switchTab('discover');
      probe('discover.open', { reason: 'ok', tab: 'browse', vis: 1, n: 0, empty: 0, key: 'nav' });
    },
  };
}
