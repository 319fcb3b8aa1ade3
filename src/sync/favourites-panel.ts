/*
 * Shows the user's favourites on their profile page and lets them take a heart away there. A
 * refresh asks the cloud and falls back on the phone's own list when that takes too long; each
 * result passes through `paint`, which remembers the rows it showed. `latest` numbers the
 * refreshes, so an answer that a newer refresh or a change of account has overtaken paints
 * nothing.
 */
import { createLatest } from '../kernel/request/latest';
import { messageOf } from '../kernel/request/message-of';
import type { WorkTrack } from '../kernel/work';
import { favourites } from './list-storage';
import { type ListRow, rowId, without } from './user-lists';
import type { UserWorksContext } from './user-works';
import { clearListPage, type ListPaint, paintListPage, paintWaiting, workRows } from './work-row';

/** So long a cloud may take before the phone's own list shows. */
const PATIENCE_MS = 1500;

const latest = createLatest();
let painted: ListRow[] = [];

/** "我的收藏": painted once the cloud has answered, so that its count doesn't jump. */
export async function refreshFavoritesPanel(context: UserWorksContext): Promise<void> {
  const isCurrent = latest.begin();
  if (!context.loggedIn) {
    return paint([], context, { hint: '登录后可同步收藏到云端', emptyText: '请先登录查看收藏' });
  }
  paintWaiting('favorites');
  // Paints the phone's list at 1500 ms at the earliest, and only if it has rows: an empty one
  // would look like an answer. The cloud's rows replace it later.
  const patience = setTimeout(() => {
    const known = favourites().read();
    if (isCurrent() && known.length) paintRows(known, context);
  }, PATIENCE_MS);
  // A rejection becomes its message here, so a string below means failure and an array means rows.
  const rows = await window.LumoraUserWorks!.loadFavorites(true).catch(messageOf);
  clearTimeout(patience);
  if (!isCurrent()) return;
  if (typeof rows !== 'string') paintRows(rows, context);
  else {
    const again = () => void refreshFavoritesPanel(context);
    paint([], context, { hint: rows, emptyText: rows, again });
  }
}

export function forgetFavoritesPanel(): void {
  latest.drop();
  painted = [];
  clearListPage('favorites');
}

function paintRows(rows: ListRow[], context: UserWorksContext): void {
  paint(rows, context, { hint: `已收藏 ${rows.length} 首`, emptyText: '暂无收藏，播放页可点 ♡ 收藏' });
}

function paint(rows: ListRow[], context: UserWorksContext, texts: Omit<ListPaint, 'rows'>): void {
  // `removeRow` takes its row out of these, so they have to be the rows now on the page.
  painted = rows;
  const elements = workRows(rows, row => context.onPlay(row as WorkTrack), {
    name: 'profile-work-remove',
    text: '取消收藏',
    onTap: row => void removeRow(row, context),
  });
  paintListPage('favorites', { ...texts, rows: elements, works: rows });
}

/**
 * Takes the row off the page before the cloud is asked again: with 12 rows painted, the hint says
 * 11 at once.
 */
async function removeRow(row: ListRow, context: UserWorksContext): Promise<void> {
  const id = rowId(row);
  await window.LumoraUserWorks!.toggleFavorite(id, false);
  paintRows(without(painted, id), context);
  context.toast('已取消收藏');
  context.onFavoriteChange();
  await refreshFavoritesPanel(context);
}
