/** The files that an update leaves as they are come from the phone itself. */
import { sha256Hex } from '../../kernel/sha256';
import {
  type BundleIndex,
  type FileRow,
  filesMap,
  hasChanged,
  isOtaHeavyAsset,
  wantOtaRow,
} from '../bundle-files';
import type { OnProgress } from '../outcome';
import { CURRENT_DIR, disk, STAGING_DIR } from './folders';
import { inParallel } from './in-parallel';
import { readBundledFile } from './package-copy';
import { reportOtaStep } from './reports';

const COPIES_AT_ONCE = 8;
const SLICE = 8192;

export async function copyFromCurrent(copy: BundleIndex, rows: FileRow[]): Promise<void> {
  const known = filesMap(copy);
  await inParallel(rows, COPIES_AT_ONCE, async row => {
    if (hasChanged(known.get(row.path), row)) return;
    const copying = () =>
      disk().copy({ from: `${CURRENT_DIR}/${row.path}`, to: `${STAGING_DIR}/${row.path}` });
    if (wantOtaRow(row)) await copying();
    // A copy has its heavy files only if an archive brought them.
    else if (isOtaHeavyAsset(row)) await copying().catch(() => {});
  });
}

/** Answers the rows that the package doesn't hold as they should be. */
export async function seedStagingFromBundled(rows: FileRow[], onProgress: OnProgress): Promise<FileRow[]> {
  const started = Date.now();
  const lacking: FileRow[] = [];
  let done = 0;
  let outcome = 'fail';
  try {
    await inParallel(rows, COPIES_AT_ONCE, async row => {
      const bytes = await readBundledFile(row.path);
      if (!bytes || (await sha256Hex(bytes)) !== row.hash) lacking.push(row);
      else await disk().write({ path: `${STAGING_DIR}/${row.path}`, base64: toBase64(bytes) });
      onProgress({ phase: 'seed', done: ++done, total: rows.length, path: row.path });
    });
    outcome = 'ok';
    return lacking;
  } finally {
    reportOtaStep('ota.pack.seed', outcome, started, { pack: 'copy', via: 'apk', n: done });
  }
}

function toBase64(bytes: Uint8Array): string {
  let text = '';
  for (let at = 0; at < bytes.length; at += SLICE)
    text += String.fromCharCode(...bytes.subarray(at, at + SLICE));
  return btoa(text);
}
