/** What a tap on a row of the playlist sheet starts, and what playback goes on with afterwards. */
import { probe } from '../../kernel/probe';
import { idOf } from '../../kernel/work';
import { currentCore } from '../core/current-core';
import { chooseList } from '../core/next-track';
import type { PlayerCore } from '../core/player-core';
import type { PlayerShellHost } from '../player-shell';
import type { SheetRow } from './catalog-window';
import type { TabType } from './playlist-tabs';
import { takeIdOf } from './row-markup';

/** A recording as the work that it is a reading of. */
function asWork(row: SheetRow): SheetRow {
  const { id, work_id, title, work_title, cover_url } = row;
  return { id: work_id || id, title: work_title || title, cover_url, take_id: takeIdOf(row) };
}

let chosenHistory: SheetRow[] = [];

/** The chosen list has new rows. Each play reorders the history, so playback keeps the order it began in. */
export function followRows(type: TabType, items: SheetRow[]): void {
  const queue = currentCore()?.queue ?? [];
  const isChosen = type === 'history' && chosenHistory === window.__lmrUserQueueItems;
  const isPlayed = isChosen && queue.length > 1 && queue.map(idOf).join() === chosenHistory.map(idOf).join();
  if (!isPlayed) goOnWith(type, items);
}

/** The list that the user has chosen goes on playing, as far as it is known. */
function goOnWith(type: TabType, items: SheetRow[]): void {
  if (type === 'history') chosenHistory = items;
  chooseList(type, type === 'myread' ? items.map(asWork) : items);
}

export function playRow(
  type: TabType,
  items: SheetRow[],
  index: number,
  { core, onPlayQueue }: Pick<PlayerShellHost, 'onPlayQueue'> & { core: PlayerCore },
): void {
  const row = items[index]!;
  const trackId = String(row.work_id || row.id);
  probe('playlist.pick', { via: 'click', reason: 'ok', trackId, key: 'pick-click' });
  goOnWith(type, items);
  if (type === 'myread') {
    const work = asWork(row);
    core.chooseTake(work.id, Number(work.take_id));
    void onPlayQueue([work], 0, { from: 'myread', listPick: true });
  } else if (type === 'tingdan') {
    const { id = 0, name = '当前听单' } = window.__LMR_TINGDAN__ ?? {};
    void onPlayQueue(items, index, { type, id, name, listPick: true });
  } else void onPlayQueue(items, index, { keepTingdan: true, listPick: true });
}
