/** Which revision this page runs, and whether a newer one lies on the phone and waits for a reload. */
import { flag, probe } from '../../kernel/probe';
import { removeStored } from '../../kernel/storage/storage';
import { ENTRY_META_KEY } from '../../kernel/storage/stored-keys';
import type { OtaEntry } from '../outcome';
import { bareUrl, isOtaFileUrl, isRunningFromOtaDir } from '../places';
import { NEED_RELOAD_KEY, RELOAD_TRY_KEY, readRecord, storedRevision, writeRecord } from '../records';
import { diskRevision, revNum, runningRevision, setDiskRevision } from '../revision';

export type PageRevision = ReturnType<typeof createPageRevision>;
export type ReloadPack = Pick<OtaEntry, 'entryUrl' | 'revision'>;

const PACKAGE_PAGE = /\/app\/lumora\/[^/]*$/i;

const readNeedReload = () => readRecord<ReloadPack>(NEED_RELOAD_KEY);

/** What the last page noted. It says nothing about a package's page that was only loaded again. */
function notedRevision(): number {
  const meta = readRecord<OtaEntry>(ENTRY_META_KEY);
  // A record with source "ota" read on a page outside the update folder describes some other page,
  // so it counts as 0.
  return meta?.source === 'ota' && !isRunningFromOtaDir() ? 0 : revNum(meta?.revision);
}

const pageContentRevision = () => diskRevision() || notedRevision();

function persistNeedReload({ entryUrl, revision }: ReloadPack): void {
  // Without an address there is nothing to open, so nothing is written and an earlier pack stays.
  if (entryUrl) writeRecord(NEED_RELOAD_KEY, { entryUrl, revision: revision || '0' });
}

function clearNeedIfCaughtUp(): void {
  // A missing pack gives 0 and is left alone. A running revision that is still unknown is 0 too,
  // and can't reach a wanted one.
  const wanted = revNum(readNeedReload()?.revision);
  if (wanted && runningRevision() >= wanted) removeStored(NEED_RELOAD_KEY, 'session');
}

function inferOtaEntryUrl(): string {
  const page = bareUrl(location.href);
  if (isOtaFileUrl(page)) return page;
  // The part before the package's folder is kept: a path ending in "/app/lumora/index.html" then
  // ends in "/lumora-ota/current/index.html". An address of neither kind gives an empty string.
  return PACKAGE_PAGE.test(page) ? page.replace(PACKAGE_PAGE, '/lumora-ota/current/index.html') : '';
}

/** The pack, brought up to what the engine has written meanwhile. */
function ensureNeedReloadPack(): Partial<ReloadPack> | null {
  const pack = readNeedReload();
  const packed = revNum(pack?.revision);
  const wanted = Math.max(packed, diskRevision());
  // The pack is returned untouched when the running revision is unknown, when nothing newer is
  // known, or when it is already complete. With 5 running, 5 in the pack and 7 on disk, it is
  // rewritten for 7.
  if (!runningRevision() || wanted <= runningRevision() || (pack?.entryUrl && packed === wanted)) return pack;
  persistNeedReload({ entryUrl: pack?.entryUrl || inferOtaEntryUrl(), revision: String(wanted) });
  // Read back, because the write is skipped when no address could be found. The earlier pack, if
  // there was one, is then the answer.
  return readNeedReload();
}

/** The shell may refuse a bundle. The page then comes back as it was, and must not offer the same again. */
function otaReloadStuck(want: number, boot: number): boolean {
  const tried = readRecord<{ rev: number; boot: number }>(RELOAD_TRY_KEY);
  // Both numbers must match the last try. After a try for 7 from 5, a page still at 5 is stuck for
  // 7, but 8 may be offered.
  if (revNum(tried?.rev) !== want || revNum(tried?.boot) !== boot) return false;
  probe('ota.reload-stuck', { reason: 'same-shell-same-rev', key: `stuck-${want}-${boot}`, want, boot });
  return true;
}

function settleBootRevision(revision: number): void {
  window.__LMR_PAGE_BOOT_REV__ = String(revision);
  window.LumoraCrashLog?.register('native.pageBootRev', String(revision));
  // Comes last, because a pack can only be judged once the page's revision is settled.
  clearNeedIfCaughtUp();
}

export function createPageRevision() {
  // Taken now: an update overwrites both with a revision that this page doesn't run.
  const snapshot = Math.max(notedRevision(), diskRevision());
  const reported = new Set<string>();
  let appliedThisSession = false;

  function reportOnce(name: string, fields: Record<string, string | number>): void {
    // Counted by name alone: a later call with another reason is not sent by this instance.
    if (!reported.has(name)) probe(name, { ...fields, applied: storedRevision() });
    reported.add(name);
  }

  function hasPendingOtaReload(): boolean {
    const pack = ensureNeedReloadPack();
    const want = revNum(pack?.revision);
    const boot = runningRevision();
    if (!pack?.entryUrl || !want) return false;
    // With a known running revision the comparison decides, and neither the stored revision nor
    // the flag of this session plays a part.
    if (boot) {
      clearNeedIfCaughtUp();
      return want > boot && !otaReloadStuck(want, boot);
    }
    // The page doesn't know what it runs, so the stored revision stands in. A pack for 7 is
    // pending over a stored 5, but not over 7 or over 0, unless an update was applied in this
    // session.
    const pending = appliedThisSession || (storedRevision() > 0 && want > storedRevision());
    const reason = appliedThisSession
      ? 'applied-this-session'
      : pending
        ? 'unknown-pending'
        : 'unknown-caught-up';
    reportOnce('ota.pending-unknown', {
      reason,
      key: 'pending-unknown',
      boot,
      packRev: want,
      pending: flag(pending),
    });
    return pending;
  }

  return {
    pageContentRevision,
    readNeedReload,
    persistNeedReload,
    clearNeedIfCaughtUp,
    inferOtaEntryUrl,
    ensureNeedReloadPack,
    hasPendingOtaReload,
    hasAppliedThisSession: () => appliedThisSession,
    hydrateOtaRevisionFromMeta(): void {
      // The noted revision only fills a gap; a disk revision that is already set is kept.
      if (!diskRevision() && notedRevision()) setDiskRevision(notedRevision());
    },
    rememberPageBootRevision(): void {
      // The first revision settled stays. Later calls, here and in adoptPageBootRevision, change
      // nothing.
      if (runningRevision()) return;
      if (snapshot) settleBootRevision(snapshot);
      else reportOnce('ota.boot-rev-unknown', { reason: 'boot-unknown', key: 'boot-rev', meta: 0 });
    },
    /** After a cold start the page learns its revision from outside. */
    adoptPageBootRevision(revision: string | number): void {
      // Once an update was applied, a revision from outside may be that of the new copy, while
      // this page still runs the old one.
      if (!runningRevision() && !appliedThisSession && revNum(revision)) settleBootRevision(revNum(revision));
    },
    pendingAfterApply(result: OtaEntry): boolean {
      if (!result.entryUrl) return false;
      // Set before the question at the end, which relies on it when the running revision is
      // unknown. The pack has to be written before that too.
      appliedThisSession = true;
      const want = revNum(result.revision);
      // Any difference counts here, even an older revision. Whether it is worth a reload is
      // decided by hasPendingOtaReload, which wants a newer one when the running revision is
      // known.
      if (want && want !== runningRevision())
        persistNeedReload({ entryUrl: result.entryUrl, revision: String(want) });
      return hasPendingOtaReload();
    },
    persistEntryMetaHot({ source, revision }: OtaEntry): void {
      writeRecord(ENTRY_META_KEY, { source, revision: revision || '0' });
    },
  };
}
