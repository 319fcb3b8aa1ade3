/** What promoters have earned: all of them for the owner, who pays out, and their own for each of them. */

import { element } from '../../kernel/element';
import { html, type Markup, paint } from '../../kernel/html';
import { isPlainObject } from '../../kernel/is-plain-object';
import { flag, probe } from '../../kernel/probe';
import { sentenceOf } from '../../kernel/request/message-of';
import { NO_NETWORK } from '../../kernel/request/request';
import { textOf } from '../../kernel/text/ragged';
import { toast } from '../../kernel/toast';
import { userIdOf } from '../../kernel/user';
import { postParts } from '../profile-data';
import { createPagedList, pageSteps } from './paged-list';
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
  refusalOf,
} from './staff-list';

/**
 * Five figures, the payout button, then title and resignation.
 */
const COLUMNS = 8;
/**
 * Field names of the answer with their labels. The order here is the order of the rows in the
 * promoter's own table.
 */
const OWN_FIGURES = {
  title: '头衔',
  perf_direct: '直推业绩',
  commission: '分成',
  pending_pay: '待发放',
  paid_out: '已发放累计',
};

function promoterRow(row: Row): Markup {
  const { user_id, username, perf_direct, commission, pending_pay, paid_out, title, resigned } = row;
  const id = userIdOf(user_id);
  // The amount may come as text: "12.50" is owed, "0.00" is not, and text without a number gives
  // NaN, which is not above 0 either. Only an owed row gets an id and the amount on its button;
  // otherwise the button is disabled.
  const isOwed = id > 0 && Number.parseFloat(textOf(pending_pay)) > 0;
  return html`<tr>
    ${cells(username, perf_direct, commission, pending_pay, paid_out)}
    <td><button class="lmr-promoter-payout btn-ghost btn-sm" type="button" ${isOwed ? html`data-id="${id}" data-owed="${textOf(pending_pay)}"` : 'disabled'}>已发放</button></td>
    ${cells(title, resigned && resigned !== '0' ? '是' : '')}
  </tr>`;
}

export function initPromoters(): void {
  const body = element('promotersTableBody');
  const pager = element('promotersPager');
  if (!body || !pager) return;

  const list = createPagedList(body, pager, {
    path: 'api/promoter-list.php',
    loading: messageRow(COLUMNS, LOADING),
    draw(answer, page) {
      const rows = itemsOf(answer);
      const n = rows.length;
      paint(pager, pageSteps(answer, page));
      probe('promoter.list', { reason: n ? 'ok' : 'empty', n, empty: flag(!n), key: 'list' });
      return n ? html`${rows.map(promoterRow)}` : messageRow(COLUMNS, '还没有推荐官');
    },
    failed(reason) {
      probe('promoter.list', { reason, key: 'list' });
      return messageRow(COLUMNS, READ_FAILED);
    },
  });

  /** The server books whatever is owed by then, so it has to be what the owner has seen and sent. */
  async function book(id: number, seen = ''): Promise<unknown> {
    // Asks for the page that is shown now, without redrawing it. A promoter who has moved to
    // another page meanwhile is not found.
    const row = (await list.read()).find(({ user_id }) => userIdOf(user_id) === id);
    // Compared as text, exactly as drawn: "12.5" against "12.50" already counts as a change. The
    // object returned has no success, so payOut treats it like a refusal and shows its message,
    // and nothing is posted.
    if (textOf(row?.['pending_pay']) !== seen) return { message: '金额有变化，请核对' };
    return postParts('api/promoter-payout.php', { user_id: String(id) });
  }

  // The amount is taken from the pressed button, so it is what the table showed when the owner
  // tapped, not what the server has by then.
  function payOut(id: number, { dataset: { owed } }: HTMLElement): void {
    if (!window.confirm('确认一次发清该推荐官的待发放金额？')) return;
    // Reading the amount again is part of what is sent, so it happens after the confirmation and
    // directly before the booking.
    void list.act(
      id,
      () => book(id, owed),
      ({ success, message, unanswered }) => {
        if (success !== true) {
          probe('promoter.payout', { reason: textOf(message) || 'fail', key: String(id) });
          // Without an answer the user gets a sentence that falls back to the network message.
          // With one, the message is shown as it came, be it from the server or from book().
          toast(unanswered ? sentenceOf(message, NO_NETWORK) : textOf(message) || '发放失败');
        }
        // Also after a refusal or a lost answer: the money may have been paid all the same.
        return true;
      },
    );
  }

  bindStaffPage('btn-promoters', 'profile-promoters', list.loadFirst);
  onRowButton(body, payOut);
}

/**
 * Unlike the owner's table, this answer holds a single record. It is turned on its side, one
 * figure per row with its label in front, hence two columns.
 */
export function initPromoterMine(): void {
  const body = element('promoterMineTableBody');
  if (!body) return;
  const list = createStaffList(body, {
    path: () => 'api/promoter-mine.php',
    loading: messageRow(2, LOADING),
    draw(answer) {
      const { success, item } = answer;
      // A success without a record is a failure too, since drawing it would show a table of blanks
      // as if nothing had been earned.
      if (success !== true || !isPlainObject(item)) throw refusalOf(answer);
      return html`${Object.entries(OWN_FIGURES).map(
        ([field, label]) => html`<tr><th scope="row">${label}</th>${cells(item[field])}</tr>`,
      )}`;
    },
    failed(reason) {
      probe('promoter.mine', { reason, key: 'mine' });
      return messageRow(2, READ_FAILED);
    },
  });
  bindStaffPage('btn-promoter-mine', 'profile-promoter-mine', list.load);
}
