/** The one way between the social screens, and back out of them. */

import { isMember } from '../kernel/account';
import { html, paint } from '../kernel/html';
import { emitPageEvent } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { wholeNumber } from '../kernel/text/whole-number';
import { COMMENTS, LIKES, LIST, MESSAGES, OVER_CONVERSATIONS, THREAD } from './message-root';
import { MOMENT, PERSONAL_HOME } from './social-layers';

interface SocialNav {
  switchToSearchPage(query?: string): void;
  switchToMessageListPage(): void;
  switchToMessageDetailPage(userId?: string | number, conversationId?: string | number): void;
  switchToCommentNotificationsPage(): void;
  switchToLikeNotificationsPage(): void;
  switchToMomentDetailPage(momentId: string | number): void;
  switchToPersonalHomePage(userId: string | number): void;
  switchToCommentDetailPage(commentId: string | number): void;
  switchToMomentsPage(): void;
  switchToProfilePage(): void;
  switchToDiscoverPage(): void;
  switchToZanferPage(): void;
  /** Closes the topmost social screen; with `fromPop` the history has stepped back already. */
  goBack(fromPop?: boolean): void;
}

declare global {
  interface Window extends Partial<SocialNav> {
    LmrSocialNav?: SocialNav;
  }
}

/**
 * Looked up at each call rather than once at load, so the social scripts need to be there only
 * when a screen is switched.
 */
const messages = () => window.LmrSocialMessage!;
const layers = () => window.LmrSocialOverlay!;
const shows = (bodyClass: string) => document.body.classList.contains(bodyClass);

/**
 * The overlays go first, so that the tab is not switched underneath a social screen that still
 * covers it.
 */
function leaveFor(tab: string): void {
  layers().hideSocialOverlays();
  window.LmrContentApp?.switchTab(tab);
}

/**
 * True means that the caller must stop: the visitor is a guest, and the login has been put up in
 * place of the screen.
 */
function needSignIn(): boolean {
  if (isMember()) return false;
  window.LmrSocialUser!.showLogin();
  return true;
}

function switchToMessageListPage(): void {
  if (needSignIn()) return;
  // Read before showMessagePane, so that it tells whether the messages were open before this call
  // and not because of it.
  const comesBack = messages().isMessageRootOpen();
  messages().setReturnUid(0);
  messages().showMessagePane(LIST.id, LIST.bodyClass);
  window.MessageListModule?.init(comesBack);
}

/**
 * Without a user id, 0 and an empty string included, this ends in the message list, which makes
 * its own check for a guest.
 */
function switchToMessageDetailPage(userId?: string | number, conversationId?: string | number): void {
  if (!userId) return switchToMessageListPage();
  if (needSignIn()) return;
  // Remembers that the thread was opened from a personal home. goBack reads it: 0 leads back to
  // the message list, any other number makes it close a layer instead. So it must be set on each
  // way into a thread, or the value of the last one would decide.
  messages().setReturnUid(shows(PERSONAL_HOME.bodyClass) ? wholeNumber(userId) : 0);
  messages().showMessagePane(THREAD.id, THREAD.bodyClass);
  window.MessageDetailModule?.init(userId, conversationId);
}

/**
 * The layer opens at once and the code for it loads behind it. A failed load, a missing door and a
 * missing part all throw inside the try, so each of them ends in the same failure note.
 */
async function switchToMomentDetailPage(momentId: string | number): Promise<void> {
  layers().showOverlay(MOMENT.id, MOMENT.bodyClass);
  try {
    await window.LmrContentApp?.ensureLazyList('js-05-moments');
    window.LmrMomentsDoor!.part<(id: string | number) => void>('moments.detail')!(momentId);
  } catch {
    const content = document.getElementById('momentContentArea');
    if (content) paint(content, html`<div class="empty-state">动态加载失败，请返回重试</div>`);
  }
}

async function switchToPersonalHomePage(user: string | number): Promise<void> {
  // An id that gives no whole number other than 0 opens nothing, not even an empty layer.
  const userId = wholeNumber(user);
  if (!userId) return;
  layers().showOverlay(PERSONAL_HOME.id, PERSONAL_HOME.bodyClass);
  await window.LmrContentApp?.ensureLazyList('js-06-profile');
  // The user may have closed the home while its script was loading. Filling it then would start
  // requests for a page that nobody sees.
  if (!shows(PERSONAL_HOME.bodyClass)) return;
  const home = window.LmrSocialDoor!.get<{ initPersonalHomePage?(id: number): void }>('social.home');
  home?.initPersonalHomePage?.(userId);
}

/**
 * Here fromPop only changes the reported reason; where the step leads depends on the open pane and
 * the return uid alone.
 */
function goBack(fromPop = false): void {
  const flag = (bodyClass: string) => (shows(bodyClass) ? 1 : 0);
  probe('message.back', {
    reason: fromPop ? 'pop' : 'tap',
    list: flag(LIST.bodyClass),
    detail: flag(THREAD.bodyClass),
    key: 'msg-back',
  });
  // Both are taken off the object and called bare, so neither may depend on `this`.
  const { isMessageSubPane, getReturnUid } = messages();
  // A thread opened from the list has return uid 0 and goes back to the list. One opened from the
  // home of user 7 has 7, and the layers are tried in the given order instead. The search stops at
  // the first close that reports success, so one step back does not shut several screens.
  if (isMessageSubPane() && !getReturnUid()) switchToMessageListPage();
  else [PERSONAL_HOME.id, MOMENT.id, OVER_CONVERSATIONS, MESSAGES].some(key => window.LmrLayers!.close(key));
}

export function installPageSwitcher(): void {
  const nav: SocialNav = {
    switchToSearchPage(query = '') {
      // Without the content app the query travels as a page event, for whoever listens.
      if (window.LmrContentApp) void window.LmrContentApp.openSearchPage(query);
      else emitPageEvent('lmr-open-search', { q: query });
    },
    switchToMessageListPage,
    switchToMessageDetailPage,
    switchToCommentNotificationsPage() {
      messages().showMessagePane(COMMENTS.id, COMMENTS.bodyClass);
      window.NotificationModule?.initCommentNotificationsPage();
    },
    switchToLikeNotificationsPage() {
      messages().showMessagePane(LIKES.id, LIKES.bodyClass);
      window.NotificationModule?.initLikeNotificationsPage();
    },
    switchToMomentDetailPage: momentId => void switchToMomentDetailPage(momentId),
    switchToPersonalHomePage: userId => void switchToPersonalHomePage(userId),
    switchToCommentDetailPage: commentId => window.LmrMomentReplies?.open(commentId),
    switchToMomentsPage() {
      leaveFor('moments');
      // Marks the deleted moments again after the switch, so that a card of one does not stay in
      // the list now in view. The ids arrive as strings, being object keys.
      for (const id of Object.keys(window.LmrDeletedMomentIds!)) window.LmrMarkMomentDeleted!(id, true);
    },
    switchToProfilePage: () => leaveFor('profile'),
    switchToDiscoverPage: () => leaveFor('home'),
    switchToZanferPage: () => leaveFor('home'),
    goBack,
  };
  window.LmrSocialNav = nav;
  // The social pages and the page's own markup call these by their bare names.
  Object.assign(window, nav);
}
