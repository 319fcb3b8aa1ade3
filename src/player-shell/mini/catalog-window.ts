/**
 * A shelf of the catalogue may hold thousands of works. The sheet asks for those around the one that
 * plays, and for more when the user comes near an end.
 */
import { probe } from '../../kernel/probe';
import { requestJson, type ServerAnswer } from '../../kernel/request/request';
import { idOf, type WorkId, type WorkTrack } from '../../kernel/work';
import type { SheetTab } from './playlist-tabs';

export type Side = 'before' | 'after';

/** A work, or one of the user's recordings of it. */
export interface SheetRow extends WorkTrack {
  work_id?: WorkId;
  work_title?: string;
}

export interface RowsAnswer extends ServerAnswer {
  items?: SheetRow[];
  works?: SheetRow[];
  /** Status of a failure. */
  http?: number;
}

const PAGE_ROWS = 20;
const FIRST_ROWS = 21;
const REACH = 10;

const KILLED = /abort|failed to fetch|networkerror|typeerror/i;

export function rowsOf({ items, works = [] }: RowsAnswer): SheetRow[] {
  return (items ?? works).map(row => ({ ...row, id: row.id ?? row.work_id })).filter(row => idOf(row));
}

function ask(query: string, isWaitedFor: boolean): Promise<RowsAnswer> {
  const url = `${window.LMR_CONTENT_CONFIG!.contentApiBase}/works.php?${query}`;
  const start = (signal: AbortSignal) => requestJson<RowsAnswer>(url, { signal });
  const [priority, scope] = isWaitedFor ? [2, ''] : [0, 'prefetch'];
  return window.LmrFetchLane!.run(url, priority, start, scope).fresh;
}

/** The works around the one that plays, or the first of the shelf when the server doesn't find it there. */
export async function askAround(
  { type, scope }: SheetTab,
  track: WorkTrack,
  isWaitedFor: boolean,
): Promise<RowsAnswer> {
  const curId = idOf(track);
  const around = `${scope}&around_id=${encodeURIComponent(curId)}&before=${REACH}&after=${REACH}&per_page=${PAGE_ROWS}`;
  const askFirst = () => ask(`${scope}&per_page=${FIRST_ROWS}`, isWaitedFor);
  const reportMiss = (answer: RowsAnswer | null, error?: Error) => {
    const miss = window.LmrPlayBindTrack!.aroundWin(type, `works.php?${around}`, scope, curId, answer, error);
    probe('playlist.window', miss);
  };
  try {
    const answer = await ask(around, isWaitedFor).catch((error: Error) => {
      if (!KILLED.test(`${error.name} ${error.message}`)) throw error;
      probe('playlist.window', { reason: 'around-retry', tab: type, curId, key: `around-retry-${curId}` });
      return ask(around, isWaitedFor);
    });
    if (answer?.success) return answer;
    reportMiss(answer);
    return await askFirst();
  } catch (error) {
    reportMiss(null, error as Error);
    return askFirst();
  }
}

/** The next works beyond one end of what is shown; nothing when they could not be had. */
export async function askBeyond(
  { type, scope }: SheetTab,
  end: SheetRow,
  dir: Side,
): Promise<SheetRow[] | null> {
  const query = `${scope}&anchor_id=${encodeURIComponent(idOf(end))}&dir=${dir}&per_page=${PAGE_ROWS}`;
  const report = (key: string) => probe('playlist.page', { reason: 'http', dir, n: 0, key });
  try {
    const answer = await ask(query, true);
    if (answer?.success) return rowsOf(answer);
    report(`page-${type}`);
  } catch {
    report(`page-err-${type}`);
  }
  return null;
}
