/** Brings the phone up to one manifest. */
import { flag, probe } from '../../kernel/probe';
import { sha256Hex } from '../../kernel/text/sha256';
import { type FileRow, isSafePath, listFilesToDownload, PAGE_FILE, wantOtaRow } from '../bundle-files';
import { isOnOffer, type Manifest } from '../manifest';
import { bundleError, RESTING, type RunEnd } from '../outcome';
import { noteFailedDownload, persistOtaDebug, restsAfterFailure } from '../records';
import { revNum } from '../revision';
import { type DownloadRun, runOtaDownload } from './download-run';
import { type LocalState, readLocalState, resolveEntry, setAppliedRevision } from './entry-choice';
import { CURRENT_DIR, readBytes } from './folders';

const PLAYER_MARK = 'lumoraNativePlayer';

/** Ends a run: the entry of that state, and the record of how it came about. */
export async function conclude(local: LocalState, phase: string, facts: object): Promise<RunEnd> {
  // The record takes its revision and source from the resolved entry, not from the state passed
  // in. The facts are spread last, so a field of the same name in them wins.
  const entry = await resolveEntry(local);
  persistOtaDebug({ ok: true, phase, revision: entry.revision, source: entry.source, ...facts });
  return { ...entry, phase };
}

function pageRow({ files }: Manifest): FileRow {
  // The whole list is checked before the page is looked up, so one unsafe path rejects the
  // manifest before its rows are used for a download.
  const unsafe = files.find(row => !isSafePath(row.path));
  if (unsafe) throw bundleError(`unsafe path: ${unsafe.path}`);
  const page = files.find(row => row.path === PAGE_FILE);
  if (!page) throw bundleError(`bundle incomplete: ${PAGE_FILE}`);
  return page;
}

/** Whether the copy's page is not the published one and has lost the native player's script. */
async function isPageDamaged(page: FileRow, todoN: number): Promise<boolean> {
  const bytes = await readBytes(`${CURRENT_DIR}/${PAGE_FILE}`).catch(() => null);
  // A page that can't be read has to be fetched again, so it counts as damaged.
  if (!bytes) return true;
  const text = new TextDecoder().decode(bytes);
  // The text search comes first and spares the hash in the usual case. A page without the mark
  // that equals the published one is sound, otherwise it would be downloaded again at each check.
  if (text.includes(PLAYER_MARK) || (await sha256Hex(bytes)) === page.hash) return false;
  probe('ota-index.heal', { reason: 'no-np-tag', key: 'heal', htmlN: text.length, todoN });
  return true;
}

async function listTodo({ bundled, copy, revision }: LocalState, remote: Manifest): Promise<FileRow[]> {
  // With 20240105 here and 20240103 on the server the lead is -2, and nothing is done. At a lead
  // of 0 without a copy there is no copy to repair either.
  const lead = revNum(remote.revision) - revision;
  if (lead < 0 || (lead === 0 && !copy)) return [];
  const page = pageRow(remote);
  const changed = listFilesToDownload(copy ?? bundled, remote);
  // Without a copy, an empty difference still asks for all wanted rows, so that a newer revision
  // is built as a copy.
  if (!copy) return changed.length ? changed : remote.files.filter(wantOtaRow);
  // The page may already be among the changed rows. The set drops it when it is the same object.
  const withPage = [...new Set([...changed, page])];
  // This test comes before the look at the lead, so a damaged page is repaired even at an equal
  // revision. With a sound page, an equal revision ends with nothing to do.
  if (await isPageDamaged(page, withPage.length)) return withPage;
  return lead > 0 ? changed : [];
}

/** `prefix` marks the phases of the background check. */
export async function updateTo(run: Omit<DownloadRun, 'todo'>, prefix = ''): Promise<RunEnd> {
  const { local, remote, reports, onProgress } = run;
  const isOffered = isOnOffer(remote, reports.shellCode);
  // A manifest that is not on offer leaves the list empty, and the run ends below as "uptodate".
  const todo = isOffered ? await listTodo(local, remote) : [];
  const revisions = { bundledRev: local.bundled.revision, remoteRev: remote.revision };

  if (!todo.length) {
    const isNewer = isOffered && revNum(remote.revision) > local.revision;
    const phase = prefix + (isNewer ? 'noop-diff' : 'uptodate');
    const via = remote.success === true ? 'bundled' : 'no-remote';
    reports.skipped(via, { ...revisions, phase, localRev: local.revision, otaReady: flag(local.copy) });
    if (!isNewer) return conclude(local, phase, revisions);
    // The files already match, so only the revision moves on. The local state was read before
    // that, which is why conclude gets it with the new number.
    await setAppliedRevision(remote.revision);
    return conclude({ ...local, revision: revNum(remote.revision) }, phase, revisions);
  }
  const revision = revNum(remote.revision);
  // This must precede the download: a revision that failed shortly before is left alone unless the
  // caller forces it.
  if (!run.force && restsAfterFailure(revision)) return conclude(local, RESTING, revisions);
  // Only a rejection is noted as a failure of this revision. A false result passes through unnoted
  // and ends below as a weak network.
  const downloading = runOtaDownload({ ...run, todo }).catch(error => {
    noteFailedDownload(revision);
    throw error;
  });
  if (await downloading) {
    // The state is read afresh, because the one from the start of the run describes the folders
    // before the download.
    return {
      ...(await conclude(await readLocalState(), `${prefix}downloaded`, revisions)),
      didDownload: true,
    };
  }
  onProgress({ phase: 'skip-network', reason: 'download-timeout' });
  return conclude(local, 'skip-weak-net', { detail: 'download' });
}
