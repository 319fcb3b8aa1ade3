/** The facades of the message pages, until the script of these pages puts its own in their place. */
import { watchAccount } from '../kernel/account';
import { lateRoom, tellNotLoaded } from '../kernel/late-room';
import { createLatest } from '../kernel/request/latest';

/**
 * Each facade that needs the script loads it first and then calls the same name on window again.
 * By then the script must have put its own module there, or the call would come back to the
 * facade.
 */
export function installMessageEntry(): void {
  const pages = '#lmr-message-root button:not([data-social-back])';
  const load = lateRoom('message-pages', pages, { ofMembers: true });
  const latest = createLatest();

  /** A page that was left again meanwhile, or opened for another account, is not filled: that would read it. */
  async function fill(bodyClass: string, run: () => void): Promise<void> {
    const [isLatest, sameAccount] = [latest.begin(), watchAccount()];
    // A failed load becomes false, so the promise that the callers drop doesn't reject for it.
    const isThere = await load().then(
      () => true,
      () => false,
    );
    // A newer fill or another page has the screen now, so nothing is closed or told either.
    if (!isLatest() || !document.body.classList.contains(bodyClass)) return;
    if (isThere && sameAccount()) return run();
    // Reached when the load failed or the account changed; only the failure is told.
    window.LmrSocialMessage!.closeMessageRoot();
    if (!isThere) tellNotLoaded();
  }

  async function list() {
    // Unlike in fill, a failed load rejects here and reaches the caller.
    await load();
    return window.MessageListModule!;
  }

  window.MessageListModule = {
    init: comesBack => void fill('show-message-list', () => window.MessageListModule!.init(comesBack)),
    loadMessageList: async options => (await list()).loadMessageList(options),
    markAsRead: async conversationId => (await list()).markAsRead(conversationId),
    // Needs none of the pages, so it doesn't load them.
    refreshUnreadCount: () => window.LmrSocialMessage!.pollUnread(),
    loadNotificationCounts: async () => (await list()).loadNotificationCounts(),
  };
  window.MessageDetailModule = {
    init: (...thread) => void fill('show-message-detail', () => window.MessageDetailModule!.init(...thread)),
    cleanup() {},
  };
  window.NotificationModule = {
    initCommentNotificationsPage: () =>
      void fill('show-comment-notifications', () =>
        window.NotificationModule!.initCommentNotificationsPage(),
      ),
    initLikeNotificationsPage: () =>
      void fill('show-like-notifications', () => window.NotificationModule!.initLikeNotificationsPage()),
  };
}
