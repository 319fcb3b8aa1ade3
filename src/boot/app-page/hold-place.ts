/** Lets the first paint already show the tab and the home category that the user comes back to. */
import { PAGES, type PageId } from '../../home/home-state';
import { isNativeApp } from '../../kernel/native-bridge';
import { readText } from '../../kernel/storage/storage';
import { HOME_CATEGORY_KEY, TAB_KEY, UPDATED_KEY } from '../../kernel/storage/stored-keys';

const TABS = ['moments', 'discover', 'profile'];

const root = document.documentElement;

function heldTab(): string {
  const inAddress = location.hash.slice(1);
  // A known tab in the address wins over the stored one; any other hash falls back to it.
  const tab = TABS.includes(inAddress) ? inAddress : readText(TAB_KEY, '', 'session');
  // A guest whose address says moments gets no held tab, not the stored one.
  const allowed = tab !== 'moments' || window.LMR_SERVER_BOOT?.isLoggedIn;
  return allowed && TABS.includes(tab) ? tab : '';
}

function holdTab(): void {
  root.classList.add('lmr-web');
  const tab = heldTab();
  if (!tab) return;
  root.classList.add('lmr-web-tab-hold');
  root.dataset.lmrWebTab = tab;
}

/**
 * The class `lmr-logged-in` must be on the root element before this runs, or a member's category
 * is counted in the guests' shorter row.
 */
function holdCategory(): void {
  const category =
    new URLSearchParams(location.search).get('page') || readText(HOME_CATEGORY_KEY, '', 'session');
  const isMember = root.classList.contains('lmr-logged-in');
  const at = PAGES.filter(page => isMember || page !== 'video').indexOf(category as PageId);
  // -1 is an unknown category or one that guests lack, and 0 is the first page: neither needs a
  // shift. The page at place 2 moves the row by -200%.
  if (at < 1) return;
  root.classList.add('lmr-home-cat-hold');
  root.dataset.lmrHomeCat = category;
  root.style.setProperty('--lmr-home-cat-x', `${-100 * at}%`);
}

export function holdPlace(): void {
  if (readText(UPDATED_KEY, '', 'session') === '1') root.classList.add('lmr-ota-refresh-hold');
  if (!isNativeApp()) holdTab();
  holdCategory();
}

function markHeld(selector: string, attribute: string, held: string | undefined): void {
  // With nothing held, the buttons keep the state they have in the markup.
  if (!held) return;
  for (const button of document.querySelectorAll(selector)) {
    // Also takes the mark from the others, so that a button active in the markup doesn't stay so
    // beside the held one.
    button.classList.toggle('is-active', button.getAttribute(attribute) === held);
  }
}

export function markHeldCategory(): void {
  const videos = document.querySelectorAll<HTMLElement>('[data-home-page="video"], #home-page-video');
  // Follows the same class as `holdCategory`, so the buttons shown agree with the shift.
  for (const part of videos) part.hidden = !root.classList.contains('lmr-logged-in');
  markHeld('.home-category-item', 'data-home-page', root.dataset.lmrHomeCat);
}

export function markHeldTab(): void {
  markHeld('.bottom-nav-item', 'data-tab', root.dataset.lmrWebTab);
}
