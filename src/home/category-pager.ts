/** The row of category pages under the top bar: which page shows, and how the app remembers it. */

import { afterLayout } from '../kernel/after-layout';
import { clamp } from '../kernel/clamp';
import { element, neededElement } from '../kernel/element';
import { onceHistoryRests } from '../kernel/history/history-steps';
import { isBridgeFileUrl, isNativeApp } from '../kernel/native-bridge';
import { painted } from '../kernel/painted';
import { pause } from '../kernel/pause';
import { probe } from '../kernel/probe';
import { withoutEndSlashes } from '../kernel/request/address';
import { readText, writeText } from '../kernel/storage/storage';
import { HOME_CATEGORY_KEY } from '../kernel/storage/stored-keys';
import type { ProbeExtra } from '../kernel/telemetry/probe-channel';
import { bindCategorySwipe } from './category-swipe';
import { type Home, PAGES, type PageId } from './home-state';

export interface CategoryPager {
  activePage(): PageId;
  /**
   * Without an argument this is the active page. It gives null if the document has no such
   * element.
   */
  pageElement(page?: PageId): HTMLElement | null;
  /** Slides to the page. Without animation the page in view starts anew as well. */
  goToPage(page: string, animate?: boolean): void;
  /** The video page comes and goes with its button. */
  syncVideoTabPages(): void;
  showNav(shown: boolean): void;
  setTopbarHeightVar(): void;
  /** Shows the page that was open last, and lets go of the place that the page's start has held for it. */
  start(): void;
  hideLoading(id: string): void;
  /** The full address of a picture on the media host. */
  absMedia(path: string): string;
  videoAccept(name: string, fields: ProbeExtra): void;
}

/**
 * Times only the lock on further turns. place() leaves the movement itself to the stylesheet, so
 * the two have to agree.
 */
const SLIDE_MS = 280;

export const isNative = (): 0 | 1 => (isNativeApp() ? 1 : 0);

