/** The discover tab shows its own page, or a list of works that was opened from somewhere. */
import type { DiscoverContext } from '../content/discover-context';
import { neededElement } from '../kernel/element';
import { createPager } from '../kernel/pager';
import { flag, probe } from '../kernel/probe';
import { createFeedStrips } from './feed-strips';
import { createRankPages } from './rank-pages';
import { createSquareColumn, createSquarePage } from './square';
import { playSquareShare, type SquareSubmission } from './square-play';
import { LIST_KEY } from './work-list';

export interface DiscoverTab {
  showDiscoverBrowse(): void;
  showDiscoverList(): void;
  /** Notes where a list is opened from; closing it leads back there. */
  markDiscoverListOrigin(): void;
  closeDiscoverListUi(): void;
  /** A tap on the tab itself: its own page, whatever list was open. */
  openDiscoverFromNav(): void;
  /** Asks for the ranks ahead, so that the tab opens filled. */
  initDiscoverRankUi(): void;
  playSquareShare(item: SquareSubmission): Promise<boolean>;
}

declare global {
  interface Window {
    LmrDiscoverRank?: {
      attach(app: DiscoverContext): DiscoverTab;
      /** Draws the ranks that have come once more. False when none has. */
      replayPaints(): boolean;
    };
  }
}

function showView(isList: boolean): void {
  neededElement('discover-browse').hidden = isList;
  neededElement('discover-list-wrap').hidden = !isList;
}

function bindRankPager(): void {
  const track = neededElement('discover-rank-track');
  const pager = createPager({
    tabs: neededElement('discover-rank-tabs'),
    pager: neededElement('discover-rank-pager'),
    track,
  });
  // The keyboard reaches the rows of all ranks, also those beside the screen.
  track.addEventListener('focusin', ({ target }) => {
    if (!(target as Element).matches(':focus-visible')) return;
    pager.show([...track.children].findIndex(page => page.contains(target as Node)));
  });
}

function attach(app: DiscoverContext): DiscoverTab {
  const { state } = app;
  const play = (item: SquareSubmission) => playSquareShare(app, item);
  const ranks = createRankPages(app);
  const loadFeed = createFeedStrips(app);
  const loadSquare = createSquareColumn(play);
  const squarePage = createSquarePage(play);
  bindRankPager();
  window.LmrDiscoverRank!.replayPaints = ranks.replay;

  function forgetList(): void {
    const noList = { cid: 0, zid: 0, cidLabel: '', cidAvatar: '', cidIntro: '', query: '' };
    Object.assign(state, noList, { mode: 'browse', discoverFrom: '' });
    app.dropList();
  }

  function showDiscoverBrowse(): void {
    state.mode = 'browse';
    squarePage.close();
    showView(false);
    ranks.replay();
    void Promise.all([ranks.load(), loadSquare(), loadFeed()]);
  }

  return {
    showDiscoverBrowse,
    showDiscoverList: () => showView(true),
    initDiscoverRankUi: () => void ranks.load(),
    playSquareShare: play,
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
  window.LmrDiscoverRank = { attach, replayPaints: () => false };
}
