/** Carries listening positions to the cloud and back, and brings the user's playlists. */

import { onReturn } from '../kernel/on-return';
import { emitPageEvent } from '../kernel/page-events';
import { probe } from '../kernel/probe';
import { requestJson, type ServerAnswer } from '../kernel/request/request';
import { within } from '../kernel/request/within';
import { rowsOf } from '../kernel/text/ragged';
import type { WorkId } from '../kernel/work';
import { claimLibrary } from './library-owner';
import {
  addToOutbox,
  type Cursors,
  clearLibrary,
  type OutboxOp,
  overtaken,
  readCursors,
  readOutbox,
  removeFromOutbox,
  storedOutbox,
  timeOf,
  writeCursors,
} from './outbox';
import {
  keepMode,
  loadOne,
  mergeMany,
  type PlayProgressEntry,
  type PulledPosition,
  readMap,
  saveLocal,
} from './play-progress';
import { forgetPlaylists, type PlaylistLists, setCachedPlaylists, watchPlaylists } from './playlists';

interface LibrarySync {
  /** For a user who has just come: what is new in the cloud, then what is new here. */
  init(): Promise<void>;
  /** A work begins to sound: has another phone gone on with it? Never rejects. */
  askForNews(): Promise<void>;
  /** Sends what the cloud has yet to hear. Never rejects. */
  flushOutbox(): Promise<void>;
  /** A place that the user has chosen holds whatever the cloud is about to answer. */
  saveProgress(workId: WorkId, seconds: number, isChosen?: boolean): void;
  loadProgress(workId: WorkId): Promise<number>;
  /** The page's own copy of it, at once. */
  knownPlace(workId: WorkId): PlayProgressEntry | undefined;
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
/** Sound that goes on puts the sending off no longer than this. */
const PUT_OFF_MS = 60_000;
/** So long the cloud's last answer counts as news: a sound that stalls begins again and again. */
const NEWS_MS = 5000;
const ANSWER_MS = 20_000;
/** Browsers carry no more than 64 KB for the pages that have ended. */
const KEPT_ALIVE_MAX = 50_000;
const RETRY_MS = 8000;
const RETRY_MAX_MS = 300_000;

function post<Answer extends ServerAnswer>(file: string, fields: object): Promise<Answer | null> {
  const body = JSON.stringify({ module: 'lumora', ...fields });
  return requestJson<Answer | null>(`${window.LumoraNativeApp!.syncApiBase()}/${file}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body,
    keepalive: body.length < KEPT_ALIVE_MAX,
  });
}

const reportPull = (reason: string, empty: 0 | 1) =>
  probe('sync.pull', { reason, empty, n: 1 - empty, key: 'pull' });
const reportPush = (reason: string, n: number, empty: 0 | 1 = 0) =>
  probe('sync.outbox', { reason, empty, n, key: 'outbox' });

/** The older position must not follow the later one to the cloud. What is saved after that does. */
async function dropOvertaken(news: Set<string>, cameAt: number): Promise<void> {
  const ops = news.size ? await readOutbox() : [];
  const overtaken = ops.filter(op => news.has(op.local_id) && timeOf(op) < cameAt);
  if (overtaken.length) await removeFromOutbox(overtaken);
}

interface Save extends PlayProgressEntry {
  workId: WorkId;
}

export function createSyncEngine(): LibrarySync {
  let timer = 0;
  let failures = 0;
  let pushing: Promise<void> | null = null;
  /** When what waits began to wait; 0 while nothing does. */
  let waitsSince = 0;
  let followsReturns = false;
  let asking: Promise<void> | null = null;
  let askingSince = 0;
  let answeredAt = -NEWS_MS;
  /** What was saved since the cloud was asked, by work: it must not beat what the answer brings. */
  const held = new Map<string, Save>();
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
    waitsSince = 0;
    // Who closes the page or signs out leaves no time for the database. What only that has follows.
    const stored = storedOutbox();
    const ops = stored.length ? stored : await readOutbox();
    if (before !== forgotten) return;
    if (!ops.length) {
      failures = 0;
      return reportPush('ok', 0, 1);
    }
    let answer: ServerAnswer | null;
    try {
      answer = await within(ANSWER_MS, post('push.php', { ops }));
    } catch {
      reportPush('http', ops.length);
      return retry();
    }
    reportPush(answer?.success ? 'ok' : 'fail', ops.length);
    if (!answer?.success) return retry();
    failures = 0;
    // Only the database may have kept an older one, which must not follow.
    await removeFromOutbox([...ops, ...overtaken(await readOutbox())]);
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

  /** False: the server has refused. */
  async function pull(): Promise<boolean> {
    const before = forgotten;
    let cursors = await readCursors();
    for (let page = 1; page <= PAGES_MAX; page++) {
      const areListsNewest = watchPlaylists();
      const request = post<PullAnswer>('pull.php', { scopes: SCOPES, cursors, limit: PAGE });
      const answer = await within(ANSWER_MS, request);
      if (before !== forgotten) return true;
      if (!answer?.success) return false;
      const { play_progress, next_cursors, has_more, playlists } = answer;
      const rows = rowsOf(play_progress);
      const { news, isStored } = await mergeMany(rows, () => before === forgotten);
      if (before !== forgotten) return true;
      for (const id of news) held.delete(id);
      // At once: whatever is saved from now on, the page saves in knowledge of it.
      if (news.size) emitPageEvent('lmr-positions-pulled');
      await Promise.all([isStored, dropOvertaken(news, Date.now())]);
      if (before !== forgotten) return true;
      // Only now: a page that the phone lost between the two would never come again.
      if (next_cursors) await writeCursors((cursors = { ...cursors, ...next_cursors }));
      if (playlists && areListsNewest()) setCachedPlaylists(playlists);
      if (!has_more || rows.length < PAGE) break;
    }
    answeredAt = performance.now();
    return true;
  }

  async function pullAll(): Promise<void> {
    const before = forgotten;
    try {
      const isAnswered = await pull();
      reportPull(isAnswered ? 'ok' : 'fail', isAnswered ? 0 : 1);
    } catch (error) {
      reportPull('fail', 1);
      throw error;
    } finally {
      if (before === forgotten) {
        asking = null;
        releaseHeld();
        // Also without news: another tab may have heard them first.
        emitPageEvent('lmr-positions-pulled');
      }
    }
  }

  /** Whoever asks meanwhile gets the same answer. */
  async function ask(): Promise<void> {
    if (!claimLibrary()) return reportPull('skip', 1);
    if (!asking) {
      askingSince = performance.now();
      asking = pullAll();
    }
    return asking;
  }

  function save({ workId, t, at }: Save): void {
    saveLocal(workId, t);
    const op: OutboxOp = {
      client_op_id: `prog_${workId}_${at}`,
      entity: 'play_progress',
      op: 'UPDATE',
      local_id: String(workId),
      payload: { work_id: workId, progress: t },
    };
    void addToOutbox(op);
    waitsSince ||= performance.now();
    // In the dark no timer runs.
    if (performance.now() - waitsSince > PUT_OFF_MS) void flushOutbox();
    else pushIn(REST_MS);
  }

  function releaseHeld(): void {
    const saves = [...held.values()];
    held.clear();
    for (const late of saves) save(late);
    if (saves.length && document.hidden) void flushOutbox();
  }

  /** The user or the network is back. What another phone has told comes first. */
  async function catchUp(): Promise<void> {
    if (!claimLibrary()) return;
    await ask().catch(() => {});
    await flushOutbox();
  }

  /** Of a work that sounds while the cloud is asked. */
  const heldPlace = (id: string) => (keepMode() === '0' ? undefined : held.get(id));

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
      await ask();
      await flushOutbox();
    },
    async askForNews() {
      if (claimLibrary() && performance.now() - answeredAt > NEWS_MS) await ask().catch(() => {});
    },
    flushOutbox,
    saveProgress(workId, seconds, isChosen = false) {
      if (!claimLibrary()) return;
      const saved = { workId, t: seconds, at: Date.now() };
      held.delete(String(workId));
      const isAsked = asking !== null && performance.now() - askingSince < ANSWER_MS;
      if (isAsked && !isChosen) held.set(String(workId), saved);
      else save(saved);
    },
    async loadProgress(workId) {
      claimLibrary();
      return heldPlace(String(workId))?.t ?? loadOne(workId);
    },
    knownPlace(workId) {
      claimLibrary();
      return heldPlace(String(workId)) ?? readMap()[workId];
    },
    clearOnLogout() {
      forgotten++;
      asking = null;
      answeredAt = -NEWS_MS;
      held.clear();
      clearLibrary();
      forgetPlaylists();
    },
  };
}

export function installSyncEngine(): void {
  window.LumoraSync = createSyncEngine();
}
