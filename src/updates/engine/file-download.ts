/** Changed files, one by one: from the object storage, else from the site, each tested against its hash. */

import { buildSettings } from '../../kernel/build-settings';
import { probe } from '../../kernel/probe';
import { withoutEndSlashes } from '../../kernel/request/address';
import { inParallel } from '../../kernel/request/in-parallel';
import { messageOf } from '../../kernel/request/message-of';
import { sha256Hex } from '../../kernel/text/sha256';
import type { FileRow } from '../bundle-files';
import type { Manifest } from '../manifest';
import { bundleError, type OnProgress, OTA_SKIP_REASON, shortMessage, TIMED_OUT } from '../outcome';
import { timedFetch } from '../timed-fetch';
import { disk, incomingPath, readBytes, STAGING_DIR } from './folders';
import { fileUrlFromBase } from './package-copy';
import { reportOtaStep } from './reports';

const OTA_DOWNLOAD_CONCURRENCY = 6;

interface Base {
  /**
   * 'ftp' stands for the site; the batch reports below call it 'site'.
   */
  kind: 'oss' | 'ftp';
  base: string;
}

/**
 * The manifest's base wins, then the app's configuration, then the address built from `apiBase`.
 * Empty strings fall through as well. Storage is listed first and so tried first, and is dropped
 * when it equals the site.
 */
function downloadBases({ bundle_base, bundle_base_oss }: Manifest): Base[] {
  const configured = window.LMR_APP_CONFIG?.otaBundleBase || `${buildSettings.apiBase}/app/mobile/native/`;
  const site = withoutEndSlashes(String(bundle_base || configured));
  const storage = withoutEndSlashes(String(bundle_base_oss ?? ''));
  const bases: Base[] = [
    { kind: 'oss', base: storage === site ? '' : storage },
    { kind: 'ftp', base: site },
  ];
  return bases.filter(({ base }) => base);
}

/** Gives up early on a network that doesn't even bring one byte. */
export async function probeDownloadConnectivity(
  remote: Manifest,
  row: FileRow,
  timeoutMs: number,
): Promise<void> {
  const isOk = (response: Response) => response.ok;
  for (const { base } of downloadBases(remote)) {
    const url = fileUrlFromBase(base, row.path);
    // Asks for a single byte. An error other than a timeout is tried again without the header,
    // while a timeout counts as no answer at once, which saves a second full wait on a dead
    // network.
    const answers = await timedFetch(url, timeoutMs, isOk, { Range: 'bytes=0-0' })
      // Some hosts refuse the header.
      .catch(error => messageOf(error) !== TIMED_OUT && timedFetch(url, timeoutMs, isOk))
      .catch(() => false);
    // One base that answers is enough, since `fetchRow` can go to any of them.
    if (answers) return;
  }
  throw new Error(`${OTA_SKIP_REASON}:probe`);
}

async function downloadOne(base: string, { path, hash }: FileRow): Promise<void> {
  const from = incomingPath();
  const to = `${STAGING_DIR}/${path}`;
  // Checked before the download, so a row that could never be verified costs no traffic.
  if (!hash) throw bundleError(`no hash: ${to}`);
  await disk().download({ url: fileUrlFromBase(base, path), path: from });
  if ((await sha256Hex(await readBytes(from))) !== hash) throw bundleError(`hash mismatch: ${to}`);
  // The file enters staging only after its hash has matched; until then it lies under a separate
  // incoming path.
  await disk().rename({ from, to });
}

export async function downloadTodoParallel(
  remote: Manifest,
  rows: FileRow[],
  onProgress: OnProgress,
): Promise<void> {
  const started = Date.now();
  const bases = downloadBases(remote);
  // Shared by all the parallel fetches. It yields the progress count and tells the batch report
  // which sources served.
  const served = { oss: 0, ftp: 0 };
  const rev = remote.revision;
  const reportFile = (reason: string, fields: object) =>
    probe('ota.oss.dir', { reason, rev, key: `dir-${reason}-${rev}`, ...fields });
  const reportBatch = (reason: string, fields: object) =>
    reportOtaStep('ota.pack.dl', reason, started, {
      pack: 'files',
      ossN: served.oss,
      ftpN: served.ftp,
      ...fields,
    });

  // Tries the bases in order for one row and throws the last failure when none served it. The
  // first value of `failure` is what gets thrown if there are no bases at all.
  async function fetchRow(row: FileRow): Promise<void> {
    const { path } = row;
    let failure: unknown = bundleError('no bundle_base');
    for (const { kind, base } of bases) {
      try {
        await downloadOne(base, row);
      } catch (error) {
        failure = error;
        continue;
      }
      // Only the first file from each kind of source is reported, not one event for every file.
      if (++served[kind] === 1) reportFile(kind, { path });
      return onProgress({ phase: 'download', done: served.oss + served.ftp, total: rows.length, path });
    }
    reportFile('fail', { path, via: bases[bases.length - 1]?.kind, err: shortMessage(failure) });
    throw failure;
  }

  try {
    await inParallel(rows, OTA_DOWNLOAD_CONCURRENCY, fetchRow);
  } catch (error) {
    // On failure `via` names the source that is tried first, not the one that failed last.
    reportBatch('fail', { via: bases[0]?.kind === 'oss' ? 'oss' : 'site', err: shortMessage(error) });
    throw error;
  }
  // Storage 5 and site 0 give 'oss', 3 and 2 give 'mix', 0 and 5 give 'site'.
  reportBatch('ok', { via: !served.oss ? 'site' : served.ftp ? 'mix' : 'oss', n: rows.length });
}
