/** Finds out which revision the phone has and which it could have. Whoever is behind gets the update. */
import { probe } from '../../kernel/probe';
import { createSharedRuns } from '../../kernel/request/shared-runs';
import { readText, removeStored } from '../../kernel/storage/storage';
import { ENTRY_META_KEY, SESSION_KEY } from '../../kernel/storage/stored-keys';
import { INDEX_FILE, toIndex } from '../bundle-files';
import { localVersionCode } from '../installed-shell';
import {
  fetchNewestManifest,
  fetchRemoteManifest,
  isOnOffer,
  manifestSince,
  OTA_HOT_UPDATE_TIMEOUT_MS,
} from '../manifest';
import type { OtaEntry } from '../outcome';
import { isRunningFromOtaDir } from '../places';
import { appliedRevision, LAST_RUN_KEY, type LastRun, readRecord } from '../records';
import { diskRevision, revNum, runningRevision, serverRevision, setDiskRevision } from '../revision';
import { timedJson } from '../timed-fetch';

export interface Revisions {
  /** Of the files beside the page. */
  bundled: number;
  applied: number;
  active: number;
}

const FAILURE_KEPT_MS = 15 * 60_000;

async function readPageFilesRevision(): Promise<number> {
  const url = new URL(`${INDEX_FILE}?t=${Date.now()}`, location.href).href;
  return revNum(
    toIndex(await timedJson(url, OTA_HOT_UPDATE_TIMEOUT_MS, INDEX_FILE).catch(() => null)).revision,
  );
}

async function readRevisions(bundled: number): Promise<Revisions> {
  const noted = revNum(readRecord<OtaEntry>(ENTRY_META_KEY)?.revision);
  const applied = await appliedRevision();
  return {
    bundled,
    applied,
    active: isRunningFromOtaDir() ? Math.max(bundled, applied, noted) : bundled || applied,
  };
}

/** A recent failure to fetch what the server still offers. It holds the next unasked try back. */
function standingFailure(remote: number, { bundled, applied, active }: Revisions): Partial<LastRun> | null {
  const run = readRecord<LastRun>(LAST_RUN_KEY);
  if (run?.ok !== false) return null;
  const isBehind = remote > Math.max(bundled, applied, active);
  const isRecent = Date.now() - (run.ts ?? 0) <= FAILURE_KEPT_MS;
  if (!isRecent || (remote && !isBehind)) removeStored(LAST_RUN_KEY, 'session');
  return isRecent && isBehind ? run : null;
}

function startUpdate(active: number, manifestSince: number): void {
  const [remote, boot] = [serverRevision(), runningRevision()];
  const running = boot || active;
  if (!running || remote <= running || window.LmrNativeOta!.isOtaHotChecking()) return;
  probe('ota.auto-behind', {
    reason: 'check',
    key: `check-${remote}`,
    remote: String(remote),
    boot: String(boot),
  });
  void window.LmrNativeOta!.checkOtaHotUpdate({ from: 'auto-behind', manifestSince });
}

const shared = createSharedRuns<number>();
let pageFiles = 0;

/** The phone's own facts, which don't wait for a slow server. */
export async function findOwnRevisions(): Promise<Revisions> {
  pageFiles ||= await shared('page', readPageFilesRevision);
  await window.LmrNativeApk!.getInstalledAppInfo();
  const revisions = await readRevisions(pageFiles);
  if (revisions.active) setDiskRevision(revisions.active);
  window.LmrNativeOta!.adoptPageBootRevision(revisions.active);
  return revisions;
}

/** The newest revision that this phone can have; 0 when the server doesn't say. */
async function askServer(since: number): Promise<number> {
  let manifest = manifestSince(since);
  if (!manifest) {
    manifest = await fetchNewestManifest(OTA_HOT_UPDATE_TIMEOUT_MS).catch(() => null);
    // What is new may not be meant for this account, which would then wait for it in vain.
    if (manifest && revNum(manifest.revision) > diskRevision())
      manifest = await fetchRemoteManifest(OTA_HOT_UPDATE_TIMEOUT_MS).catch(() => null);
  }
  if (!manifest) return 0;
  return isOnOffer(manifest, await localVersionCode()) ? revNum(manifest.revision) : diskRevision();
}

/** Null when the answer was for somebody who has left. */
export async function findServerRevision(since: number): Promise<number | null> {
  const session = readText(SESSION_KEY);
  const asking = shared(`server ${session}`, () => askServer(since));
  const [remote] = await Promise.all([asking, window.LmrNativeApk!.resolveApkRequired({ force: true })]);
  if (session !== readText(SESSION_KEY)) return null;
  if (remote) window.__LMR_OTA_REMOTE_REV__ = String(remote);
  return remote;
}

/** Starts the update that the phone lacks, unless fetching it has just failed. */
export function catchUp(remote: number, own: Revisions, manifestSince: number): void {
  const failure = standingFailure(remote, own);
  if (!failure) return startUpdate(own.active, manifestSince);
  const { phase = 'fail', error = '' } = failure;
  probe('profile.ota-badge', {
    reason: 'fail-label',
    key: phase,
    phase,
    err: String(error).slice(0, 160),
    remote,
    ...own,
  });
}
