/** The user's own readings: on the phone from the moment they are spoken, in the cloud once uploaded. */

import { accountId } from '../kernel/account';
import { isOn } from '../kernel/native-bridge';
import { emitPageEvent } from '../kernel/page-events';
import { reportFailure } from '../kernel/report-failure';
import { TAKE_UPLOAD_PATH } from '../kernel/request/address';
import { messageOf } from '../kernel/request/message-of';
import type { ServerAnswer } from '../kernel/request/request';
import type { WorkId } from '../kernel/work';
import { ask } from './ask';
import { type Marks, recordings, recordingTombs, type StoredList } from './list-storage';
import { syncList } from './list-sync';
import { LIST_MAX, type MyReadRow, rowId, without } from './user-lists';

export interface MyReads {
  rows: MyReadRow[];
  /** The cloud could not be asked. */
  failed: boolean;
  /** Nobody is signed in, or the server thinks so. */
  unauth: boolean;
}

const url = 'api/follow-read/list.php';

/** A recording has been made, and may still have to be uploaded. False when the phone has no room for its row. */
export function stageRead(row: MyReadRow, owner = accountId()): boolean {
  const list = recordings(owner);
  list.write([row, ...list.read()].slice(0, LIST_MAX));
  return list.read().some(({ clientKey }) => clientKey === row.clientKey);
}

const isSignInNeeded = (error: unknown) => /登录|401/.test(messageOf(error));

/** Whoever asks later may hear the same "no" again; a missing session or answer is none. */
export interface DeleteError extends Error {
  isRefused?: boolean;
}

async function deleteInCloud(take_id: number, tombs: Marks): Promise<ServerAnswer> {
  const answer = await ask('api/follow-read/delete.php', { take_id });
  if (!answer.success) {
    const error: DeleteError = new Error(answer.message || '没删掉');
    error.isRefused = !isSignInNeeded(error);
    throw error;
  }
  tombs.mark(take_id, false);
  emitPageEvent('lmr-takes-changed');
  return answer;
}

/** The cloud's own rows carry no mark of the phone's. */
const wasInCloud = (row: MyReadRow) => !row.pending && !row.clientKey;

/** Never rejects. A page also shows those that the phone doesn't keep. */
export async function loadMyReads(loggedIn: boolean, isShown = false): Promise<MyReads> {
  const list = recordings();
  const tombs = recordingTombs();
  if (!loggedIn) return { rows: [], failed: false, unauth: true };
  const drop = (id: number) => deleteInCloud(id, tombs);
  try {
    const deletes = { tombs, wasInCloud };
    const rows = await syncList({ list, url, cap: LIST_MAX, isShown, deletes, drop });
    return { rows, failed: false, unauth: false };
  } catch (error) {
    return { rows: list.read(), failed: true, unauth: isSignInNeeded(error) };
  }
}

const recorder = () => window.LumoraNativeApp?.followReadRec;

/** One that never reached the cloud has only its client key. Rejects with a sentence for the user. */
export async function deleteMyRead(
  takeId?: WorkId,
  clientKey?: string,
  owner = accountId(),
): Promise<ServerAnswer> {
  const id = rowId(takeId);
  const list = recordings(owner);
  if (!id) {
    list.write(list.read().filter(row => row.clientKey !== clientKey));
    await recorder()?.discardPending({ clientKey });
    return { success: true };
  }
  const tombs = recordingTombs(owner);
  tombs.mark(id, true);
  list.write(without(list.read(), id));
  // The cloud hears of it when its owner is back.
  return owner === accountId() ? deleteInCloud(id, tombs) : { success: true };
}

let uploading: Promise<number> | null = null;

/** Uploads what is still waiting, and answers how many have arrived. Never rejects. */
export function flushPendingReads(): Promise<number> {
  uploading ??= uploadAll().finally(() => {
    uploading = null;
  });
  return uploading;
}

/** One that the user has deleted meanwhile stays deleted. */
function update(list: StoredList<MyReadRow>, clientKey: string, news: MyReadRow): void {
  list.write(list.read().map(row => (row.clientKey === clientKey ? { ...row, ...news } : row)));
}

async function uploadAll(): Promise<number> {
  const app = window.LumoraNativeApp;
  const recording = recorder();
  if (!app || !recording) return 0;
  const target = {
    url: `${app.apiBase()}/${TAKE_UPLOAD_PATH}`,
    session: app.readNativeSession() ?? '',
  };
  let arrived = 0;
  const list = recordings();
  for (const row of list.read()) {
    const { pending, wavPath, clientKey, cueCount = 0, durationMs = 0, cueMs = '', kind = 'follow' } = row;
    const workId = rowId(row.work_id);
    if (!pending || !wavPath || !clientKey || !workId) continue;
    const take = { ...target, wavPath, clientKey, workId, cueCount, durationMs, cueMs, kind };
    try {
      const answer = await recording.uploadPending(take);
      const takeId = rowId(answer.takeId) || rowId(answer.take_id);
      if (isOn(answer.ok) && takeId) {
        update(list, clientKey, { id: takeId, take_id: takeId, pending: 0, wavPath: undefined });
        arrived++;
      } else if (answer.wavPath) {
        update(list, clientKey, { wavPath: answer.wavPath });
      }
    } catch (error) {
      reportFailure('favorite.flush', error);
    }
  }
  if (arrived) emitPageEvent('lmr-takes-changed');
  return arrived;
}
