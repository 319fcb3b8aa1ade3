/** After a fast start that trusted the cached manifest, the real check follows unseen. */
import { messageOf } from '../../kernel/request/message-of';
import { runList } from '../../kernel/run-list';
import { fetchRemoteManifest, OTA_HOT_UPDATE_TIMEOUT_MS } from '../manifest';
import { BACKGROUND_READY, isWeakNetwork, type OtaEntry } from '../outcome';
import { OTA_PENDING_HOT_KEY, persistOtaDebug, writeRecord } from '../records';
import { revNum } from '../revision';
import { repairLocalState } from './entry-choice';
import type { Reports } from './reports';
import { updateTo } from './update-step';

/** The record reaches a page that starts later, the hook and the event the one that runs. */
function notifyBackgroundHotUpdateReady(result: OtaEntry, revBefore: number): void {
  // The stored record carries `revBefore` as a string, while the hook and the event get the
  // number.
  const { entryUrl, revision } = result;
  runList([
    () => writeRecord(OTA_PENDING_HOT_KEY, { entryUrl, revision, revBefore: String(revBefore) }),
    () => window.__LMR_ON_OTA_BACKGROUND_READY__?.(result, revBefore),
    () => window.dispatchEvent(new CustomEvent(BACKGROUND_READY, { detail: { result, revBefore } })),
  ]);
}

/**
 * Nothing is drawn here: progress goes to an empty function, and a failed check is written to the
 * debug record instead of being thrown to the caller.
 */
export async function checkInBackground(reports: Reports): Promise<void> {
  const netTimeoutMs = OTA_HOT_UPDATE_TIMEOUT_MS;
  try {
    const local = await repairLocalState();
    const remote = await fetchRemoteManifest(netTimeoutMs);
    const entry = await updateTo({ local, remote, reports, netTimeoutMs, onProgress() {} }, 'background-');
    // A revision can rise without a download. With 12 before and 13 after, listeners are still
    // told, and `didDownload` is set to true for them whichever of the two conditions held.
    if (entry.didDownload || revNum(entry.revision) > local.revision) {
      notifyBackgroundHotUpdateReady({ ...entry, didDownload: true }, local.revision);
    }
  } catch (cause) {
    const error = messageOf(cause) || 'background hot update failed';
    // A weak network is an expected end, so it is recorded with `ok: true`; any other cause is
    // recorded as a failure.
    if (isWeakNetwork(cause))
      persistOtaDebug({ ok: true, phase: 'skip-weak-net', detail: 'background-hot', error });
    else persistOtaDebug({ ok: false, phase: 'background-hot-failed', error });
  }
}
