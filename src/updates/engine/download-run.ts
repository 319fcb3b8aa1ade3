/** Builds the server's revision in staging and puts it into use. */

import { flag } from '../../kernel/probe';
import { messageOf } from '../../kernel/request/message-of';
import { type FileRow, listFilesToDownload, wantOtaRow } from '../bundle-files';
import type { Manifest } from '../manifest';
import { bundleError, isWeakNetwork, type OnProgress, shortMessage } from '../outcome';
import { persistOtaDebug } from '../records';
import { setDiskRevision } from '../revision';
import { forgetStarts } from '../start-count';
import { tryFreshZip, zipReady } from './archive-install';
import { type LocalState, setAppliedRevision } from './entry-choice';
import { downloadTodoParallel, probeDownloadConnectivity } from './file-download';
import { copyFromCurrent, seedStagingFromBundled } from './fill-staging';
import { clearStaging, discardBuild, promoteStaging, sealStaging } from './folders';
import { keepOwnScripts } from './keep-scripts';
import { type Reports, reportOtaStep } from './reports';

export interface DownloadRun {
  local: LocalState;
  remote: Manifest;
  /** What differs from the copy in use or, without one, from the package. */
  todo: FileRow[];
  netTimeoutMs: number;
  /** Also what has failed a moment ago. */
  force?: boolean;
  onProgress: OnProgress;
  reports: Reports;
}

/** Fills staging from the side that the list was made against, and answers what is still to fetch. */
async function fillStaging({ local, remote, todo, onProgress }: DownloadRun): Promise<FileRow[]> {
  const without = (rows: FileRow[]) => remote.files.filter(row => !rows.includes(row));
  await clearStaging();
  let changed = todo;
  if (local.copy) {
    try {
      await copyFromCurrent(local.copy, without(todo));
      return todo;
    } catch {
      await clearStaging();
      changed = listFilesToDownload(local.bundled, remote);
    }
  }
  const seeds = without(changed).filter(wantOtaRow);
  if (seeds.length) onProgress({ phase: 'prepare', total: seeds.length, downloadTotal: changed.length });
  return [...changed, ...(await seedStagingFromBundled(seeds, onProgress))];
}

/** Answers how long it took. */
async function finish({ remote, todo, onProgress }: DownloadRun, pack: string, via = ''): Promise<number> {
  const started = Date.now();
  try {
    await sealStaging(remote);
    await keepOwnScripts();
    await promoteStaging();
  } catch (error) {
    reportOtaStep('ota.pack.promote', 'fail', started, { pack, via, err: shortMessage(error) });
    throw error;
  }
  // They were the old copy's.
  await forgetStarts();
  await setAppliedRevision(remote.revision);
  onProgress({ phase: 'done', total: todo.length, revision: remote.revision });
  setDiskRevision(remote.revision);
  reportOtaStep('ota.pack.promote', 'ok', started, { pack, via });
  return Date.now() - started;
}

async function installArchive(run: DownloadRun, started: number): Promise<boolean> {
  const { local, remote, onProgress, reports } = run;
  const facts = { bytes: Number(remote.zip_bytes), fresh: flag(!local.copy) };
  const report = (reason: string, fields = {}) =>
    reports.archive(reason, remote.revision, { ...facts, ms: Date.now() - started, ...fields });
  onProgress({ phase: 'zip', total: 1, revision: remote.revision });
  try {
    const unpacked = await tryFreshZip(remote, report);
    if (!unpacked) return false;
    report('ok', { ...unpacked, promoteMs: await finish(run, 'zip', unpacked.via), pack: 'zip', ok: 1 });
    return true;
  } catch {
    return false;
  }
}

async function installFiles(run: DownloadRun): Promise<void> {
  const rows = await fillStaging(run);
  if (rows[0]) {
    await probeDownloadConnectivity(run.remote, rows[0], run.netTimeoutMs);
    await downloadTodoParallel(run.remote, rows, run.onProgress);
  }
  await finish(run, run.local.copy ? 'files' : 'seed');
}

/** False when the network was too weak. Any other failure is thrown; either way the copy in use is untouched. */
export async function runOtaDownload(run: DownloadRun): Promise<boolean> {
  const { local, remote, todo, onProgress, reports } = run;
  const started = Date.now();
  const report = (reason: string) =>
    reports.files(reason, remote.revision, flag(!local.copy), Date.now() - started);
  const zipThenDir = zipReady(remote);
  onProgress({ phase: 'start', total: todo.length, revision: remote.revision });
  try {
    if (zipThenDir && (await installArchive(run, started))) return true;
    await installFiles(run);
    report('ok');
    return true;
  } catch (error) {
    if (isWeakNetwork(error)) return false;
    persistOtaDebug({
      ok: false,
      phase: 'download-failed',
      error: messageOf(error) || 'ota download failed',
      zipThenDir,
    });
    report('fail');
    throw zipThenDir ? bundleError('zip-then-dir') : error;
  } finally {
    // On a full disk, half a build would take the last room.
    await discardBuild();
  }
}
