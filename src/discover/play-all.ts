/** "播放全部" plays as many works from the top of the list as fill the screen. */
import type { DiscoverContext } from '../content/discover-context';
import { clamp } from '../kernel/clamp';
import { probe } from '../kernel/probe';
import { messageOf } from '../kernel/request/message-of';
import { rowsOf } from '../kernel/text/ragged';
import { toast } from '../kernel/toast';
import { ask, type WorksPage } from './requests';

const PAGE_ROWS_MIN = 12;
const PAGE_ROWS_MAX = 40;
const ROW_H_FALLBACK = 56;
const ANY_ROW = '#panel-discover .work-row, #panel-discover [data-id], #panel-moments .moment-item';

/**
 * Divides the window's height by that of the first row it finds. A height outside 24 to 200, or no
 * row, counts as 56. A window of 800 with rows of 64 gives 12.5, so 13 rows; one of 640 with the
 * fallback gives 11, which is raised to 12.
 */
function pageRowsForScreen(): number {
  const measured = Math.round(document.querySelector(ANY_ROW)?.getBoundingClientRect().height ?? 0);
  const rowHeight = measured >= 24 && measured <= 200 ? measured : ROW_H_FALLBACK;
  return clamp(Math.round((innerHeight || 640) / rowHeight), PAGE_ROWS_MIN, PAGE_ROWS_MAX);
}

export async function playAll(
  app: DiscoverContext,
  button: Element,
  urlFor: (rows: number) => string,
  list: { id: string; name: string },
): Promise<void> {
  const { height, width, top } = button.getBoundingClientRect();
  const report = (fields: object) =>
    probe('discover.list.play-all', { playV: Math.round(height), ...fields });
  report({ via: 'click', reason: 'ok', playW: Math.round(width), playT: Math.round(top) });
  // Begun before the request goes out, so that the checks after the wait can tell whether this tap
  // still counts.
  const isWanted = app.player.wishes.begin();
  try {
    const works = rowsOf((await ask<WorksPage>(urlFor(pageRowsForScreen()))).items);
    if (!isWanted()) return;
    if (works.length) return void app.playQueue(works, 0, { type: 'tingdan', playAll: true, ...list });
    report({ reason: 'empty', qN: 0 });
    toast('暂无已录制作品');
  } catch (error) {
    // Reported even when the tap no longer counts; the toast is held back then.
    report({ reason: 'fetch', err: messageOf(error) });
    if (isWanted()) toast('加载失败');
  }
}
