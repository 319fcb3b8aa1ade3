/** The discover tab shows its own page, or a list of works that was opened from somewhere. */
import type { DiscoverContext } from '../content/discover-context';
import { neededElement } from '../kernel/element';
import { lateRoom, tellNotLoaded } from '../kernel/late-room';
import { flag, probe } from '../kernel/probe';
import { playSquareShare, type SquareSubmission } from './square-play';
import type { WorkList } from './work-list';

/** What `discover-pages.ts` adds to the hub when it comes. Until then, whoever calls these waits for it. */
export interface DiscoverPages extends WorkList {
  /** Brings the tab's own page up to date. */
  loadBrowse(): unknown;
  /** Shows what is found, or without a query what there is to find. */
  runSearch(query: string): unknown;
}

export interface DiscoverTab extends Pick<DiscoverPages, 'loadBrowse' | 'runSearch'> {
  showDiscoverBrowse(): void;
  showDiscoverList(): void;
  /** Notes where a list is opened from; closing it leads back there. */
  markDiscoverListOrigin(): void;
  closeDiscoverListUi(): void;
  /** A tap on the tab itself: its own page, whatever list was open. */
  openDiscoverFromNav(): void;
  playSquareShare(item: SquareSubmission): Promise<boolean>;
}

declare global {
  interface Window {
    LmrDiscoverRank?: {
      attach(app: DiscoverContext): DiscoverTab;
      /** What it was attached to, for the pages that come later. */
      app?: DiscoverContext;
      /** Draws the ranks that have come once more. False when none has. */
      replayPaints(): boolean;
    };
    LmrDiscoverWorkList?: { attach(app: DiscoverContext): WorkList };
  }
}

const LIST_KEY = 'discover-list';

function showView(isList: boolean): void {
  neededElement('discover-browse').hidden = isList;
  neededElement('discover-list-wrap').hidden = !isList;
}

/** `load` brings the pages, whose script looks for itself what has been opened. */
function attach(app: DiscoverContext, load: () => unknown): DiscoverTab {
  const { state } = app;
  window.LmrDiscoverRank!.app = app;

  function forgetList(): void {
    const noList = { cid: 0, zid: 0, cidLabel: '', cidAvatar: '', cidIntro: '', query: '' };
    Object.assign(state, noList, { mode: 'browse', discoverFrom: '' });
    app.dropList();
  }

  function showDiscoverBrowse(): void {
    state.mode = 'browse';
    showView(false);
    app.loadBrowse();
  }

  return {
    loadBrowse: load,
    runSearch: load,
    showDiscoverBrowse,
    showDiscoverList: () => showView(true),
    playSquareShare: item => playSquareShare(app, item),
    markDiscoverListOrigin() {
      if (state.tab !== 'discover') state.discoverFrom = 'home';
      else if (state.mode === 'browse') state.discoverFrom = 'discover';
    },
    closeDiscoverListUi() {
      const from = state.discoverFrom === 'home' ? 'home' : 'discover';
      const stacked = flag(window.LmrLayers!.isOpen(LIST_KEY));
      forgetList();
      const reason = from === 'home' ? 'home' : 'browse';
      probe('discover.list.close', { reason, from, stacked, tab: state.tab, key: 'close', n: 1 });
      if (from === 'home') void app.switchTab('home');
      else showDiscoverBrowse();
    },
    openDiscoverFromNav() {
      forgetList();
      window.LmrLayers!.close(LIST_KEY, 'replaced');
      void app.switchTab('discover');
      const vis = flag(!neededElement('panel-discover').hidden);
      probe('discover.open', { reason: 'ok', tab: 'browse', vis, n: 0, empty: flag(!vis), key: 'nav' });
    },
  };
}

export function installDiscoverTab(): void {
  const load = lateRoom('discover-pages', '#panel-discover, #panel-search');
  const open = () => load().catch(tellNotLoaded);
  window.LmrDiscoverRank = { attach: app => attach(app, open), replayPaints: () => false };
  window.LmrDiscoverWorkList = {
    attach: () => ({ loadList: open, renderCategoryDetailHead() {}, dropList() {} }),
  };
}
