/** Fetches threads into the cache one by one, so that they open at once and without a network. */
import { accountId, watchAccount } from '../kernel/account';
import { probe } from '../kernel/probe';
import { fetchMessages } from './message-api';
import { cachedThreads, saveThreads, type ThreadToKeep } from './message-cache';
import { type ConversationRow, greatestId, timeOf } from './records';
import { currentThread } from './thread-state';

const COOL_DOWN_MS = 3000;
/** A write takes in the whole record. The more it holds, the more threads share one. */
const STORED_PER_NEW = 20;

const queue = new Map<string, { viewer: number; row: ConversationRow }>();
const startedAt = new Map<string, number>();
/** For each viewer: threads that were last used before this time find no room in the cache. */
const noRoomBefore = new Map<number, number>();
let isPumping = false;

const jobName = (viewer: number, row: ConversationRow) => `${row.conversation_id}-${viewer}`;
const hasRoom = (viewer: number, row: ConversationRow) =>
  timeOf(row.updated_at) > (noRoomBefore.get(viewer) ?? -1);
const coolDownLeft = (name: string) => (startedAt.get(name) ?? 0) + COOL_DOWN_MS - Date.now();

/** Queues the rows that are newer than their cached thread. */
export function prefetchListed(viewer: number, rows: ConversationRow[]): void {
  const { find } = cachedThreads(viewer);
  for (const row of rows) {
    if (!hasRoom(viewer, row)) continue;
    const thread = find(row.conversation_id, row.user_id);
    const newest = thread?.messages.find(({ id }) => id === thread.completeUpTo);
    if (!newest || timeOf(newest.created_at) < timeOf(row.updated_at)) enqueue(viewer, row);
  }
}

/** A message that follows close on another waits out the cool-down. */
export function prefetchPushed(viewer: number, row: ConversationRow): void {
  setTimeout(() => enqueue(viewer, row), coolDownLeft(jobName(viewer, row)) + 1);
}

function enqueue(viewer: number, row: ConversationRow): void {
  const name = jobName(viewer, row);
  if (coolDownLeft(name) > 0) return;
  queue.set(name, { viewer, row });
  if (!isPumping) void pump();
}

async function pump(): Promise<void> {
  isPumping = true;
  let batch: Batch | undefined;
  for (const [name, { viewer, row }] of queue) {
    queue.delete(name);
    const cid = row.conversation_id;
    // The open thread loads itself.
    if (viewer !== accountId() || currentThread()?.conversationId === cid || !hasRoom(viewer, row)) continue;
    if (batch?.viewer !== viewer) {
      store(batch);
      batch = { viewer, threads: [], cached: cachedThreads(viewer) };
    }
    startedAt.set(name, Date.now());
    // The lane rejects a job that had to give way.
    const reason = await absorb(name, row, batch).catch(() => 'net');
    probe('message.list.absorb', { reason, cid, key: `absorb-${cid}`, persist: reason !== 'ok' });
    if (batch.threads.length * STORED_PER_NEW < batch.cached.count) continue;
    store(batch);
    batch = undefined;
  }
  store(batch);
  isPumping = false;
}

/** What was fetched since the record was last read. */
interface Batch {
  viewer: number;
  threads: ThreadToKeep[];
  cached: ReturnType<typeof cachedThreads>;
}

function store(batch?: Batch): void {
  if (!batch?.threads.length) return;
  const times = saveThreads(batch.viewer, batch.threads).map(({ usedAt }) => usedAt!);
  if (times.length) noRoomBefore.set(batch.viewer, Math.max(...times));
}

async function absorb(
  name: string,
  row: ConversationRow,
  { viewer, threads, cached }: Batch,
): Promise<string> {
  const key = { viewer, peer: row.user_id, conversationId: row.conversation_id };
  const known = cached.find(key.conversationId, key.peer)?.completeUpTo ?? 0;
  const sameAccount = watchAccount();
  const { messages, failure } = await window.LmrFetchLane!.run(
    `api/get-messages.php?absorb=${name}`,
    0,
    signal => fetchMessages(key, known, signal),
    'prefetch',
  ).fresh;
  if (!sameAccount()) return 'nologin';
  if (failure) return failure === 'html' || failure === 'parse' ? failure : 'net';
  if (!messages.length) return 'empty';
  const { username, avatar, updated_at } = row;
  const completeUpTo = greatestId(messages);
  threads.push({ ...key, messages, completeUpTo, name: username, avatar, usedAt: timeOf(updated_at) });
  return 'ok';
}
