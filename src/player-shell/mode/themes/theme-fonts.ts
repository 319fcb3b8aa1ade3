/** Two large fonts that don't come with the app: fetched when first needed, then kept. */
import { DURABLE_CACHE } from '../../../kernel/assets/durable-cache';
import { flag, probe } from '../../../kernel/probe';
import { messageOf } from '../../../kernel/request/message-of';
import { WAVE_FONT } from '../mode-spec';
import { type DownloadOptions, type Downloads, packFetch } from './downloads';
import { FONTS, isFont, siteBase } from './theme-manifest';
import { hasNativeFile, nativeFileUrl, writeNativeFile } from './theme-storage';

const FOLDER = '_fonts';

const fontUrl = (id: string) => (isFont(id) ? `${siteBase()}/skins/${FONTS[id]}` : '');

/** What a portal or a broken server sends in a font's place would be kept for good. */
const holdsFont = async (file: Blob) =>
  /^(OTTO|wOF[F2]|true|ttcf|\0.\0\0)/s.test(await file.slice(0, 4).text());

async function inCache<T>(id: string, use: (cache: Cache, key: string) => Promise<T>): Promise<T | null> {
  try {
    return await use(await caches.open(DURABLE_CACHE), window.LmrDurableCache!.cacheKey(fontUrl(id)));
  } catch {
    return null;
  }
}

/** Others fill the cache too, and with whatever the address gives. */
const readFromCache = (id: string) =>
  inCache(id, async (cache, key) => {
    const kept = await (await cache.match(key))?.blob();
    return kept && (await holdsFont(kept)) ? kept : null;
  });

export function createThemeFonts(downloads: Downloads, started: () => Promise<void>, hasDisk: () => boolean) {
  const ready = new Set<string>();
  const pageUrls = new Map<string, string>();
  const report = (id: string, reason: string, facts = {}) =>
    probe('player-font.get', { reason, ...facts, name: id, key: id });

  async function probeDisk(id: string): Promise<void> {
    if (await hasNativeFile(FOLDER, FONTS[id]!)) ready.add(id);
  }

  async function download(id: string, emit: (share: number) => void): Promise<Blob> {
    const font = await (await packFetch()).fetchPackBuffer({
      url: fontUrl(id),
      id,
      knownBytes: 0,
      emit,
      record: {},
    });
    if (!(await holdsFont(font))) throw new Error('no-font');
    const headers = { 'Content-Type': 'font/otf' };
    await inCache(id, (cache, key) => cache.put(key, new Response(font, { headers })));
    return font;
  }

  async function bring(id: string, emit: (share: number) => void): Promise<boolean> {
    try {
      const cached = await readFromCache(id);
      const font = cached ?? (await download(id, emit));
      URL.revokeObjectURL(pageUrls.get(id) ?? '');
      pageUrls.set(id, URL.createObjectURL(font));
      // The phone's own player reads the disk alone, so a font from the cache is written too.
      const isKept = !hasDisk() || (await writeNativeFile(FOLDER, FONTS[id]!, font));
      if (isKept) ready.add(id);
      report(id, !isKept ? 'write-fail' : cached ? 'durable-hit' : hasDisk() ? 'disk' : 'mem');
      return isKept;
    } catch (error) {
      report(id, 'fetch-fail', { err: messageOf(error) });
      return false;
    }
  }

  async function ensureFont(id: string, options: DownloadOptions = {}): Promise<boolean> {
    if (!isFont(id)) return false;
    await started();
    if (!ready.has(id)) return downloads.join(id, options, emit => bring(id, emit));
    if (id !== WAVE_FONT && !pageUrls.get(id)) {
      pageUrls.set(id, await nativeFileUrl(FOLDER, FONTS[id]!));
      report(id, 'disk-hit', { blob: flag(pageUrls.get(id)) });
    }
    options.onProgress?.(1);
    return true;
  }

  function fontState(id: string): string {
    if (!isFont(id)) return '';
    return downloads.isRunning(id) ? 'downloading' : ready.has(id) ? 'ready' : 'idle';
  }

  return {
    probeDisk: () => Promise.all(Object.keys(FONTS).map(probeDisk)),
    facade: { ensureFont, fontState, fontUrl, fontObjectUrl: (id: string) => pageUrls.get(id) ?? '' },
  };
}
