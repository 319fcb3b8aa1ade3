/** "查看用户": the owner's list of who uses the app, with which versions and on which phone. */

import { element } from '../../kernel/element';
import { html, paint } from '../../kernel/html';
import { probe } from '../../kernel/probe';
import { sentenceOf } from '../../kernel/request/message-of';
import { textOf } from '../../kernel/text/ragged';
import { wholeNumber } from '../../kernel/text/whole-number';
import { onTap } from '../../native/account/form-parts';
import { createPagedList, pageSteps } from './paged-list';
import { bindStaffPage, cells, itemsOf, LOADING, messageRow, READ_FAILED, type Row } from './staff-list';

/**
 * Six cells from the first call in userRow and four from the second. The message rows are built
 * with the same number, so it has to change with the row.
 */
const COLUMNS = 10;

/** "03-05 14:07", with the year's last digits in front unless it is this year. */
export function formatActiveAt(raw: unknown): string {
  // Text that doesn't begin with a date is handed back trimmed but otherwise as it came. The
  // pattern has no end anchor: of "2023-03-05T14:07:33" it takes year, "03-05" and "14:07", and
  // the seconds fall away.
  const text = textOf(raw).trim();
  const [, year, day, time] = /^(\d{4})-(\d\d-\d\d)(?:[ T](\d\d:\d\d))?/.exec(text) ?? [];
  if (!year) return text;
  // The year is compared with the phone's own clock, and no time zone is converted. Read in 2024,
  // "2023-03-05 14:07" becomes "23-03-05 14:07"; read in 2023 it stays "03-05 14:07". A date
  // without a time gets no trailing blank.
  const date = Number(year) === new Date().getFullYear() ? day : `${year.slice(2)}-${day}`;
  return `${date}${time ? ` ${time}` : ''}`;
}

const userRow = ({ nickname, app_version, ota_revision, last_active, ...more }: Row) => {
  const { device, android_release, user_id, user_level, registered_at, report_count } = more;
  return html`<tr>
    ${cells(nickname, app_version, ota_revision, formatActiveAt(last_active), device, android_release)}
    ${cells(user_id, user_level, registered_at, report_count)}
  </tr>`;
};

export function initAppUsers(): void {
  const body = element('appUsersTableBody');
  const pager = element('appUsersPager');
  if (!body || !pager) return;

  const list = createPagedList(body, pager, {
    path: 'api/app-users.php',
    loading: messageRow(COLUMNS, LOADING),
    draw(answer, page) {
      const rows = itemsOf(answer);
      const total = wholeNumber(answer['total']);
      // Painted before the check for rows, so the total shows on an empty page as well. It also
      // shows when everything fits on one page, where pageSteps adds nothing.
      paint(pager, html`<span class="app-users-total">共 ${total} 人</span>${pageSteps(answer, page)}`);
      if (!rows.length) return messageRow(COLUMNS, '还没有记录');
      probe('app-users.list', { reason: 'page', key: `p${page}`, page, n: rows.length, total });
      return html`${rows.map(userRow)}`;
    },
    failed(reason) {
      probe('app-users.list', { reason, key: 'list' });
      return messageRow(COLUMNS, sentenceOf(reason, READ_FAILED));
    },
  });

  // Opening starts at page 1, whereas the refresh button reloads the page that was last turned to.
  bindStaffPage('btn-app-users', 'profile-app-users', list.loadFirst);
  onTap('profile-app-users-refresh', () => void list.load());
}
