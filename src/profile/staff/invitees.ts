/** "受邀人": the users whom the viewer has brought to the app. */
import { element } from '../../kernel/element';
import { html } from '../../kernel/html';
import { flag, probe } from '../../kernel/probe';
import {
  bindStaffPage,
  cells,
  createStaffList,
  itemsOf,
  LOADING,
  messageRow,
  READ_FAILED,
  type Row,
} from './staff-list';

/**
 * The number of cells in inviteeRow, which the loading, empty and failure rows have to match.
 */
const COLUMNS = 4;

/**
 * The creation date stands in when the registration date is missing or empty.
 */
const inviteeRow = ({ referee_name, registered_at, created_at, user_level, paid_total }: Row) =>
  html`<tr>${cells(referee_name, registered_at || created_at, user_level, paid_total)}</tr>`;

export function initInvitees(): void {
  const body = element('inviteesTableBody');
  // On a page without the table nothing is bound, not even the opener.
  if (!body) return;
  const list = createStaffList(body, {
    path: () => 'api/list-invitees.php',
    loading: messageRow(COLUMNS, LOADING),
    draw(answer) {
      const rows = itemsOf(answer);
      const n = rows.length;
      // An empty list is logged as "empty" with n 0, which keeps it apart from a failed load,
      // logged in failed() with its reason.
      probe('invitees.list', { reason: n ? 'ok' : 'empty', n, empty: flag(!n), key: 'list' });
      return n ? html`${rows.map(inviteeRow)}` : messageRow(COLUMNS, '还没有受邀人');
    },
    failed(reason) {
      probe('invitees.list', { reason, key: 'list' });
      return messageRow(COLUMNS, READ_FAILED);
    },
  });
  bindStaffPage('btn-invitees', 'profile-invitees', list.load);
}
