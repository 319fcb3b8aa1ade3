/*
 * Fills the signed-in user's list of own recordings and handles sharing and deleting a row. A
 * refresh can paint three times: from the phone, from the loaded result, and once waiting uploads
 * have gone through. The square's answer comes on its own and is laid over whatever rows are on
 * the page, matched by the take id on each share button. `latest` drops outdated refreshes,
 * `watchAccount()` guards work that may outlast the account, and `painted` keeps the last rows so
 * that a deletion can redraw without them.
 */
import { watchAccount } from '../kernel/account';
import { element } from '../kernel/element';
import { probe } from '../kernel/probe';
import { createLatest } from '../kernel/request/latest';
import { askDelete } from './ask-delete';
import { recordings, recordingTombs } from './list-storage';
import type { DeleteError, MyReads } from './own-recordings';
import {
  applySquareShare,
  loadSquareMine,
  paintSquareShareBtn,
  type SquareStates,
  squareShareToast,
} from './square-share';
import { type MyReadRow, rowId, without } from './user-lists';
import type { UserWorksContext } from './user-works';
import { actionButton, clearListPage, detailsOf, paintListPage, paintWaiting, workRow } from './work-row';

const FAILED = '录音加载失败';

const latest = createLatest();
/** How the recordings stood with the square when last asked. Until then they can't be offered. */
let states: SquareStates | undefined;
let painted: MyReadRow[] = [];

const lists = () => window.LumoraUserWorks!;
const list = () => element('profile-my-read-list')!;
const onPhone = (): MyReads => ({ rows: recordings().read(), failed: false, unauth: false });

/** "我的录音": the phone's list at once, then with what the cloud knows, then with what has gone up. */
export async function refreshMyReadPanel(context: UserWorksContext): Promise<void> {
  const isCurrent = latest.begin();
  const known = onPhone();
  if (context.loggedIn && known.rows.length) paint(known, context);
  else if (context.loggedIn) paintWaiting('my-read');
  if (context.loggedIn) void askStates();

  const reads = await lists().loadMyReads(context.loggedIn, true);
  // Asked after each wait: a newer refresh or `forgetMyReadPanel()` may have come in between, and
  // these rows would then overwrite what replaced them.
  if (!isCurrent()) return;
  paint(reads, context);
  reportLoad(reads, known.rows.length);
  if (!context.loggedIn) return;

  if (!(await lists().flushPendingReads()) || !isCurrent()) return;
  // Read from the phone again, since `known` was taken before the uploads went through.
  paint(onPhone(), context);
  context.onMyReadChange();
}

export function forgetMyReadPanel(): void {
  latest.drop();
  states = undefined;
  painted = [];
  clearListPage('my-read');
}

function paint({ rows, failed, unauth }: MyReads, context: UserWorksContext): void {
  painted = rows;
  // A failed load counts as lost only when it brought no rows. With three rows the panel shows
  // them and their count, without the error text or the retry.
  const isLost = failed && !rows.length;
  const counted = context.loggedIn ? `我的录音 ${rows.length} 条` : '登录后查看录音';
  const hint = isLost ? FAILED : counted;
  if (unauth) return paintListPage('my-read', { hint, rows: [], emptyText: '请先登录' });

  // What waits for its upload is counted, but can't be played from here yet.
  const elements = rows.flatMap((row, index) => (rowId(row) ? readingRow(row, index, rows, context) : []));
  // Two rows without a take id give a count of 2 but no elements, so the empty list has to say
  // that they are waiting.
  const nothing = rows.length ? '录音还在等待上传' : '还没有录音';
  const again = isLost ? () => void refreshMyReadPanel(context) : undefined;
  paintListPage('my-read', { hint, rows: elements, emptyText: isLost ? FAILED : nothing, again });
  // The share buttons were just built anew and know nothing of the square yet.
  paintStates();
  reportRows(rows.length);
}

/**
 * `index` is the place in the full `rows`, which the player gets too. If the first row still waits
 * for its upload, the first one on the page has index 1.
 */
