/** Builds the app and publishes it on the development server's beta line: `npm run release`. */
import { cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { zipSync } from 'fflate';
import { RELEASES, type Release, readLine, readRelease, writeLine } from '../dev/server/releases.ts';
import { INDEX_FILE } from '../src/updates/bundle-files.ts';
import { revNum } from '../src/updates/revision.ts';
import { digest, writeAssetIndex } from './asset-index.ts';
import { build } from './build.ts';

/** Publishes a built folder. `dist` is the package that phones have installed; it stays as it is. */
export async function publish(built: string, releases: string, dist: string): Promise<Release> {
  const [beta, shipped] = await Promise.all([
    readLine(releases, 'beta'),
    readRelease(join(dist, INDEX_FILE)),
  ]);
  const index = await writeAssetIndex(
    built,
    revNum(shipped?.revision) > revNum(beta?.revision) ? shipped : beta,
  );
  if (index.revision === beta?.revision) return beta;

  const files = await Promise.all(
    index.files.map(async ({ path }) => [path, await readFile(join(built, path))]),
  );
  const archive = zipSync(Object.fromEntries(files));
  await mkdir(releases, { recursive: true });
  await cp(built, join(releases, index.revision), { recursive: true });
  await writeFile(join(releases, `${index.revision}.zip`), archive);
  // The manifest comes last: from now on phones ask for the files.
  const release = { ...index, success: true, zip_sha256: digest(archive), zip_bytes: archive.length };
  await writeLine(releases, 'beta', release);
  return release;
}

/** Publishes the package's bundle with some files rewritten, for tests and benchmarks. */
export async function publishChange(
  releases: string,
  dist: string,
  changes: Record<string, (text: string) => string>,
): Promise<Release> {
  return inScratchFolder(async folder => {
    await cp(dist, folder, { recursive: true });
    for (const [path, change] of Object.entries(changes)) {
      await writeFile(join(folder, path), change(await readFile(join(folder, path), 'utf8')));
    }
    return publish(folder, releases, dist);
  });
}

async function inScratchFolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'lumora-release-'));
  return work(folder).finally(() => rm(folder, { recursive: true, force: true }));
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const { revision, files } = await inScratchFolder(async outdir => {
    await build({ outdir });
    return publish(outdir, RELEASES, fileURLToPath(new URL('../dist', import.meta.url)));
  });
  console.log(
    `Revision ${revision} is on the beta line: ${files.length} files in ${join(RELEASES, revision)}`,
  );
}
