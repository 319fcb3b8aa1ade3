import { createLatest } from '../kernel/latest';
import { feedIsland } from '../kernel/open-island';
import type { WorkTrack } from '../kernel/work';
import { type History, loadHistory, ownPlays } from './play-history';
import type { UserWorksContext } from './user-works';
import { clearListPage, detailsOf, paintListPage, paintWaiting, workRow } from './work-row';

/** What an island shows in place of a list. */
export interface ListView {
  hint: string;
  titles: string[];
  emptyText: string;
}

declare global {
  interface Window {
    LmrViewHistoryBridge?: { setView(view: ListView): unknown };
  }
}

export const HISTORY_ISLAND = {
  key: 'lmr-view-history',
  script: 'history-host',
  host: 'LmrViewHistoryHost',
};
const FAILED = '播放记录加载失败';

const latest = createLatest();

/** "播放历史": the phone's list at once, then with what the cloud knows. */
export async function refreshHistoryPanel(context: UserWorksContext): Promise<void> {
  const isCurrent = latest.begin();
  const rows = ownPlays().read();
  if (rows.length) paint({ rows, failed: false }, context);
  else paintWaiting('history');
  const history = await loadHistory(context.loggedIn);
  if (isCurrent()) paint(history, context);
}

export function forgetHistoryPanel(): void {
  latest.drop();
  clearListPage('history');
  window.LmrViewHistoryBridge?.setView({ hint: '', titles: [], emptyText: '' });
}

function paint({ rows, failed }: History, context: UserWorksContext): void {
  const { loggedIn, onPlay } = context;
  const isLost = failed && !rows.length;
  const place = loggedIn ? '' : '（本机记录，登录后可云端同步）';
  const hint = isLost ? FAILED : `最近播放 ${rows.length} 首${place}`;
  const emptyText = isLost ? FAILED : '暂无播放记录';
  const elements = rows.map(row => workRow(row, detailsOf(row), () => onPlay(row as WorkTrack)));
  const again = isLost ? () => void refreshHistoryPanel(context) : undefined;
  paintListPage('history', { hint, rows: elements, emptyText, again });
  const titles = rows.map(({ title }) => title || '未命名');
  void feedIsland(HISTORY_ISLAND, () => window.LmrViewHistoryBridge?.setView({ hint, titles, emptyText }));
}
