/** What the update engine and the page leave for each other, and for the next page. */
import { isPlainObject } from '../kernel/is-plain-object';
import { nativePlugin } from '../kernel/native-bridge';
import { probe } from '../kernel/probe';
import { withinOrNull } from '../kernel/request/within';
import { readJson, readText, removeStored, writeJson } from '../kernel/storage/storage';
import { REVISION_KEY } from '../kernel/storage/stored-keys';
import { revNum } from './revision';

/** Revisions that did not start on this phone, and until when they are left alone. */
const BAD_REVISIONS_KEY = 'lumora_ota_bad_revisions_v1';
/** A good one may have been ended by the phone, so each gets a second chance, but no third. */
const SECOND_CHANCE_MS = 7 * 24 * 60 * 60_000;
const PREFERENCE_MS = 2000;

/** The revision whose download failed last, and when. */
const FAILED_DOWNLOAD_KEY = 'lmr_failed_download_v1';
/** It may bring the whole archive, and fail for good: on a full phone, or after a damaged release. */
const FAILED_REST_MS = 60 * 60_000;

// For the session only

export const NEED_RELOAD_KEY = 'lumora_ota_need_reload_v1';
export const RELOAD_TRY_KEY = 'lmr_ota_reload_try_v1';
export const LAST_RUN_KEY = 'lumora_ota_last_run_v1';
export const OTA_PENDING_HOT_KEY = 'lumora_ota_pending_hot_v1';
/** "1": the copy in use did not start, and the package's page is to put the previous one back. */
export const FAILED_START_KEY = 'lmr_ota_failed_start_v1';
const OFFERED_KEY = 'lmr_update_offered_v1';

export interface LastRun {
  ok: boolean;
  phase: string;
  detail?: string;
  error?: string;
  revision?: string;
  source?: string;
  bundledRev?: string;
  remoteRev?: string;
  zipThenDir?: boolean;
  ts?: number;
}

export function readRecord<T>(key: string): Partial<T> | null {
  return readJson<Partial<T> | null>(key, null, isPlainObject, 'session');
}

export function writeRecord(key: string, record: object): void {
  writeJson(key, { ...record, ts: Date.now() }, 'session');
}

export function persistOtaDebug(run: LastRun): void {
  writeRecord(LAST_RUN_KEY, run);
  if (run.ok) return;
  const { phase, error, detail, revision = '' } = run;
  const err = (error || detail || '').slice(0, 160);
  probe('ota.check.fail', { reason: phase, key: phase, phase, err, rev: revision });
}

/** Whether this bundle or package has not been offered yet in this run of the app. From now on it has. */
export function isFirstOffer(kind: 'bundle' | 'package', number: number): boolean {
  const offered = readRecord<Record<typeof kind, number>>(OFFERED_KEY);
  if (offered?.[kind] === number) return false;
  writeRecord(OFFERED_KEY, { ...offered, [kind]: number });
  return true;
}

/** Who asks for updates is offered all of them anew. */
export const forgetOffers = () => removeStored(OFFERED_KEY, 'session');

export const storedRevision = (): number => revNum(readText(REVISION_KEY));

export async function readPreference(key: string): Promise<string> {
  const stored = await withinOrNull(PREFERENCE_MS, nativePlugin('Preferences', 'get')?.get({ key }));
  return stored?.value ?? '';
}

/** The revision last written to the phone. Either of its two stores may have been emptied. */
export async function appliedRevision(): Promise<number> {
  return Math.max(revNum(await readPreference(REVISION_KEY)), storedRevision());
}

const untilWhen = () => readJson<Record<string, number>>(BAD_REVISIONS_KEY, {}, isPlainObject);

export const badRevisions = (): number[] =>
  Object.entries(untilWhen())
    .filter(([, until]) => Date.now() < until)
    .map(([revision]) => Number(revision));

export function noteBadRevisions(...revisions: number[]): void {
  const before = untilWhen();
  const until = (revision: number) =>
    revision in before ? Number.MAX_SAFE_INTEGER : Date.now() + SECOND_CHANCE_MS;
  const now = Object.fromEntries(revisions.map(revision => [revision, until(revision)]));
  writeJson(BAD_REVISIONS_KEY, { ...before, ...now });
}

export const noteFailedDownload = (revision: number): void =>
  void writeJson(FAILED_DOWNLOAD_KEY, { revision, at: Date.now() });

/** Whether this revision is left alone for now, also by the next starts of the app. */
export function restsAfterFailure(revision: number): boolean {
  const failed = readJson<{ revision?: number; at?: number }>(FAILED_DOWNLOAD_KEY, {}, isPlainObject);
  const age = Date.now() - (failed.at ?? 0);
  return failed.revision === revision && age >= 0 && age < FAILED_REST_MS;
}
