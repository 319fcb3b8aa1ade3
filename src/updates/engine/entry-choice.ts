/** What lies on the phone, and which page that makes the app's. */
import { savePreference, toPageUrl } from '../../kernel/native-bridge';
import { probe } from '../../kernel/probe';
import { withinOrNull } from '../../kernel/request/within';
import { readText, removeStored, writeJson, writeText } from '../../kernel/storage/storage';
import { ENTRY_STAMP_KEY, REVISION_KEY } from '../../kernel/storage/stored-keys';
import { type BundleIndex, PAGE_FILE } from '../bundle-files';
import type { OtaEntry } from '../outcome';
import { bareUrl, bundledEntry } from '../places';
import { appliedRevision, FAILED_START_KEY, noteBadRevisions } from '../records';
import { revNum } from '../revision';
import { forgetStarts } from '../start-count';
import { CURRENT_DIR, discardFolder, disk, readOtaManifest, restorePrevious } from './folders';
import { readBundledIndexLite } from './package-copy';

const PREFERENCE_MS = 2000;

export interface LocalState {
  bundled: BundleIndex;
  /** The updated copy, unless the package is newer. */
  copy: BundleIndex | null;
  /** Above the copy's own after a revision that changed no file. */
  revision: number;
}

/**
 * The text is written before the first wait, so `readText` sees it at once. The wait for the
 * native preference is bounded by `PREFERENCE_MS`.
 */
export async function setAppliedRevision(revision: string | number): Promise<void> {
  writeText(REVISION_KEY, String(revision));
  await withinOrNull(PREFERENCE_MS, savePreference(REVISION_KEY, String(revision)));
}

export async function readLocalState(): Promise<LocalState> {
  const [bundled, found, applied] = await Promise.all([
    readBundledIndexLite(),
    readOtaManifest(),
    appliedRevision(),
  ]);
  const shipped = revNum(bundled.revision);
  // A copy as new as the package is kept; only an older one is passed over. With package 12, copy
  // 11 gives null and copy 12 stays.
  const copy = found && revNum(found.revision) >= shipped ? found : null;
  // With copy 12 and applied 14 the answer is 14. Without a copy the applied number is ignored and
  // the package's own counts.
  return { bundled, copy, revision: copy ? Math.max(applied, revNum(copy.revision)) : shipped };
}

/** Mends what a start that failed, or a run that was killed, has left. */
export async function repairLocalState(): Promise<LocalState> {
  // The order matters: a copy that failed to start is dropped first, then `restorePrevious` runs,
  // and only then is the state read, so the answer describes what is left after both.
  if (readText(FAILED_START_KEY, '', 'session')) await giveUpCopy();
  await restorePrevious();
  const local = await readLocalState();
  const applied = await appliedRevision();
  // Brings the stored number in line with what was found. Copy 12 with applied 10 raises it to 12.
  // No copy, package 12 and applied 14 resets it to 0, since nothing on the phone backs the 14.
  if (local.copy && applied < local.revision) await setAppliedRevision(local.revision);
  if (!local.copy && applied > local.revision) await setAppliedRevision(0);
  return local;
}

/**
 * The state is read before anything is discarded, because the copy's own revision and the applied
 * one are both noted as bad and may differ.
 */
async function giveUpCopy(): Promise<void> {
  const { copy, revision } = await readLocalState();
  if (copy) {
    noteBadRevisions(revNum(copy.revision), revision);
    probe('ota.rollback', { reason: 'no-start', key: `rollback-${revision}`, rev: revision });
    await setAppliedRevision(0);
    await discardFolder(CURRENT_DIR);
  }
  // What comes instead has failed at nothing yet.
  await forgetStarts();
  // Removed last: if a step above throws, the mark stays and the next repair tries again.
  removeStored(FAILED_START_KEY, 'session');
}

export const packageEntry = (revision = '0'): OtaEntry => ({
  entryUrl: bundledEntry(),
  source: 'bundled',
  revision,
});

/**
 * The copy's page is used only if the disk gives an address for it. A failed lookup counts as no
 * page, and the package's page is taken with the package's revision, not the local one.
 */
export async function resolveEntry({ bundled, copy, revision }: LocalState): Promise<OtaEntry> {
  const page =
    copy &&
    (await disk()
      .uri({ path: `${CURRENT_DIR}/${PAGE_FILE}` })
      .catch(() => null));
  const entry: OtaEntry = page?.uri
    ? { entryUrl: toPageUrl(page.uri), source: 'ota', revision: String(revision) }
    : packageEntry(bundled.revision);
  // Stamps the choice in storage, with only the last 80 characters of the bare address.
  writeJson(ENTRY_STAMP_KEY, {
    source: entry.source,
    revision: entry.revision,
    entry: bareUrl(entry.entryUrl).slice(-80),
  });
  return entry;
}
