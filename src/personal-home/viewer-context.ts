/** Who is looking, and what they may do. Built anew at each question, so a sign-in shows at once. */
import { avatarUrl } from '../kernel/assets/media-address';
import { onAccountChange, onPageEvent } from '../kernel/page-events';
import { wholeNumber } from '../kernel/text/whole-number';
import type { UserRecord } from '../kernel/user';

export interface Viewer {
  isLoggedIn: boolean;
  /** 0 for none. */
  id: number;
  username: string;
  /** "站长", "管理员", "编辑", "会员"; empty for a guest. */
  level: string;
  user_level: string;
  /** As the source gave it. */
  avatar: string;
  is_promoter: boolean;
  promoter_title: string;
}

export type UserInfo = Pick<Viewer, 'isLoggedIn' | 'id' | 'username' | 'level' | 'avatar'>;

export interface ViewerInfo extends UserInfo {
  user_level: string;
  isAdminOrOwner: boolean;
  isAdmin: boolean;
  isOwner: boolean;
  isPromoter: boolean;
}

/** What the social pages ask. */
export interface UserHeader {
  isLoggedIn(): boolean;
  getUserId(): number;
  getUserData(): Pick<Viewer, 'id' | 'username' | 'user_level' | 'avatar'> | null;
  showLoginModal(): void;
  refreshStatus(): Viewer;
}

export interface SocialUser {
  bootUser(): Viewer;
  publishUserContext(): Viewer;
  showLogin(): void;
}

declare global {
  interface Window {
    LmrSocialUser?: SocialUser;
    UserHeader?: UserHeader;
    UserInfo?: UserInfo;
    ViewerInfo?: ViewerInfo;
    currentUser?: Viewer;
    userId?: number;
    userNickname?: string;
    userAvatar?: string;
    userLevel?: string;
  }
}

/**
 * Three sources are joined. The app's own user wins field by field, the page's boot data fills
 * many of the gaps, and the server's record only decides whether the viewer is a guest.
 */
function bootUser(): Viewer {
  const own: Partial<UserRecord> = window.LumoraNativeApp?.currentUser() ?? {};
  const server = window.LMR_SERVER_BOOT;
  const record = window.LMR_BOOTSTRAP;
  // A server that could not be asked has signed nobody out.
  const isGuest = record?.user?.logged_in === false && !record.unknown;
  // An own id of 0 falls through to the page: 0 there and a `userId` of 5 here give 5. For a guest
  // neither is looked at.
  const id = isGuest ? 0 : wholeNumber(own.id || server?.userId);
  // A sign-in flag without a usable id isn't enough, so whoever is logged in has an id above 0.
  const isLoggedIn = !isGuest && Boolean(own.logged_in || server?.isLoggedIn) && id > 0;
  // Without a sign-in the level is empty, and `publishUserContext` derives no owner or admin
  // rights from it.
  const level = isLoggedIn ? own.level || server?.level || '' : '';
  return {
    isLoggedIn,
    id,
    username: own.nickname || own.username || server?.nickname || server?.username || '',
    level,
    user_level: level,
    avatar: own.avatar_url || own.avatar || 'default_ava.png',
    is_promoter: Boolean(own.is_promoter || server?.is_promoter),
    promoter_title: own.promoter_title || server?.promoter_title || '',
  };
}

/**
 * Writes one viewer to all the globals in a single go, so they agree with one another. Values set
 * on them by hand last until the next call.
 */
function publishUserContext(): Viewer {
  const viewer = bootUser();
  const { isLoggedIn, id, username, level, user_level } = viewer;
  const avatar = avatarUrl(viewer.avatar);
  const isOwner = level === '站长';
  // An owner is an admin too, so `isAdmin` alone doesn't tell the two apart.
  const isAdmin = isOwner || level === '管理员';
  window.UserInfo = { isLoggedIn, id, username, level, avatar };
  window.ViewerInfo = {
    ...window.UserInfo,
    user_level,
    isAdminOrOwner: isAdmin,
    isAdmin,
    isOwner,
    isPromoter: isLoggedIn && viewer.is_promoter,
  };
  // This one keeps the avatar as the source gave it, while `UserInfo`, `ViewerInfo` and
  // `userAvatar` hold the result of `avatarUrl`.
  window.currentUser = viewer;
  window.userId = id;
  window.userNickname = username;
  window.userAvatar = avatar;
  window.userLevel = level;
  document.documentElement.classList.toggle('lmr-logged-in', isLoggedIn);
  // The body may not exist yet when this runs early in the page, so the root element carries the
  // class as well.
  document.body?.classList.toggle('lmr-logged-in', isLoggedIn);
  return viewer;
}

/**
 * Where there is no login dialog, the profile tab of the app takes its place.
 */
function showLogin(): void {
  if (window.LumoraLoginModal) window.LumoraLoginModal.show();
  else window.LmrContentApp?.switchTab('profile');
}

export function installViewerContext(): void {
  window.LmrSocialUser = { bootUser, publishUserContext, showLogin };
  // Even the plain questions go through `publishUserContext`, so asking for the id also refreshes
  // the globals and the classes.
  window.UserHeader = {
    isLoggedIn: () => publishUserContext().isLoggedIn,
    getUserId: () => publishUserContext().id,
    getUserData() {
      const { isLoggedIn, id, username, user_level, avatar } = publishUserContext();
      return isLoggedIn ? { id, username, user_level, avatar: avatarUrl(avatar) } : null;
    },
    showLoginModal: showLogin,
    refreshStatus: publishUserContext,
  };
  // Fills the globals at once, for code that reads them before the account first changes.
  publishUserContext();
  onAccountChange(publishUserContext);
  onPageEvent('lumora-auth-changed', publishUserContext);
}
