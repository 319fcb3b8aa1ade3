/** The top bar, and links that older pages of the web site have left in texts. */

import { oncePageParsed } from '../kernel/once-page-parsed';
import { onAccountChange } from '../kernel/page-events';
import { bindHeaderSearch } from './header-search';

const TURN_MS = 300;
const UNREAD_KEY = 'social.unread';

/**
 * An id that the page lacks is skipped, so the rest of the start goes on without that button. The
 * browser's own action is cancelled, because `run` takes its place.
 */
function onClick(id: string, run: () => void): void {
  document.getElementById(id)?.addEventListener('click', event => {
    event.preventDefault();
    run();
  });
}

function bindThemeToggle(): void {
  const button = document.getElementById('theme-toggle');
  const icon = document.getElementById('theme-icon');
  const themes = window.ThemeManager;
  if (!button || !icon || !themes) return;
  // The icon stands for the theme that a click would bring: a sun while it is dark, a moon while
  // it is light.
  const paint = () => {
    const isDark = themes.getTheme() === 'dark';
    icon.classList.toggle('lmr-i-sun', isDark);
    icon.classList.toggle('lmr-i-moon', !isDark);
    button.title = isDark ? '切换到日间模式' : '切换到夜间模式';
    button.setAttribute('aria-label', button.title);
  };
  paint();
  window.addEventListener('themechange', paint);
  button.addEventListener('click', event => {
    event.preventDefault();
    event.stopPropagation();
    themes.toggleTheme();
    // Asked at each click, so a changed system setting counts without a reload.
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    if (!isCalm)
      icon.animate({ transform: ['none', 'rotate(360deg)'] }, { duration: TURN_MS, easing: 'ease-out' });
  });
}

function goHome(): void {
  window.LmrSocialOverlay!.hideSocialOverlays();
  window.LmrContentApp?.goHome();
}

function openMessages(): void {
  window.switchToMessageListPage!();
}

/** What a link of the web site opens in the app; nothing for links that stay links. */
function placeOf(href: string): (() => void) | undefined {
  // `id` has to open the query or follow an `&`: "moment-detail.php?from=1&id=42" gives "42",
  // while "moment-detail.php?uid=42" gives nothing.
  const moment = /moment-detail\.php\?(?:[^#]*&)?id=(\d+)/.exec(href)?.[1];
  if (moment) return () => window.switchToMomentDetailPage!(moment);
  // Replies open in place, through the handlers of their own page.
  if (/zanfer\.php|comment-detail\.php/.test(href)) return () => {};
  if (href.includes('profile.php')) return () => window.LmrSocialUser!.showLogin();
  const work = /player\.php\?id=(\d+)/.exec(href)?.[1];
  return work ? () => window.LmrPlayTrackFromMoment!(work) : undefined;
}

/**
 * A click on something inside a link counts as a click on the link. Outside of links no pattern in
 * `placeOf` matches, and the event goes on untouched.
 */
function openOldLink(event: MouseEvent): void {
  const link = (event.target as Element | null)?.closest?.('a[href]');
  const open = placeOf(link?.getAttribute('href') ?? '');
  if (!open) return;
  event.preventDefault();
  open();
}

function startChrome(): void {
  window.LmrSocialUser!.publishUserContext();
  bindThemeToggle();
  bindHeaderSearch();
  onClick('lmr-home-logo', goHome);
  onClick('message-bubble', openMessages);
  for (const button of document.querySelectorAll('[data-social-back]')) {
    button.addEventListener('click', () => window.goBack!());
  }
  const { pollUnread, updateUnreadBadge } = window.LmrSocialMessage!;
  void pollUnread();
  window.LmrCycleTable!.every(UNREAD_KEY, pollUnread);
  onAccountChange(() => {
    // The badge is emptied before the poll, because a failed poll changes nothing and would leave
    // the former account's count standing.
    updateUnreadBadge(0);
    void pollUnread();
  });
  // Listening in the capture phase lets this run before the handlers of the elements themselves.
  // The event isn't stopped, so those handlers still get it; that is what the reply links rely on.
  document.addEventListener('click', openOldLink, true);
}

export function installSocialChrome(): void {
  oncePageParsed(startChrome);
}
