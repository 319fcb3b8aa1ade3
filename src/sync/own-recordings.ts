/** The user's own readings: on the phone from the moment they are spoken, in the cloud once uploaded. */

import { accountId } from '../kernel/account';
import { type FollowReadSaved, type FollowReadUpload, isOn, type NativeFlag } from '../kernel/native-bridge';
import { emitPageEvent } from '../kernel/page-events';
import { reportFailure } from '../kernel/report-failure';
import { TAKE_UPLOAD_PATH } from '../kernel/request/address';
import { messageOf } from '../kernel/request/message-of';
import type { ServerAnswer } from '../kernel/request/request';
import { withinOrNull } from '../kernel/request/within';
import { rowsOf } from '../kernel/text/ragged';
import type { WorkId } from '../kernel/work';
import { ask } from './ask';
import { type Marks, recordings, recordingTombs } from './list-storage';
import { syncList } from './list-sync';
import { isSameSound } from './same-sound';
import { LIST_MAX, type MyReadRow, rowId, without } from './user-lists';

export interface MyReads {
  rows: MyReadRow[];
  /** The cloud could not be asked. */
  failed: boolean;
  /** Nobody is signed in, or the server thinks so. */
  unauth: boolean;
}

const url = 'api/follow-read/list.php';

/**
 * What the reader has chosen to keep stands here before it is sent, and its row tells how far it has come:
 *
 * | `pending` | `id` | |
 * |---|---|---|
 * | 1 | | The phone has it, and sends it at every chance until the server has it, too. |
 * | 0 | its own | The server has it. The cloud's row takes the place of this one. |
 *
 * One without a row was deleted, and so is whatever still arrives of it.
 */
export interface SpokenRow extends MyReadRow {
  clientKey: string;
}

export interface Sending {
  /** Whose it is, whoever is signed in by now, and a session of theirs. */
  owner: number;
  session: string;
  /** It may have arrived before, and its answer got lost. */
  isAgain: boolean;
  send(take: FollowReadUpload): Promise<Partial<FollowReadSaved>>;
}

/** By their client keys. Nobody sends one a second time while it is on its way. */
const underWay = new Map<string, Promise<FollowReadSaved>>();
const deleted = new Set<string>();

/** First in its list, or where it stands already. False when the phone has no room for it. */
export function stageRead(news: SpokenRow, owner = accountId()): boolean {
  const list = recordings(owner);
  const isSame = ({ clientKey }: MyReadRow) => clientKey === news.clientKey;
  const id = rowId(news);
  // The cloud may have listed it before its answer came.
  const rows = list.read().filter(row => isSame(row) || !id || rowId(row) !== id);
  if (rows.some(isSame)) list.write(rows.map(row => (isSame(row) ? { ...row, ...news } : row)));
  else list.write([news, ...rows].slice(0, LIST_MAX));
  return list.read().some(isSame);
}

export const stagedRead = (clientKey: string, owner: number) =>
  recordings(owner)
    .read()
    .find(row => row.clientKey === clientKey);