function readingRow(
  row: MyReadRow,
  index: number,
  rows: MyReadRow[],
  context: UserWorksContext,
): HTMLElement {
  const element = workRow(row, detailsOf(row), () => context.onPlayMyRead(rows, index));
  const actions = document.createElement('div');
  actions.className = 'profile-work-actions';
  const share = actionButton('profile-work-share', '分享到广场', () => offer(row, context));
  share.dataset['take'] = String(rowId(row));
  const remove = actionButton('profile-work-remove', '删除', () => removeReading(row, context));
  actions.append(share, remove);
  element.append(actions);
  return element;
}

async function askStates(): Promise<void> {
  const sameAccount = watchAccount();
  // Passing `states` keeps the old answer when the request fails. If there was none, the result is
  // an empty object, which still counts as known and lets the share buttons show.
  const answer = await loadSquareMine(states);
  if (!sameAccount()) return;
  states = answer;
  paintStates();
}

function paintStates(): void {
  for (const button of list().querySelectorAll<HTMLElement>('.profile-work-share')) {
    button.hidden = !states;
    const { status, reason } = states?.[button.dataset['take']!] ?? {};
    paintSquareShareBtn(button, status, reason);
  }
}

async function offer(row: MyReadRow, { toast }: UserWorksContext): Promise<void> {
  const id = rowId(row);
  const sameAccount = watchAccount();
  const result = await applySquareShare(id, states?.[id]?.status);
  if (!sameAccount()) return;
  // Without a status, as after a network failure, the earlier state stands and the button keeps
  // its label.
  if (result.status) states = { ...states, [id]: { status: result.status, reason: '' } };
  paintStates();
  toast(squareShareToast(result));
}

/** Once the user is sure it is gone: the phone goes on telling the cloud until that has deleted it too, or has said no. */
async function removeReading(row: MyReadRow, context: UserWorksContext): Promise<void> {
  const sameAccount = watchAccount();
  const name = [`“${row.title || '未命名'}”`, row.duration_label && `（${row.duration_label}）`].join('');
  const question = `确定要删除录音${name}吗？删除后将无法恢复。`;
  if (!(await askDelete('确认删除录音', question)) || !sameAccount()) return;
  const id = rowId(row);
  // Fetched before the wait, while the account is still the one that confirmed.
  const tombs = recordingTombs();
  // Not awaited yet, so that the row leaves the page at once.
  const deleting = lists().deleteMyRead(id, row.clientKey);
  paint({ rows: without(painted, id), failed: false, unauth: false }, context);
  const outcome = await deleting.then(
    () => '已删除',
    ({ isRefused, message }: DeleteError) => {
      if (!isRefused) return '已删除，云端稍后同步';
      // Without its mark it comes back with the cloud's rows.
      tombs.mark(id, false);
      return message;
    },
  );
  // A refusal has already taken its mark back by now, whoever is signed in. Only the toast and the
  // repaint need the same account.
  if (!sameAccount()) return;
  context.toast(outcome);
  context.onMyReadChange();
  await refreshMyReadPanel(context);
}

const countOf = (selector: string) => list().querySelectorAll(selector).length;
const covers = () => countOf('img.work-thumb');

/**
 * Counts what is on the page, so it must run after `paintListPage()`. Three rows of which one has
 * no take id give `n` 2 and "no-row"; covers are compared only when the rows match.
 */
function reportRows(itemN: number): void {
  const n = countOf('.profile-work-actions');
  const coverN = covers();
  const reason = !itemN ? 'empty' : n !== itemN ? 'no-row' : coverN !== itemN ? 'no-cover' : 'ok';
  probe('profile.my-read.actions-row', { n, itemN, mixed: 0, coverN, reason, key: 'my-read' });
}

function reportLoad({ rows, failed, unauth }: MyReads, localN: number): void {
  const n = unauth ? 0 : rows.length;
  // Rows outweigh a failure: a failed load that still has two rows reports "ok", one with none
  // "list-fail".
  const outcome = n ? 'ok' : failed ? 'list-fail' : 'empty';
  const reason = unauth ? 'unauth' : outcome;
  const fields = { overlay: 'my-read', n, coverN: unauth ? 0 : covers(), localN, reason, key: 'my-read' };
  probe('profile.overlay.load', fields);
}
