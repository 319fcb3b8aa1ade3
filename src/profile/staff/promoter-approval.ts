/** "推荐官申请" in the staff menu, and the approval that the applications page sends too. */

import { element } from '../../kernel/element';
import { html } from '../../kernel/html';
import { probe } from '../../kernel/probe';
import { sentenceOf } from '../../kernel/request/message-of';
import { textOf } from '../../kernel/text/ragged';
import { wholeNumber } from '../../kernel/text/whole-number';
import { toast } from '../../kernel/toast';
import { postParts } from '../profile-data';
import {
  bindStaffPage,
  cells,
  createStaffList,
  itemsOf,
  LOADING,
  messageRow,
  onRowButton,
  READ_FAILED,
  type Row,
  type StaffList,
} from './staff-list';

/**
 * Shared with the applications page, which draws the same answer as cards instead of table rows.
 */
export const PROMOTER_APPLIES = 'api/promoter-applies.php';
export const NO_APPLIES = '没有待批准的申请';
/**
 * Three cells of text and the one with the button.
 */
const COLUMNS = 4;

/**
 * The caller passes the list in which the button was pressed, as the request runs through that
 * list's act(). onRefusal is optional: the staff menu shows the message in a toast, while the
 * applications page passes nothing.
 */
export function approve(list: StaffList, id: number, onRefusal?: (message: string) => void): Promise<void> {
  // The form fields take text or blobs, hence String(id). Sending through postParts also marks the
  // account's known answers as outdated, so a later load doesn't settle for one from before the
  // approval.
  const send = () => postParts('api/promoter-apply-approve.php', { id: String(id) });
  return list.act(id, send, ({ success, message }) => {
    // Only a literal true counts as approved; a missing field or a 1 is treated as a refusal.
    if (success !== true) onRefusal?.(textOf(message));
    return true;
  });
}

const applicationRow = ({ id, username, registered_at, last_active }: Row) => html`<tr>
  ${cells(username, registered_at, last_active)}
  <td><button class="profile-admin-page-item lmr-promoter-approve btn-ghost btn-sm" type="button" data-id="${wholeNumber(id)}">批准</button></td>
</tr>`;

export function initPromoterApplies(): void {
  const body = element('promoterAppliesTableBody');
  if (!body) return;
  const list = createStaffList(body, {
    path: () => PROMOTER_APPLIES,
    loading: messageRow(COLUMNS, LOADING),
    draw(answer) {
      const rows = itemsOf(answer);
      return rows.length ? html`${rows.map(applicationRow)}` : messageRow(COLUMNS, NO_APPLIES);
    },
    failed(reason) {
      probe('promoter.apply', { reason, key: 'list' });
      return messageRow(COLUMNS, READ_FAILED);
    },
  });
  bindStaffPage('btn-promoter-applies', 'profile-promoter-applies', list.load);
  // Bound to the table body and not to single buttons; the id comes from the data-id that
  // applicationRow writes.
  onRowButton(body, id =>
    approve(list, id, message => {
      // The log below takes the server's message as it is, or "fail" when there is none, whereas
      // the toast gets a sentence made for the user.
      toast(sentenceOf(message, '批准失败'));
      probe('promoter.approve', { reason: message || 'fail', key: String(id) });
    }),
  );
}
