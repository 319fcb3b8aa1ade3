/** Keeps a copy of the bundle in the data directory in step with the server, and says which page to open. */

import { isNativeBridge } from '../../kernel/native-bridge';
import { messageOf } from '../../kernel/request/message-of';
import { fetchRemoteManifest, manifestSince, OTA_HOT_UPDATE_TIMEOUT_MS } from '../manifest';
import { isWeakNetwork, type OnProgress, type OtaEntry, type RunEnd } from '../outcome';
import { bundledEntry } from '../places';
import { appliedRevision, persistOtaDebug } from '../records';
import { revNum } from '../revision';
import { checkInBackground } from './background-check';
import {
  type LocalState,
  packageEntry,
  readLocalState,
  repairLocalState,
  resolveEntry,
} from './entry-choice';
import { hasFileService } from './folders';
import { resolveInstallKind } from './install-stamp';
import { createReports, type Reports } from './reports';
import { conclude, updateTo } from './update-step';

export interface UpdateOptions {
  onProgress?: OnProgress;
  /** A cold start: it hardly waits for the network. */
  bootFast?: boolean;
  /** The user is in the app: there is time. */
  hotUpdate?: boolean;
  /** A manifest that came at this time or later is not fetched again. */
  manifestSince?: number;
  /** Also downloads what has failed a moment ago. */
  force?: boolean;
}

/** None of these rejects: in the last resort the entry is the package's. */
export interface UpdateEngine {
  ensureUpdated(options?: UpdateOptions): Promise<RunEnd>;
  /** The entry as things lie, without the network. */
  resolveLocalEntry(): Promise<OtaEntry>;
  /** The same after a copy that did not start was replaced by the previous one. */
  recoverEntry(): Promise<OtaEntry>;
  getAppliedRevision(): Promise<string>;
  bundledEntry(): string;
}

declare global {
  interface Window {
    LumoraNativeOta?: UpdateEngine;
  }
}

const OTA_NET_TIMEOUT_MS = 2000;
const OTA_BOOT_MANIFEST_TIMEOUT_MS = 1200;
const OTA_MANIFEST_CACHE_TTL_MS = 20 * 60_000;

const canUpdate = () => isNativeBridge() && hasFileService();

async function entryOf(state: () => Promise<LocalState>): Promise<OtaEntry> {
  return canUpdate()
    ? state()
        .then(resolveEntry)
        .catch(() => packageEntry())
    : packageEntry();
}

function createUpdateEngine(): UpdateEngine {
  let reporting: Promise<Reports> | undefined;
  let queue: Promise<unknown> = Promise.resolve();
  let isBackgroundDue = false;

  /** All runs share the staging folder. */
  function inTurn<T>(job: () => Promise<T>): Promise<T> {
    const turn = queue.then(job);
    queue = turn.catch(() => {});
    return turn;
  }

  function scheduleBackgroundManifestCheck(reports: Reports): void {
    if (isBackgroundDue) return;
    isBackgroundDue = true;
    void inTurn(async () => {
      await checkInBackground(reports);
      isBackgroundDue = false;
    });
  }

  async function update(options: UpdateOptions, onProgress: OnProgress): Promise<RunEnd> {
    const { bootFast, hotUpdate, force } = options;
    const netTimeoutMs = hotUpdate ? OTA_HOT_UPDATE_TIMEOUT_MS : OTA_NET_TIMEOUT_MS;
    const reports = await (reporting ??= resolveInstallKind().then(createReports));
    const local = await repairLocalState();
    if (navigator.onLine === false) {
      onProgress({ phase: 'skip-network', reason: 'offline' });
      return conclude(local, 'skip-offline', { detail: 'offline' });
    }

    let remote = manifestSince(options.manifestSince ?? 0);
    const cached = bootFast ? manifestSince(Date.now() - OTA_MANIFEST_CACHE_TTL_MS) : null;
    if (cached && revNum(cached.revision) <= local.revision) {
      onProgress({ phase: 'skip-network', reason: 'manifest-cached' });
      scheduleBackgroundManifestCheck(reports);
      remote = cached;
    }
    try {
      remote ??= await fetchRemoteManifest(
        bootFast && !hotUpdate ? OTA_BOOT_MANIFEST_TIMEOUT_MS : netTimeoutMs,
      );
    } catch (error) {
      if (!isWeakNetwork(error)) throw error;
      onProgress({ phase: 'skip-network', reason: 'manifest-timeout' });
      return conclude(local, 'skip-weak-net', { detail: 'manifest' });
    }
    return updateTo({ local, remote, reports, netTimeoutMs, onProgress, force });
  }

  async function ensureUpdated(options: UpdateOptions): Promise<RunEnd> {
    if (!canUpdate()) return packageEntry();
    const { onProgress = () => {} } = options;
    try {
      return await update(options, onProgress);
    } catch (cause) {
      const error = messageOf(cause) || 'ota failed';
      onProgress({ phase: 'error', message: error });
      if (isWeakNetwork(cause))
        persistOtaDebug({ ok: true, phase: 'skip-weak-net', detail: 'ensure-updated', error });
      else persistOtaDebug({ ok: false, phase: 'error', error });
      return { ...(await entryOf(readLocalState)), phase: 'error', error };
    }
  }

  return {
    ensureUpdated: (options = {}) => inTurn(() => ensureUpdated(options)),
    resolveLocalEntry: () => entryOf(readLocalState),
    recoverEntry: () => inTurn(() => entryOf(repairLocalState)),
    getAppliedRevision: async () => String(await appliedRevision()),
    bundledEntry,
  };
}

export function installUpdateEngine(): void {
  window.LumoraNativeOta = createUpdateEngine();
}
