/** The home tab as it comes into view and goes, is pulled down, or is back online. */
import { probe } from '../kernel/probe';
import type { Home } from './home-state';

const isInView = () => document.getElementById('panel-home')?.hidden === false;

export const tabHooks = ({ tabs, slideshow, dirs }: Home) => ({
  onHomeTabShow() {
    const page = tabs.activePage();
    tabs.showNav(true);
    dirs.lazyLoadPage(page);
    void window.LmrHomeWarm?.bar();
    window.LmrHomeWarm?.go();
    probe('home.tab-load', { reason: 'show', page, n: 1, empty: 0, key: 'home-tab' });
    if (page === 'recommend') slideshow.startSlideshow();
  },
  onHomeTabHide() {
    tabs.showNav(false);
    slideshow.stopSlideshow();
    window.LmrPullRefresh?.reset();
  },
});

export function keepTabFresh({ state, tabs, dirs }: Home): void {
  window.LmrPullRefresh?.register({
    id: 'home',
    // The pages beside it keep their place, which must not keep this one from being pulled.
    root: () => tabs.pageElement(),
    active: isInView,
    refresh: dirs.refreshActiveHomePage,
  });
  window.addEventListener('online', () => {
    const page = tabs.activePage();
    if (isInView() && !state.loaded[page]) dirs.lazyLoadPage(page);
  });
}
