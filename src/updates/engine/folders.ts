/** The copies of the bundle in the data directory. Only the move of a whole folder puts one into use. */

import { type FilesService, nativePlugin } from '../../kernel/native-bridge';
import { messageOf } from '../../kernel/request/message-of';
import { within } from '../../kernel/request/within';
import { bytesOfBase64 } from '../../kernel/text/base64';
import { type BundleIndex, INDEX_FILE, MANIFEST_FILE, PAGE_FILE, toIndex, wantOtaRow } from '../bundle-files';
import type { Manifest } from '../manifest';
import { bundleError, TIMED_OUT } from '../outcome';

const OTA_ROOT = 'lumora-ota';
export const CURRENT_DIR = `${OTA_ROOT}/current`;
export const STAGING_DIR = `${OTA_ROOT}/staging`;
const PREVIOUS_DIR = `${OTA_ROOT}/previous`;
const INCOMING_DIR = `${OTA_ROOT}/incoming`;

export const hasFileService = (): boolean => nativePlugin('Files', 'rename') !== null;

const SILENT = 'The file service does not answer';
const CALL_MS = 15_000;
const DOWNLOAD_MS = 120_000;

/** The shell's file service. A call that it never answers must not end all later checks. */
export function disk(): FilesService {
  const files = nativePlugin('Files') as FilesService;
  const limited =
    (name: keyof FilesService) =>
    (given: never): Promise<unknown> =>
      name === 'download'
        ? within(DOWNLOAD_MS, files.download(given), TIMED_OUT)
        : within(CALL_MS, (files[name] as (given: never) => Promise<unknown>)(given), SILENT);
  return new Proxy({} as FilesService, { get: (_, name) => limited(name as keyof FilesService) });
}

/** What can't be read counts as absent, but silence says nothing about it. */
function absent<T>(answer: T): (error: unknown) => T {
  return error => {
    if (messageOf(error) === SILENT) throw error;
    return answer;
  };
}

/** Best effort: mostly there is nothing to remove. */
export const remove = (path: string): Promise<void> =>
  disk()
    .remove({ path })
    .catch(() => {});

/** A transfer that was given up may still write, so each has a file of its own, outside of staging. */
export const incomingPath = (ending = ''): string =>
  `${INCOMING_DIR}/${Date.now().toString(36)}-${Math.random().toString(36).slice(2)}${ending}`;

export async function readBytes(path: string): Promise<Uint8Array<ArrayBuffer>> {
  const { data } = await disk().readBase64({ path });
  return bytesOfBase64(data);
}

export function hasPage(folder: string): Promise<boolean> {
  return disk()
    .stat({ path: `${folder}/${PAGE_FILE}` })
    .then(() => true)
    .catch(absent(false));
}

/** What the copy in `current` was built from; null when there is no copy that could start. */
export async function readOtaManifest(): Promise<BundleIndex | null> {
  try {
    if (!(await hasPage(CURRENT_DIR))) return null;
    return toIndex(JSON.parse((await disk().readText({ path: `${CURRENT_DIR}/${MANIFEST_FILE}` })).data));
  } catch (error) {
    return absent(null)(error);
  }
}

export async function discardBuild(): Promise<void> {
  await Promise.all([remove(STAGING_DIR), remove(INCOMING_DIR)]);
}

export async function clearStaging(): Promise<void> {
  await discardBuild();
  await disk().makeFolder({ path: STAGING_DIR });
  // What an earlier build left must not pass for a file of this one.
  if ((await filesIn(STAGING_DIR)).length) throw bundleError('staging not empty');
}

export async function filesIn(folder: string): Promise<string[]> {
  const { entries } = await disk().list({ path: folder });
  const below = entries.map(({ name, type }) =>
    type === 'folder' ? filesIn(`${folder}/${name}`) : [`${folder}/${name}`],
  );
  return (await Promise.all(below)).flat();
}

/** Tests that the build is whole and writes its indexes. */
export async function sealStaging(remote: Manifest): Promise<void> {
  const present = new Set(await filesIn(STAGING_DIR));
  const wanted = [PAGE_FILE, ...remote.files.filter(wantOtaRow).map(row => row.path)];
  const missing = wanted.find(path => !present.has(`${STAGING_DIR}/${path}`));
  if (missing) throw bundleError(`bundle incomplete: ${missing}`);
  const text = JSON.stringify(remote);
  for (const name of [INDEX_FILE, MANIFEST_FILE])
    await disk().write({ path: `${STAGING_DIR}/${name}`, text });
}

export async function promoteStaging(): Promise<void> {
  await discardFolder(PREVIOUS_DIR);
  if (await hasPage(CURRENT_DIR)) await disk().rename({ from: CURRENT_DIR, to: PREVIOUS_DIR });
  else await remove(CURRENT_DIR);
  try {
    await disk().rename({ from: STAGING_DIR, to: CURRENT_DIR });
  } catch (error) {
    await restorePrevious();
    throw error;
  }
}

/** A removal can be cut short. The page goes first, so that what remains never counts as a copy. */
export async function discardFolder(folder: string): Promise<void> {
  await remove(`${folder}/${PAGE_FILE}`);
  await remove(folder);
}

/** Puts the previous copy back where there is none in use. If that fails, the package's page starts. */
export async function restorePrevious(): Promise<void> {
  if ((await hasPage(CURRENT_DIR)) || !(await hasPage(PREVIOUS_DIR))) return;
  await remove(CURRENT_DIR);
  await disk()
    .rename({ from: PREVIOUS_DIR, to: CURRENT_DIR })
    .catch(() => {});
}
