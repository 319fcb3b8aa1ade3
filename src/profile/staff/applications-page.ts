/** "申请": takes that wait for the square and, for the owner, members who want to become promoters. */

import { isOwner } from '../../kernel/account';
import { readDraft, writeDraft } from '../../kernel/drafts';
import { element } from '../../kernel/element';
import { html, type Markup } from '../../kernel/html';
import { createPager } from '../../kernel/pager';
import { probe } from '../../kernel/probe';
import { sentenceOf } from '../../kernel/request/message-of';
import { encodeFields } from '../../kernel/request/request';
import { rowsOf, textOf } from '../../kernel/text/ragged';
import { wholeNumber } from '../../kernel/text/whole-number';
import { approve, NO_APPLIES, PROMOTER_APPLIES } from './promoter-approval';
import {
  bindStaffPage,
  createStaffList,
  itemsOf,
  LOADING,
  onRowButton,
  READ_FAILED,
  type Row,
  refusalOf,
  type StaffList,
} from './staff-list';

/**
 * Counted from 0: the shares come first, and the promoter tab is appended behind them.
 */
const PROMOTER_TAB = 1;

const note = (text: string) => html`<p class="apply-page-empty lmr-empty">${text}</p>`;
/**
 * Empty parts are dropped before joining, so that no separator stands alone: "用户", "" and
 * "pending" give "用户 · pending".
 */
const joined = (...parts: unknown[]) => parts.map(textOf).filter(Boolean).join(' · ');

function shareRow({ id: rawId, username, work_title, status, label }: Row): Markup {
  const id = wholeNumber(rawId);
  // The name in data-act comes back in the row button's handler, where "no" decides that a reason
  // is sent. Buttons and reason field carry the same data-id, which is what ties a typed reason to
  // its review.
  const act = (name: string, text: string) =>
    html`<button class="btn-ghost btn-sm" type="button" data-id="${id}" data-act="${name}">${text}</button>`;
  const acts = html`<div class="apply-share-row__acts">
    ${act('ok', '通过')}${act('no', '拒绝')}
    <label class="lmr-input"><input data-id="${id}" placeholder="拒绝原因（可空）" aria-label="拒绝原因（可空）"></label>
  </div>`;
  return html`<div class="apply-share-row lmr-card">
    <p class="apply-share-row__meta">${joined(username || '用户', work_title, label || status)}</p>
    ${status === 'pending' && acts}
  </div>`;
}

/**
 * A typed reason lives in the drafts, not in the row. The input listener writes it there, drawn()
 * puts it back into the new fields after a redraw, and the refusing button reads it from there, so
 * redrawing the list doesn't lose it.
 */
function shareList(target: HTMLElement): StaffList {
  // The id is a value from the answer in one place and text from data-id in another. Both pass
  // through wholeNumber so that they name the same draft.
  const placeOf = (shareId: unknown) => `refusal ${wholeNumber(shareId)}`;
  // One listener on the container hears the fields of all rows, because input events bubble. Rows
  // drawn later need no binding of their own.
  target.addEventListener('input', event => {
    const { dataset, value } = event.target as HTMLInputElement;
    writeDraft(placeOf(dataset['id']), { text: value });
  });

  const list = createStaffList(target, {
    path: () => 'api/square/applies.php',
    loading: note(LOADING),
    draw(answer) {
      // Thrown, so that a refusal isn't drawn as "no applications".
      if (answer['success'] !== true) throw refusalOf(answer);
      // A row without a usable id is left out: its draft and its review both go by the id.
      const rows = rowsOf(answer['items']).filter(row => wholeNumber(row['id']));
      // A reason goes with its review, also if the answer was lost, or somebody else was first.
      for (const { id, status } of rows) if (status !== 'pending') writeDraft(placeOf(id), { text: '' });
      return rows.length ? html`${rows.map(shareRow)}` : note('没有分享申请');
    },
    drawn() {
      for (const field of target.querySelectorAll('input')) {
        // Fills only a field that is empty, so text already standing in it isn't overwritten.
        field.value ||= readDraft(placeOf(field.dataset['id'])).text;
      }
    },
    // Only a refusal is shown in its own words; for other failures the general sentence stands.
    failed: (reason, wasRefused) => note(wasRefused ? sentenceOf(reason, READ_FAILED) : READ_FAILED),
  });

  onRowButton(target, (shareId, { dataset: { act } }) => {
    // A reason typed before the user decides to approve after all is not sent with the approval.
    const reject_reason = act === 'no' ? readDraft(placeOf(shareId)).text : '';
    const body = encodeFields({ share_id: shareId, act, reject_reason });
    const send = () =>
      window.LmrNativeBootstrap!.fetchJson('api/square/review.php', { method: 'POST', body });
    return list.act(shareId, send, answer => {
      // For the log: "missing" when no answer came, else the server's own reason, else the action
      // that was asked for.
      const reason = answer['unanswered'] ? 'missing' : textOf(answer['reason']) || act;
      probe('square.review', { act, shareId, reason, key: `share:${shareId}` });
      return true;
    });
  });
  return list;
}

const promoterRow = ({
  id,
  username,
  registered_at,
  last_active,
}: Row) => html`<div class="apply-promoter-row lmr-card">
  <p class="apply-promoter-row__meta">${textOf(username)}<small> · <span>${textOf(registered_at)}</span> · <span>${textOf(last_active)}</span></small></p>
  <button class="btn-ghost btn-sm" type="button" data-id="${wholeNumber(id)}">批准</button>
</div>`;

function promoterList(target: HTMLElement): StaffList {
  const list = createStaffList(target, {
    path: () => PROMOTER_APPLIES,
    loading: note(LOADING),
    draw(answer) {
      const rows = itemsOf(answer);
      return rows.length ? html`${rows.map(promoterRow)}` : note(NO_APPLIES);
    },
    failed: () => note(READ_FAILED),
  });
  onRowButton(target, id => approve(list, id));
  return list;
}

export function initApplyPage(): void {
  const tabs = element('apply-page-tabs');
  if (!tabs) return;
  const track = element('apply-page-track')!;
  // Tab and page are looked up once and kept. After remove() they are no longer in the document,
  // and these references are what puts them back for an owner.
  const promoterTab = element('apply-tab-promoter')!;
  const promoterPage = element('apply-page-promoter')!;
  const shares = shareList(element('apply-share-list')!);
  const promoters = promoterList(element('apply-promoter-list')!);
  const pager = createPager({ tabs, pager: element('apply-page-pager')!, track }, (index, by) => {
    // Tapping the promoter tab asks for the list again. Reaching it in another way doesn't, as
    // opening the page has already loaded it.
    if (by === 'tab' && index === PROMOTER_TAB) void promoters.load();
  });

  bindStaffPage('btn-profile-applies', 'profile-applies', () => {
    // Decided at each opening, not once at the start, so it follows the account of that moment.
    // Appending an element that is already there only moves it, so repeated openings make no
    // second tab.
    if (isOwner()) {
      tabs.append(promoterTab);
      track.append(promoterPage);
      void promoters.load();
    } else {
      promoterTab.remove();
      promoterPage.remove();
    }
    // Comes after the tabs are settled, so the pager starts on the shares with the set of pages
    // this user gets.
    pager.show(0);
    const count = tabs.childElementCount;
    probe('apply.page', { tabs: count, reason: 'ok', key: `tabs:${count}` });
    void shares.load();
  });
}
