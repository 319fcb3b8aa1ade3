import { createSharedRuns } from '../request/shared-runs';

export interface DurableOptions {
  /** For files whose address changes with every bundle: the name that stays. */
  stableKey?: string;
}

/** Large files that rarely change, kept across bundle updates. */
export interface DurableCache {
  has(url: string, options?: DurableOptions): Promise<boolean>;
  /**
   * An object URL of the file, from the cache or else from the network. The next one for the same
   * file releases it: put it to use at once. A file of another origin gives its own address.
   */
  getObjectUrl(url: string, options?: DurableOptions): Promise<string>;
  cacheKey(url: string): string;
  resolveKey(url: string, options?: DurableOptions): string;
}

declare global {
  interface Window {
    LmrDurableCache?: DurableCache;
  }
}

export const DURABLE_CACHE = 'lmr-durable-v1';
const STABLE = 'lmr-stable:';

/** One entry for a file, whatever version query its address carries. */
function cacheKey(url: string): string {
  try {
    const address = new URL(url, location.href);
    address.search = '';
    address.hash = '';
    return address.href;
  } catch {
    return String(url).split('#', 1)[0]!.split('?', 1)[0]!;
  }
}

function resolveKey(url: string, options?: DurableOptions): string {
  return options?.stableKey ? STABLE + options.stableKey : cacheKey(url);
}

/** Response caches take web addresses alone. */
function entryOf(key: string): string {
  return key.startsWith(STABLE) ? `/${encodeURIComponent(key)}` : key;
}

function isForeign(url: string): boolean {
  try {
    return Boolean(location.origin) && new URL(url, location.href).origin !== location.origin;
  } catch {
    return false;
  }
}

async function openCache(): Promise<Cache | null> {
  try {
    return await window.caches.open(DURABLE_CACHE);
  } catch {
    return null;
  }
}

async function readFile(url: string, key: string): Promise<Blob> {
  const cache = await openCache();
  const hit = await cache?.match(entryOf(key));
  if (hit) return hit.blob();
  const response = await window.fetch(url, { credentials: 'omit', cache: 'force-cache' });
  if (!response.ok) throw new Error('durable-fetch');
  // A full cache doesn't keep the file from its caller.
  cache?.put(entryOf(key), response.clone()).catch(() => {});
  return response.blob();
}

export function createDurableCache(): DurableCache {
  const live = new Map<string, string>();
  /** A second URL would release the first before it is shown. */
  const share = createSharedRuns<string>();

  async function makeObjectUrl(url: string, key: string): Promise<string> {
    const objectUrl = URL.createObjectURL(await readFile(url, key));
    const previous = live.get(key);
    if (previous) URL.revokeObjectURL(previous);
    live.set(key, objectUrl);
    return objectUrl;
  }

  return {
    cacheKey,
    resolveKey,
    async has(url, options) {
      const cache = await openCache();
      return Boolean(await cache?.match(entryOf(resolveKey(url, options))));
    },
    async getObjectUrl(url, options) {
      if (isForeign(url)) return url;
      const key = resolveKey(url, options);
      return share(key, () => makeObjectUrl(url, key));
    },
  };
}

export function installDurableCache(): void {
  window.LmrDurableCache = createDurableCache();
}
