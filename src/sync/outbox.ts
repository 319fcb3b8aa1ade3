/** What the cloud has yet to hear, and how far the phone has heard the cloud. Both survive without a database. */
import { isPlainObject } from '../kernel/is-plain-object';
import { readJson, writeJson } from '../kernel/storage/storage';
import { OUTBOX_KEY } from '../kernel/storage/stored-keys';
import { rowsOf } from '../kernel/text/ragged';
import type { WorkId } from '../kernel/work';

/** One listening position on its way to the cloud. */
export interface OutboxOp {
  client_op_id: string;
  entity: 'play_progress';
  op: 'UPDATE';
  local_id: string;
  payload: { work_id: WorkId; progress: number };
}

/** Names and values are the server's own. */
export type Cursors = Record<string, unknown>;

const OUTBOX_MAX = 500;
const CURSORS_KEY = 'lumora_sync_cursors_v1';

const store = () => window.LumoraOfflineStore!;

// The copies among the page's stored values serve where the database doesn't.
export const storedOutbox = () => rowsOf(readJson<OutboxOp[]>(OUTBOX_KEY, []));
export const storedCursors = () => readJson<Cursors>(CURSORS_KEY, {}, isPlainObject);

/** Each id ends in the time of its operation. */
export const timeOf = ({ client_op_id }: OutboxOp) => Number(String(client_op_id).split('_').at(-1)) || 0;

/**
 * The oldest first. The database may lack what was added just before the page ended, and the page's
 * stored values what came when they were full.
 */
export async function readOutbox(): Promise<OutboxOp[]> {
  const held = await store()
    .getOutbox()
    .catch(() => []);
  const ops = new Map([...held, ...storedOutbox()].map(op => [JSON.stringify(op), op]));
  return [...ops.values()].sort((a, b) => timeOf(a) - timeOf(b));
}

/** What a later operation on the same work has overtaken. */
export function overtaken(ops: OutboxOp[]): OutboxOp[] {
  const last = new Map(ops.map(op => [op.local_id, op]));
  return ops.filter(op => last.get(op.local_id) !== op);
}

export async function addToOutbox(op: OutboxOp): Promise<void> {
  const ops = [...storedOutbox(), op];
  writeJson(OUTBOX_KEY, ops);
  await store()
    .appendOutbox(op)
    .catch(() => {});
  // Days without network must not fill the phone.
  if (ops.length > OUTBOX_MAX) await removeFromOutbox(overtaken(ops));
}

/** Leaves what was added since they were sent. */
export async function removeFromOutbox(sent: OutboxOp[]): Promise<void> {
  const ids = new Set(sent.map(op => op.client_op_id));
  writeJson(
    OUTBOX_KEY,
    storedOutbox().filter(op => !ids.has(op.client_op_id)),
  );
  await store()
    .removeFromOutbox(ids)
    .catch(() => {});
}

export function readCursors(): Promise<Cursors> {
  return store().getCursorsMap().catch(storedCursors);
}

export async function writeCursors(cursors: Cursors): Promise<void> {
  await store()
    .setCursorsMap(cursors)
    .catch(() => {});
  writeJson(CURSORS_KEY, cursors);
}

/**
 * Forgets all that the phone keeps of its user's library, but for what the cloud has yet to hear: that waits
 * among the stored values until its owner is back.
 */
export function clearLibrary(): void {
  writeJson(CURSORS_KEY, {});
  store()
    .clearUserData()
    .catch(() => {});
}
