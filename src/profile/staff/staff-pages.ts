/*
 * Hands `runList` the set-up of each staff and promoter page; the menu is bound right here,
 * without an `onOpen`, since its rows stand in the markup and nothing has to be loaded for them.
 */
import { runList } from '../../kernel/run-list';
import { initAppUsers } from './app-users';
import { initApplyPage } from './applications-page';
import { initDevDebug } from './developer-panel';
import { initInvitees } from './invitees';
import { initPromoterApplies } from './promoter-approval';
import { initPromoterMine, initPromoters } from './promoters';
import { bindStaffPage } from './staff-list';

/** The menu "管理" and all that the staff and the promoters open. */
export function initStaffPages(): void {
  runList([
    () => bindStaffPage('btn-settings-admin', 'profile-admin'),
    initAppUsers,
    initInvitees,
    initPromoterApplies,
    initApplyPage,
    initPromoters,
    initPromoterMine,
    initDevDebug,
  ]);
}
