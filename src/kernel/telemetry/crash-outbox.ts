import { isPlainObject } from '../is-plain-object';
import { nativePlugin } from '../native-bridge';
import { runSoon } from '../run-soon';
import { readJson, writeJson } from '../storage/storage';
import { type CrashItem, type CrashReport, isIgnored } from './crash-item';
import type { CrashServer } from './crash-server';
import type { CrashServerSwitch } from './crash-server-switch';

/** Rows are stored first and uploaded later: an app that is dying seldom finishes a request. */
export interface CrashOutbox {
  persist(report: CrashReport): void;
  flush(): Promise<void>;
  scheduleFlush(): void;
}

const KEY = 'lmr_crash_outbox_v1';
/** The storage is shared with all the app; the newest rows stay. */
const ROW_LIMIT = 100;
const FLUSH_DELAY_MS = 1200;
/** Each try sends all that waits. */
const LONGEST_DELAY_MS = 300_000;
const DRAIN_LIMIT_MS = 2000;

const isSameFault = (a: CrashItem, b: CrashItem): boolean =>
  (['message', 'stack', 'app_version', 'ota_revision', 'device'] as const).every(
    field => a[field] === b[field],
  );

function withoutRepeats(rows: CrashItem[]): CrashItem[] {
  const seen = new Set<string>();
  return rows.filter(row => {
    const id = JSON.stringify([row.source, row.message, row.stack, row.extra.slice(0, 120)]);
    return !seen.has(id) && seen.add(id);
  });
}

/** Probes make room first, the oldest of them first: healthy ones must not push out an error. */
function withinLimit(rows: CrashItem[]): CrashItem[] {
  let excess = rows.length - ROW_LIMIT;
  return rows.filter(row => row.source !== 'accept' || excess-- <= 0).slice(-ROW_LIMIT);
}

/** Rows that the shell kept, of this run and of those that crashed. */
async function drainShell(): Promise<CrashReport[]> {
  const answer = await nativePlugin('LumoraCrashLog', 'drainPending')?.drainPending();
  let rows: unknown = answer?.items;
  try {
    const parsed: unknown = JSON.parse(answer?.raw ?? '');
    if (Array.isArray(parsed)) rows = parsed;
  } catch {
    // Older shells give the list itself.
  }
  return Array.isArray(rows) ? rows.filter(isPlainObject) : [];
}

export function createCrashOutbox(
  enrich: (report: CrashReport) => CrashItem,
  server: CrashServer,
  gate: CrashServerSwitch,
): CrashOutbox {
  /** Takes the place of the stored rows while the storage refuses them. */
  let unsaved: CrashItem[] | null = null;
  /** Probes come in swarms while the user taps and scrolls: a swarm is stored together. */
  let probes: CrashItem[] = [];
  /** The rows of the last upload. The shell may have kept one while it gave the others. */
  let sent = new Set<string>();
  let flushing = false;
  let timer = 0;
  let failures = 0;

  const isNew = (row: CrashItem) => !sent.has(JSON.stringify(row));

  const read = (): CrashItem[] => [
    ...(unsaved ?? readJson<CrashItem[]>(KEY, [], Array.isArray).filter(isPlainObject)),
    ...probes,
  ];

  function write(rows: CrashItem[]): void {
    probes = [];
    const newest = withinLimit(rows);
    unsaved = writeJson(KEY, newest) ? null : newest;
  }

  const storeProbes = runSoon(() => probes.length && write(read()));

  async function drain(): Promise<CrashItem[]> {
    let late = false;
    const draining = drainShell().then(
      rows => {
        const items = rows.map(enrich).filter(isNew);
        // The shell may have let them go, so they wait for the next upload.
        if (late && items.length) write([...read(), ...items]);
        return items;
      },
      () => [],
    );
    const limit = new Promise<CrashItem[]>(resolve =>
      setTimeout(() => {
        late = true;
        resolve([]);
      }, DRAIN_LIMIT_MS),
    );
    return Promise.race([draining, limit]);
  }

  async function upload(rows: CrashItem[]): Promise<boolean> {
    const response = await window.fetch(server.url('api/crash-log.php'), {
      method: 'POST',
      credentials: 'include',
      headers: server.headers(),
      body: JSON.stringify({ items: rows }),
    });
    const answer: unknown = await response.json().catch(() => ({}));
    return response.ok && answer !== null && (answer as { success?: unknown }).success !== false;
  }

  async function flush(): Promise<void> {
    if (!gate.open() || flushing) return;
    flushing = true;
    try {
      const drained = await drain();
      const rows = withoutRepeats([...read(), ...drained].map(enrich).filter(row => !isIgnored(row.message)));
      write(rows);
      if (!rows.length) return;
      failures++;
      if (!(await upload(rows))) return;
      failures = 0;
      sent = new Set(rows.map(row => JSON.stringify(row)));
      write(read().filter(isNew));
    } catch {
      // The rows stay and go with the next upload.
    } finally {
      flushing = false;
    }
  }

  function scheduleFlush(): void {
    timer ||= window.setTimeout(flushNow, Math.min(FLUSH_DELAY_MS * 2 ** failures, LONGEST_DELAY_MS));
  }

  function flushNow(): void {
    clearTimeout(timer);
    timer = 0;
    void flush();
  }

  window.addEventListener('online', () => {
    failures = 0;
    clearTimeout(timer);
    timer = 0;
    scheduleFlush();
  });
  window.addEventListener('pagehide', flushNow);
  document.addEventListener('visibilitychange', () => (document.hidden ? flushNow() : scheduleFlush()));

  return {
    flush,
    scheduleFlush,
    persist(report) {
      try {
        if (!gate.open() || (isPlainObject(report.extra) && report.extra.persist === false)) return;
        const row = enrich(report);
        if (isIgnored(row.message)) return;
        if (row.source === 'accept') {
          probes.push(row);
          storeProbes();
        } else {
          const rows = read();
          const last = rows[rows.length - 1];
          if (last && isSameFault(last, row)) return;
          write([...rows, row]);
        }
        nativePlugin('LumoraCrashLog', 'writePending')
          ?.writePending(row)
          .catch(() => {});
        scheduleFlush();
      } catch {
        // Whoever reports a fault must not meet another one here.
      }
    },
  };
}
