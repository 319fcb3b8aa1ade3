/** Which entries the staff sees on the profile tab and in the settings. */
import { isOwner, isPromoter, isStaff } from '../../kernel/account';
import { flag, probe } from '../../kernel/probe';

/** Shows the staff entries that the level allows, and hides the others. */
export function syncAdminVisibility(level: string): void {
  const promoter = isPromoter();
  const owner = isOwner(level);
  // The settings card opens for staff or for a promoter, so a promoter at the level 会员 still gets
  // to `btn-promoter-mine` while the owner's four entries stay hidden.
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
    // An id that the page doesn't hold is passed over, so missing markup doesn't stop the entries
    // after it.
    if (entry) entry.hidden = !shown;
  }
  for (const badge of document.querySelectorAll<HTMLButtonElement>('.user-stats-rank')) {
    // Disabled and not hidden: the rank stays readable for everybody, but its tap is for staff.
    badge.disabled = !isStaff(level);
  }
  if (!owner) reportDenied('admin-users', level);
  if (!promoter) reportDenied('promoter-mine', level, { promoter: 0 });
  settleProfileHomeBtns(level);
}

function reportDenied(gate: string, level: string, more = {}): void {
  // An empty level is sent as the word `empty`, with a flag beside it.
  const who = { level: level || 'empty', empty: flag(!level), ...more };
  probe('access.deny', { reason: 'denied', gate, key: `deny-${gate}`, branch: gate, ...who });
}

function settleProfileHomeBtns(level: string): void {
  const [home, settings, applies] = ['home', 'settings', 'applies'].map(name =>
    document.getElementById(`btn-profile-${name}`),
  );
  const row = home?.parentElement;
  const grid = flag(row && getComputedStyle(row).display === 'grid');
  // A missing button is named before the layout is judged. Without `home` there is no row to
  // measure, and `not-grid` would mislead.
  const reason = !home || !settings ? 'no-btn' : grid ? 'ok' : 'not-grid';
  const applyHidden = flag(!applies || applies.hidden);
  probe('profile.home.btns', { reason, applyHidden, grid, level, key: 'home-btns' });
}
