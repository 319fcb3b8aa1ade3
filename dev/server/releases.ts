/** Published bundles: a folder and an archive for each revision, and a manifest for each release line. */
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { BundleIndex } from '../../src/updates/bundle-files';

/** Where `npm start` looks and `npm run release` publishes. */
export const RELEASES = fileURLToPath(new URL('../../.cache/releases', import.meta.url));

export type Line = 'beta' | 'stable';

export interface Release extends BundleIndex {
  build_id: string;
  zip_sha256?: string;
  zip_bytes?: number;
}

export const readRelease = (file: string): Promise<Release | null> =>
  readFile(file, 'utf8')
    .then(JSON.parse)
    .catch(() => null);

export const readLine = (folder: string, line: Line) => readRelease(join(folder, `${line}.json`));

/** A phone that asks meanwhile gets the old manifest or the new one. */
export async function writeLine(folder: string, line: Line, release: Release): Promise<void> {
  const file = join(folder, `${line}.json`);
  await mkdir(folder, { recursive: true });
  await writeFile(`${file}.new`, JSON.stringify(release));
  await rename(`${file}.new`, file);
}
