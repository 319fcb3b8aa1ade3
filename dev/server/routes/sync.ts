import type { Server } from '../server';
import { playlistsOf } from './library';

interface Position {
  workId: number;
  seconds: number;
  /** When the phone saved it, in milliseconds. */
  at: number;
  /** Number of the change, the phones' cursor. */
  change: number;
}

interface Operation {
  client_op_id: string;
  entity: string;
  payload: { work_id: number | string; progress: number };
}

/** Carries play positions between the phones of one member. */
export function syncRoutes(server: Server): void {
  const { on, library, store } = server;
  const data = store.part('positions', () => ({ lastChange: 0, of: {} as Record<number, Position[]> }));

  on.post('sync/api/pull.php', exchange => {
    const user = exchange.needUser();
    const { play_progress: seen = 0 } = (exchange.body.all['cursors'] ?? {}) as Record<string, number>;
    const limit = exchange.body.number('limit', 500);
    const newer = (data.of[user.id] ?? []).filter(({ change }) => change > Number(seen));
    const page = newer.sort((a, b) => a.change - b.change).slice(0, limit);
    return {
      success: true,
      play_progress: page.map(({ workId, seconds, at }) => ({
        work_id: workId,
        progress: seconds,
        updated_at: new Date(at).toISOString(),
      })),
      next_cursors: { play_progress: page[page.length - 1]?.change ?? seen },
      has_more: newer.length > page.length,
      playlists: playlistsOf(server, user),
    };
  });

  /** A phone sends again what it got no answer for, so the same operation may come twice and late. */
  on.post('sync/api/push.php', exchange => {
    const positions = (data.of[exchange.needUser().id] ??= []);
    for (const { client_op_id, entity, payload } of exchange.body.records<Operation>('ops')) {
      const workId = Number(payload?.work_id);
      const seconds = Number(payload?.progress);
      if (entity !== 'play_progress' || !library.text(workId) || !(seconds >= 0)) continue;
      const at = Math.min(savedAt(client_op_id), Date.now());
      const known = positions.find(position => position.workId === workId);
      if (known && known.at >= at) continue;
      if (known) positions.splice(positions.indexOf(known), 1);
      positions.push({ workId, seconds, at, change: ++data.lastChange });
    }
    return { success: true };
  });
}

/** The phone's own time stands at the end of "prog_124_1790000000000". */
function savedAt(operationId = ''): number {
  return Number(/_(\d{13})$/.exec(operationId)?.[1] ?? Date.now());
}
