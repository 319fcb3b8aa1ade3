/** Brings a list on the phone and the same list in the cloud together. */
import { reportFailure } from '../kernel/report-failure';
import type { ServerAnswer } from '../kernel/request';
import { ask } from './ask';
import { accountId, type StoredList, type Tombs } from './list-storage';
import { applyFills, type ListRow, planSync, rowId } from './user-lists';

export interface SyncedList<Row extends ListRow> {
  list: StoredList<Row>;
  /** Its endpoint: answers the ids alone, or the rows of some ids. */
  url: string;
  /** How many rows the phone keeps. */
  cap: number;
  tombs?: Tombs;
  /** Sends what only the phone has. */
  backUp?(id: number): Promise<unknown>;
  /** Deletes in the cloud what was deleted on the phone. */
  drop?(id: number): Promise<unknown>;
}

interface IdsAnswer extends ServerAnswer {
  ids?: unknown[];
}

const ROWS_AT_ONCE = 80;

async function fetchRows<Row>(url: string, ids: number[]): Promise<Row[]> {
  const rows: Row[] = [];
  for (let from = 0; from < ids.length; from += ROWS_AT_ONCE) {
    const some = ids.slice(from, from + ROWS_AT_ONCE).join(',');
    const { items = [] } = await ask<ServerAnswer & { items?: Row[] }>(`${url}?fill=${some}`);
    rows.push(...items);
  }
  return rows;
}

/**
 * Gives the rows of both sides, once the cloud has heard of all that it lacked. Rejects when the
 * cloud can't be asked, and then nothing has changed.
 */
export async function syncList<Row extends ListRow>(synced: SyncedList<Row>): Promise<Row[]> {
  const { list, url, cap, tombs, backUp, drop } = synced;
  const account = accountId();
  const atFirst = new Set(tombs && list.read().map(rowId));

  function planNow(ids: unknown[]) {
    const rows = list.read();
    const present = new Set(rows.map(rowId));
    // What was deleted since the sync began may have been counted before the cloud heard of it.
    const still = ids.filter(id => present.has(rowId(id)) || !atFirst.has(rowId(id)));
    return planSync(still, rows, tombs?.read());
  }

  const { success, ids } = await ask<IdsAnswer>(`${url}?ids_only=1`);
  if (success === false || !Array.isArray(ids)) throw new Error('sync');
  const fetched = await fetchRows<Row>(url, planNow(ids).missing);
  // The answers were for somebody else.
  if (accountId() !== account) throw new Error('sync');

  // What the user has added and removed meanwhile holds.
  const plan = planNow(ids);
  const rows = applyFills(plan, fetched);
  if (!plan.order.length && rows.length === plan.pending.length) return list.read();
  list.write(rows.slice(0, cap));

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