function unstage(clientKey: string | undefined, owner = accountId()): void {
  const list = recordings(owner);
  list.write(list.read().filter(row => row.clientKey !== clientKey));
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

/** What a recorder says that has no sound under this key: the app ended before it was written. */
const NOTHING_THERE = 'no-wav';
/** A recording that is there twice is better than a reader who waits. */
const COMPARE_MS = 30_000;

const recorder = () => window.LumoraNativeApp?.followReadRec;

/** One that never reached the cloud has only its client key. Rejects with a sentence for the user. */
export async function deleteMyRead(
  takeId?: WorkId,
  clientKey?: string,
  owner = accountId(),
): Promise<ServerAnswer> {
  const id = rowId(takeId);
  if (!id) {
    if (clientKey) deleted.add(clientKey);
    unstage(clientKey, owner);
    await recorder()?.discardPending({ clientKey });
    return { success: true };
  }
  const list = recordings(owner);
  const tombs = recordingTombs(owner);
  tombs.mark(id, true);
  list.write(without(list.read(), id));
  // The cloud hears of it when its owner is back.
  return owner === accountId() ? deleteInCloud(id, tombs) : { success: true };
}

/** The newest recording in the cloud that the phone has heard of. */
export const newestKnown = (owner: number) => Math.max(0, ...recordings(owner).read().map(rowId));

/**
 * The answer of an earlier try may have got lost, and then the cloud has the recording twice by now. Only its sound tells:
 * another phone's reading of the same work may be as new, and as long. Gives the earlier one, or 0.
 */
async function twinOf({ work_id: workId = 0, newestId = 0 }: SpokenRow, id: number): Promise<number> {
  const { items } = await ask<ServerAnswer & { items?: MyReadRow[] }>(`${url}?work_id=${workId}`);
  const earlier = rowsOf(items)
    .map(rowId)
    .filter(other => other < id);
  const last = Math.max(0, ...earlier);
  return last > newestId && (await isSameSound(workId, last, id)) ? last : 0;
}

async function settle(row: SpokenRow, sending: Sending): Promise<FollowReadSaved> {
  const { wavPath: path, clientKey, cueCount = 0, durationMs = 0, cueMs = '', kind = 'follow' } = row;
  const { owner, session, isAgain, send } = sending;
  const url = `${window.LumoraNativeApp!.apiBase()}/${TAKE_UPLOAD_PATH}`;
  const workId = rowId(row.work_id);
  const take = { url, session, wavPath: path, clientKey, workId, cueCount, durationMs, cueMs, kind };
  const answer = await send(take);
  const { ok, pending, wavPath } = answer ?? {};
  const isKept = (ok !== undefined && !isOn(ok)) || isOn(pending as NativeFlag);
  const sentId = isKept ? 0 : rowId(answer?.takeId) || rowId(answer?.take_id);
  const mayBeTwice = sentId > 0 && isAgain && owner === accountId();
  const twin = mayBeTwice && (await withinOrNull(COMPARE_MS, twinOf(row, sentId)));
  if (twin) await withinOrNull(COMPARE_MS, deleteMyRead(sentId, clientKey, owner));
  const id = twin || sentId;
  if (deleted.has(clientKey)) deleteMyRead(id, clientKey, owner).catch(() => {});
  else if (id) {
    stageRead({ ...row, id, take_id: id, pending: 0, wavPath: undefined }, owner);
    if (owner === accountId()) emitPageEvent('lmr-takes-changed');
  } else if (isKept ? !wavPath : !isOn(ok)) throw new Error('no-take');
  else if (isKept && !stageRead({ ...row, pending: 1, wavPath }, owner)) throw new Error('storage-full');
  return { ...answer, ok: isKept ? 0 : 1, takeId: id };
}

/** Answers with its id, or with `ok` 0 when the phone keeps it for another try. Rejects when neither side has it. */
export function sendRead(row: SpokenRow, sending: Sending): Promise<FollowReadSaved> {
  const { clientKey } = row;
  const sent = underWay.get(clientKey) ?? settle(row, sending).finally(() => underWay.delete(clientKey));
  underWay.set(clientKey, sent);
  return sent;
}

/** Uploads what is still waiting, and answers how many have arrived. Never rejects. */
export async function flushPendingReads(): Promise<number> {
  const app = window.LumoraNativeApp;
  const recording = recorder();
  if (!app || !recording) return 0;
  const session = app.readNativeSession() ?? '';
  const owner = accountId();
  const send = (take: FollowReadUpload) => recording.uploadPending(take);
  const list = recordings(owner);
  let arrived = 0;
  for (const { clientKey } of list.read()) {
    // It may have been deleted while the ones before it went up.
    const row = list.read().find(other => other.clientKey === clientKey);
    if (!clientKey || !row?.pending || !rowId(row.work_id)) continue;
    try {
      const { takeId } = await sendRead({ ...row, clientKey }, { owner, session, isAgain: true, send });
      if (takeId) arrived++;
    } catch (error) {
      if (messageOf(error).includes(NOTHING_THERE)) unstage(clientKey, owner);
      else reportFailure('favorite.flush', error);
    }
  }
  return arrived;
}
