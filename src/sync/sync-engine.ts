/** Carries listening positions to the cloud and back, and brings the user's playlists. */

import { onReturn } from '../kernel/on-return';
import { emitPageEvent } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { requestJson, type ServerAnswer } from '../kernel/request/request';
import { rowsOf } from '../kernel/text/ragged';
import type { WorkId } from '../kernel/work';
import { claimLibrary } from './library-owner';
import {
  addToOutbox,
  type Cursors,
  clearLibrary,
  type OutboxOp,
  readCursors,
  readOutbox,
  removeFromOutbox,
  writeCursors,
} from './outbox';
import { loadOne, mergeMany, type PulledPosition, saveLocal } from './play-progress';
import { forgetPlaylists, type PlaylistLists, setCachedPlaylists, watchPlaylists } from './playlists';

interface LibrarySync {
  /** For a user who has just come: what is new in the cloud, then what is new here. */
  init(): Promise<void>;
  /** Sends what the cloud has yet to hear. Never rejects. */
  flushOutbox(): Promise<void>;
  saveProgress(workId: WorkId, seconds: number): void;
  loadProgress(workId: WorkId): Promise<number>;
  /** The phone forgets the user's library. */
  clearOnLogout(): void;
}

declare global {
  interface Window {
    LumoraSync?: LibrarySync;
  }
}

interface PullAnswer extends ServerAnswer {
  play_progress?: PulledPosition[];
  next_cursors?: Cursors;
  has_more?: boolean;
  playlists?: PlaylistLists;
}

const SCOPES = ['play_progress', 'playlists'];
const PAGE = 500;
const PAGES_MAX = 10;
/** A run of saves goes up together, this long after the last. */
const REST_MS = 4000;
const RETRY_MS = 8000;
const RETRY_MAX_MS = 300_000;

function post<Answer extends ServerAnswer>(file: string, fields: object): Promise<Answer | null> {
  return requestJson<Answer | null>(`${window.LumoraNativeApp!.syncApiBase()}/${file}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ module: 'lumora', ...fields }),
  });
}

const reportPull = (reason: string, empty: 0 | 1) =>
  probe('sync.pull', { reason, empty, n: 1 - empty, key: 'pull' });
const reportPush = (reason: string, n: number, empty: 0 | 1 = 0) =>
  probe('sync.outbox', { reason, empty, n, key: 'outbox' });

export function createSyncEngine(): LibrarySync {
  let timer = 0;
  let failures = 0;
  let pushing: Promise<void> | null = null;
  let followsReturns = false;
  /** The cloud could not be asked for its news. */
  let isBehind = false;
  /** Rises when the phone forgets a library: answers under way are no longer for it. */
  let forgotten = 0;

  function pushIn(ms: number): void {
    clearTimeout(timer);
    timer = window.setTimeout(flushOutbox, ms);
  }

  function retry(): void {
    pushIn(Math.min(RETRY_MS * 2 ** failures, RETRY_MAX_MS));
    failures++;
  }

  async function push(): Promise<void> {
    const before = forgotten;
    const ops = await readOutbox();
    if (before !== forgotten) return;
    if (!ops.length) {
      failures = 0;
      return reportPush('ok', 0, 1);
    }
    let answer: ServerAnswer | null;
    try {
      answer = await post('push.php', { ops });
    } catch {
      reportPush('http', ops.length);
      return retry();
    }
    reportPush(answer?.success ? 'ok' : 'fail', ops.length);
    if (!answer?.success) return retry();
    failures = 0;
    await removeFromOutbox(ops);
    // Saved while the others were on their way.
    if ((await readOutbox()).length) pushIn(REST_MS);
  }

  async function flushOutbox(): Promise<void> {
    if (!claimLibrary()) return;
    pushing ??= push().finally(() => {
      pushing = null;
    });
    return pushing;
  }

  async function pull(): Promise<void> {
    const before = forgotten;
    let cursors = await readCursors();
    for (let page = 1; page <= PAGES_MAX; page++) {
      const areListsNewest = watchPlaylists();
      const answer = await post<PullAnswer>('pull.php', { scopes: SCOPES, cursors, limit: PAGE });
      if (before !== forgotten) return;
      if (!answer?.success) {
        isBehind = true;
        return;
      }
      const { play_progress, next_cursors, has_more, playlists } = answer;
      const changed = await mergeMany(rowsOf(play_progress), () => before === forgotten);
      if (before !== forgotten) return;
      if (changed) emitPageEvent('lmr-positions-pulled');
      // Only now: a page that the phone lost between the two would never come again.
      if (next_cursors) await writeCursors((cursors = { ...cursors, ...next_cursors }));
      if (playlists && areListsNewest()) setCachedPlaylists(playlists);
      if (!has_more || rowsOf(play_progress).length < PAGE) return;
    }
  }

  async function pullAll(): Promise<void> {
    if (!claimLibrary()) return reportPull('skip', 1);
    isBehind = false;
    try {
      await pull();
      if (isBehind) reportPull('fail', 1);
      else reportPull('ok', 0);
    } catch (error) {
      isBehind = true;
      reportPull('fail', 1);
      throw error;
    }
  }

  /** The user or the network is back. */
  async function catchUp(): Promise<void> {
    if (isBehind) await pullAll().catch(() => {});
    await flushOutbox();
  }

  return {
    async init() {
      if (!followsReturns) {
        onReturn(catchUp);
        window.addEventListener('online', catchUp);
        // Whoever puts this phone away may go on listening on another.
        document.addEventListener('visibilitychange', () => document.hidden && void flushOutbox());
      }
      followsReturns = true;
      await window.LumoraOfflineStore!.init();
      await pullAll();
      await flushOutbox();
    },
    flushOutbox,
    saveProgress(workId, seconds) {
      if (!claimLibrary()) return;
      saveLocal(workId, seconds);
      const op: OutboxOp = {
        client_op_id: `prog_${workId}_${Date.now()}`,
        entity: 'play_progress',
        op: 'UPDATE',
        local_id: String(workId),
        payload: { work_id: workId, progress: seconds },
      };
      void addToOutbox(op);
      pushIn(REST_MS);
    },
    loadProgress(workId) {
      claimLibrary();
      return loadOne(workId);
    },
    clearOnLogout() {
      forgotten++;
      clearLibrary();
      forgetPlaylists();
    },
  };
}

export function installSyncEngine(): void {
  window.LumoraSync = createSyncEngine();
}
