/*
 * Drives the push and pull routes of one running server as a single signed-in member. The tests
 * share that member's positions: the second expects works 124 and 311, which the first has left
 * behind, so their order matters.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type DevServer, startServer } from '../server';

/**
 * Has thirteen digits, the length the server looks for at the end of an operation id.
 */
const START = 1_790_000_000_000;

let server: DevServer;
let session: string;

beforeAll(async () => {
  server = await startServer({ quiet: true });
  session = server.signIn('demo2');
});
afterAll(() => server.close());

async function post(path: string, body: object): Promise<Record<string, unknown>> {
  const answer = await fetch(`${server.url}/lumora/sync/api/${path}`, {
    method: 'POST',
    headers: { 'x-lumora-session': session, 'content-type': 'application/json' },
    body: JSON.stringify({ module: 'lumora', ...body }),
  });
  return (await answer.json()) as Record<string, unknown>;
}

const saved = (workId: number, seconds: number, minute: number) => ({
  client_op_id: `prog_${workId}_${START + minute * 60_000}`,
  entity: 'play_progress',
  op: 'UPDATE',
  local_id: String(workId),
  payload: { work_id: String(workId), progress: seconds },
});

it('keeps the position that was saved last, in whatever order the phones deliver', async () => {
  // The save of 311 from minute 0 arrives after the one from minute 5 and must lose. Sending the
  // same batch twice must add nothing.
  const offline = [saved(311, 3, 0), saved(124, 40, 2)];
  await post('push.php', { ops: [saved(311, 9, 5)] });
  await post('push.php', { ops: offline });
  await post('push.php', { ops: offline });

  const { play_progress, next_cursors } = await post('pull.php', { cursors: {} });
  expect(play_progress).toEqual([
    { work_id: 311, progress: 9, updated_at: new Date(START + 5 * 60_000).toISOString() },
    { work_id: 124, progress: 40, updated_at: new Date(START + 2 * 60_000).toISOString() },
  ]);
  expect(await post('pull.php', { cursors: next_cursors })).toMatchObject({ play_progress: [] });
});

// Work 311, saved first, opens the first page and is then saved again. That gives it a new change
// number behind all others, so it must come once more, as the very last row.
it('gives every change exactly once while a phone turns the pages', async () => {
  const ids = [1, 2, 3, 8, 10, 11, 12];
  await post('push.php', { ops: ids.map(id => saved(id, id, 10)) });
  const seen: number[] = [];
  let cursors = {};
  for (let more = true; more; ) {
    const page = await post('pull.php', { cursors, limit: 3 });
    seen.push(...(page['play_progress'] as { work_id: number }[]).map(row => row.work_id));
    // The returned cursor has to go into the next pull, or the same page would come again without
    // end.
    cursors = { ...cursors, ...(page['next_cursors'] as object) };
    more = Boolean(page['has_more']);
    // Another phone saves in the meantime.
    if (seen.length === 3) await post('push.php', { ops: [saved(seen[0]!, 99, 20)] });
  }
  expect(seen.slice(0, -1).sort((a, b) => a - b)).toEqual([...ids, 124, 311]);
  expect(seen[seen.length - 1]).toBe(seen[0]);
});
