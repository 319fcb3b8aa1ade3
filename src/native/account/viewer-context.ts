/**
 * The user as other pages and older scripts look for them. These are copies, made anew with every record:
 * the app's own code asks `kernel/account.ts`.
 */
import type { ServerBoot } from '../../boot/app-page/server-boot';
import { isOwner, isStaff, viewer } from '../../kernel/account';
import { type UserRecord, userIdOf } from '../../kernel/user';

/**
 * Built by viewerOf. Here the avatar is as the record has it, whereas UserInfo, ViewerInfo and
 * userAvatar carry the one that avatarUrl returns.
 */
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
  /**
   * Holds the same value as isAdmin, namely isStaff(level). Only isOwner tells the owner apart.
   */
  isAdminOrOwner: boolean;
  isAdmin: boolean;
  isOwner: boolean;
  isPromoter: boolean;
}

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
 * LmrSocialAvatar is looked up at each call, so it may be installed later. Until then the raw
 * string stands.
 */
const avatarUrl = (raw: string) => window.LmrSocialAvatar?.(raw) ?? raw;

function viewerOf(user: UserRecord): Viewer {
  // A record that isn't logged in gets 0 even if it carries an id. isLoggedIn follows from the id,
  // so a logged-in record whose id comes out as 0 counts as a guest as well.
  const id = user.logged_in ? userIdOf(user.id) : 0;
  const level = (id && (user.level || user.user_level)) || '';
  return {
    isLoggedIn: id > 0,
    id,
    username: user.nickname || user.username || '',
    level,
    user_level: level,
    avatar: user.avatar_url || user.avatar || 'default_ava.png',
    is_promoter: Boolean(user.is_promoter),
    promoter_title: user.promoter_title || '',
  };
}

/**
 * Rewrites the globals and the class from one record, so that they agree with each other. The
 * returned viewer has the raw avatar; who shows it must pass it through avatarUrl, as getUserData
 * does.
 */
function publishUserContext(user: UserRecord): Viewer {
  const built = viewerOf(user);
  const { isLoggedIn, id, username, level, user_level } = built;
  const avatar = avatarUrl(built.avatar);
  const isAdmin = isStaff(level);
  window.UserInfo = { isLoggedIn, id, username, level, avatar };
  window.ViewerInfo = {
    ...window.UserInfo,
    user_level,
    isAdminOrOwner: isAdmin,
    isAdmin,
    isOwner: isOwner(level),
    isPromoter: isLoggedIn && built.is_promoter,
  };
  window.currentUser = built;
  window.userId = id;
  window.userNickname = username;
  window.userAvatar = avatar;
  window.userLevel = level;
  document.documentElement.classList.toggle('lmr-logged-in', isLoggedIn);
  // The root element carries the class even while there is no body yet.
  document.body?.classList.toggle('lmr-logged-in', isLoggedIn);
  return built;
}

function bootRecordOf({ logged_in, id, username = '', nickname, level = '' }: UserRecord): ServerBoot {
  // Names and level are emptied too, so nothing of a former user stays in the boot data.
  if (!logged_in) return { isLoggedIn: false, userId: 0, username: '', nickname: '', level: '' };
  return { isLoggedIn: true, userId: userIdOf(id), username, nickname: nickname || username, level };
}

/**
 * Takes the record it is handed; the functions installed below ask viewer() instead.
 */
export function publishViewer(user: UserRecord): void {
  window.LMR_SERVER_BOOT = bootRecordOf(user);
  publishUserContext(user);
}

function showLogin(): void {
  // Without the dialog the profile tab takes its place, and without either nothing happens.
  if (window.LumoraLoginModal) window.LumoraLoginModal.show();
  else window.LmrContentApp?.switchTab('profile');
}

export function installViewerContext(): void {
  const publish = () => publishUserContext(viewer());
  // bootUser only builds a viewer, and leaves the globals as they are.
  window.LmrSocialUser = { bootUser: () => viewerOf(viewer()), publishUserContext: publish, showLogin };
  window.UserHeader = {
    // Even a plain question publishes first, so asking also brings the globals and the class up to
    // date.
    isLoggedIn: () => publish().isLoggedIn,
    getUserId: () => publish().id,
    getUserData() {
      const { isLoggedIn, id, username, user_level, avatar } = publish();
      return isLoggedIn ? { id, username, user_level, avatar: avatarUrl(avatar) } : null;
    },
    showLoginModal: showLogin,
    refreshStatus: publish,
  };
  // Older scripts read the globals without calling anything, so the first copies must stand from
  // here on.
  publish();
}
