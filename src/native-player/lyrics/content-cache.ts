import { probe } from '../../kernel/probe';
import type { WorkTrack } from '../../kernel/work';
import { expirySeconds } from '../../player-shell/core/address/play-address';

/** Answers about works and lists, kept for some minutes in the page's memory. */
export interface ContentCache {
  /** The kept answer to this address, else that of `start`. Everybody gets the same object. */
  fetchJson<T>(url: string, start: () => Promise<T>): Promise<T>;
  /** Forgets everything. */
  bust(): void;
}

declare global {
  interface Window {
    LmrContentCache?: ContentCache;
    LMR_CONTENT_CACHE_LIMIT?: number;
  }
}

interface Entry {
  value: unknown;
  storedAt: number;
  size: number;
}

const LIFETIME_MS = 600_000;
const ENTRIES = 10;
const SIZE = 2 * 1024 * 1024;
/** A signed address with less time left is not handed out. */
const MARGIN_MS = 60_000;

function sizeOf(value: unknown): number {
  try {
    return JSON.stringify(value)?.length ?? 0;
  } catch {
    return 0;
  }
}

/** Every place of an answer where a work may stand. */
function worksIn(value: unknown): Partial<WorkTrack>[] {
  const { work, works, items } = value as Record<string, unknown>;
  return [value, work, works, items].flat().filter(row => typeof row === 'object' && row !== null);
}

function dropDyingAddresses(value: unknown): void {
  for (const work of worksIn(value)) {
    const at = expirySeconds(work._audioExpiresAt);
    if (at && at * 1000 - Date.now() < MARGIN_MS) {
      delete work.playback_url;
      delete work._audioExpiresAt;
    }
  }
}

export function createContentCache(): ContentCache {
  /** The least recently used first. */
  const entries = new Map<string, Entry>();
  let bytes = 0;
  let revision = '';

  function drop(key: string): void {
    bytes -= entries.get(key)?.size ?? 0;
    entries.delete(key);
  }

  function bust(): void {
    entries.clear();
    bytes = 0;
  }

  /** Another version of the app may read the answers otherwise. */
  function checkRevision(): void {
    const running = String(window.__LMR_OTA_REVISION__ ?? '');
    if (!running || running === revision) return;
    revision = running;
    bust();
  }

  function get(key: string): unknown {
    checkRevision();
    const entry = entries.get(key);
    if (!entry) return null;
    if (Date.now() - entry.storedAt > LIFETIME_MS) {
      drop(key);
      return null;
    }
    dropDyingAddresses(entry.value);
    entries.delete(key);
    entries.set(key, entry);
    return entry.value;
  }

  function set(key: string, value: unknown): void {
    if (!key || value === null || value === undefined) return;
    drop(key);
    const size = sizeOf(value);
    entries.set(key, { value, storedAt: Date.now(), size });
    bytes += size;
    const given = Number(window.LMR_CONTENT_CACHE_LIMIT);
    const most = given > 0 ? given : ENTRIES;
    for (const oldest of entries.keys()) {
      if (entries.size <= most && bytes <= SIZE) break;
      drop(oldest);
    }
  }

  function tell(hit: 0 | 1): void {
    probe('content-cache', { hit, n: entries.size, bytes, key: 'content-cache' });
  }

  return {
    bust,
    async fetchJson<T>(url: string, start: () => Promise<T>): Promise<T> {
      const kept = get(url);
      if (kept !== null) {
        tell(1);
        return kept as T;
      }
      const value = await start();
      set(url, value);
      tell(0);
      return value;
    },
  };
}

export function installContentCache(): void {
  window.LmrContentCache = createContentCache();
}
