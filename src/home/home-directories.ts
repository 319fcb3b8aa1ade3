/*
 * Fills the catalog and grids objects already in place instead of replacing them, so parts that
 * hold them get the new methods.
 */
import { installVideoFeed } from '../video-pager/home-feed';
import { createCatalogPanel } from './catalog-panel';
import { createDirectoryPages } from './directory-pages';

/** Takes the place of what `late-pages.ts` has put there. */
export function installHomeDirectories(): void {
  const home = window.__lmrHome!;
  Object.assign(home.catalog, createCatalogPanel(home));
  Object.assign(home.grids, createDirectoryPages(home));
  installVideoFeed(home.state);
  home.catalog.showPlaying(window.LmrContentApp?.getCurrentTrack() ?? null);
  const page = home.tabs.activePage();
  // Visits the page that was opened before these parts came.
  if (page !== 'recommend') home.grids.visit(page);
}
