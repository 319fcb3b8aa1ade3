/** Brings a list on the phone and the same list in the cloud together. */

import { accountId } from '../kernel/account';
import { reportFailure } from '../kernel/report-failure';
import type { ServerAnswer } from '../kernel/request/request';
import { rowsOf } from '../kernel/text/ragged';
import { ask } from './ask';
import type { Marks, StoredList } from './list-storage';
import { applyFills, type ListRow, planSync, rowId } from './user-lists';

/** What the phone makes of a row that the cloud doesn't list. */
type Standing =
  /** The cloud has yet to hear of it. */
  | 'here'
  /** The cloud has had it, so it was deleted on another phone. */
  | 'both'
  /** Deleted on this phone, which the cloud may not know. */
  | 'deleted';

interface SyncedList<Row extends ListRow> {
  list: StoredList<Row>;
  /** Its endpoint: answers the ids alone, or the rows of some ids. */
  url: string;
  /** How many rows the phone keeps. */
  cap: number;
  /** The rows are for a page, which also shows those that the phone doesn't keep. */
  isShown?: boolean;
  /** For a list from which the user can delete. */
  deletes?: { tombs: Marks; wasInCloud(row: Row): boolean };
  /** The rows at the head that the cloud didn't know when it counted: they stay there. */
  newest?(): Row[];
  /** Hears the ids that the cloud lists. */
  onListed?(ids: number[]): void;
  /**
   * The cloud lists none at all, though the phone knew several there: they are to be sent anew. Without this
   * an empty cloud never deletes.
   */
  onLost?(): void;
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

function standings<Row extends ListRow>({ list, deletes }: SyncedList<Row>): Map<number, Standing> {
  const known = new Map<number, Standing>();
  if (!deletes) return known;
  for (const row of list.read()) known.set(rowId(row), deletes.wasInCloud(row) ? 'both' : 'here');
  for (const id of deletes.tombs.read()) known.set(id, 'deleted');
  return known;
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
  const { list, url, cap, isShown, deletes, newest, onListed, onLost, backUp, drop } = synced;
  const account = accountId();
  // What arrives in the cloud while it counts may be missing from its answer.
  const before = standings(synced);

  function planNow(ids: unknown[]) {
    const rows = list.read();
    const present = new Set(rows.map(rowId));
    // What was deleted since the sync began may have been counted before the cloud heard of it.
    const isStill = (id: number) => present.has(id) || (before.get(id) ?? 'deleted') === 'deleted';
    const still = ids.filter(id => isStill(rowId(id)));
    return planSync(still, rows, deletes?.tombs.read());
  }

  const answer = await ask<IdsAnswer>(`${url}?ids_only=1`);
  const { success, ids } = answer;
  if (success === false || !Array.isArray(ids)) throw new Error('sync');
  const { missing, order, tombs, pending } = planNow(ids);
  const kept = new Set(order.filter(id => !tombs.has(id)).slice(0, Math.max(0, cap - pending.length)));
  const fetched = await fetchRows<Row>(url, isShown ? missing : missing.filter(id => kept.has(id)));
  // The answers were for somebody else.
  if (accountId() !== account) throw new Error('sync');

  // What the user has added and removed meanwhile holds.
  const plan = planNow(ids);
  const gone = new Set<number>();
  if (isComplete(answer)) {
    // A cloud without any may have lost them all, and then the phone has the last copy. A single one was removed.
    const shared = [...before.values()].filter(standing => standing === 'both').length;
    const isLost = !ids.length && (shared > 1 || !onLost);
    if (isLost) onLost?.();
    const listed = new Set(plan.order);
    for (const [id, standing] of before) {
      if (listed.has(id)) continue;
      if (standing === 'both' && !isLost) gone.add(id);
      // Its mark would delete it when another phone adds it again.
      if (standing === 'deleted') deletes!.tombs.mark(id, false);
    }
  }
  const head = newest?.().map(rowId) ?? [];
  const rows = applyFills({ ...plan, order: [...head, ...plan.order] }, fetched).filter(
    row => !gone.has(rowId(row)),
  );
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
