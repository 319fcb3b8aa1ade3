/** Who the viewer is to the profile pages. This only decides what shows: the server checks every right again. */
import { flag, probe } from '../../kernel/probe';
import type { UserRecord } from '../../kernel/user';

const OWNER = '站长';
const STAFF = [OWNER, '管理员'];
const INTERNAL = [...STAFF, '编辑'];

const record = (): Partial<UserRecord> => window.LumoraNativeApp?.currentUser() ?? {};
const levelOf = (user?: Partial<UserRecord>) => String(user?.level || user?.user_level || '');

/**
 * The user record follows every change of account at once, so it holds over the page's boot data,
 * which may still describe the last account.
 */
function viewer(): Partial<UserRecord> {
  const user = record();
  if (user.logged_in) return user;
  const isKnownGuest = window.LMR_BOOTSTRAP && !window.LMR_BOOTSTRAP.unknown;
  const boot = window.LMR_SERVER_BOOT;
  return (!isKnownGuest && boot?.isLoggedIn && (boot.user ?? boot)) || {};
}

/** Empty for a guest. */
export const viewerLevel = (): string => levelOf(viewer());
export const isOwner = (level = viewerLevel()): boolean => level === OWNER;
/** The owner and the administrators. */
export const isStaff = (level = viewerLevel()): boolean => STAFF.includes(level);
export const isPromoterNow = (): boolean => Boolean(viewer().is_promoter);

/** Sees the beta and stable versions on the About page. */
export function isInternalAboutUser(): boolean {
  const user = record();
  return Boolean(user.can_view_site_stats) || INTERNAL.includes(levelOf(user));
}

/** Shows the staff entries that the level allows, and hides the others. */
export function syncAdminVisibility(level: string): void {
  const promoter = isPromoterNow();
  const owner = isOwner(level);
  const entries = {
    'settings-admin-card': isStaff(level) || promoter,
    'btn-profile-applies': isStaff(level),
    'btn-promoter-applies': owner,
    'btn-promoters': owner,
    'btn-app-users': owner,
    'btn-dev-debug': owner,
    'btn-promoter-mine': promoter,
  };
  for (const [id, shown] of Object.entries(entries)) {
    const entry = document.getElementById(id);
    if (entry) entry.hidden = !shown;
  }
  if (!owner) reportDenied('admin-users', level);
  if (!promoter) reportDenied('promoter-mine', level, { promoter: 0 });
  settleProfileHomeBtns(level);
}

function reportDenied(gate: string, level: string, more = {}): void {
  const who = { level: level || 'empty', empty: flag(!level), ...more };
  probe('access.deny', { reason: 'denied', gate, key: `deny-${gate}`, branch: gate, ...who });
}

function settleProfileHomeBtns(level: string): void {
  const [home, settings, applies] = ['home', 'settings', 'applies'].map(name =>
    document.getElementById(`btn-profile-${name}`),
  );
  const row = home?.parentElement;
  const grid = flag(row && getComputedStyle(row).display === 'grid');
  const reason = !home || !settings ? 'no-btn' : grid ? 'ok' : 'not-grid';
  const applyHidden = flag(!applies || applies.hidden);
  probe('profile.home.btns', { reason, applyHidden, grid, level, key: 'home-btns' });
}
