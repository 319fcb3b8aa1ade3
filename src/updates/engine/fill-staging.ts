/** The files that an update leaves as they are come from the phone itself. */
import { inParallel } from '../../kernel/request/in-parallel';
import { base64Of } from '../../kernel/text/base64';
import { sha256Hex } from '../../kernel/text/sha256';
import {
  type BundleIndex,
  type FileRow,
  filesMap,
  hasChanged,
  isOtaHeavyAsset,
  wantOtaRow,
} from '../bundle-files';
import { type OnProgress, shortMessage } from '../outcome';
import { CURRENT_DIR, disk, STAGING_DIR } from './folders';
import { readBundledFile } from './package-copy';
import { reportOtaStep } from './reports';

const COPIES_AT_ONCE = 8;

/**
 * Expects the rows that are not to be fetched. They may still include skipped or heavy files that
 * differ from the copy, hence the check of each row against the copy's index.
 */
export async function copyFromCurrent(copy: BundleIndex, rows: FileRow[]): Promise<void> {
  const known = filesMap(copy);
  await inParallel(rows, COPIES_AT_ONCE, async row => {
    if (hasChanged(known.get(row.path), row)) return;
    const copying = () =>
      disk().copy({ from: `${CURRENT_DIR}/${row.path}`, to: `${STAGING_DIR}/${row.path}` });
    // A failure here rejects the whole call, and `fillStaging` then clears staging and starts over
    // from the package. A heavy file that can't be copied is passed over.
    if (wantOtaRow(row)) await copying();
    // A copy has its heavy files only if an archive brought them.
    else if (isOtaHeavyAsset(row)) await copying().catch(() => {});
  });
}

/** Answers the rows that the package doesn't hold as they should be. */
export async function seedStagingFromBundled(rows: FileRow[], onProgress: OnProgress): Promise<FileRow[]> {
  const started = Date.now();
  // Filled in the order in which the checks end, not in that of `rows`. The caller adds these rows
  // to the ones it downloads.
  const lacking: FileRow[] = [];
  let done = 0;
  const report = (reason: string, fields: object) =>
    reportOtaStep('ota.pack.seed', reason, started, { pack: 'copy', via: 'apk', ...fields });
  try {
    await inParallel(rows, COPIES_AT_ONCE, async row => {
      const bytes = await readBundledFile(row.path);
      // A file that is missing or differs is no error, just one more to fetch. A row without a
      // hash can't match and lands here too.
      if (!bytes || (await sha256Hex(bytes)) !== row.hash) lacking.push(row);
      else
        await disk().write({ path: `${STAGING_DIR}/${row.path}`, base64: await base64Of(new Blob([bytes])) });
      // Counts rows looked at, not rows written: with 10 rows of which 3 are lacking, `done` still
      // reaches 10, and the report's `n` says 10.
      onProgress({ phase: 'seed', done: ++done, total: rows.length, path: row.path });
    });
    report('ok', { n: done });
    return lacking;
  } catch (error) {
    report('fail', { err: shortMessage(error) });
    throw error;
  }
}
