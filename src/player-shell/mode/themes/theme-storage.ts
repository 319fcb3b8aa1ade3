/** What outlasts a restart: catalogue and manifests in a database, the files on the disk that the phone's own player reads. */

import { nativePlugin, toPageUrl } from '../../../kernel/native-bridge';
import { withinOrNull } from '../../../kernel/request/within';
import { base64Of, bytesOfBase64 } from '../../../kernel/text/base64';
import { numberOf } from '../../../kernel/text/ragged';
import { isManifestOf, MANIFEST, type PackFiles, type ThemeManifest } from './theme-manifest';

const DATABASE = 'lmr-theme-v1';
const STORE = 'kv';
const SKIN_FOLDER = 'lumora-skins';
/**
 * A phone that never answers must not hold all themes and fonts for good. But the first reads share
 * the thread with the app's start, and one that is given up costs the user's theme: so it is long.
 */
const PATIENCE_MS = 30_000;

const onDisk = (folder: string, path: string) => ({ path: `${SKIN_FOLDER}/${folder}/${path}` });

function inStore<T>(mode: IDBTransactionMode, ask: (store: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open(DATABASE, 1);
    opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
    opening.onerror = () => reject(opening.error);
    opening.onsuccess = () => {
      try {
        const transaction = opening.result.transaction(STORE, mode);
        const request = ask(transaction.objectStore(STORE));
        transaction.oncomplete = () => resolve(request.result);
        transaction.onabort = () => reject(transaction.error);
      } catch (error) {
        reject(error);
      } finally {
        opening.result.close();
      }
    };
  });
}

export const readKept = (key: string): Promise<unknown> =>
  withinOrNull(
    PATIENCE_MS,
    inStore('readonly', store => store.get(key)),
  );

export const keep = async (key: string, value: unknown): Promise<boolean> =>
  (await withinOrNull(
    PATIENCE_MS,
    inStore('readwrite', store => store.put(value, key)),
  )) !== null;

export async function hasNativeDisk(): Promise<boolean> {
  const answer = await withinOrNull(PATIENCE_MS, nativePlugin('LumoraPlayerUi', 'skinEngine')?.skinEngine());
  return Boolean(answer?.disk);
}

export async function writeNativeFile(id: string, path: string, content: Blob): Promise<boolean> {
  try {
    const disk = nativePlugin('LumoraPlayerUi', 'saveSkinFile');
    const writing = disk?.saveSkinFile({ id, path, base64: await base64Of(content) });
    return Boolean((await withinOrNull(PATIENCE_MS, writing))?.ok);
  } catch {
    return false;
  }
}

/** The manifest comes last: a folder that has it is whole. */
export async function writePackFiles(id: string, files: PackFiles): Promise<void> {
  const paths = [...files.keys()].filter(path => path !== MANIFEST);
  for (const path of [...paths, MANIFEST]) {
    if (!(await writeNativeFile(id, path, files.get(path)!))) throw new Error('write-fail');
  }
}

export async function hasNativeFile(folder: string, path: string): Promise<boolean> {
  const found = await withinOrNull(PATIENCE_MS, nativePlugin('Files', 'stat')?.stat(onDisk(folder, path)));
  return numberOf(found?.size) > 0;
}

/** An address under which the page can load a file of the disk; empty when there is none. */
export async function nativeFileUrl(folder: string, path: string): Promise<string> {
  const files = nativePlugin('Files');
  const reading = files?.readBase64?.(onDisk(folder, path)).then(({ data }) => bytesOfBase64(data));
  const bytes = await withinOrNull(PATIENCE_MS, reading);
  if (bytes?.length) return URL.createObjectURL(new Blob([bytes]));
  const found = await withinOrNull(PATIENCE_MS, files?.uri?.(onDisk(folder, path)));
  return found?.uri ? toPageUrl(found.uri) : '';
}

export async function readNativeTheme(id: string): Promise<ThemeManifest | null> {
  const reading = nativePlugin('Files', 'readText')?.readText(onDisk(id, MANIFEST));
  const theme = await withinOrNull<unknown>(
    PATIENCE_MS,
    reading?.then(({ data }) => JSON.parse(data)),
  );
  return isManifestOf(id, theme) ? theme : null;
}
