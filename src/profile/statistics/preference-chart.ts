/** "我的喜欢": a bar for each kind of work that the viewer has listened to. For the staff only. */

import { isStaff } from '../../kernel/account';
import { element } from '../../kernel/element';
import { html, type Markup, paint } from '../../kernel/html';
import { onAccountChange } from '../../kernel/page-events';
import { painted } from '../../kernel/painted';
import { flag, probe } from '../../kernel/probe';
import { createLatest } from '../../kernel/request/latest';
import { rowsOf, textOf } from '../../kernel/text/ragged';
import { wholeNumber } from '../../kernel/text/whole-number';
import { onTap } from '../../native/account/form-parts';
import { bindBackButton, closeOverlay, isOverlayOpen, showOverlay } from '../../native/layers/profile-pages';
import type { Row } from '../staff/staff-list';

const PAGE = 'profile-likes';
/** The longest bar fills its track, give or take so many pixels. */
const SLACK_PX = 3;
/**
 * A track narrower than this is not judged, as its width says nothing about the drawing.
 */
const NARROWEST_TRACK_PX = 8;

/**
 * Dropped when the account changes, so that a late answer can't draw one user's chart for another.
 */
const latest = createLatest();

const report = (fields: object) => probe('settings.likes', { key: 'likes', ...fields });
const secondsOf = (row: Row) => Math.max(wholeNumber(row['seconds']), 0);
/**
 * The leading 0 makes an empty list give 0 instead of -Infinity.
 */
const longest = (rows: Row[]) => Math.max(0, ...rows.map(secondsOf));

/**
 * Widths are relative to the longest row: 30 seconds against a most of 120 gives 25%. When most is
 * 0 the division is skipped, which would otherwise yield NaN.
 */
function bar(row: Row, index: number, most: number): Markup {
  const seconds = secondsOf(row);
  return html`<div class="lmr-likes-row" data-idx="${index}">
    <span class="lmr-likes-name">${textOf(row['name']) || textOf(row['key'])}</span>
    <div class="lmr-likes-track"><div class="lmr-likes-bar" style="width: ${most && (seconds / most) * 100}%"></div></div>
    <span class="lmr-likes-val">${seconds}</span>
  </div>`;
}

/**
 * Note and list are replaced together, so a failure also clears older bars, and an empty message
 * hides the note.
 */
function paintChart(rows: Row[], message = ''): void {
  const note = element('lmr-likes-empty')!;
  const most = longest(rows);
  note.textContent = message;
  note.hidden = !message;
  paint(element('lmr-likes-list')!, html`${rows.map((row, index) => bar(row, index, most))}`);
}

async function loadChart(): Promise<void> {
  const isCurrent = latest.begin();
  const answer = await window.LmrNativeBootstrap!.fetchJson<Row>('api/listen-pref.php').catch(() => null);
  if (!isCurrent()) return;
  const reason = textOf(answer?.['reason']);
  const rows = rowsOf(answer?.['items']);
  // Failure is tested before emptiness, since a failed answer has no rows either and would pass
  // for an empty chart.
  if (!answer || answer['success'] === false || reason === 'throw') {
    paintChart([], '加载失败');
    settle('fetch-fail');
  } else if (!rows.length) {
    paintChart([], '还没有喜欢数据');
    // The viewer reads the same text in each case; the report alone tells a refusal from a chart
    // without data.
    settle(['unauth', 'forbidden'].includes(reason) ? reason : 'empty');
  } else {
    paintChart(rows);
    // Widths can be measured only after the bars are drawn. The turn is checked again because the
    // account may change during this wait.
    await painted();
    if (isCurrent()) settle('ok', rows);
  }
}

/** Measures what was drawn, and reports a chart that doesn't look as it should. */
function settle(outcome: string, rows: Row[] = []): void {
  // In a closed overlay the widths would not reflect the chart, so nothing is reported.
  if (!isOverlayOpen(PAGE)) return;
  // Takes the first match in the page, so bar and track are those of the first row. The check
  // below therefore relies on the longest row coming first.
  const width = (part: string) => document.querySelector<HTMLElement>(`.lmr-likes-${part}`)?.offsetWidth ?? 0;
  const names = rows.map(row => textOf(row['name'])).filter(Boolean);
  // Counts surplus names: A, A, B gives 3 - 2 = 1. Empty names are left out.
  const dupN = names.length - new Set(names).size;
  const maxSec = longest(rows);
  const sizes = { nameW: width('name'), valW: width('val'), barTrackW: width('track'), barW0: width('bar') };
  // With a 200px track, a first bar of 198px passes and one of 190px is crooked. If all seconds
  // are 0 there is no full bar to expect.
  const isCrooked =
    maxSec > 0 && sizes.barTrackW >= NARROWEST_TRACK_PX && Math.abs(sizes.barTrackW - sizes.barW0) > SLACK_PX;
  report({
    via: 'js',
    reason: isCrooked || dupN ? 'ui-miss' : outcome,
    n: rows.length,
    dupN,
    maxSec,
    ...sizes,
    overlayV: 1,
    likesV: 1,
    empty: flag(!rows.length),
    staff: flag(isStaff()),
    typeN: rows.filter(row => row['dim'] === 'type').length,
  });
}

function open(): void {
  if (!isStaff()) {
    report({ via: 'click', reason: 'forbidden', staff: 0, likesV: 0 });
    return;
  }
  report({ via: 'click', reason: 'ok' });
  showOverlay(PAGE);
  // Whether the overlay really opened is checked, and the data is asked for only then.
  const shown = isOverlayOpen(PAGE);
  report({ via: 'overlay', overlayV: flag(shown), reason: shown ? 'ok' : 'fail' });
  if (shown) void loadChart();
}

export function bindPreferenceChart(): void {
  bindBackButton(PAGE);
  onTap('btn-settings-likes', open);
  // The turn is dropped before the early return, so a pending answer is void even where the list
  // isn't on the page.
  onAccountChange(() => {
    latest.drop();
    if (!document.getElementById('lmr-likes-list')) return;
    paintChart([]);
    closeOverlay(PAGE);
  });
}
