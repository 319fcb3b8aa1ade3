/** Two large fonts that don't come with the app: fetched when first needed, then kept. */
import { DURABLE_CACHE } from '../../../kernel/assets/durable-cache';
import { bytesOfBase64 } from '../../../kernel/base64';
import { messageOf } from '../../../kernel/message-of';
import { nativePlugin, toPageUrl } from '../../../kernel/native-bridge';
import { flag, probe } from '../../../kernel/probe';
import { numberOf } from '../../../kernel/ragged';
import { withinOrNull } from '../../../kernel/within';
import { WAVE_FONT } from '../mode-spec';
import { type DownloadOptions, type Downloads, packFetch } from './downloads';
import { FONTS, isFont, siteBase } from './theme-manifest';
import { PATIENCE_MS, SKIN_FOLDER, writeNativeFile } from './theme-storage';

const FOLDER = '_fonts';

const fontUrl = (id: string) => (isFont(id) ? `${siteBase()}/skins/${FONTS[id]}` : '');
const onDisk = (id: string) => ({ path: `${SKIN_FOLDER}/${FOLDER}/${FONTS[id]}` });

async function readFromDisk(id: string): Promise<string> {
  const files = nativePlugin('Files');
  const read = await files?.readBase64?.(onDisk(id)).catch(() => null);
  if (read?.data) return URL.createObjectURL(new Blob([bytesOfBase64(read.data)]));
  const found = await files?.uri?.(onDisk(id)).catch(() => null);
  return found?.uri ? toPageUrl(found.uri) : '';
}

async function inCache<T>(id: string, use: (cache: Cache, key: string) => Promise<T>): Promise<T | null> {
  try {
    return await use(await caches.open(DURABLE_CACHE), window.LmrDurableCache!.cacheKey(fontUrl(id)));
  } catch {
    return null;
  }
}

const readFromCache = (id: string) => inCache(id, async (cache, key) => (await cache.match(key))?.blob());

export function createThemeFonts(downloads: Downloads, started: () => Promise<void>, hasDisk: () => boolean) {
  const ready = new Set<string>();
  const pageUrls = new Map<string, string>();
  const report = (id: string, reason: string, facts = {}) =>
    probe('player-font.get', { reason, ...facts, name: id, key: id });

  async function probeDisk(id: string): Promise<void> {
    const found = await withinOrNull(PATIENCE_MS, nativePlugin('Files', 'stat')?.stat(onDisk(id)));
    if (numberOf(found?.size)) ready.add(id);
  }

  async function download(id: string, emit: (share: number) => void): Promise<Blob> {
    const font = await (await packFetch()).fetchPackBuffer({
      url: fontUrl(id),
      id,
      knownBytes: 0,
      emit,
      record: {},
    });
    // What a portal or a broken server sends in its place would be kept for good.
    if (!/^(OTTO|wOF[F2]|true|ttcf|\0.\0\0)/s.test(await font.slice(0, 4).text())) throw new Error('no-font');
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
      pageUrls.set(id, await readFromDisk(id).catch(() => ''));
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
