/*
 * Lists a folder's files with their size, hash and revision, writes that list into the same folder
 * as JSON and returns it. The previous release supplies the old hashes and revisions, so a file
 * that hasn't changed keeps the revision it had. A refused path or an oversized file rejects the
 * whole run before the index is written, which leaves an older index as it was.
 */
import { createHash } from 'node:crypto';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import type { Release } from '../dev/server/releases.ts';
import {
  filesMap,
  INDEX_FILE,
  isOtaSkipRel,
  isSafePath,
  OTA_HEAVY_MAX_BYTES,
} from '../src/updates/bundle-files.ts';
import { revNum } from '../src/updates/revision.ts';

/** An updated app finds these in its package, or gets them whatever their size. */
const MAY_BE_LARGE = /^(fonts|zanfer-assets\/images)\//;

export const digest = (content: Uint8Array | string): string =>
  createHash('sha256').update(content).digest('hex');

async function readRow(folder: string, path: string) {
  const content = await readFile(join(folder, path));
  if (!isSafePath(path)) throw new Error(`Phones would refuse the path ${path}`);
  if (content.length > OTA_HEAVY_MAX_BYTES && !MAY_BE_LARGE.test(path)) {
    throw new Error(`${path} is too large for an update: ${content.length} bytes`);
  }
  return { path, size: content.length, hash: digest(content) };
}

/** Lists every file. The revision is the time, and stays that of `previous` while no file has changed. */
export async function writeAssetIndex(folder: string, previous: Release | null): Promise<Release> {
  const paths = (await readdir(folder, { recursive: true, withFileTypes: true }))
    .filter(entry => entry.isFile())
    .map(entry => relative(folder, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
    .filter(path => path !== INDEX_FILE && !path.endsWith('.map') && !isOtaSkipRel(path))
    .sort();
  const rows = await Promise.all(paths.map(path => readRow(folder, path)));
  // The paths are sorted, so the same files give the same id in whatever order the disk lists
  // them. A renamed file changes the id even if its content stays.
  const build_id = digest(rows.map(({ path, hash }) => `${path} ${hash}\n`).join(''));
  // A new revision must be above the previous one even when the clock is behind: after 1000, a
  // clock at 990 seconds gives 1001.
  const next = Math.max(
    Math.floor(Date.now() / 1000),
    previous?.build_id ? revNum(previous.revision) + 1 : 0,
  );
  const revision = previous?.build_id === build_id ? previous.revision : String(next);
  const known = filesMap(previous?.files ? previous : null);
  const files = rows.map(row => {
    // A new file has no earlier row, so the hashes differ and it gets the current revision.
    const before = known.get(row.path);
    return { ...row, v: before?.hash === row.hash ? before.v : revision };
  });
  const index = {
    revision,
    built_at: new Date().toISOString(),
    asset_count: files.length,
    bundle_base: `${process.env['LUMORA_API_BASE'] ?? '/lumora'}/app/mobile/native/`,
    builder: 'lmr-page-build',
    build_id,
    files,
  };
  await writeFile(join(folder, INDEX_FILE), JSON.stringify(index));
  return index;
}
