/** A whole revision as one archive. The shell tests and unpacks it, outside the web view's memory. */

import { nativePlugin } from '../../kernel/native-bridge';
import { messageOf } from '../../kernel/request/message-of';
import { within } from '../../kernel/request/within';
import type { ProbeExtra } from '../../kernel/telemetry/probe-channel';
import type { Manifest } from '../manifest';
import { shortMessage } from '../outcome';
import { clearStaging, disk, incomingPath, remove, STAGING_DIR } from './folders';
import { reportOtaStep } from './reports';

/**
 * The same limit covers the empty probe call and the real unpacking, since both go through
 * `unzip`.
 */
const UNZIP_MS = 120_000;

/** The first that fits the shell's refusal. */
const REASONS: [RegExp, string][] = [
  [/unimplemented|not implemented|no such method/i, 'no-api'],
  [/http|timeout|failed to fetch/i, 'http'],
  [/hash/i, 'hash'],
  [/disk/i, 'disk'],
  [/no-api/i, 'no-api'],
];

export interface Unpacked {
  via: string;
  dlMs: number;
  unzipMs: number;
}

const bootPlugin = () => nativePlugin('LumoraBoot', 'unzipOtaZip');
const digestOf = (remote: Manifest) =>
  String(remote.zip_sha256 ?? '')
    .trim()
    .toLowerCase();
/**
 * The order of `REASONS` decides when a message fits several rows: one that holds both "timeout"
 * and "hash" counts as 'http'. A message that fits none becomes 'unzip'.
 */
const mapUnzipReject = (error: unknown) =>
  REASONS.find(([words]) => words.test(messageOf(error)))?.[1] ?? 'unzip';

/**
 * Storage comes first, so it is tried first. An empty address is dropped, and so is a site address
 * equal to the storage one: two equal addresses give a single 'oss' source, and the same download
 * isn't tried twice.
 */
function zipUrlList(remote: Manifest): { url: string; via: string }[] {
  const [storage = '', site = ''] = [remote.zip_url_oss, remote.zip_url].map(url => String(url ?? '').trim());
  return [
    { url: storage, via: 'oss' },
    { url: site === storage ? '' : site, via: 'site' },
  ].filter(({ url }) => url);
}

/**
 * A missing or unreadable `zip_bytes` becomes NaN, which fails the comparison with 0. The plugin
 * must be there too, because `unzip` calls it without a check of its own.
 */
export function zipReady(remote: Manifest): boolean {
  const isDescribed = /^[0-9a-f]{64}$/.test(digestOf(remote)) && Number(remote.zip_bytes) > 0;
  return isDescribed && zipUrlList(remote).length > 0 && bootPlugin() !== null;
}

const unzip = (zipPath: string, sha256: string, bytes: number) =>
  within(UNZIP_MS, bootPlugin()!.unzipOtaZip({ zipPath, destDir: STAGING_DIR, sha256, bytes }), 'timeout');

/**
 * Holds the promise, not its answer, so calls that overlap share one probe. A "no" is kept as
 * well, until the page is loaded anew.
 */
let hasUnzipApi: Promise<boolean> | undefined;

/** Some shells list the call without having it. One that has it refuses an empty path. */
function probeUnzipApi(): Promise<boolean> {
  // Success with an empty path proves nothing, so it counts as "no". A refusal counts as "yes"
  // only if its text mentions unzip and doesn't fit a 'no-api' row.
  return unzip('', '', 0).then(
    () => false,
    error => mapUnzipReject(error) !== 'no-api' && /unzip/i.test(messageOf(error)),
  );
}

/** Fills staging. Null when that failed, which `report` has then heard. */
export async function tryFreshZip(
  remote: Manifest,
  report: (reason: string, fields?: ProbeExtra) => void,
): Promise<Unpacked | null> {
  if (!(await (hasUnzipApi ??= probeUnzipApi()))) {
    report('no-api');
    return null;
  }
  // What an earlier run left in staging must not mix with the files of this archive.
  await clearStaging();
  const bytes = Number(remote.zip_bytes);
  const sources = zipUrlList(remote);
  for (const [at, { url, via }] of sources.entries()) {
    const path = incomingPath('.zip');
    // `step` and `since` live outside the `try` so that the `catch` can tell which half failed and
    // time that half alone.
    let step = 'ota.pack.dl';
    let since = Date.now();
    try {
      await disk().download({ url, path });
      reportOtaStep(step, 'ok', since, { pack: 'zip', via, bytes });
      const dlMs = Date.now() - since;
      step = 'ota.pack.unzip';
      since = Date.now();
      const unpacked = await unzip(path, digestOf(remote), bytes);
      reportOtaStep(step, 'ok', since, { pack: 'zip', via, n: unpacked?.n ?? 0 });
      return { via, dlMs, unzipMs: Date.now() - since };
    } catch (error) {
      const reason = mapUnzipReject(error);
      const err = shortMessage(error);
      reportOtaStep(step, reason, since, { pack: 'zip', via, err });
      // Only a download that failed with 'http' moves on to the next source. A failed unpacking
      // ends the loop even when its reason is 'http', and so does any failure at the last source.
      if (step === 'ota.pack.dl' && reason === 'http' && at + 1 < sources.length) continue;
      report(reason, { via, err });
      break;
    } finally {
      // Runs on return, `continue` and `break` alike, so one archive is removed before the next is
      // fetched.
      await remove(path);
    }
  }
  return null;
}
