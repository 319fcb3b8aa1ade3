/**
 * Who is signed in, and whose is it? Everybody asks here; the record itself belongs to `native/account/`.
 * What is asked for an account is of no use to the next:
 *
 *   const sameAccount = watchAccount();
 *   const answer = await ask();
 *   if (!sameAccount()) return;
 */
import { buildSettings } from './build-settings';
import { readText } from './storage/storage';
import { SESSION_KEY } from './storage/stored-keys';
import { type UserRecord, userIdOf } from './user';

declare global {
  interface Window {
    /** Rises with every change of account. */
    __lmrLogoutGen?: number;
  }
}

const GUEST: UserRecord = { logged_in: false };
const OWNER = '站长';
const STAFF = [OWNER, '管理员'];
const INTERNAL = [...STAFF, '编辑'];

/** A guest also while the native runtime has yet to load. */
export const viewer = (): UserRecord => window.LumoraNativeApp?.currentUser?.() ?? GUEST;

/** 0 for a guest. */
export function accountId(): number {
  const user = viewer();
  return user.logged_in ? userIdOf(user.id) : 0;
}

export const isMember = (): boolean => accountId() > 0;

export const viewerName = (): string => viewer().nickname || viewer().username || '';

/** Its full address, never empty. */
export const viewerAvatar = (): string => window.LmrSocialAvatar!(viewer().avatar_url || viewer().avatar);

// The roles only decide what shows: the server checks every right again.

/** Empty for a guest. */
export const viewerLevel = (): string => (isMember() && (viewer().level || viewer().user_level)) || '';
export const isOwner = (level = viewerLevel()): boolean => level === OWNER;
/** The owner and the administrators. */
export const isStaff = (level = viewerLevel()): boolean => STAFF.includes(level);
/** Also to members who take system messages only. */
export const mayWriteToAll = (): boolean =>
  isStaff() || (isMember() && buildSettings.ownerAccounts.split(',').map(Number).includes(accountId()));
export const isPromoter = (): boolean => isMember() && Boolean(viewer().is_promoter);
/** Staff, editors, and whoever else may see the figures of the site. */
export const isInternal = (): boolean =>
  INTERNAL.includes(viewerLevel()) || Boolean(viewer().can_view_site_stats);

/** The server could not be asked, so who is signed in stays as the page last knew. */
export const isUnconfirmed = (): boolean => Boolean(window.LMR_BOOTSTRAP?.unknown);

/** A session may go with the requests and the page doesn't know whose: their answers must not be kept. */
export const isAccountUnknown = (): boolean =>
  !isMember() && (isUnconfirmed() || readText(SESSION_KEY) !== '');

/** Tells, when asked later, whether the page still has the same account, or still none. */
export function watchAccount(): () => boolean {
  const generation = window.__lmrLogoutGen;
  return () => generation === window.__lmrLogoutGen;
}

/** The stored key of what waits on the phone until the account comes back. */
export const ownKey = (name: string, account = accountId()): string => `${name}:${account}`;

/** After a failure. The session may have ended elsewhere: then no second try will do. */
export async function askToSignIn(isWanted = () => true): Promise<void> {
  if (!isMember()) return;
  await window.LumoraNativeApp?.bootstrap?.(true);
  if (!isMember() && isWanted()) window.UserHeader?.showLoginModal();
}
