/** Brings a list on the phone and the same list in the cloud together. */

import { accountId } from '../kernel/account';
import { reportFailure } from '../kernel/report-failure';
import type { ServerAnswer } from '../kernel/request/request';
import { rowsOf } from '../kernel/text/ragged';
import { ask } from './ask';
import type { Marks, StoredList } from './list-storage';
import { applyFills, type ListRow, planSync, rowId } from './user-lists';

export interface SyncedList<Row extends ListRow> {
  list: StoredList<Row>;
  /** Its endpoint: answers the ids alone, or the rows of some ids. */
  url: string;
  /** How many rows the phone keeps. */
  cap: number;
  tombs?: Marks;
  /** The cloud has had this row: if it lacks it now, it was deleted on another phone. */
  wasInCloud?(row: Row): boolean;
  /** Hears the ids that the cloud lists. */
  onListed?(ids: number[]): void;
  /** Sends what only the phone has. */
  backUp?(id: number): Promise<unknown>;
  /** Deletes in the cloud what was deleted on the phone. */
  drop?(id: number): Promise<unknown>;
}

interface IdsAnswer extends ServerAnswer {
  ids?: unknown[];
  has_more?: boolean;
  total?: number;
}

/** Only then does an id that is missing mean anything. */
function isComplete({ success, ids = [], has_more, total = 0 }: IdsAnswer): boolean {
  return Boolean(success) && !has_more && total <= ids.length && ids.every(rowId);
}

const ROWS_AT_ONCE = 80;

async function fetchRows<Row extends ListRow>(url: string, ids: number[]): Promise<Row[]> {
  const rows: Row[] = [];
  for (let from = 0; from < ids.length; from += ROWS_AT_ONCE) {
    const some = ids.slice(from, from + ROWS_AT_ONCE).join(',');
    const { items } = await ask<ServerAnswer & { items?: Row[] }>(`${url}?fill=${some}`);
    rows.push(...rowsOf(items));
  }
  return rows;
}

/**
 * Gives the rows of both sides, once the cloud has heard of all that it lacked. Rejects when the
 * cloud can't be asked, and then nothing has changed.
 */
export async function syncList<Row extends ListRow>(synced: SyncedList<Row>): Promise<Row[]> {
  const { list, url, cap, tombs, wasInCloud, onListed, backUp, drop } = synced;
  const account = accountId();
  const atFirst = new Set(tombs && list.read().map(rowId));
  // What arrives in the cloud while it counts may be missing from its answer.
  const expected = new Set(wasInCloud && list.read().filter(wasInCloud).map(rowId));
  const deleted = tombs?.read() ?? [];

  function planNow(ids: unknown[]) {
    const rows = list.read();
    const present = new Set(rows.map(rowId));
    // What was deleted since the sync began may have been counted before the cloud heard of it.
    const still = ids.filter(id => present.has(rowId(id)) || !atFirst.has(rowId(id)));
    return planSync(still, rows, tombs?.read());
  }

  const answer = await ask<IdsAnswer>(`${url}?ids_only=1`);
  const { success, ids } = answer;
  if (success === false || !Array.isArray(ids)) throw new Error('sync');
  const fetched = await fetchRows<Row>(url, planNow(ids).missing);
  // The answers were for somebody else.
  if (accountId() !== account) throw new Error('sync');

  // What the user has added and removed meanwhile holds.
  const plan = planNow(ids);
  const isAll = isComplete(answer);
  // The mark of what the cloud lacks anyway would delete it when another phone adds it again.
  for (const id of deleted) if (isAll && !plan.order.includes(id)) tombs!.mark(id, false);
  const gone = new Set(isAll ? plan.extraLocal.filter(id => expected.has(id)) : []);
  const rows = applyFills(plan, fetched).filter(row => !gone.has(rowId(row)));
  if (!plan.order.length && !gone.size && rows.length === plan.pending.length) return list.read();
  list.write(rows.slice(0, cap));
  onListed?.(plan.order);

  // The oldest first: the cloud puts each at the head of its list.
  const jobs = [
    ...plan.extraLocal.reverse().map(id => () => backUp?.(id)),
    ...plan.dropIds.map(id => () => drop?.(id)),
  ];
  for (const job of jobs) {
    if (accountId() === account) await job()?.catch(error => reportFailure('favorite.chain', error));
  }
  return rows;
}
