/** The works with a heart. The phone's list changes at once, the cloud's follows. */

import { accountId } from '../kernel/account';
import { reportFailure } from '../kernel/report-failure';
import { createCommits, superseded } from '../kernel/request/commit-newest';
import type { ServerAnswer } from '../kernel/request/request';
import { createSharedRuns } from '../kernel/request/shared-runs';
import type { WorkId, WorkTrack } from '../kernel/work';
import { ask } from './ask';
import { favourites, favouriteTombs, unsentFavourites } from './list-storage';
import { syncList } from './list-sync';
import { type ListRow, NO_LIMIT, putFirst, rowId, snapshotOf, without } from './user-lists';

const url = 'api/library/favorites.php';
const LOAD_FAILED = '收藏加载失败';

/** Quick taps on one heart reach the cloud in their order, and only the last that matters. */
const commit = createCommits((_: string, tell: () => Promise<void>) => tell());

const sharedSyncs = createSharedRuns<ListRow[]>();

const isIn = (rows: ListRow[], id: number) => rows.some(row => rowId(row) === id);

async function send(work_id: WorkId, add: boolean): Promise<void> {
  const { success, message } = await ask(url, { action: add ? 'add' : 'remove', work_id });
  if (success === false) throw new Error(message || 'refused');
}

/** Rejects only without a work. */
export async function toggleFavorite(workId: WorkId, add: boolean, work?: WorkTrack): Promise<ServerAnswer> {
  const id = rowId(workId);
  if (!id) throw new Error('无法收藏');
  const list = favourites();
  const tombs = favouriteTombs();
  const unsent = unsentFavourites();
  tombs.mark(id, !add);
  unsent.mark(id, add);
  const others = without(list.read(), id);
  list.write(add ? putFirst(others, { ...snapshotOf(work!), id }, NO_LIMIT) : others);

  const account = accountId();
  const telling = commit(`${account}:${id}`, async () => {
    // It has waited behind an earlier tap. The marks keep it for its own account's next sync.
    if (accountId() !== account) throw new Error('account changed');
    await send(id, add);
  });
  telling
    .then(outcome => outcome !== superseded && (add ? unsent : tombs).mark(id, false))
    .catch(error => reportFailure('favorite.toggle', error));
  return { success: true };
}

/** Rejects when neither the cloud nor the phone knows any: a failure must not look like an empty list. */
export async function loadFavorites(loggedIn: boolean): Promise<ListRow[]> {
  return loggedIn ? sharedSyncs(String(accountId()), syncFavourites) : favourites().read();
}

async function syncFavourites(): Promise<ListRow[]> {
  const list = favourites();
  const tombs = favouriteTombs();
  const unsent = unsentFavourites();
  const waiting = unsent.read();
  const wasInCloud = (row: ListRow) => !waiting.has(rowId(row));
  const onListed = (ids: number[]) => {
    for (const id of ids) if (waiting.has(id)) unsent.mark(id, false);
  };
  const onLost = () => {
    for (const row of list.read()) unsent.mark(rowId(row), true);
  };
  const backUp = async (id: number) => {
    if (!unsent.read().has(id)) return;
    await send(id, true);
    unsent.mark(id, false);
  };
  const drop = async (id: number) => {
    if (!tombs.read().has(id)) return;
    await send(id, false);
    tombs.mark(id, false);
  };
  try {
    const deletes = { tombs, wasInCloud };
    return await syncList({ list, url, cap: NO_LIMIT, deletes, onListed, onLost, backUp, drop });
  } catch {
    const known = list.read();
    if (known.length) return known;
    throw new Error(LOAD_FAILED);
  }
}

/** Never rejects. */
export async function isFavorite(loggedIn: boolean, workId: WorkId): Promise<boolean> {
  const id = rowId(workId);
  if (!loggedIn || !id) return false;
  const list = favourites();
  const known = list.exists() ? list.read() : await loadFavorites(true).catch(() => []);
  return isIn(known, id);
}
