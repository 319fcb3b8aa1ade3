/** For the staff the rank badges are buttons: they open the top hundred of the card's range. */

import { accountId, isStaff } from '../../kernel/account';
import { element } from '../../kernel/element';
import { html, type Markup } from '../../kernel/html';
import { onAccountChange } from '../../kernel/page-events';
import { probe } from '../../kernel/probe';
import { durationText } from '../../kernel/text/duration-text';
import { rowsOf, textOf } from '../../kernel/text/ragged';
import { userIdOf } from '../../kernel/user';
import { button, onTap, write } from '../../native/account/form-parts';
import { closeOverlay, showPage } from '../../native/layers/profile-pages';
import { createStaffList, onRowButton, type Row } from '../staff/staff-list';
import { currentRange } from './listening-card';
import { KINDS, type Kind, labelOf } from './ranges';

const PAGE = 'profile-modal:userRankOverlay';
const MOST_ROWS = 100;
const LOADING = html`<div class="ub-loading lmr-empty"><span class="ub-spinner"></span>正在加载...</div>`;

/**
 * A row without a user id gets its name as plain text, with no button to a home page. The id > 0
 * test keeps such a row from being marked as the viewer's own. Time is taken from the field of the
 * asked kind, such as online_seconds, and from seconds if that is missing.
 */
function rankRow(row: Row, index: number, kind: Kind): Markup {
  const id = userIdOf(row['user_id']);
  const name = textOf(row['user_nickname']) || `用户 #${id || ''}`;
  return html`<tr class="${id > 0 && id === accountId() && 'is-me'}">
    <td>${index + 1}</td>
    <td>${id ? html`<button class="lmr-cut" type="button" data-id="${id}">${name}</button>` : name}</td>
    <td>${durationText(row[`${kind}_seconds`] ?? row['seconds'])}</td>
  </tr>`;
}

/**
 * Places are counted from the order of the rows, so they must arrive sorted; rows after the
 * hundredth are cut.
 */
function leaderboard(rows: Row[], kind: Kind): Markup {
  if (!rows.length) return html`<p class="lb-empty">暂无数据</p>`;
  return html`<div class="lmr-table"><table class="leaderboard-box">
    <thead><tr><th>名次</th><th>用户</th><th>时长</th></tr></thead>
    <tbody>${rows.slice(0, MOST_ROWS).map((row, index) => rankRow(row, index, kind))}</tbody>
  </table></div>`;
}

export function initUserRankOverlay(): void {
  const overlay = element('userRankOverlay');
  const body = element('userRankOverlayBody');
  if (!overlay || !body) return;
  // Kind and range of the list in view. The path, the drawing and the failure report all read them
  // when they run, so open must set them before loading.
  let type: Kind = 'listening';
  let range = currentRange();

  const list = createStaffList(body, {
    path: () => `api/user-ranking.php?type=${type}&range=${range}`,
    loading: LOADING,
    draw(answer) {
      // Thrown so that a refused answer isn't drawn as an empty ranking.
      if (answer['ok'] !== true) throw new Error('bad_response');
      return leaderboard(rowsOf(answer['items']), type);
    },
    failed(reason) {
      probe('user-rank.open', { reason, type, range, key: `${type}|${range}` });
      return html`<p class="lb-empty is-failure">加载失败</p>`;
    },
  });

  function open(kind: Kind): void {
    if (!isStaff()) return;
    type = kind;
    // Taken anew at each opening, as the card's range may have changed since the last one.
    range = currentRange();
    write('userRankOverlayTitle', `${labelOf(range, kind)}排行榜`);
    showPage(PAGE, overlay!);
    void list.load();
  }

  // The badges are bound for everybody; open itself turns away those who aren't staff, so a change
  // of account needs no new binding.
  for (const kind of KINDS) button(`${kind}RankBadge`).addEventListener('click', () => open(kind));
  onTap('userRankOverlayClose', () => closeOverlay(PAGE));
  onRowButton(body, id => window.switchToPersonalHomePage?.(id));
  // The next user may not be staff, and the marked row belongs to the former one.
  onAccountChange(() => closeOverlay(PAGE));
}
