/** One main panel at a time, and what each tab does when it comes into view. */

import { isMember } from '../kernel/account';
import { pause } from '../kernel/pause';
import { probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import { trackFirstContent } from './first-content-probe';
import { byId, type Hub, isTab, TAB_LABELS, TABS, type Tab } from './hub-box';
import { createTabScrollMemory } from './tab-scroll-memory';
import { persistWebTab } from './web-tab';

export interface TabSwitch {
  /** Settles when the tab is there, with its scripts. */
  switchTab(name: string): Promise<void>;
  /** The home tab as it starts: the recommendations, with no catalogue open. */
  goHome(): void;
  /** Opens the listening lists; Back returns to the given tab. */
  openLibraryFrom(tab?: Tab): void;
  ensureLazyList(list?: string): Promise<void>;
}

/**
 * Scripts that a tab needs beyond those of the start. A tab without an entry is shown with no
 * wait.
 */
const LAZY_BY_TAB: Partial<Record<Tab, string>> = {
  profile: 'js-06-profile',
  moments: 'js-05-moments',
  library: 'js-07-sync-library',
};
/** What Back undoes within a tab. */
const STEPS: Record<string, Tab> = { search: 'search', library: 'library', 'discover-list': 'discover' };
/**
 * The longest that the profile tab waits for its scripts before it asks for its numbers anyway.
 */
const PROFILE_NUMBERS_MS = 10_000;

const ensureLazyList = (list = '') => window.LmrLazyLists?.ensure(list) ?? Promise.resolve();

/** A login dialog that stays over a signed-in user's page is a fault worth hearing of. */
function reportOpenLogin(): void {
  const dialog = byId('loginModal');
  if (!dialog?.classList.contains('show')) return;
  // Looks up which element lies at the middle of the settings button. If that is not the button,
  // the note names what covers it.
  const { x, y, width, height } = byId('btn-profile-settings')!.getBoundingClientRect();
  const hitId = document.elementFromPoint(x + width / 2, y + height / 2)?.id ?? '';
  const facts = { show: 1, hidden: dialog.hidden ? 1 : 0, hitId };
  probe('login.sheet', { reason: 'still-show', ...facts, key: 'login-sheet' });
}

export function tabSwitch(hub: Hub): TabSwitch {
  const latest = createLatest();
  const scroll = createTabScrollMemory();
  let deletedSeen = 0;

  async function switchTab(name: string): Promise<void> {
    const askedAt = Date.now();
    // A video that still loads must not open over what the user has gone on to.
    window.LmrVideoPager?.close();
    // An unknown name leads to the home tab instead of failing.
    let tab: Tab = isTab(name) ? name : 'home';
    if (tab === 'moments' && !isMember()) {
      hub.reportAccessDeny('moments-tab', { level: 'guest', key: 'deny-moments-tab' });
      tab = 'home';
    }
    // Every switch begins a new turn, also one that has nothing to load. If the user asks for the
    // library and taps home while its scripts load, the library's turn is over and it returns
    // below without showing.
    const wanted = latest.begin();
    const list = LAZY_BY_TAB[tab];
    // A list that is not registered, or has no entries, needs no wait.
    const hasToLoad = list !== undefined && Boolean(window.__LMR_LAZY_LISTS__?.[list]?.length);
    // The profile tab is the exception: it is shown at once and its scripts are awaited
    // afterwards, so a slow network does not hold back the panel.
    if (hasToLoad && tab !== 'profile') {
      await ensureLazyList(list);
      if (!wanted()) return;
    }
    show(tab, askedAt);
    if (tab !== 'profile') return;
    // Whichever comes first ends the wait. The pause does not cancel the loading, which goes on
    // behind it.
    await Promise.race([ensureLazyList(list), pause(PROFILE_NUMBERS_MS)]);
    const lazy = { waitMs: Date.now() - askedAt, reqMs: -1, firstMs: -1, settleMs: -1, empty: -1 };
    const none = { home: 0, n: 0, sh: 0, pending: 0, tries: 0 };
    probe('tab.data-first', { reason: 'lazy-done', tab, key: 'tab-profile-lazy', ...lazy, ...none });
    await window.LmrProfileCenter?.kickNumbers();
  }

  // Runs without a pause from start to end, so no other switch can come in between. The order
  // matters: what lies over the old tab is closed, its place is noted, and only then do the state
  // and the panels change.
  function show(tab: Tab, askedAt: number): void {
    hub.closeFullPlayer(true);
    hub.shell?.miniBar.closeQueue(true);
    // Search lies over the tab that it was opened from, and leads back to it.
    const left = tab === 'search' ? [] : Object.keys(STEPS).filter(step => STEPS[step] !== tab);
    // 'replaced' tells a step that the user has moved on, so its hide callback must not lead back.
    // Going to discover closes 'search' and 'library' this way but keeps 'discover-list', which
    // belongs to that tab.
    for (const step of left) window.LmrLayers!.close(step, 'replaced');
    // Needs the old tab in hub.state.tab and its panel still visible, so it stands before both
    // change.
    scroll.remember(hub.state.tab);
    hub.state.tab = tab;
    window.LmrFetchLane?.setFocus(tab === 'search' ? '' : tab);
    persistWebTab(tab);
    paintTab(tab);
    trackFirstContent(tab, askedAt);
    enter(tab);
    // Last, because the panel must be visible and its entry work started before a scroll position
    // can hold.
    scroll.restore(tab);
  }

  function paintTab(tab: Tab): void {
    const root = document.documentElement;
    root.classList.remove('lmr-web-tab-hold');
    delete root.dataset['lmrWebTab'];
    hub.setSearchChrome(tab === 'search');
    // Under search, the subtitle and the lit button stay those of the tab it was opened from.
    if (tab !== 'search') {
      const subtitle = byId('top-subtitle');
      if (subtitle) subtitle.textContent = TAB_LABELS[tab];
      for (const button of document.querySelectorAll<HTMLElement>('.bottom-nav-item')) {
        button.classList.toggle('is-active', button.dataset['tab'] === tab);
      }
    }
    for (const name of TABS) {
      const panel = byId(`panel-${name}`);
      if (panel) panel.hidden = name !== tab;
    }
    root.classList.toggle('lmr-tab-home', tab === 'home');
    document.body.classList.toggle('lmr-tab-home', tab === 'home');
    document.body.classList.toggle('lmr-library-open', tab === 'library');
  }

  function enter(tab: Tab): void {
    if (tab === 'home') window.LmrHomeShell?.onHomeTabShow?.();
    else window.LmrHomeShell?.onHomeTabHide?.();
    // Whoever wants the list must set the mode before switching, as the openers of genres and
    // authors do.
    if (tab === 'discover') (hub.state.mode === 'list' ? hub.showDiscoverList : hub.showDiscoverBrowse)();
    if (tab === 'library') window.LumoraLibrary?.onTabShow();
    // The dialog is told to close first, so the report only finds one that stayed open in spite of
    // that.
    if (['profile', 'moments', 'discover'].includes(tab) && isMember()) {
      hub.closeLogin();
      reportOpenLogin();
    }
    if (tab === 'profile') void enterProfile();
    if (tab === 'moments') enterMoments();
  }

  async function enterProfile(): Promise<void> {
    const center = window.LmrProfileCenter;
    document.documentElement.classList.remove('lmr-native-sheet-out');
    window.LumoraAppBuildInfo?.ensureBadgeElements();
    center?.paintCachedStats();
    center?.paintUpdateDots();
    window.LmrProgressKeep?.pin();
    // The two requests run side by side. The user may have left the tab by the time both are done,
    // hence the look at the panel before the quiet sync.
    await Promise.all([hub.refreshProfile(true), center?.refreshStats()]);
    if (!byId('panel-profile')?.hidden) window.LumoraUserWorks?.syncQuiet(isMember());
  }

  function enterMoments(): void {
    byId('moments-container')?.classList.add('show');
    const deleted = Object.keys(window.LmrDeletedMomentIds ?? {}).length;
    // A list that shows its empty state counts as filled, so having no moments does not cause a
    // reload on each visit.
    const isBlank = !byId('momentsList')?.querySelector('.moment-item, .user-moment-item, .empty-state');
    if (!window.__lmrMomentsInited) window.initMomentsPage?.();
    // Only once for each deletion, since a reload loses the place in the list.
    else if (deleted > deletedSeen || isBlank) window.reloadMomentsList?.();
    // Noted on every visit, the first one included. With 2 deletions and 0 seen the list reloads
    // once; on the next visit 2 is not more than 2, and it stays as it is.
    deletedSeen = deleted;
  }

  // Some phones lose the place while the app rests.
  document.addEventListener('visibilitychange', () => {
    // Stores the place as the page goes out of sight and puts it back on return, for the tab that
    // is open then.
    if (document.hidden) scroll.remember(hub.state.tab);
    else scroll.restore(hub.state.tab);
  });

  return {
    switchTab,
    ensureLazyList,
    goHome() {
      // Home has no scripts to wait for, so its panel is already up when the next lines move to
      // the recommendations.
      void switchTab('home');
      window.LmrHomeShell?.goToPage?.('recommend');
      window.LmrHomeShell?.closeCatalog?.();
      probe('home.nav-reset', { reason: 'recommend', key: 'home-nav' });
    },
    openLibraryFrom(tab = hub.state.tab) {
      // Opened from the library itself, Back would lead nowhere new, so it goes home instead.
      const back = tab === 'library' ? 'home' : tab;
      void switchTab('library');
      window.LmrLayers!.open({
        key: 'library',
        kind: 'step',
        element: byId('panel-library')!,
        // Back switches to the earlier tab. When another tab replaces the library, that switch is
        // already under way and this one must not start.
        hide: how => how === 'closed' && void switchTab(back),
      });
    },
  };
}
