/** The bundle inside the installed package. */
import { isPlainObject } from '../../kernel/is-plain-object';
import { readJson, writeJson } from '../../kernel/storage/storage';
import { type BundleIndex, INDEX_FILE, toIndex } from '../bundle-files';
import { OTA_HOT_UPDATE_TIMEOUT_MS } from '../manifest';
import { bundledEntry, toAbsoluteAppEntryUrl } from '../places';
import { revNum } from '../revision';
import { timedFetch, timedJson } from '../timed-fetch';

const OTA_BUNDLED_INDEX_CACHE_KEY = 'lumora_bundled_asset_index_cache_v1';

export function fileUrlFromBase(base: string, path: string): string {
  // Each segment is encoded by itself, so the slashes stay: "a b/c#1.js" becomes "a%20b/c%231.js".
  return `${base}/${path.split('/').map(encodeURIComponent).join('/')}`;
}

function bundledAssetUrl(path: string): string {
  // Cuts a closing "/index.html" or bare slashes, because fileUrlFromBase adds the slash itself.
  const root = toAbsoluteAppEntryUrl(bundledEntry()).replace(/\/*(index\.html)?$/, '');
  return `${fileUrlFromBase(root, path)}?t=${Date.now()}`;
}

/** When the index can't be read its revision is remembered, but no file counts as present. */
export async function readBundledIndexLite(): Promise<BundleIndex> {
  try {
    const index = toIndex(
      await timedJson(bundledAssetUrl(INDEX_FILE), OTA_HOT_UPDATE_TIMEOUT_MS, 'bundled asset-index'),
    );
    // A revision that counts as 0 does not overwrite the remembered one, which the catch below
    // falls back on. The index is returned all the same.
    if (revNum(index.revision))
      writeJson(OTA_BUNDLED_INDEX_CACHE_KEY, { revision: index.revision, ts: Date.now() });
    return index;
  } catch {
    return toIndex(readJson(OTA_BUNDLED_INDEX_CACHE_KEY, {}, isPlainObject));
  }
}

/**
 * An error status gives null just as a failed request does. The caller therefore has to treat null
 * as "not obtainable from the package", not as an empty file.
 */
export async function readBundledFile(path: string): Promise<Uint8Array<ArrayBuffer> | null> {
  const read = async (response: Response) =>
    response.ok ? new Uint8Array(await response.arrayBuffer()) : null;
  return timedFetch(bundledAssetUrl(path), OTA_HOT_UPDATE_TIMEOUT_MS, read).catch(() => null);
}
