/*
 * Shows what the user played last, from the phone first and then from the merged history. Both
 * passes end in `paint`, which picks the texts for guest, member and failure. `latest` keeps an
 * answer from painting once a newer refresh has begun or the panel was forgotten.
 */
import { createLatest } from '../kernel/request/latest';
import type { WorkTrack } from '../kernel/work';
import type { History } from './play-history';
import type { UserWorksContext } from './user-works';
import { clearListPage, detailsOf, paintListPage, paintWaiting, workRow } from './work-row';

const FAILED = '播放记录加载失败';

const latest = createLatest();

/** "播放历史": the phone's list at once, then with what the cloud knows. */
export async function refreshHistoryPanel(context: UserWorksContext): Promise<void> {
  const isCurrent = latest.begin();
  const rows = window.LumoraUserWorks!.ownPlays().read();
  if (rows.length) paint({ rows, failed: false }, context);
  else paintWaiting('history');
  const history = await window.LumoraUserWorks!.loadHistory(context.loggedIn, true);
  if (isCurrent()) paint(history, context);
}

export function forgetHistoryPanel(): void {
  latest.drop();
  clearListPage('history');
}

function paint({ rows, failed }: History, context: UserWorksContext): void {
  const { loggedIn, onPlay } = context;
  // A failure shows only when there is nothing else: with 5 rows and `failed` set, the hint still
  // counts 5 and no retry is offered.
  const isLost = failed && !rows.length;
  const place = loggedIn ? '' : '（本机记录，登录后可云端同步）';
  const hint = isLost ? FAILED : `最近播放 ${rows.length} 首${place}`;
  const emptyText = isLost ? FAILED : '暂无播放记录';
  const elements = rows.map(row => workRow(row, detailsOf(row), () => onPlay(row as WorkTrack)));
  // Retrying runs the whole refresh again, which makes any older one stale.
  const again = isLost ? () => void refreshHistoryPanel(context) : undefined;
  paintListPage('history', { hint, rows: elements, works: rows, emptyText, again });
}