export function createCategoryPager(home: Home): CategoryPager {
  const { state } = home;
  const slider = neededElement('home-content-slider');
  const strip = neededElement('home-slider-wrapper');
  const nav = neededElement('home-category-nav');
  const buttons = [...nav.querySelectorAll<HTMLElement>('.home-category-item')];
  // Holds back animated turns and new swipes while a slide runs; a turn without animation goes
  // through.
  let isSliding = false;

  const buttonOf = (page: string) => buttons.find(button => button.dataset['homePage'] === page);
  const activePage = () => state.PAGE_IDS[state.activeIndex]!;
  const pageElement = (page = activePage()) => element(`home-page-${page}`);

  /** Stands at the active page, or `dragged` pixels beside it. In shares of the width, which may change. */
  function place(animate: boolean, dragged = 0): void {
    strip.style.transition = animate ? '' : 'none';
    strip.style.transform = `translateX(calc(${-100 * state.activeIndex}% + ${dragged}px))`;
  }

  function markActive(): void {
    for (const button of buttons) {
      button.classList.toggle('is-active', button.dataset['homePage'] === activePage());
    }
    // Goes through all pages, not just those in PAGE_IDS, so the video page loses its mark and
    // becomes inert once it is taken out.
    for (const page of PAGES) {
      const isActive = page === activePage();
      pageElement(page)?.classList.toggle('is-active', isActive);
      // The focus stays out of the pages that nobody sees.
      pageElement(page)?.toggleAttribute('inert', !isActive);
    }
    const active = buttonOf(activePage());
    if (!active) return;
    void afterLayout(active).then(() =>
      active.scrollIntoView({ behavior: 'smooth', inline: 'center', block: 'nearest' }),
    );
  }

  function turnTo(index: number, animate: boolean): void {
    // Has to be set first, because everything after it finds the page through activePage().
    state.activeIndex = index;
    remember(activePage());
    place(animate);
    markActive();
    home.dirs.lazyLoadPage(activePage());
  }

  function goToPage(page: string, animate = true): void {
    // A page that is not in the list gives -1 and so leads to the first one.
    const index = Math.max(0, state.PAGE_IDS.indexOf(page as PageId));
    if (animate && (index === state.activeIndex || isSliding)) return;
    turnTo(index, animate);
    window.LmrStateWrite!.scrollTop(pageElement(), 0);
    if (!animate) return;
    isSliding = true;
    const slid = pause(SLIDE_MS).then(() => {
      isSliding = false;
    });
    // The tabs move as long as the pages do.
    window.LmrTaps?.lasts(slid);
  }

  function syncVideoTabPages(): void {
    // Read by name before the list changes, since the same index may then stand for another page.
    const before = activePage();
    const button = buttonOf('video')!;
    // Can hide the button but not show it: without the video shell there is nothing to open.
    button.hidden ||= !window.LmrHomeVideoShell;
    const hasVideo = !button.hidden;
    // Changed in place rather than replaced, so whoever holds the array sees the new list.
    state.PAGE_IDS.splice(0, Number.POSITIVE_INFINITY, ...PAGES.filter(page => hasVideo || page !== 'video'));
    neededElement('home-page-video').hidden = !hasVideo;
    const index = state.PAGE_IDS.indexOf(before);
    const told = { reason: hasVideo ? 'shown' : 'hidden', loggedIn: hasVideo ? 1 : 0 };
    probe('video.tab', { ...told, key: `tab-${hasVideo ? 'on' : 'off'}` });
    if (index < 0) return goToPage('recommend', false);
    // The page is the same and only its place in the row may have moved, so it is neither
    // remembered nor loaded again.
    state.activeIndex = index;
    place(false);
  }

  function start(): void {
    const root = document.documentElement;
    const hrefPage = new URLSearchParams(location.search).get('page') ?? '';
    const sess = readText(HOME_CATEGORY_KEY, '', 'session');
    // The address wins over the last visit in this session.
    const want = hrefPage || sess;
    const index = state.PAGE_IDS.indexOf(want as PageId);
    // Says for the report why the wish was or was not met. For ?page=video without a video button
    // the index is -1, the reason 'video-btn', and the first page opens.
    const skipped = !want ? 'empty' : index >= 0 ? 'ok' : want === 'video' ? 'video-btn' : 'not-in-ids';
    turnTo(Math.max(0, index), false);

    // Let go only after turnTo() has put the strip in its place, so the page does not jump when
    // the hold ends.
    root.classList.remove('lmr-home-cat-hold');
    root.removeAttribute('data-lmr-home-cat');
    root.style.removeProperty('--lmr-home-cat-x');

    // Noted now, because the report waits for the paint and the page may be turned before then.
    const page = activePage();
    const idsHasVideo = state.PAGE_IDS.includes('video') ? 1 : 0;
    const wish = { want, skipped, hrefPage, sess, idsHasVideo, native: isNative() };
    void painted().then(() => {
      const { width: recW = 0, left: recX = 0 } = pageElement('recommend')?.getBoundingClientRect() ?? {};
      const box = { recW: Math.round(recW), recX: Math.round(recX) };
      probe('home.cat', { reason: 'restore', key: page, page, ...wish, ...box });
    });
  }

  function setTopbarHeightVar(): void {
    const { style } = document.documentElement;
    const barHeight = document.querySelector<HTMLElement>('.topbar')?.offsetHeight;
    const navHeight = nav.offsetHeight;
    // Without a top bar the variable keeps its value.
    if (barHeight !== undefined) style.setProperty('--lmr-topbar-height', `${barHeight}px`);
    style.setProperty('--lmr-catnav-height', `${navHeight}px`);
  }

  nav.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('.home-category-item');
    const page = button?.dataset['homePage'];
    // A page outside the list is ignored here, while goToPage() would lead to the first one.
    if (page && state.PAGE_IDS.includes(page as PageId)) goToPage(page);
  });
  // The focus in a page that still slides in scrolls the slider towards it.
  slider.addEventListener('scroll', () => slider.scrollTo(0, 0));
  bindCategorySwipe(slider, {
    mayStart: () => !isSliding,
    width: () => strip.offsetWidth,
    drag(distance) {
      const width = strip.offsetWidth;
      // Limits the drag to the ends of the row. On page 1 of four, 400 px wide each, it may go
      // from -800 to 400.
      const most = state.activeIndex * width;
      const least = most - (state.PAGE_IDS.length - 1) * width;
      place(false, clamp(distance, least, most));
    },
    release(step) {
      // A step beyond either end finds no page and, like step 0, lets the strip slide back to
      // where it was.
      const page = state.PAGE_IDS[state.activeIndex + step];
      if (step && page) goToPage(page);
      else place(true);
    },
    scrolledDown() {
      if (activePage() === 'recommend') home.feed.loadAhead();
    },
  });

  return {
    activePage,
    pageElement,
    goToPage,
    syncVideoTabPages,
    start,
    showNav(shown) {
      nav.hidden = !shown;
      // The height is measured once layout has taken in that the row came or went.
      void afterLayout(document.body).then(setTopbarHeightVar);
    },
    setTopbarHeightVar,
    hideLoading(id) {
      const line = element(id);
      if (line) line.hidden = true;
    },
    absMedia(path) {
      // Empty paths and full addresses are returned as they are. From others a leading slash or ./
      // is cut, so ./img/a.png becomes img/a.png below the media base with one slash between.
      if (!path || /^https?:\/\//i.test(path)) return path;
      const base = withoutEndSlashes(window.LMR_CONTENT_CONFIG!.mediaBase);
      return `${base}/${path.replace(/^\.?\/+/, '')}`;
    },
    videoAccept: probe,
  };
}

/** Keeps the page for a reload, in a browser in the address as well. */
function remember(page: PageId): void {
  writeText(HOME_CATEGORY_KEY, page, 'session');
  // Pages opened from a file or through another scheme rely on session storage alone.
  if (isBridgeFileUrl(location.href) || !location.protocol.startsWith('http')) return;
  onceHistoryRests(() => {
    // Read only when history has come to rest, since a step still under way may change the
    // address.
    const address = new URL(location.href);
    if (page === 'recommend') address.searchParams.delete('page');
    else address.searchParams.set('page', page);
    // Replaces the entry, so turning pages adds no steps to Back, and hands on the state that is
    // stored with it.
    if (address.href !== location.href) history.replaceState(history.state, '', address);
  });
}
